/*
 * Drives the death recorder through a bare event emitter and a real file in a fresh temporary
 * directory, so no application runs. Deaths are emitted as events after `install` has attached the
 * listeners, and a test then reads either the file or what `flush` returns. The emitter and the
 * file path are shared variables that are renewed before each test.
 */
import { EventEmitter } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { ProcessGoneRecord } from './contract';
import type { App } from './framework/types';
import { installProcessGoneReporting, PENDING_FILE_NAME } from './processGone';

let dir: string;
let pendingFile: string;
let app: EventEmitter;

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'process-gone-'));
  pendingFile = path.join(dir, PENDING_FILE_NAME);
  app = new EventEmitter();
});
afterEach(() => fs.rmSync(dir, { recursive: true, force: true }));

function install(platform = 'linux') {
  const emitted: ProcessGoneRecord[] = [];
  const emit = (record: ProcessGoneRecord) => void emitted.push(record);
  return {
    emitted,
    ...installProcessGoneReporting({ app: app as unknown as App, pendingFile, fs, emit, platform }),
  };
}
/**
 * The empty objects fill the event and page positions; the listener reads the details from the
 * third argument.
 */
const pageDied = (reason?: string, exitCode?: number) =>
  app.emit('render-process-gone', {}, {}, { reason, exitCode });
const childDied = (details: object) => app.emit('child-process-gone', {}, details);

it('writes a death at once and hands it to the next run once, in bounded words', () => {
  install();
  pageDied('r'.repeat(150));
  childDied({ type: 'Utility', reason: 'crashed', exitCode: 139, name: 'brevan-db' });
  const records = [
    { kind: 'renderer', reason: 'r'.repeat(100), exitCode: null },
    {
      kind: 'child',
      processType: 'Utility',
      reason: 'crashed',
      exitCode: 139,
      serviceName: null,
      name: 'brevan-db',
    },
  ];
  expect(JSON.parse(fs.readFileSync(pendingFile, 'utf8'))).toEqual(records);

  // A new emitter over the same file acts as the next run; the first recorder stays on the old
  // one.
  app = new EventEmitter();
  const next = install();
  expect(next.flush()).toEqual(records);
  expect(next.emitted).toEqual(records);
  expect(fs.existsSync(pendingFile)).toBe(false);
  expect(next.flush()).toEqual([]);
});

it('keeps the newest twenty, also after an unusable file', () => {
  // Valid JSON but not an array, so it counts as no records and the first death overwrites it.
  fs.writeFileSync(pendingFile, '{"kind":"renderer"}');
  const { flush } = install();
  // Of the exit codes 1 to 21 the oldest is cut off, which leaves 2 to 21.
  for (let exitCode = 1; exitCode <= 21; exitCode += 1) pageDied('crashed', exitCode);
  expect(flush().map((record) => record.exitCode)).toEqual(
    Array.from({ length: 20 }, (_, index) => index + 2),
  );
});

// Windows codes are compared unsigned: -1073741510 becomes 0xc000013a, a listed termination. A
// missing code proves no termination, so that death is kept.
it.each([
  ['win32', -1073741510, false],
  ['win32', -1073740972, false],
  ['win32', 1, false],
  ['win32', 3, true],
  ['win32', 15, true],
  ['darwin', 15, false],
  ['linux', 9, true],
  ['linux', undefined, true],
])('on %s tells whether a process killed with %s ended by a fault: %s', (platform, exitCode, recorded) => {
  const { flush } = install(platform);
  pageDied('killed', exitCode);
  expect(flush()).toHaveLength(recorded ? 1 : 0);
});

it('records only faults once the application is quitting', () => {
  const { flush } = install();
  app.emit('before-quit');
  // Signal 9 would be recorded on Linux otherwise, so only the quitting state drops it.
  pageDied('killed', 9);
  pageDied('oom', 9);
  expect(flush()).toEqual([{ kind: 'renderer', reason: 'oom', exitCode: 9 }]);
});

it('drops terminations that an earlier version has recorded', () => {
  // Written directly, because the recorder would refuse this death; only the filter in `flush` can
  // drop it.
  fs.writeFileSync(pendingFile, JSON.stringify([{ kind: 'renderer', reason: 'killed', exitCode: 1 }]));
  expect(install('win32').flush()).toEqual([]);
  expect(fs.existsSync(pendingFile)).toBe(false);
});
