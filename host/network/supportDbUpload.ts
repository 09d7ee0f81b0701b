// Uploads database files, in-memory databases and signature drawings to blob storage, each to a write-only
// address that the server issued for that one blob. Every outcome is a result record, never a rejection,
// and no record carries a path, the address or any part of an answer's body. Retrying is the caller's job.

import * as nodeFs from 'node:fs';
import path from 'node:path';
import { settings } from '../../src/config/settings';
import { CALLS } from '../channels';
import type { SupportUploadResult } from '../contract';
import type { IpcMain } from '../framework/types';
import { networkFailure, putBlob, UploadFailedError, type UploadNetwork } from './blobPut';

/** Small: the engine tells nothing before a block has arrived, which must be within the time limit on a slow line, too. */
const BLOCK_BYTES = 1024 * 1024;
const UPLOAD_TIMEOUT_MS = 5 * 60 * 1000;
const PROGRESS_POLL_MS = 1000;
const MAX_CONTENT_CHARS = 512 * 1024;
const MAX_IN_MEMORY_BYTES = 1024 * 1024 * 1024;
const CONTENT_TYPES: readonly unknown[] = ['image/svg+xml'];
const UPLOAD_ATTEMPT_HEADER = 'x-ms-meta-uploadattempt';
const ATTEMPT_ID = /^[0-9a-f]{32}$/;
const OCTET_STREAM = 'application/octet-stream';

export type UploadFs = {
  promises: { stat(file: string): Promise<{ size: number }> };
  createReadStream(
    file: string,
    options: { start: number; end: number; signal: AbortSignal },
  ): AsyncIterable<Uint8Array>;
};

interface UploadLimits {
  /** A database upload ends after this long without progress, a content upload after this long in all. */
  timeoutMs?: number;
  blockBytes?: number;
}

interface DatabaseSource {
  sizeBytes: number;
  /** Exactly `length` bytes, or a failure. */
  read(start: number, length: number, signal: AbortSignal): Promise<Uint8Array>;
}

export function installSupportDbUploadBridge(
  options: UploadNetwork & {
    ipcMain: Pick<IpcMain, 'handle'>;
    getDbDir(): string;
    fs?: UploadFs;
  } & UploadLimits,
): void {
  const { ipcMain, getDbDir } = options;
  ipcMain.handle(CALLS.uploadFile, (_event, fileName: unknown, url: unknown, attemptId?: unknown) =>
    uploadDatabaseFile({ ...options, dbDir: getDbDir(), fileName, url, attemptId }),
  );
  ipcMain.handle(CALLS.uploadBytes, (_event, url: unknown, bytes: unknown) =>
    uploadDatabaseBytes({ ...options, url, bytes }),
  );
  ipcMain.handle(CALLS.uploadContent, (_event, url: unknown, content: unknown, contentType: unknown) =>
    uploadBlobContent({ ...options, url, content, contentType }),
  );
}

export function uploadDatabaseFile(
  options: UploadNetwork &
    UploadLimits & { dbDir: string; fileName: unknown; url: unknown; attemptId?: unknown; fs?: UploadFs },
): Promise<SupportUploadResult> {
  const { dbDir, fileName, url, fs = nodeFs } = options;
  return settled(async () => {
    if (!isBareFilename(fileName)) throw new UploadFailedError({ reason: 'bad-filename' });
    if (!httpsUrl(url)) throw new UploadFailedError({ reason: 'bad-url' });
    const file = path.join(dbDir, fileName);
    const source: DatabaseSource = {
      sizeBytes: await sizeOf(fs, file),
      read: (start, length, signal) => readRange(fs, file, start, length, signal),
    };
    return uploadDatabase(options, String(url), source, options.attemptId);
  });
}

export function uploadDatabaseBytes(
  options: UploadNetwork & UploadLimits & { url: unknown; bytes: unknown },
): Promise<SupportUploadResult> {
  const { url, bytes } = options;
  return settled(async () => {
    if (!(bytes instanceof Uint8Array)) throw new UploadFailedError({ reason: 'bad-body' });
    if (bytes.length > MAX_IN_MEMORY_BYTES) throw new UploadFailedError({ reason: 'too-large' });
    // Up to a gigabyte of the page's own bytes: these go to the blob store and nowhere else.
    if (!httpsUrl(url)?.hostname.endsWith(`.${settings.blobServiceDomain}`)) {
      throw new UploadFailedError({ reason: 'bad-url' });
    }
    const source: DatabaseSource = {
      sizeBytes: bytes.length,
      read: async (start, length) => bytes.subarray(start, start + length),
    };
    return uploadDatabase(options, String(url), source);
  });
}

export function uploadBlobContent(
  options: UploadNetwork & { url: unknown; content: unknown; contentType: unknown; timeoutMs?: number },
): Promise<SupportUploadResult> {
  const { url, content, contentType, timeoutMs = UPLOAD_TIMEOUT_MS } = options;
  return settled(async () => {
    if (!httpsUrl(url)) throw new UploadFailedError({ reason: 'bad-url' });
    if (
      typeof content !== 'string' ||
      content.length > MAX_CONTENT_CHARS ||
      !CONTENT_TYPES.includes(contentType)
    ) {
      throw new UploadFailedError({ reason: 'bad-content' });
    }
    return withTimeout(timeoutMs, async (signal) => {
      const headers = { 'x-ms-blob-type': 'BlockBlob', 'content-type': String(contentType) };
      const body = new TextEncoder().encode(content);
      return { ok: true, status: await putBlob(options, { url: String(url), headers, body, signal }) };
    });
  });
}

/** True for a name that cannot lead out of its directory. */
export function isBareFilename(name: unknown): name is string {
  return typeof name === 'string' && name !== '' && name !== '.' && name !== '..' && !/[/\\]/.test(name);
}

/** Of equal length for every block of a blob, as the store requires. */
export function blockId(index: number): string {
  return Buffer.from(String(index).padStart(6, '0'), 'ascii').toString('base64');
}

function uploadDatabase(
  options: UploadNetwork & UploadLimits,
  url: string,
  source: DatabaseSource,
  attemptId?: unknown,
): Promise<SupportUploadResult> {
  const { timeoutMs = UPLOAD_TIMEOUT_MS, blockBytes = BLOCK_BYTES } = options;
  const { sizeBytes } = source;
  const attempt: Record<string, string> =
    typeof attemptId === 'string' && ATTEMPT_ID.test(attemptId) ? { [UPLOAD_ATTEMPT_HEADER]: attemptId } : {};

  return withTimeout(timeoutMs, async (signal, rearm) => {
    const progress = { pollMs: Math.min(PROGRESS_POLL_MS, timeoutMs / 4), onAdvance: rearm };
    const put = (address: string, headers: Record<string, string>, body: Uint8Array) =>
      putBlob(options, { url: address, headers, body, signal, progress });

    if (sizeBytes <= blockBytes) {
      const headers = { 'x-ms-blob-type': 'BlockBlob', 'content-type': OCTET_STREAM, ...attempt };
      const status = await put(url, headers, await source.read(0, sizeBytes, signal));
      return { ok: true, status, sizeBytes };
    }

    const ids: string[] = [];
    for (let start = 0; start < sizeBytes; start += blockBytes) {
      const block = await source.read(start, Math.min(blockBytes, sizeBytes - start), signal);
      const id = blockId(ids.length);
      await put(withParameters(url, `comp=block&blockid=${encodeURIComponent(id)}`), {}, block);
      rearm();
      ids.push(id);
    }
    const headers = { 'x-ms-blob-content-type': OCTET_STREAM, 'content-type': 'application/xml', ...attempt };
    const status = await put(withParameters(url, 'comp=blocklist'), headers, blockList(ids));
    return { ok: true, status, sizeBytes };
  });
}

/** Appended as text: the signature in the address covers its query exactly as issued. */
function withParameters(url: string, parameters: string): string {
  return `${url}${url.includes('?') ? '&' : '?'}${parameters}`;
}

function blockList(ids: string[]): Uint8Array {
  const latest = ids.map((id) => `<Latest>${id}</Latest>`).join('');
  return new TextEncoder().encode(`<?xml version="1.0" encoding="utf-8"?><BlockList>${latest}</BlockList>`);
}

async function sizeOf(fs: UploadFs, file: string): Promise<number> {
  try {
    return (await fs.promises.stat(file)).size;
  } catch (error) {
    const missing = (error as NodeJS.ErrnoException | null)?.code === 'ENOENT';
    throw new UploadFailedError({ reason: missing ? 'not-found' : 'read' });
  }
}

/** What the file has gained since its size was read is left out; what it has lost fails the upload. */
async function readRange(
  fs: UploadFs,
  file: string,
  start: number,
  length: number,
  signal: AbortSignal,
): Promise<Uint8Array> {
  const range = new Uint8Array(length);
  let filled = 0;
  try {
    const end = Math.max(start, start + length - 1);
    for await (const chunk of fs.createReadStream(file, { start, end, signal })) {
      const part = chunk.subarray(0, length - filled);
      range.set(part, filled);
      filled += part.length;
    }
  } catch {
    signal.throwIfAborted();
    throw new UploadFailedError({ reason: 'read' });
  }
  if (filled < length) throw new UploadFailedError({ reason: 'read' });
  return range;
}

function httpsUrl(url: unknown): URL | null {
  const parsed = typeof url === 'string' ? URL.parse(url) : null;
  return parsed?.protocol === 'https:' ? parsed : null;
}

/** Cancels the work, through its signal, when the time has passed since the start or the last `rearm`. */
async function withTimeout<T>(
  timeoutMs: number,
  work: (signal: AbortSignal, rearm: () => void) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  const expire = () => controller.abort(new UploadFailedError({ reason: 'timeout' }));
  let timer = setTimeout(expire, timeoutMs);
  const rearm = () => {
    clearTimeout(timer);
    timer = setTimeout(expire, timeoutMs);
  };
  try {
    return await work(controller.signal, rearm);
  } finally {
    clearTimeout(timer);
  }
}

async function settled(upload: () => Promise<SupportUploadResult>): Promise<SupportUploadResult> {
  try {
    return await upload();
  } catch (error) {
    return (error instanceof UploadFailedError ? error : networkFailure(error)).result;
  }
}
