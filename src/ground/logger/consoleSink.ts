// Prints every record as one console entry, its values unformatted, so that the console renders objects and errors
// itself. Error reporting keeps console output as breadcrumbs: it is scrubbed like everything that leaves the device.
import { withoutPhiFields } from '../reporting/isPhiFieldName';
import { scrubText, scrubValue } from '../reporting/scrubValue';
import { BREADCRUMB_ONLY_KEY, type LogRecord, type LogSink, positionalArgs } from './logRecord';
import { slimRequestError } from './slimRequestError';

export const consoleSink: LogSink = {
  write(record) {
    const channel = consoleChannel(record);
    console[channel](...consoleParts(record));
  },
};

function consoleChannel({ level, context }: LogRecord): 'log' | 'warn' | 'error' {
  if (level === 'error') return 'error';
  return level === 'warn' && context?.[BREADCRUMB_ONLY_KEY] !== true ? 'warn' : 'log';
}

function consoleParts({ category, message, context, error }: LogRecord): unknown[] {
  const positional = positionalArgs(context);
  const parts: unknown[] = [`[${category}]`, scrubText(message), ...scrubValue(positional ?? [])];

  const facts = withoutPhiFields({ ...context });
  delete facts[BREADCRUMB_ONLY_KEY];
  if (positional) delete facts.args;
  if (Object.keys(facts).length > 0) parts.push(scrubValue(facts));

  if (error) parts.push(scrubValue(slimRequestError(error)));
  return parts;
}
