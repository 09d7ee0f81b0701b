// The one logging facility of the interface. Each module takes a child named after itself; every call becomes
// one record for all sinks. Logging never fails towards its caller.
import { consoleSink } from './consoleSink';
import {
  BREADCRUMB_ONLY,
  LOG_LEVEL_RANKS,
  type LogContext,
  type LogLevel,
  type LogRecord,
  type LogSink,
} from './logRecord';
import { slimRequestError } from './slimRequestError';

const LOG_LEVEL_KEY = 'brevan.logLevel';
const DEFAULT_LEVEL: LogLevel = 'warn';

type LogCall = (message: string, ...values: unknown[]) => void;

export interface Logger {
  readonly debug: LogCall;
  readonly info: LogCall;
  readonly warn: LogCall;
  /** An expected warning that asks nobody to act: it is reported as a breadcrumb and an info line only. */
  readonly note: LogCall;
  readonly error: LogCall;
  /** PascalCase for classes, stores and screens, camelCase for services and query modules. */
  child(name: string): Logger;
}

const minLevel = readMinLevel();
let sinks: readonly LogSink[] = [consoleSink];

/** Sinks are never removed. A record on its way keeps going through the list it started with. */
export function addLogSink(sink: LogSink): void {
  sinks = [...sinks, sink];
}

/** Whether records of the level go anywhere: saves the making of many texts that nobody reads. */
export const isLevelLogged = (level: LogLevel): boolean =>
  LOG_LEVEL_RANKS[level] >= LOG_LEVEL_RANKS[minLevel];

export const logger: Logger = createLogger('app');

function createLogger(category: string): Logger {
  const at =
    (level: LogLevel): LogCall =>
    (message, ...values) =>
      log(level, category, message, values);
  return {
    debug: at('debug'),
    info: at('info'),
    warn: at('warn'),
    note: (message, ...values) => log('warn', category, message, [...values, BREADCRUMB_ONLY]),
    error: at('error'),
    child: (name) => createLogger(`${category}/${name}`),
  };
}

function log(level: LogLevel, category: string, message: string, values: readonly unknown[]): void {
  if (!isLevelLogged(level)) return;
  const record: LogRecord = {
    timestamp: Date.now(),
    level,
    category,
    message,
    ...splitValues(values),
  };
  for (const sink of sinks) {
    try {
      sink.write(record);
    } catch {
      // A failing sink must neither reach the caller nor keep the record from the sinks after it.
    }
  }
}

function splitValues(values: readonly unknown[]): Pick<LogRecord, 'context' | 'error'> {
  let error: Error | undefined;
  const context: LogContext = {};
  const args: unknown[] = [];
  for (const value of values) {
    if (!error && value instanceof Error) error = value;
    else if (typeof value === 'object' && value !== null && !Array.isArray(value))
      mergeFields(context, value);
    else args.push(value);
  }
  if (args.length > 0) context.args = args;
  return {
    ...(Object.keys(context).length > 0 && { context }),
    ...(error && { error }),
  };
}

/** The sinks slim only the record's error; a failed request among the other values is slimmed here. */
function mergeFields(context: LogContext, value: object): void {
  for (const [key, field] of Object.entries(slimRequestError(value))) context[key] = slimRequestError(field);
}

function readMinLevel(): LogLevel {
  try {
    const stored = globalThis.localStorage?.getItem(LOG_LEVEL_KEY);
    return stored && Object.hasOwn(LOG_LEVEL_RANKS, stored) ? (stored as LogLevel) : DEFAULT_LEVEL;
  } catch {
    return DEFAULT_LEVEL;
  }
}
