// Which failed requests are worth sending again, and after what time.
import axios, { type AxiosError, type InternalAxiosRequestConfig } from 'axios';
import { getHeaderValue, parseRetryAfterMs } from './retryAfter';

const MAX_RETRIES = 3;
const BASE_DELAY_MS = 1_000;
const MAX_DELAY_MS = 30_000;
/** A server under maintenance asks for hours: whoever waits for the answer is told instead, and tries again later. */
const LONGEST_WAIT_MS = 60_000;

/** Sending them twice has the effect of sending them once. */
const REPEATABLE_METHODS: readonly unknown[] = ['get', 'head', 'options', 'put', 'delete'];
const PASSING_STATUSES: readonly number[] = [408, 500, 502, 503, 504];
const TOO_MANY_REQUESTS = 429;

/** Null when the request isn't sent again. */
export function retryDelayMs(
  error: AxiosError,
  request: InternalAxiosRequestConfig,
  retriesMade: number,
): number | null {
  if (request.noRetry || retriesMade >= MAX_RETRIES || axios.isCancel(error)) return null;
  if (error.response && !isPassing(error.response.status, request.method)) return null;
  const retryAfter = getHeaderValue(error.response?.headers, 'Retry-After');
  const jitter = 0.75 + Math.random() * 0.5;
  const backOff = Math.min(BASE_DELAY_MS * 2 ** retriesMade * jitter, MAX_DELAY_MS);
  const delayMs = parseRetryAfterMs(retryAfter, { parser: 'number', fallbackMs: backOff });
  return delayMs <= LONGEST_WAIT_MS ? delayMs : null;
}

/** Ends early when the signal aborts: the request that follows then fails as cancelled. */
export function waitUnlessAborted(ms: number, signal: InternalAxiosRequestConfig['signal']): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      signal?.removeEventListener?.('abort', end);
      resolve();
    };
    const timer = setTimeout(end, ms);
    signal?.addEventListener?.('abort', end);
    if (signal?.aborted) end();
  });
}

function isPassing(status: number, method = 'get'): boolean {
  if (status === TOO_MANY_REQUESTS) return true;
  return PASSING_STATUSES.includes(status) && REPEATABLE_METHODS.includes(method.toLowerCase());
}
