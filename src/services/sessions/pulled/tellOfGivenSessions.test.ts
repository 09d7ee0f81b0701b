/*
 * Takes one session through a chain of reassignments in the test database and compares the notices
 * after each. The steps depend on their order: what was told stays in the module's memory, which
 * the reset before a test doesn't clear.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { subscribeSyncNotices } from '../../sync/status/syncNotices';
import { tellOfGivenSessions } from './tellOfGivenSessions';

const clinical = setUpClinicalDb();
let notices: string[];
beforeEach(async () => {
  notices = [];
  await clinical.reset();
  return subscribeSyncNotices((text) => notices.push(text));
});

/** Gives the notices so far. */
async function giveTo(name: string, statuscode: string): Promise<string[]> {
  // The provider's id is stored in upper case, so the lookup has to match ids whatever their case.
  await databaseService.updateRecordFields('kvt_encounterassignment', clinical.id('session-ready'), {
    statuscode,
    kvt_encounterpractitioner_id: clinical.id(name).toUpperCase(),
  });
  await tellOfGivenSessions();
  return notices;
}

it('tells once of a session that ran here and that a colleague has now', async () => {
  expect(await giveTo('supervisor', 'InProgress')).toEqual([]);
  await databaseService.setInProgressSessionId(clinical.id('session-ready'));
  expect(await giveTo('clinician', 'InProgress')).toEqual([]);
  expect(await giveTo('supervisor', 'InProgress')).toEqual([
    expect.stringMatching(/^Your session of .+ has been given to Sam Reyes, although it had begun\./),
  ]);
  await databaseService.clearInProgressSessionId(clinical.id('session-ready'));
  expect(await giveTo('supervisor', 'Incomplete')).toHaveLength(1);
  expect(await giveTo('traveler', 'Submitted')).toHaveLength(1);
  // A new colleague makes a new pair of session and provider, hence a second notice. The running
  // marker is gone by now, so the one for a session left here has to find it.
  expect(await giveTo('traveler', 'Incomplete')).toHaveLength(2);
});
