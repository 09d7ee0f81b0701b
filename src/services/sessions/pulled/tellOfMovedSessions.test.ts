/*
 * Checks when a session that was moved after it began brings a notice. Each step rewrites the same
 * row, runs the lookup and counts the notices so far, so the counts add up within a test. The
 * signed-in user is mocked in upper case, which makes the lookup compare ids regardless of case.
 */
import { addDays, addHours, subDays } from 'date-fns';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { noteServerDate } from '../../../ground/platform/serverClock';
import * as signedInUser from '../../../queries/signedInUser';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { subscribeSyncNotices } from '../../sync/status/syncNotices';
import { tellOfMovedSessions } from './tellOfMovedSessions';

const clinical = setUpClinicalDb();
let notices: string[];
beforeEach(async () => {
  notices = [];
  await clinical.reset();
  vi.spyOn(signedInUser, 'signedInUserId').mockReturnValue(clinical.id('clinician').toUpperCase());
  return subscribeSyncNotices((text) => notices.push(text));
});

/** Gives the notices so far. */
async function lookAgain(statuscode: string, begunAt: Date | null, start: Date): Promise<number> {
  await databaseService.updateRecordFields('kvt_encounterassignment', clinical.id('session-ready'), {
    statuscode,
    kvt_actualperiodstart: begunAt && toSqlUtcDateTime(begunAt),
    kvt_periodstart: toSqlUtcDateTime(start),
  });
  await tellOfMovedSessions();
  return notices.length;
}

it('tells once of a session that has begun and was moved to a later day since', async () => {
  const now = new Date();
  // Kept in one variable because the start is part of what marks a move as told: the last two
  // looks share it, so the count stays at 1.
  const tomorrow = addDays(now, 1);
  expect(await lookAgain('ReadytoSubmit', addHours(now, -1), addHours(now, -1))).toBe(0);
  expect(await lookAgain('Scheduled', addHours(now, -1), tomorrow)).toBe(0);
  expect(await lookAgain('Incomplete', null, tomorrow)).toBe(0);
  expect(await lookAgain('ReadytoSubmit', addHours(now, -1), tomorrow)).toBe(1);
  expect(await lookAgain('Incomplete', addHours(now, -1), tomorrow)).toBe(1);
  expect(notices[0]).toContain('although it had begun');
});

it('says nothing of today’s session on a device whose clock is a day behind', async () => {
  const now = new Date();
  // Only `Date` is faked; real timers go on, so awaited work that uses them can't hang.
  vi.useFakeTimers({ toFake: ['Date'], now: subDays(now, 1) });
  onTestFinished(() => void vi.useRealTimers());
  noteServerDate(now.toUTCString());
  // By the device's clock this session starts tomorrow and would bring a notice. The server's date
  // puts the end of today after its start, so none comes.
  expect(await lookAgain('InProgress', now, now)).toBe(0);
});
