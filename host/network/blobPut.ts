// Sends one PUT of a blob upload through the browser engine's network stack, in a partition of its own:
// no cookies, no credentials, no redirect followed, and never an answer to a credentials challenge.

import type { SupportUploadResult } from '../contract';
import type { ClientRequest, IncomingMessage, Net, Sessions } from '../framework/types';

const UPLOAD_PARTITION = 'support-db-upload';
const MAX_MESSAGE_LENGTH = 200;
/** What the store answers to everything that it keeps: any other success is the word of somebody on the way. */
const STORED = 201;
const ERROR_CODE = /^[A-Za-z]{1,64}$/;

export interface UploadNetwork {
  net: Pick<Net, 'request'>;
  session: Pick<Sessions, 'fromPartition'>;
}

export interface BlobPut {
  url: string;
  headers: Record<string, string>;
  /** Handed over whole: the store refuses a chunked body, and only a whole one gets its length sent. */
  body: Uint8Array;
  signal: AbortSignal;
  progress?: { pollMs: number; onAdvance(): void };
}

export type UploadFailure = SupportUploadResult & { ok: false };

/** Carries the result that an upload ends with. */
export class UploadFailedError extends Error {
  override readonly name = 'UploadFailedError';
  readonly result: UploadFailure;

  constructor(result: Omit<UploadFailure, 'ok'>) {
    super(`upload failed: ${result.reason}`);
    this.result = { ok: false, ...result };
  }
}

export function networkFailure(error: unknown): UploadFailedError {
  const message = String((error as Error | null)?.message || error);
  return new UploadFailedError({ reason: 'network', message: message.slice(0, MAX_MESSAGE_LENGTH) });
}

/** Gives the status of what was stored; anything else is an UploadFailedError, or the signal's own reason. */
export function putBlob({ net, session }: UploadNetwork, put: BlobPut): Promise<number> {
  const { url, headers, body, signal, progress } = put;
  signal.throwIfAborted();
  let request: ClientRequest | undefined;
  let poll: ReturnType<typeof setInterval> | undefined;
  let onAbort = () => {};

  const answered = new Promise<number>((resolve, reject) => {
    onAbort = () => reject(signal.reason);
    signal.addEventListener('abort', onAbort);
    const refuse = (status: number, errorCode?: string) =>
      reject(new UploadFailedError({ reason: 'status', status, ...(errorCode && { errorCode }) }));

    request = net.request({
      method: 'PUT',
      url,
      session: session.fromPartition(UPLOAD_PARTITION),
      credentials: 'omit',
      useSessionCookies: false,
      redirect: 'manual',
    });
    for (const [name, value] of Object.entries(headers)) request.setHeader(name, value);
    request.on('response', (response) => {
      response.on('error', () => {});
      // The store never answers with a page: a network's sign-in or filter does, whatever its status says.
      if ([response.headers['content-type']].flat()[0]?.includes('html')) {
        reject(networkFailure(`HTTP ${response.statusCode} with a page`));
        return;
      }
      if (response.statusCode < 200 || response.statusCode > 299) {
        refuse(response.statusCode, errorCodeOf(response));
        return;
      }
      if (response.statusCode !== STORED) {
        reject(networkFailure(`HTTP ${response.statusCode} in place of ${STORED}`));
        return;
      }
      // Reading the answer to its end frees the connection for the next block.
      response.on('data', () => {});
      resolve(response.statusCode);
    });
    request.on('redirect', (status) => refuse(status));
    request.on('login', ({ isProxy }) => refuse(isProxy ? 407 : 401));
    request.on('error', (error) => reject(networkFailure(error)));
    if (progress) poll = pollProgress(request, progress);
    request.end(body);
  });

  return answered
    .catch((error) => {
      abortQuietly(request);
      throw error instanceof UploadFailedError ? error : networkFailure(error);
    })
    .finally(() => {
      clearInterval(poll);
      signal.removeEventListener('abort', onAbort);
    });
}

function pollProgress(request: ClientRequest, { pollMs, onAdvance }: NonNullable<BlobPut['progress']>) {
  let sent = 0;
  return setInterval(() => {
    try {
      const { current } = request.getUploadProgress();
      if (current <= sent) return;
      sent = current;
      onAdvance();
    } catch {
      // Not known at this tick; the next one asks again.
    }
  }, pollMs);
}

function errorCodeOf(response: IncomingMessage): string | undefined {
  const code = [response.headers['x-ms-error-code']].flat()[0];
  return code !== undefined && ERROR_CODE.test(code) ? code : undefined;
}

function abortQuietly(request: ClientRequest | undefined): void {
  try {
    request?.abort();
  } catch {
    // It has ended already.
  }
}
