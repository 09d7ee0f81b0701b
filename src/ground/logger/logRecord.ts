// What one log call turns into, and the context keys that steer where it goes. Sinks share one record and
// never change it.

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';

export const LOG_LEVEL_RANKS: Record<LogLevel, number> = {
  debug: 10,
  info: 20,
  warn: 30,
  error: 40,
};

export type LogContext = Record<string, unknown>;

export interface LogRecord {
  /** Milliseconds since the Unix epoch. */
  readonly timestamp: number;
  readonly level: LogLevel;
  /** "app", "app/AuthStore", "app/AuthStore/pin". */
  readonly category: string;
  readonly message: string;
  readonly context?: Readonly<LogContext>;
  readonly error?: Error;
}

export interface LogSink {
  write(record: LogRecord): void;
}

/** Context key of an expected, non-actionable warning: reported as a breadcrumb and an info line only. */
export const BREADCRUMB_ONLY_KEY = 'sentryBreadcrumbOnly';

/** What `Logger.note` adds. Pass it to `warn` by hand where a warning is expected only in some cases. */
export const BREADCRUMB_ONLY: Readonly<LogContext> = {
  [BREADCRUMB_ONLY_KEY]: true,
};

/** The values of a call that carried no field names of their own. */
export function positionalArgs(context: Readonly<LogContext> | undefined): readonly unknown[] | undefined {
  const args = context?.args;
  return Array.isArray(args) ? args : undefined;
}
