/*
 * Drives the logger through a recording sink and the console, and checks which calls pass the
 * level, how their values are sorted into a record and how expected warnings are printed. Each
 * test loads a fresh copy of the logger, since the module reads its level once on loading and
 * never lets go of a sink. The console is silenced throughout because the console sink is there
 * from the start.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import type { LogRecord } from './logRecord';

const page = installBrowserGlobals();

/**
 * The level has to be stored before the import, as a later change would not be seen.
 */
async function loadLogger(storedLevel?: string) {
  vi.resetModules();
  if (storedLevel !== undefined) page.localStorage.setItem('brevan.logLevel', storedLevel);
  const { addLogSink, logger } = await import('./logger');
  const records: LogRecord[] = [];
  // The broken sink is added before the recording one, so records arrive only if its exception is
  // swallowed.
  addLogSink({
    write() {
      throw new Error('this sink is broken');
    },
  });
  addLogSink({ write: (record) => records.push(record) });
  return { logger, records };
}

beforeEach(() => {
  page.reset();
  for (const channel of ['log', 'warn', 'error'] as const) vi.spyOn(console, channel).mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

// "Info" fails because case matters, and "toString" because only own keys of the rank table count,
// not inherited ones. Both fall back to "warn".
test.each([
  [undefined, ['warn', 'error']],
  ['debug', ['debug', 'info', 'warn', 'error']],
  ['Info', ['warn', 'error']],
  ['toString', ['warn', 'error']],
])('with the stored level %s, %j reach the sinks, past a broken one', async (stored, levels) => {
  const { logger, records } = await loadLogger(stored);
  for (const level of ['debug', 'info', 'warn', 'error'] as const) logger[level]('x');
  expect(records.map(({ level }) => level)).toEqual(levels);
});

test('sorts the values of a call into error, facts and positional values', async () => {
  const { logger, records } = await loadLogger();
  const first = new Error('first');
  const second = Object.assign(new Error('second'), { code: 'E2' });
  const log = logger.child('AuthStore').child('pin');
  log.warn('mixed', first, { attempt: 1 }, 3, second);
  log.warn('bare');
  log.warn('empty', {});

  expect(records[0]).toMatchObject({ category: 'app/AuthStore/pin', message: 'mixed', error: first });
  // The first error becomes the record's `error`. The second is merged as fields, and only its
  // enumerable `code` gets across; its message is lost.
  expect(records[0]?.context).toEqual({ attempt: 1, code: 'E2', args: [3] });
  // The key itself must be absent, not merely undefined.
  expect(records[1]).not.toHaveProperty('context');
  expect(records[1]).not.toHaveProperty('error');
  expect(records[2]).not.toHaveProperty('context');
});

test('a note is the record of a warning that carries the marker of expected ones', async () => {
  const { logger, records } = await loadLogger();
  const { BREADCRUMB_ONLY } = await import('./logRecord');
  const error = new Error('offline');
  const log = logger.child('AuthStore');
  log.warn('later', error, 3, { ...BREADCRUMB_ONLY, attempt: 2 });
  log.note('later', error, 3, { attempt: 2 });
  // The two timestamps may differ, so they are taken off before the records are compared.
  const [{ timestamp: _, ...warning }, { timestamp: __, ...note }] = records as [LogRecord, LogRecord];
  expect(note).toEqual(warning);
  expect(note.context).toHaveProperty('sentryBreadcrumbOnly', true);
});

test('prints expected warnings on the ordinary channel, without their marker', async () => {
  const { logger } = await loadLogger();
  const { BREADCRUMB_ONLY } = await import('./logRecord');
  const error = new Error('offline');
  logger.warn('later', BREADCRUMB_ONLY, { attempt: 2 }, 'again', error);
  // Positional values come before the named fields and the error comes last, whatever their order
  // in the call.
  expect(console.log).toHaveBeenCalledExactlyOnceWith('[app]', 'later', 'again', { attempt: 2 }, error);
  logger.warn('now', BREADCRUMB_ONLY);
  // The marker was the whole context here, so no empty object is printed.
  expect(console.log).toHaveBeenLastCalledWith('[app]', 'now');
  expect(console.warn).not.toHaveBeenCalled();
});
