// Sends change lines to the platform and pairs its answer lines with them. A change whose answer can't be told apart
// for certain has none: it counts as unanswered and is sent again later.

import { logger } from '../../../../ground/logger/logger';
import { apiClient } from '../../../api/apiClient';
import { BrevanPushAccessDeniedError, BrevanPushRequestError } from '../../../http/brevanPushErrors';
import type { PushChange, PushResult } from '../../../http/pushLines';
import { httpStatusOf } from '../../../http/requestErrors';

export const BREVAN_PUSH_CHUNK_SIZE = 200;

/** Long notes make many. A slow line must carry a request within its time: what is cut off would be sent again for ever. */
const MAX_BODY_LENGTH = 500_000;
const PUSH_PATH = '/api/v1/push';
const BODY_TOO_LARGE = 413;
/** One change may bring them on by itself: the others of its request are worth sending without it. */
const REFUSALS_OF_ONE: readonly unknown[] = [400, BODY_TOO_LARGE];

export interface BrevanPushOptions {
  orgId: string;
  signal?: AbortSignal;
  /** The token subject that the requests must carry. */
  expectSubject?: string;
}

export interface BrevanPushChunkOptions extends BrevanPushOptions {
  /** Told how many of the changes have been sent with it. Throws to stop. */
  beforeChunk?: (sentCount: number) => void;
  onChunkAnswered?: (firstIndex: number, results: (PushResult | null)[]) => void;
}

const log = logger.child('BrevanPush');
let lastSentAt: number | null = null;
let accessDeniedCount = 0;

/** How often the write gate refused a request since the application started. */
export const brevanPushAccessDeniedCount = (): number => accessDeniedCount;

export const brevanPushSentWithin = (ms: number): boolean =>
  lastSentAt !== null && Date.now() - lastSentAt < ms;

/** One result for each change, in order; null for an unanswered one. What is too large for the server goes in halves. */
export async function postBrevanPushChunks(
  changes: readonly PushChange[],
  options: BrevanPushChunkOptions,
): Promise<(PushResult | null)[]> {
  const results: (PushResult | null)[] = [];
  const waiting = inChunks(changes);
  for (let chunk = waiting.shift(); chunk; chunk = waiting.shift()) {
    options.beforeChunk?.(results.length + chunk.length);
    let answer: string;
    try {
      answer = await post(chunk, options);
    } catch (error) {
      if (httpStatusOf(error) !== BODY_TOO_LARGE || chunk.length === 1) throw requestFailure(error, results);
      const middle = Math.ceil(chunk.length / 2);
      waiting.unshift(chunk.slice(0, middle), chunk.slice(middle));
      continue;
    }
    const answered = pairResults(chunk, answer);
    const firstIndex = results.length;
    results.push(...answered);
    options.onChunkAnswered?.(firstIndex, answered);
  }
  return results;
}

interface PushLine {
  readonly change: PushChange;
  readonly text: string;
}

function inChunks(changes: readonly PushChange[]): PushLine[][] {
  const chunks: PushLine[][] = [];
  let length = 0;
  for (const change of changes) {
    const text = JSON.stringify(change);
    const chunk = chunks.at(-1);
    if (chunk && chunk.length < BREVAN_PUSH_CHUNK_SIZE && length + text.length <= MAX_BODY_LENGTH) {
      chunk.push({ change, text });
      length += text.length;
    } else {
      chunks.push([{ change, text }]);
      length = text.length;
    }
  }
  return chunks;
}

async function post(
  lines: readonly PushLine[],
  { orgId, signal, expectSubject }: BrevanPushOptions,
): Promise<string> {
  lastSentAt = Date.now();
  const { data } = await apiClient.post<string>(PUSH_PATH, lines.map(({ text }) => text).join('\n'), {
    headers: { 'Content-Type': 'application/x-ndjson' },
    responseType: 'text',
    transformResponse: (body) => body,
    brevanOrgId: orgId,
    noRetry: true,
    signal,
    expectSubject,
  });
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
  return status === undefined || status === 401 || isRefusalOfOne(error)
    ? error
    : new BrevanPushRequestError({ status });
}

export const isRefusalOfOne = (error: unknown): boolean => REFUSALS_OF_ONE.includes(httpStatusOf(error));

function pairResults(lines: readonly PushLine[], answer: string): (PushResult | null)[] {
  const results = readResultLines(answer);
  return lines.map(({ change: { t, id } }, index) => {
    const result = results[index];
    return result && isSameText(result.t, t) && isSameText(result.id, id) ? result : null;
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
