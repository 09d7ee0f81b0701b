/*
 * Starts the practice server several times on one file and checks what outlives a stop. Every test
 * gets a temporary folder of its own, and the starts within a test share the file in it, so state
 * passes from one server to the next through the disk alone. Each server has to be stopped before
 * the next one starts, because stopping finishes the outstanding work and saves. The other test
 * puts a damaged file in place before the start.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type PracticeServer, startPracticeServer } from './startPracticeServer';
import { SessionStatus, ValidationStatus } from './store/optionSets';

const SESSIONS = 'kvt_encounterassignment';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/**
 * Port 0 lets the system choose a free port; the file is what ties one start to the next.
 */
const start = () => startPracticeServer({ port: 0, keepIn: join(folder, 'world') });
const row = (server: PracticeServer, name: string) =>
  server.control.row('north', SESSIONS, server.ids[name] ?? '');
const change = (server: PracticeServer, name: string, values: Record<string, unknown>) =>
  server.control.changeRow('north', SESSIONS, server.ids[name] ?? '', values);
/**
 * Compares local calendar days through the present Date, so under the faked clock it means the
 * later day.
 */
const isToday = (date: unknown) => new Date(String(date)).toDateString() === new Date().toDateString();

it('goes on after the next start, and on a later day with sessions for it', async () => {
  const first = await start();
  const submitted = change(first, 'session-today-1300', { statuscode: 'Submitted' });
  // Its verdict would come after the end.
  change(first, 'session-today-1500', { statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Pending' });
  // Stopping finishes the outstanding verdict before it saves, which is why the second server
  // finds the 15:00 session passed and not pending.
  await first.stop();

  const second = await start();
  expect(row(second, 'session-today-1300')).toEqual(submitted);
  expect(row(second, 'session-today-1500')).toMatchObject({ kvt_validationstatus: ValidationStatus.passed });
  const later = change(second, 'session-today-1500', { statuscode: 'Submitted' });
  // Versions must go on rising after a restart; if the count began again, a new change could look
  // older than a stored one.
  expect(Number(later?.version)).toBeGreaterThan(Number(submitted?.version));
  await second.stop();

  // Only Date is faked, so timers and the network go on working. Five days later the kept day is
  // no longer today, and the start adds sessions for the new day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 86_400_000 });
  const third = await start();
  expect(row(third, 'session-today-1300')).toEqual(submitted);
  const todays = third.control
    .rows('north', SESSIONS)
    .filter(({ kvt_periodstart }) => isToday(kvt_periodstart));
  // The sessions changed earlier lie five days back, so the two found today are new and still
  // scheduled.
  expect(todays.map(({ statuscode }) => statuscode)).toEqual([
    SessionStatus.scheduled,
    SessionStatus.scheduled,
  ]);
  await third.stop();
});

it('begins anew when the file is damaged', async () => {
  writeFileSync(join(folder, 'world'), 'half a fi');
  // Keeps the expected warning out of the test output and lets the test check that it was given.
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const server = await start();
  expect(row(server, 'session-today-1300')).toMatchObject({ statuscode: SessionStatus.scheduled });
  expect(warning).toHaveBeenCalled();
  await server.stop();
  warning.mockRestore();
});
