// Sends change lines to the platform and pairs its answer lines with them. A change whose answer can't be told apart
// for certain has none: it counts as unanswered and is sent again later.

import { logger } from '../../../../ground/logger/logger';
import { chunked } from '../../../../shared/chunked';
import { apiClient } from '../../../api/apiClient';
import { BrevanPushAccessDeniedError, BrevanPushRequestError } from '../../../http/brevanPushErrors';
import type { PushChange, PushResult } from '../../../http/pushLines';
import { httpStatusOf } from '../../../http/requestErrors';

export const BREVAN_PUSH_CHUNK_SIZE = 200;

const PUSH_PATH = '/api/v1/push';

export interface BrevanPushOptions {
  orgId: string;
  signal?: AbortSignal;
  /** The token subject that the requests must carry. */
  expectSubject?: string;
}

export interface BrevanPushChunkOptions extends BrevanPushOptions {
  /** Throws to stop. */
  beforeChunk?: () => void;
  onChunkAnswered?: (firstIndex: number, results: (PushResult | null)[]) => void;
}

const log = logger.child('BrevanPush');
let lastSentAt: number | null = null;
let accessDeniedCount = 0;

/** How often the write gate refused a request since the application started. */
export const brevanPushAccessDeniedCount = (): number => accessDeniedCount;

export const brevanPushSentWithin = (ms: number): boolean =>
  lastSentAt !== null && Date.now() - lastSentAt < ms;

/** One result for each change, in order; null for an unanswered one. */
export async function postBrevanPushChunks(
  changes: readonly PushChange[],
  options: BrevanPushChunkOptions,
): Promise<(PushResult | null)[]> {
  const results: (PushResult | null)[] = [];
  for (const chunk of chunked(changes, BREVAN_PUSH_CHUNK_SIZE)) {
    options.beforeChunk?.();
    let answer: string;
    try {
      answer = await post(chunk, options);
    } catch (error) {
      throw requestFailure(error, results);
    }
    const answered = pairResults(chunk, answer);
    const firstIndex = results.length;
    results.push(...answered);
    options.onChunkAnswered?.(firstIndex, answered);
  }
  return results;
}

async function post(
  changes: readonly PushChange[],
  { orgId, signal, expectSubject }: BrevanPushOptions,
): Promise<string> {
  lastSentAt = Date.now();
  const { data } = await apiClient.post<string>(
    PUSH_PATH,
    changes.map((change) => JSON.stringify(change)).join('\n'),
    {
      headers: { 'Content-Type': 'application/x-ndjson' },
      responseType: 'text',
      transformResponse: (body) => body,
      brevanOrgId: orgId,
      noRetry: true,
      signal,
      expectSubject,
    },
  );
  return data ?? '';
}

/** What an earlier chunk left open keeps a refusal of this one from being taken as final. */
function requestFailure(error: unknown, earlier: readonly (PushResult | null)[]): unknown {
  if (earlier.some((result) => !result || result.retry)) return new BrevanPushRequestError({ cause: error });
  const status = httpStatusOf(error);
  if (status === 403) {
    accessDeniedCount += 1;
    log.error(
      'brevan push refused by the write gate (HTTP 403: env not enrolled for writes, or caller not a member) — changes stay queued, uncharged',
    );
    return new BrevanPushAccessDeniedError();
  }
  return status === undefined || status === 400 || status === 401
    ? error
    : new BrevanPushRequestError({ status });
}

function pairResults(changes: readonly PushChange[], answer: string): (PushResult | null)[] {
  const lines = readResultLines(answer);
  return changes.map(({ t, id }, index) => {
    const line = lines[index];
    return line && isSameText(line.t, t) && isSameText(line.id, id) ? line : null;
  });
}

/** Stops at the first unreadable line: whatever follows it can't be paired any more. */
function readResultLines(answer: string): PushResult[] {
  const results: PushResult[] = [];
  for (const text of answer.split('\n')) {
    if (text.trim() === '') continue;
    let line: (PushResult & { done?: boolean }) | null;
    try {
      line = JSON.parse(text);
    } catch {
      break;
    }
    if (typeof line?.t === 'string' && typeof line.id === 'string' && line.done !== true) results.push(line);
  }
  return results;
}

const isSameText = (a: string | undefined, b: string) => a?.toLowerCase() === b.toLowerCase();
