import { addDays, addHours } from 'date-fns';
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import * as signedInUser from '../../../queries/signedInUser';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { subscribeSyncNotices } from '../../sync/status/syncNotices';
import { tellOfMovedSessions } from './tellOfMovedSessions';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  await clinical.reset();
  vi.spyOn(signedInUser, 'signedInUserId').mockReturnValue(clinical.id('clinician').toUpperCase());
});

it('tells once of a session that has begun and was moved to a later day since', async () => {
  const notices: string[] = [];
  const unsubscribe = subscribeSyncNotices((text) => notices.push(text));
  const now = new Date();
  const lookAgain = async (statuscode: string, begunAt: Date | null, start: Date) => {
    await databaseService.updateRecordFields('kvt_encounterassignment', clinical.id('session-ready'), {
      statuscode,
      kvt_actualperiodstart: begunAt && toSqlUtcDateTime(begunAt),
      kvt_periodstart: toSqlUtcDateTime(start),
    });
    await tellOfMovedSessions();
    return notices.length;
  };
  const tomorrow = addDays(now, 1);
  expect(await lookAgain('ReadytoSubmit', addHours(now, -1), addHours(now, -1))).toBe(0);
  expect(await lookAgain('Scheduled', addHours(now, -1), tomorrow)).toBe(0);
  expect(await lookAgain('Incomplete', null, tomorrow)).toBe(0);
  expect(await lookAgain('ReadytoSubmit', addHours(now, -1), tomorrow)).toBe(1);
  expect(await lookAgain('Incomplete', addHours(now, -1), tomorrow)).toBe(1);
  expect(notices[0]).toContain('although it had begun');
  unsubscribe();
});
