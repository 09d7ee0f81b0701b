// Reads an answer of newline-delimited JSON while it arrives and hands out each line at once. The caller paces the
// reading, so that never more than one piece of the answer and one unfinished line are in memory.
import { isFilterPage } from '../../shared/calls/gatewayError';
import { classifyServerCode, type ServerCode } from './serverCodes';

const MAX_LINE_LENGTH = 5_000_000;
/** Their bodies say why the server refused. */
const EXPLAINED_STATUSES: readonly number[] = [403, 404];

/** Counters that callers log beside their own timings. */
export interface StreamStats {
  /** Pieces of the body received. */
  events: number;
  /** Time spent on received pieces, the caller's waits included. */
  pumpMs: number;
  /** Time between the end of one piece and the arrival of the next. */
  idleMs: number;
  chars: number;
}

export interface NdjsonStreamOptions {
  url: string;
  /** Every header of the request; none is added. */
  headers: Record<string, string>;
  /** Receives the headers once `onLine` has taken the first line, which tells whose answer it is. */
  onHeaders?: (headers: Headers) => void;
  /** Receives each line, trimmed and never empty. */
  onLine: (line: string) => void;
  /** Called after each line; the next one waits for the promise. */
  backpressure?: () => Promise<unknown> | null | undefined;
  signal?: AbortSignal;
  /** Budget of the whole call, waits for the caller included. */
  timeoutMs?: number;
  /** How long nothing may arrive; the caller's own waits don't count. */
  maxSilenceMs?: number;
  stats?: StreamStats;
  /** An answer without any line is a failure. */
  requireLines?: boolean;
  /** For platforms whose network layer would keep the growing body in memory; the page reads it as it arrives. */
  spoolToFile?: boolean;
}

/** What a refused stream fails with. */
export interface StreamRequestError extends Error {
  httpStatus: number;
  serverCode?: ServerCode;
}

export class NotNdjsonResponseError extends Error {
  override readonly name = 'NotNdjsonResponseError';

  constructor() {
    super('the pull was answered with a body that is not NDJSON');
  }
}

export function createStreamStats(): StreamStats {
  return { events: 0, pumpMs: 0, idleMs: 0, chars: 0 };
}

export async function ndjsonStream(options: NdjsonStreamOptions): Promise<void> {
  const { signal, timeoutMs } = options;
  const giveUp = new AbortController();
  const stop = () => giveUp.abort();
  signal?.addEventListener('abort', stop);
  if (signal?.aborted) stop();
  const timer = timeoutMs ? setTimeout(stop, timeoutMs) : undefined;
  const interruption = () =>
    signal?.aborted
      ? Object.assign(new Error('NDJSON stream aborted'), { name: 'AbortError' })
      : new Error(`ndjson timeout @ ${withoutQuery(options.url)}`);
  try {
    await new StreamReader(options, giveUp, interruption).read();
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', stop);
    stop();
  }
}

class StreamReader {
  private unfinishedLine = '';
  private lineCount = 0;
  private answerHeaders = new Headers();
  private readonly stopped: AbortSignal;

  constructor(
    private readonly options: NdjsonStreamOptions,
    private readonly giveUp: AbortController,
    private readonly interruption: () => Error,
  ) {
    this.stopped = giveUp.signal;
  }

  async read(): Promise<void> {
    this.throwIfStopped();
    const { url, headers, stats = createStreamStats(), requireLines } = this.options;
    // A proxy's copy of an earlier answer would bring old rows back, and miss new ones.
    const request = fetch(url, { headers, signal: this.stopped, cache: 'no-store' });
    const response = await this.unlessSilent(request);
    if (!response.ok) throw await this.requestError(response);
    // The page of a network's sign-in.
    if (response.headers.get('Content-Type')?.includes('html')) throw new NotNdjsonResponseError();
    this.answerHeaders = response.headers;
    if (!response.body) throw new Error(`ndjson network error @ ${withoutQuery(url)}`);

    const reader = response.body.getReader();
    const decoder = new TextDecoder();
    let idleSince: number | null = null;
    for (;;) {
      const { done, value } = await this.unlessSilent(reader.read());
      const startMs = performance.now();
      if (idleSince !== null) stats.idleMs += startMs - idleSince;
      const text = decoder.decode(value, { stream: !done });
      if (!done) stats.events += 1;
      stats.chars += text.length;
      await this.takeText(text);
      if (done) await this.deliver(this.unfinishedLine);
      idleSince = performance.now();
      stats.pumpMs += idleSince - startMs;
      if (done) break;
    }
    if (requireLines && this.lineCount === 0) throw new NotNdjsonResponseError();
  }

  private async takeText(text: string): Promise<void> {
    let searchFrom = this.unfinishedLine.length;
    const pending = this.unfinishedLine + text;
    let lineStart = 0;
    for (;;) {
      const lineEnd = pending.indexOf('\n', searchFrom);
      if (lineEnd < 0) break;
      await this.deliver(pending.slice(lineStart, lineEnd));
      lineStart = lineEnd + 1;
      searchFrom = lineStart;
    }
    this.unfinishedLine = pending.slice(lineStart);
    if (this.unfinishedLine.length > MAX_LINE_LENGTH) {
      throw new Error('ndjson stream exceeded max response size');
    }
  }

  private async deliver(text: string): Promise<void> {
    const line = text.trim();
    if (!line) return;
    this.lineCount += 1;
    this.options.onLine(line);
    if (this.lineCount === 1) this.options.onHeaders?.(this.answerHeaders);
    const wait = this.options.backpressure?.();
    if (wait) await this.unlessStopped(wait);
    this.throwIfStopped();
  }

  private async requestError(response: Response): Promise<Error | StreamRequestError> {
    const { status } = response;
    const isExplained = EXPLAINED_STATUSES.includes(status);
    const body = isExplained ? await this.unlessStopped(response.text().catch(() => '')) : '';
    const serverCode = classifyServerCode(status, body);
    const error = new Error(`ndjson request failed: HTTP ${status}`);
    if (isFilterPage(status, body)) return error;
    return Object.assign(error, { httpStatus: status, ...(serverCode && { serverCode }) });
  }

  private throwIfStopped(): void {
    if (this.stopped.aborted) throw this.interruption();
  }

  /** A proxy may hold a connection open for good on which nothing comes any more. */
  private async unlessSilent<T>(arrival: Promise<T>): Promise<T> {
    const { maxSilenceMs } = this.options;
    const timer = maxSilenceMs && setTimeout(() => this.giveUp.abort(), maxSilenceMs);
    try {
      return await this.unlessStopped(arrival);
    } finally {
      clearTimeout(timer);
    }
  }

  /** The promise, unless the stream is given up first. A failure of its own stays as it is. */
  private async unlessStopped<T>(promise: Promise<T>): Promise<T> {
    let stop: () => void = () => undefined;
    const stopping = new Promise<never>((_, reject) => {
      stop = () => reject(this.interruption());
    });
    this.stopped.addEventListener('abort', stop);
    if (this.stopped.aborted) stop();
    try {
      return await Promise.race([promise, stopping]);
    } catch (error) {
      this.throwIfStopped();
      throw error;
    } finally {
      this.stopped.removeEventListener('abort', stop);
    }
  }
}

/** Tokens and filters stand in the query; no log may see them. */
function withoutQuery(url: string): string {
  return url.split('?')[0] ?? url;
}
