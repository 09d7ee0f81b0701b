/*
 * Runs the ABC observation store against a clinical database that is reset before each test, and
 * checks the effects in the store's state, in the rows and in the queue of changes. Most tests
 * start with saveEvent, which creates the behaviour 'spits' with its ABC objective, and hand the
 * goal id it returns to a review decision or a query. One mock stands for the push after a
 * mutation; tests that ask whether a later step pushes clear it after their preparation. The tests
 * of loading hold back database answers to bring them in the wrong order.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { deleteTarget } from '../../queries/targets/targets';
import { listAbcObservationHistory } from '../../services/behaviors/abcObservations';
import { fetchAbcReviewItems, isAbcReviewPending } from '../../services/behaviors/abcReviewItems';
import { type AbcEvent, useAbcObservationStore } from './useAbcObservationStore';

const clinical = setUpClinicalDb();
/**
 * Reads the state anew at each call; a state object kept from before an action would still show
 * the old lists.
 */
const store = () => useAbcObservationStore.getState();
const push = vi.fn();

// Spies go first, because a test below leaves executeSql rejecting. The stores are emptied as
// well: a session id left in them would make the next saveEvent reload a list that its test never
// asked for.
beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  push.mockReset();
  resetAllStores();
  await clinical.reset();
  clinical.connectQueries({ pushAfterMutation: push });
});

/**
 * An unfinished sighting of a new behaviour, with a fresh observation id at each call, so that two
 * events are two observations. A test that sets goalId can leave create as it is, since the store
 * looks at create only when there is no goalId.
 */
const event = (changes: Partial<AbcEvent> = {}): AbcEvent => ({
  observationId: crypto.randomUUID(),
  goalId: null,
  create: { newBehavior: 'spits', name: 'Spits', encounterAssignmentId: clinical.id('session-ready') },
  encounterServiceId: clinical.id('session-ready'),
  patientId: clinical.id('mia'),
  performerId: clinical.id('clinician'),
  effectiveAtIso: '2130-06-01T10:00:00.000Z',
  comment: null,
  selections: [],
  finished: false,
  ...changes,
});
/**
 * Gives undefined when the goal has no row, so a missing goal fails a comparison instead of
 * throwing here.
 */
const goalStatus = async (goalId: string) =>
  (
    await clinical.rows<{ status: string }>(
      'SELECT kvtemr_lifecyclestatus AS status FROM msemr_goal WHERE id = ?',
      goalId,
    )
  )[0]?.status;

/** The answers of the database wait until they are let go, the last asked first. */
function holdAnswers() {
  const waiting: (() => void)[] = [];
  // Bound before the spy replaces the method; taken afterwards, it would be the mock, which would
  // then call itself without end.
  const read = databaseService.executeSql.bind(databaseService);
  vi.spyOn(databaseService, 'executeSql').mockImplementation(async (...query) => {
    const rows = await read(...query);
    // Only queries that read observations under this alias are held. Everything else passes, or
    // the steps around the loads would hang too.
    if (!query[0].includes('FROM msemr_observation o')) return rows as never;
    // The rows have been read by now, so an answer shows the database as it was when asked. Only
    // its delivery is late.
    await new Promise<void>((resolve) => waiting.push(resolve));
    return rows as never;
  });
  return async (count: number) => {
    // Both loads must have asked before one is let go; otherwise the first could finish before the
    // second begins, and there would be no race to test.
    await vi.waitFor(() => expect(waiting).toHaveLength(count));
    for (const letGo of waiting.splice(0).reverse()) letGo();
  };
}

describe('what screens ask for last is what they get', () => {
  it('unfinished observations', async () => {
    await store().saveEvent(event());
    const answer = holdAnswers();
    // Neither load is awaited here, so they overlap. The first would bring the saved event and the
    // second brings nothing; since the first is answered last, a store that took whatever came
    // last would end with one observation under 'another session'.
    const loads = [
      store().loadUnfinished(clinical.id('session-ready')),
      store().loadUnfinished('another session'),
    ];
    await answer(2);
    await Promise.all(loads);
    expect(store()).toMatchObject({ unfinished: [], unfinishedEncounterServiceId: 'another session' });
  });

  it('review items, and whether they could be read', async () => {
    await store().saveEvent(event());
    const answer = holdAnswers();
    // The same race with learners as the key: Mia has an item to review and Leo has none, so an
    // empty list proves that her late answer was dropped.
    const loads = [store().loadReviewItems(clinical.id('mia')), store().loadReviewItems(clinical.id('leo'))];
    await answer(2);
    await Promise.all(loads);
    expect(store()).toMatchObject({
      reviewItems: [],
      reviewItemsPatientId: clinical.id('leo'),
      reviewItemsLoaded: true,
    });
    // Leo's items were loaded a moment ago, so this is a failed reload: the loaded flag has to be
    // taken back, not just left false.
    vi.mocked(databaseService.executeSql).mockRejectedValue(new Error('closed'));
    await store().loadReviewItems(clinical.id('leo'));
    expect(store()).toMatchObject({ reviewItemsLoaded: false, reviewItemsFailed: true });
  });
});

describe('an event', () => {
  it('brings its behaviour and keeps the list of its session', async () => {
    // The session has to be loaded first, because saveEvent reloads the unfinished list only for
    // the session that the store already holds.
    await store().loadUnfinished(clinical.id('session-ready'));
    const first = event();
    const goalId = await store().saveEvent(first);
    expect(store().unfinished).toMatchObject([{ goalId, behaviorName: 'Spits' }]);
    await store().discardEvent(first.observationId, clinical.id('session-ready'));
    expect(store().unfinished).toEqual([]);
    // The save and the discard make two pushes together, although the save alone writes a
    // behaviour, its objective and the observation.
    expect(push).toHaveBeenCalledTimes(2);
  });

  // The first case has neither goalId nor create. The second has a creation, so it gets past that
  // check and stops at the missing learner. Both stop before the first write, hence no push.
  it.each([
    [{ create: null }, 'An ABC event needs its objective or the behavior to create it for'],
    [{ patientId: null }, 'A new behavior needs its learner'],
  ])('is refused without what it belongs to: %o', async (changes, message) => {
    await expect(store().saveEvent(event(changes))).rejects.toThrow(message);
    expect(push).not.toHaveBeenCalled();
  });
});

it('refuses a new event of an objective that another tab or a colleague has removed', async () => {
  const goalId = clinical.id('mia-throwing-abc');
  await deleteTarget(goalId);
  const refused = event({ goalId, create: null });
  await expect(store().saveEvent(refused)).rejects.toThrow('This target was removed in the meantime.');
  // The refusal must also leave no observation behind that points to the removed objective.
  expect(await clinical.rows('SELECT 1 FROM msemr_observation WHERE id = ?', refused.observationId)).toEqual(
    [],
  );
});

describe('the review of a captured behaviour', () => {
  it('moves its observations to the behaviour that it is', async () => {
    const captured = await store().saveEvent(event());
    push.mockClear();
    await store().associateCapturedBehavior('spits', clinical.id('mia-throwing'));
    expect(await clinical.rows('SELECT 1 FROM msemr_observation WHERE kvt_target_id = ?', captured)).toEqual(
      [],
    );
    expect(await goalStatus(captured)).toBe('Cancelled');
    expect(push).toHaveBeenCalled();
  });

  it('brings what a technician was still recording then to the others, once it is reviewed', async () => {
    const throwing = clinical.id('mia-throwing');
    const captured = await store().saveEvent(event());
    await store().associateCapturedBehavior('spits', throwing);
    // Carries the id of an objective that the first decision has already cancelled, as a device
    // would that had the event open all along. The save is accepted, and the observation comes up
    // for review under the behaviour chosen before.
    const late = event({ goalId: captured });
    await store().saveEvent(late);
    expect(await fetchAbcReviewItems(clinical.id('mia'))).toMatchObject([
      { behaviorId: throwing, abcGoalId: captured, onCarePlan: true },
    ]);
    // The objective is named because the behaviour has one of its own, 'mia-throwing-abc', which a
    // lookup by behaviour would find instead.
    await store().addAbcToCarePlanBehavior(throwing, captured);
    expect(
      await clinical.rows(
        'SELECT kvt_target_id AS goalId FROM msemr_observation WHERE id = ?',
        late.observationId,
      ),
    ).toEqual([{ goalId: clinical.id('mia-throwing-abc') }]);
    expect(await goalStatus(captured)).toBe('Cancelled');
    expect(await fetchAbcReviewItems(clinical.id('mia'))).toEqual([]);
  });

  it('is sent also when the captured objective only changes its behaviour', async () => {
    const captured = await store().saveEvent(event());
    await store().addAbcToCarePlanBehavior('spits');
    // This care plan has no ABC objective, so there is nothing to merge into: the captured
    // objective itself moves over and keeps its id.
    await clinical.put('msemr_careplan', { id: 'bites' });
    push.mockClear();
    await store().associateCapturedBehavior('spits', 'bites');
    expect(await store().resolveAbcObjective('bites')).toBe(captured);
    expect(push).toHaveBeenCalled();
  });

  it('goes on with ABC also when a colleague has made the same decision', async () => {
    const captured = await store().saveEvent(event());
    await clinical.put('msemr_careplan', { id: 'bites' });
    await store().associateCapturedBehavior('spits', 'bites');
    // By now 'spits' has lost its objective to 'bites', so only the explicit id still leads to it.
    // Merging the objective into itself would cancel it; it has to stay active.
    await store().associateCapturedBehavior('spits', 'bites', captured);
    expect(await goalStatus(captured)).toBe('Active');
  });

  it('keeps the observations of submitted sessions in reach, which the server lets nobody change', async () => {
    const captured = await store().saveEvent(event());
    const submitted = event({ goalId: captured, encounterServiceId: 'submitted' });
    await store().saveEvent(submitted);
    // The session becomes submitted only after its observation is saved. The queue is then
    // emptied, so that what it holds later comes from the decision alone.
    await clinical.put('kvt_encounterassignment', { id: 'submitted', statuscode: 'Submitted' });
    await clinical.clearQueue();
    await store().associateCapturedBehavior('spits', clinical.id('mia-throwing'));
    expect(await clinical.rows('SELECT id FROM msemr_observation WHERE kvt_target_id = ?', captured)).toEqual(
      [{ id: submitted.observationId }],
    );
    const changes = await clinical.queuedChanges();
    expect(changes.some(({ recordId }) => recordId === submitted.observationId)).toBe(false);
    // The observation still has the captured objective in its row, yet the history of the other
    // objective has to list it.
    const shown = await listAbcObservationHistory(clinical.id('mia-throwing-abc'));
    expect(shown.map(({ observationId }) => observationId)).toContain(submitted.observationId);
    // New observations of the behaviour go where they went before.
    expect(await store().resolveAbcObjective(clinical.id('mia-throwing'))).toBe(
      clinical.id('mia-throwing-abc'),
    );
  });

  it('decides about the objective that was reviewed, when two devices have left a behaviour with two', async () => {
    const first = await store().saveEvent(event());
    await clinical.put('msemr_goal', { id: 'second', CreatedAt: '2099-01-01 00:00:00' });
    await clinical.put('msemr_careplangoal', {
      id: 'link',
      msemr_careplan_id: 'spits',
      kvtemr_goal_id: 'second',
    });
    // Both objectives hang on 'spits', so each decision names its own. Without the ids, both calls
    // would look up an objective by behaviour and could not tell the two apart.
    await store().dismissCapturedBehavior('spits', 'second');
    await store().addAbcToCarePlanBehavior('spits', first);
    expect([await goalStatus(first), await goalStatus('second')]).toEqual(['Active', 'Cancelled']);
  });

  it('puts it on the care plan, or dismisses it', async () => {
    // Dated 2020, while the repeated sighting below has the default date in 2130, so the second
    // one is clearly the later.
    const goalId = await store().saveEvent(event({ effectiveAtIso: '2020-06-01T10:00:00.000Z' }));
    await store().dismissCapturedBehavior('spits');
    expect([await goalStatus(goalId), await isAbcReviewPending(goalId)]).toEqual(['Cancelled', false]);
    // Someone saw it again.
    await store().saveEvent(event({ goalId }));
    await store().promoteCapturedBehavior('spits', clinical.id('Disruption'));
    expect([await goalStatus(goalId), await isAbcReviewPending(goalId)]).toEqual(['Active', false]);
    await expect(store().dismissCapturedBehavior('unknown')).rejects.toThrow(
      'The captured behavior has no ABC objective',
    );
  });
});
