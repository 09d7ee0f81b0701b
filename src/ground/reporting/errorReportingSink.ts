// Carries log records to error reporting: every record as a structured log line and, by level and content, as a
// breadcrumb, an exception event or a message event. Everything is scrubbed first.

import { isOutOfSpace, isSqlTimeout } from '../logger/failureShapes';
import { errorCodeName, logFingerprint } from '../logger/logFingerprint';
import {
  BREADCRUMB_ONLY_KEY,
  type LogContext,
  type LogRecord,
  type LogSink,
  positionalArgs,
} from '../logger/logRecord';
import { slimRequestError } from '../logger/slimRequestError';
import { errorReporter } from './errorReporter';
import { withoutPhiFields } from './isPhiFieldName';
import { ERROR_CLASS_KEY, ERROR_TYPE_KEY, GROUP_BY_ORGANIZATION_KEY, ROUTING_KEYS } from './reportRouting';
import { scrubText, scrubValue } from './scrubValue';
import { errorTypeTag } from './tagValues';

export const errorReportingSink: LogSink = {
  write(record) {
    const { level, category } = record;
    const message = scrubText(record.message);
    // A record without context gets an empty one, so the lookups below need no checks.
    const context: LogContext = scrubValue(record.context ?? {});
    const error = scrubValue(record.error);

    // A type named by the caller wins over the one derived from the error.
    const typeTag = errorTypeTag(context[ERROR_TYPE_KEY] ?? errorCodeName(error));
    const attributes = { category, ...forwardedFields(context) };
    const words = positionalWords(context);
    const line = logLine(category, message, words, error);
    const isExpected = context[BREADCRUMB_ONLY_KEY] === true;

    if (level === 'warn' || level === 'error') {
      const data = error ? { ...attributes, error: slimRequestError(error) } : attributes;
      // A local limit silences warnings and errors alike, while the expected marker silences
      // warnings only: an expected error is still captured.
      if (isLocalLimit(message, words, error) || (level === 'warn' && isExpected)) {
        errorReporter.addLogBreadcrumb(line, { ...data, ...typeTag });
      } else if (level === 'error') {
        // Without an error object one is made from the message, so there is still an exception to
        // send.
        const exception = error ? slimRequestError(error) : new Error(message);
        // An undefined fingerprint leaves the grouping to the service.
        errorReporter.captureException(exception, attributes, organizationFingerprint(context), typeTag);
      } else {
        const errorClass = context[ERROR_CLASS_KEY];
        const fingerprint = logFingerprint(
          category,
          message,
          error,
          typeof errorClass === 'string' ? errorClass : undefined,
        );
        errorReporter.captureMessage(line, 'warning', data, fingerprint, typeTag);
      }
    }
    // Runs for every level and after either outcome above, so a silenced record can still be found
    // in the log.
    errorReporter.captureLog(isExpected ? 'info' : level, line, { ...attributes, ...typeTag });
  },
};

function forwardedFields(context: LogContext): LogContext {
  const fields = withoutPhiFields(context);
  // Deletes from the copy that `withoutPhiFields` returns. The context keeps its routing keys,
  // which `write` still reads afterwards.
  for (const key of ROUTING_KEYS) delete fields[key];
  return fields;
}

/** Values without a name that can be read as words; objects stay out of the line. */
function positionalWords(context: LogContext): string[] {
  // Null goes with the objects because its type is `object`; false and 0 stay as words.
  return (positionalArgs(context) ?? [])
    .filter((value) => value !== undefined && typeof value !== 'object')
    .map(String)
    .filter((word) => word !== '');
}

function logLine(
  category: string,
  message: string,
  words: readonly string[],
  error: LogRecord['error'],
): string {
  // Category `app/Sync`, message `save failed` and words `notes`, `3` give `[app/Sync] save failed
  // notes 3`.
  const line = [`[${category}] ${message}`, ...words].join(' ');
  return error ? `${line} — ${error.name}: ${error.message}` : line;
}

/** A full disk or a slow database is a matter of the device: it raises no issue. */
function isLocalLimit(message: string, words: readonly string[], error: LogRecord['error']): boolean {
  // Error and words are tested for both limits, the message only for the timeout.
  return [error, ...words].some(isOutOfSpace) || [error, message, ...words].some(isSqlTimeout);
}

/**
 * Key `dropped` and organization `north` give `['dropped', 'north']`, hence one issue per
 * organization. Without a key there is no fingerprint of its own.
 */
function organizationFingerprint(context: LogContext): string[] | undefined {
  const groupKey = context[GROUP_BY_ORGANIZATION_KEY];
  return typeof groupKey === 'string' ? [groupKey, errorReporter.getOrganization()] : undefined;
}
