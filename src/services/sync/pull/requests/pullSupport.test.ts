/*
 * Checks the small parts that a pull leans on, without a server: the months window and scope
 * headers, the forward-only watermark, the stored progress of an unfinished pull, the gate that
 * slows the reader, and the handling of lines that can't be parsed. What is stored goes through
 * preferencesStorage under keys of the active account, so each case starts with cleared storage
 * and the same account. The roster switch lives in module state instead, which clearing the
 * storage does not touch. The gate and the line reader are created anew in the cases that use
 * them.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { SYNCED_TABLES } from '../../../../database/tables/syncedTables';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { setActiveAccount } from '../../../../ground/environment/environments';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { pullProgressKey, readPullProgress, writePullProgress } from '../pullProgress';
import { createWriteGate } from '../writes/createWriteGate';
import { createPullLineReader, UNREADABLE_LINE_MESSAGE } from './createPullLineReader';
import { readGlobalWatermark, resetGlobalWatermark, saveGlobalWatermark } from './globalWatermark';
import { pullScopeHeaders, setRosterScope, syncMonthsFor, withEpisodeScope } from './pullScope';

beforeEach(() => {
  page.reset();
  preferencesStorage.clearAll();
  setActiveAccount('production', 'production~jane');
});

/**
 * Writes the text as it is, past noteHistorySince, so that a month such as 2024-13 can be stored
 * too.
 */
const setFloor = (month: string) =>
  preferencesStorage.setString(envKey(STORAGE_KEYS.HISTORICAL_SYNC_FLOOR), month);

describe('the months window', () => {
  const now = new Date('2025-06-20T12:00:00Z');

  // Both ends of the window count. From June 2025 back to January is 5 months plus 1, which is 6
  // and fits the default, so null. December 2024 makes 7, which is raised to the least wider
  // window of 10. April 2024 makes 15 and stays. When a date and a history month are both known,
  // the older one decides; month 13 and an unreadable date count as unknown.
  it.each([
    ['2025-06-01T00:00:00.000Z', null, null],
    ['2025-01-31T23:59:59.000Z', null, null],
    ['2024-12-31T23:59:59.000Z', null, 10],
    ['2024-04-10T00:00:00.000Z', null, 15],
    [null, '2023-10', 21],
    ['2025-06-01T00:00:00.000Z', '2024-04', 15],
    ['2025-06-01T00:00:00.000Z', '2024-13', null],
    ['no date', null, null],
  ])('since %s with history to %s is %s', (since, floor, months) => {
    if (floor) setFloor(floor);
    expect(syncMonthsFor(since, now)).toBe(months);
  });

  // The work fails on purpose: the episode must leave the headers even then. The roster switch has
  // no such end and is turned off by hand, or it would leak into later cases.
  it('goes with the episode and the roster onto single reads, and nothing does otherwise', async () => {
    const failing = withEpisodeScope('episode', async () => {
      setRosterScope(true);
      expect(pullScopeHeaders()).toEqual({ SyncEpisode: 'episode', SyncRoster: '1' });
      throw new Error('cut');
    });
    await expect(failing).rejects.toThrow('cut');
    setRosterScope(false);
    expect(pullScopeHeaders()).toBeUndefined();
  });
});

it('moves the watermark forward only, unless everything is asked for again', async () => {
  const [earlier, later] = ['2025-01-01T00:00:00.000Z', '2025-01-02T00:00:00.000Z'];
  await saveGlobalWatermark(later);
  await saveGlobalWatermark(earlier);
  expect(readGlobalWatermark()).toBe(later);
  await resetGlobalWatermark();
  expect(readGlobalWatermark()).toBe('2000-01-01T00:00:00.000Z');
});

describe('the record of an unfinished pull', () => {
  const scope = { since: null, months: null, clientTables: SYNCED_TABLES.join(',') };
  const record = {
    ...scope,
    attempted: ['contact', 'account', 'annotation', 'msemr_goal'],
    unserved: ['annotation'],
    caughtUp: { contact: '2025-05-02T10:00:00.000Z', account: '2025-05-01T08:00:00.000Z' },
  };

  // Contact and account have caught up and annotation was not served, which leaves msemr_goal
  // pending. The older of the two times is the one up to which both are complete.
  it('says what is still to come and up to when the rest has', async () => {
    await writePullProgress(pullProgressKey(), record);
    expect(readPullProgress(pullProgressKey(), scope)).toEqual({
      ...record,
      serverFailed: [],
      pending: ['msemr_goal'],
      oldestCaughtUp: '2025-05-01T08:00:00.000Z',
    });
  });

  // A record counts only for the same question, with something left to pull and something already
  // caught up. In the third case contact has caught up and annotation is unserved, so nothing is
  // pending.
  it.each([
    ['another months window', record, { ...scope, months: 12 }],
    ['another list of tables', record, { ...scope, clientTables: 'contact' }],
    ['nothing left to pull', { ...record, attempted: ['contact', 'annotation'] }, scope],
    ['nothing caught up', { ...record, caughtUp: {} }, scope],
    ['a damaged record', { ...record, caughtUp: { contact: 5 } }, scope],
  ])('is ignored with %s', (_case, stored, asked) => {
    // Stored directly, so that the damaged record gets in as well.
    preferencesStorage.setObject(pullProgressKey(), stored);
    expect(readPullProgress(pullProgressKey(), asked)).toBeNull();
  });
});

// Three waiting writes don't stop the reader, five do. One settled leaves four, which is still too
// many; the second leaves three and lets it go on.
it('lets the reader on once fewer than four writes wait', async () => {
  const gate = createWriteGate();
  for (let i = 0; i < 3; i++) gate.queued();
  expect(gate.backpressure()).toBeUndefined();
  gate.queued();
  gate.queued();
  const released = vi.fn();
  const waiting = gate.backpressure()?.then(released);
  gate.settled();
  // Gives a promise that was released too early the chance to run its callback before the check.
  await Promise.resolve();
  expect(released).not.toHaveBeenCalled();
  gate.settled();
  await waiting;
  expect(released).toHaveBeenCalled();
});

describe('an unreadable line', () => {
  const tables = ['contact', 'account', 'msemr_goal'];

  // Contact was done before the broken line and stays free. Account is reported done after it, but
  // that no longer lifts the hold, since its rows may have been on that line.
  it('holds every table that was not done before it', () => {
    const reader = createPullLineReader(logger, tables, false);
    reader.noteDone('contact');
    expect(reader.read('{"t":"account"')).toBeNull();
    reader.noteDone('account');
    expect(tables.map(reader.isHeld)).toEqual([false, true, true]);
    // Account already has a failure of its own, which finish must not overwrite. With true the map
    // stays untouched and the error is returned instead.
    const failures = new Map([['account', 'disk is full']]);
    expect(reader.finish(failures, true)?.message).toBe(UNREADABLE_LINE_MESSAGE);
    expect(reader.finish(failures, false)).toBeNull();
    expect([...failures]).toEqual([
      ['account', 'disk is full'],
      ['msemr_goal', UNREADABLE_LINE_MESSAGE],
    ]);
  });

  // The text is valid JSON but an array, so it counts as no line. As the first line it means that
  // the answer is not a pull stream; after a line that names a table it merely holds the
  // unfinished ones.
  it('shows that a whole pull was answered by somebody else only as the first one', () => {
    const reader = createPullLineReader(logger, tables, true);
    expect(() => reader.read('[1,2]')).toThrow(expect.objectContaining({ name: 'NotNdjsonResponseError' }));
    const later = createPullLineReader(logger, tables, true);
    later.read('{"t":"contact","c":["id"]}');
    expect(later.read('[1,2]')).toBeNull();
    expect(later.isHeld('contact')).toBe(true);
  });
});
