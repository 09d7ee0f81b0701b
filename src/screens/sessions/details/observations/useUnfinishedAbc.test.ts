/*
 * Runs the discarding of an unfinished ABC observation against a test database, with the alerts
 * caught so that a test can press their buttons. Each test starts from one stored, unfinished
 * observation that is also loaded into the store. What differs is what happens between the
 * question and the answer, and the tests then compare the stored row with the last alert.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../../database/databaseService';
import { SESSION_SUBMITTED_TEXT } from '../../../../services/observations/collectionGating';
import { useAbcObservationStore } from '../../../../stores/observations/useAbcObservationStore';
import { discardUnfinishedAbc } from './useUnfinishedAbc';

const clinical = setUpClinicalDb();
const sessionId = () => clinical.id('session-ready');
let alerts: ReturnType<typeof catchAlerts>;

beforeEach(async () => {
  // Takes back the spy on the database that the failure test sets, before the database is used
  // again.
  vi.restoreAllMocks();
  await clinical.reset();
  clinical.connectQueries({ pushAfterMutation: () => {} });
  alerts = catchAlerts();
  await useAbcObservationStore.getState().saveEvent({
    observationId: 'begun',
    goalId: null,
    create: { newBehavior: 'spits', name: 'Spits', encounterAssignmentId: sessionId() },
    encounterServiceId: sessionId(),
    patientId: clinical.id('mia'),
    performerId: clinical.id('clinician'),
    effectiveAtIso: '2030-06-01T10:00:00.000Z',
    comment: null,
    selections: [],
    finished: false,
  });
  // Saving isn't enough: discard takes its item from the store's unfinished list.
  await useAbcObservationStore.getState().loadUnfinished(sessionId());
});

/**
 * Asks the database itself, so that a row missing from the store's list doesn't pass for a deleted
 * one.
 */
const stored = () => clinical.rows("SELECT id FROM msemr_observation WHERE id = 'begun'");
/** `meanwhile` happens while the question is open. */
async function discard(meanwhile: () => unknown) {
  const [item] = useAbcObservationStore.getState().unfinished;
  if (!item) throw new Error('nothing is unfinished');
  // Not awaited yet: it waits for an answer that is only given two lines further down, so awaiting
  // it here would never end.
  const discarding = discardUnfinishedAbc(item, sessionId());
  await meanwhile();
  await alerts.press('Discard');
  await discarding;
}

it('discards an observation that is still unfinished', async () => {
  await discard(() => {});
  expect(await stored()).toEqual([]);
  // A successful discard raises no further alert.
  expect(alerts.last()).toBeNull();
});

it('keeps one that was finished on another device while the question was open', async () => {
  await discard(() =>
    clinical.rows("UPDATE msemr_observation SET msemr_status = 'final' WHERE id = 'begun'"),
  );
  expect(await stored()).toHaveLength(1);
  expect(alerts.last()?.title).toBe('Observation Kept');
  // The row is kept, yet it leaves the unfinished list, because its status is now final.
  expect(useAbcObservationStore.getState().unfinished).toEqual([]);
});

it('keeps one, and says why, when its session was submitted on another device while the question was open', async () => {
  await discard(() =>
    clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?", sessionId()),
  );
  expect(await stored()).toHaveLength(1);
  expect(alerts.last()?.message).toBe(SESSION_SUBMITTED_TEXT);
});

it('tells when an observation could not be discarded: it goes on holding up the end of the session', async () => {
  // The spy is set while the question is open, so the one transaction that fails is the first
  // after the answer.
  await discard(() => vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full')));
  expect(await stored()).toHaveLength(1);
  expect(alerts.last()?.message).toContain('Could not discard');
});
