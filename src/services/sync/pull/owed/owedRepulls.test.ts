/*
 * Checks the stored list of tables that are owed a full re-pull: how entries merge, how long a
 * failing table waits, and how a risen scope revision adds to it. The state lives in preferences
 * storage, which is emptied before each test, and the account is then set anew. Times are passed
 * in as arguments, so no test has to wait.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { setActiveAccount } from '../../../../ground/environment/environments';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import {
  clearOwedRepull,
  isRepullDue,
  loadOwedRepulls,
  owedRepullStatusText,
  owedRepulls,
  oweFullRepull,
  oweFullRepullIfNotOwed,
  recordRepullAttempt,
} from './owedRepulls';
import { noteScopeRevisions } from './scopeRevisions';

const MINUTE = 60_000;
/**
 * A function, so that the key is made during the test, after the account has been set.
 */
const owedKey = () => envKey(STORAGE_KEYS.PENDING_FULL_REPULL_TABLES);
/**
 * Without an awaited column, the table is owed for its rows.
 */
const entry = (table: string, awaitedColumn: string | null = null) => ({ table, awaitedColumn });

beforeEach(() => {
  page.reset();
  preferencesStorage.clearAll();
  setActiveAccount('production', 'production~jane');
});

describe('the owed set', () => {
  // The three calls start together and none may lose another's entry. For contact, suffix replaces
  // name; account stays owed for its rows although name comes later; the last call adds only
  // annotation, as contact is already owed.
  it('keeps its order and lets a later entry replace an earlier one, but not one that is owed for its rows', async () => {
    await Promise.all([
      oweFullRepull([entry('contact', 'name'), entry('account')]),
      oweFullRepull([entry('contact', 'suffix'), entry('account', 'name')]),
      oweFullRepullIfNotOwed([entry('contact'), entry('annotation')]),
    ]);
    expect(await loadOwedRepulls()).toEqual([
      entry('contact', 'suffix'),
      entry('account'),
      entry('annotation'),
    ]);
    await clearOwedRepull('account');
    expect(owedRepulls()).toEqual([entry('contact', 'suffix'), entry('annotation')]);
  });

  it('reads what earlier versions stored, and skips what makes no sense', () => {
    // A bare name and an object without a column both read as owed for the rows; the number and
    // the null are dropped.
    preferencesStorage.setString(owedKey(), '["contact", {"table":"account"}, {"table":5}, null]');
    expect(owedRepulls()).toEqual([entry('contact'), entry('account')]);
    preferencesStorage.setString(owedKey(), 'no json');
    expect(owedRepulls()).toEqual([]);
  });

  it('is not replaced while storage can not be read', async () => {
    await oweFullRepull([entry('contact')]);
    // Had the failed read passed for an empty list, storing account would have wiped out contact.
    const read = vi.spyOn(preferencesStorage, 'earlyGetString').mockRejectedValue(new Error('no storage'));
    await oweFullRepull([entry('account')]);
    read.mockRestore();
    expect(await loadOwedRepulls()).toEqual([entry('contact')]);
  });
});

describe('a table that keeps failing', () => {
  it('waits longer from its third attempt on, and not at all once it is owed anew', async () => {
    await oweFullRepull([entry('contact')]);
    const waits = [];
    const now = Date.now();
    for (let attempt = 1; attempt <= 6; attempt++) {
      const { nextAttemptAt } = await recordRepullAttempt('contact', now);
      waits.push(nextAttemptAt && (nextAttemptAt - now) / MINUTE);
    }
    // The first two attempts bring no wait, the third 30 minutes, and the wait then doubles up to
    // 120, where it stays.
    expect(waits).toEqual([null, null, 30, 60, 120, 120]);
    // The wait ends exactly on the minute: 119 is too early, 120 is due.
    expect([119, 120].map((minutes) => isRepullDue('contact', now + minutes * MINUTE))).toEqual([
      false,
      true,
    ]);
    expect(await owedRepullStatusText('contact')).toBe(
      'still owed after 7 attempt(s), not retrying for 120min',
    );

    // Owing the table again drops both its wait and its count, so the text starts over at 1.
    await oweFullRepull([entry('contact')]);
    expect(isRepullDue('contact', now)).toBe(true);
    expect(await owedRepullStatusText('contact')).toBe('still owed after 1 attempt(s), retrying next cycle');
  });

  it('is not held back by a clock that was set back', async () => {
    const now = Date.now();
    // The third attempt sets the next one 630 minutes after now, which is 600 for the clock and 30
    // for the wait. A time that far ahead must not hold the table back.
    for (let attempt = 1; attempt <= 3; attempt++) await recordRepullAttempt('contact', now + 600 * MINUTE);
    expect(isRepullDue('contact', now)).toBe(true);
  });
});

describe('a scope revision', () => {
  // Each table named here also counts as completed in that pull.
  const pulled = (revisions: Record<string, number>) => ({
    completed: new Set(Object.keys(revisions)),
    scopeRevisions: new Map(Object.entries(revisions)),
  });

  it('owes the table a full re-pull when it rises above the last one, or above the required one', async () => {
    // The first sight of contact and account at 1 owes nothing. In the second pull contact goes
    // from 1 to 2 and msemr_goal from 0 to 1, so both are owed, while account stays at 1 and is
    // not.
    await noteScopeRevisions(pulled({ contact: 1, account: 1, msemr_goal: 0 }));
    expect(await loadOwedRepulls()).toEqual([]);
    await noteScopeRevisions(pulled({ contact: 2, account: 1, msemr_goal: 1 }));
    expect(await loadOwedRepulls()).toMatchObject([entry('contact'), entry('msemr_goal')]);
  });

  it('is found risen again when its table could not be owed', async () => {
    // Only the first store fails, and noteScopeRevisions still resolves.
    const store = vi
      .spyOn(preferencesStorage, 'setObjectAsync')
      .mockRejectedValueOnce(new Error('disk is full'));
    await noteScopeRevisions(pulled({ msemr_goal: 1 }));
    store.mockRestore();
    expect(await loadOwedRepulls()).toEqual([]);
    // The same revision must count as risen again. Had the 1 been remembered despite the failed
    // store, the re-pull would be lost for good.
    await noteScopeRevisions(pulled({ msemr_goal: 1 }));
    expect(await loadOwedRepulls()).toMatchObject([entry('msemr_goal')]);
  });
});
