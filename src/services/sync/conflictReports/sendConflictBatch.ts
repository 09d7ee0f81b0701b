// Sends one batch of resolved conflicts and sorts its rows by what the server said to each.

import { AccessTokenUnavailableError, SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { httpStatusOf } from '../../http/requestErrors';
import { getHeaderValue, parseRetryAfterMs } from '../../http/retryAfter';
import { type PlatformPost, postToPlatform } from '../push/platform/postToPlatform';
import type { SyncConflictItem } from './syncConflictRowFits';

/**
 * Lists of row ids by what is to happen to them. An id that is in no list was not sent, because
 * the upload stopped first; its row stays as it is.
 */
export interface ConflictBatchOutcome {
  delivered: string[];
  /** Refused for good. */
  invalid: string[];
  retry: string[];
  /** Too large to be sent at all. */
  dropped: string[];
  retryAfterMs: number;
  /** Further batches wait for the next upload. */
  stops: boolean;
}

const PATH = '/api/v1/pull/sync-conflicts';
const DELIVERED_STATUSES: readonly unknown[] = ['recorded', 'already_recorded'];

/**
 * Makes new arrays on each call, which lets `sortByStatus` push into its outcome without touching
 * another one.
 */
export const outcomeOf = (part: Partial<ConflictBatchOutcome> = {}): ConflictBatchOutcome => ({
  delivered: [],
  invalid: [],
  retry: [],
  dropped: [],
  retryAfterMs: 0,
  stops: false,
  ...part,
});

/**
 * The longer wait wins, and one outcome that stops makes the sum stop.
 */
export const mergeOutcomes = (a: ConflictBatchOutcome, b: ConflictBatchOutcome): ConflictBatchOutcome => ({
  delivered: [...a.delivered, ...b.delivered],
  invalid: [...a.invalid, ...b.invalid],
  retry: [...a.retry, ...b.retry],
  dropped: [...a.dropped, ...b.dropped],
  retryAfterMs: Math.max(a.retryAfterMs, b.retryAfterMs),
  stops: a.stops || b.stops,
});

/**
 * Turns answers and most errors into an outcome. Only a 200 is read row by row; any other success
 * puts the whole batch up for retry.
 */
export async function sendConflictBatch(
  items: readonly SyncConflictItem[],
  post: PlatformPost,
): Promise<ConflictBatchOutcome> {
  const ids = items.map(({ id }) => id);
  try {
    const { status, data } = await postToPlatform(PATH, { conflicts: items }, post);
    return status === 200 ? sortByStatus(ids, data) : outcomeOf({ retry: ids, stops: true });
  } catch (error) {
    // Thrown on instead of being sorted as a retry, so the caller records nothing and the rows'
    // attempts don't grow.
    if (error instanceof SlotIdentityMismatchError) throw error;
    if (error instanceof AccessTokenUnavailableError) return outcomeOf({ retry: ids, stops: true });
    const response = (error as { response?: { data?: unknown; headers?: unknown } }).response;
    const status = httpStatusOf(error);
    if (status === 413) return sendInHalves(items, post);
    if (status === 400) return outcomeOf({ invalid: ids });
    // Only this code makes a 403 final for the rows. Any other 403 falls through to the retry
    // below.
    if (status === 403 && codeOf(response?.data) === 'sync_conflict_refused') {
      return outcomeOf({ invalid: ids, stops: true });
    }
    const retryAfter = getHeaderValue(response?.headers, 'Retry-After');
    const retryAfterMs = parseRetryAfterMs(retryAfter, { parser: 'number', fallbackMs: 0 });
    return outcomeOf({ retry: ids, retryAfterMs, stops: true });
  }
}

/**
 * Splits until the server accepts a part or a single row is refused, which is then dropped. Three
 * rows become two and one, and the two become one and one.
 */
async function sendInHalves(
  items: readonly SyncConflictItem[],
  post: PlatformPost,
): Promise<ConflictBatchOutcome> {
  if (items.length === 1) return outcomeOf({ dropped: items.map(({ id }) => id) });
  const middle = Math.ceil(items.length / 2);
  const first = await sendConflictBatch(items.slice(0, middle), post);
  // When the first half says stop, the second is not sent and its ids appear in no list.
  return first.stops ? first : mergeOutcomes(first, await sendConflictBatch(items.slice(middle), post));
}

/**
 * Matches the results to the rows by id in lower case. A row that the answer doesn't mention, or
 * gives an unknown status, is retried; an answer without a results array makes the whole batch
 * wait.
 */
function sortByStatus(ids: readonly string[], answer: unknown): ConflictBatchOutcome {
  const results = (answer as { results?: unknown } | null)?.results;
  if (!Array.isArray(results)) return outcomeOf({ retry: [...ids], stops: true });
  const statuses = new Map(results.map((result) => [String(result?.id).toLowerCase(), result?.status]));
  const outcome = outcomeOf();
  for (const id of ids) {
    const status = statuses.get(id.toLowerCase());
    if (DELIVERED_STATUSES.includes(status)) outcome.delivered.push(id);
    else if (status === 'invalid') outcome.invalid.push(id);
    else outcome.retry.push(id);
  }
  return outcome;
}

const codeOf = (body: unknown): unknown => (body as { code?: unknown } | null)?.code;
