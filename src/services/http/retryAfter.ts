// Reads how long a server asks to wait. Only seconds are understood; a date gives the fallback.

export interface HeaderSet {
  get?: unknown;
  [name: string]: unknown;
}

export interface RetryAfterOptions {
  /** "int-positive": the leading whole number. "number": the whole text, fractions allowed. */
  parser: 'int-positive' | 'number';
  fallbackMs?: number | null;
}

/** Looked up without regard to case; null when absent. */
export function getHeaderValue(headers: unknown, name: string): string | null {
  if (typeof headers !== 'object' || headers === null) return null;
  const { get } = headers as HeaderSet;
  const value =
    typeof get === 'function'
      ? get.call(headers, name)
      : Object.entries(headers).find(([key]) => key.toLowerCase() === name.toLowerCase())?.[1];
  return value === undefined || value === null ? null : String(value);
}

export function parseRetryAfterMs(
  value: string | null | undefined,
  options: RetryAfterOptions & { fallbackMs: number },
): number;
export function parseRetryAfterMs(
  value: string | null | undefined,
  options: RetryAfterOptions,
): number | null;
export function parseRetryAfterMs(
  value: string | null | undefined,
  { parser, fallbackMs = null }: RetryAfterOptions,
): number | null {
  if (!value) return fallbackMs;
  const seconds = parser === 'number' ? Number(value) : Number.parseInt(value, 10);
  return seconds > 0 && Number.isFinite(seconds) ? seconds * 1000 : fallbackMs;
}
