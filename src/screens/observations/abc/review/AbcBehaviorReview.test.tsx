// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { catchSyncs } from '../../../../../tests/support/screens/catchSyncs';
import { renderRoute } from '../../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../../database/databaseService';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { generateId } from '../../../../ground/ids/ids';
import type { StudentsParams } from '../../../../routes/routes';
import { saveAbcObservationWithObjective } from '../../../../services/behaviors/abcObjectives';
import { listAbcObservationHistory } from '../../../../services/behaviors/abcObservations';
import { fetchAbcReviewItems } from '../../../../services/behaviors/abcReviewItems';
import { loadAbcTemplate } from '../../../../services/behaviors/abcTemplate';
import type { AbcObservationInput } from '../../../../services/behaviors/saveAbcObservation';
import { syncService } from '../../../../services/sync/syncService';
import { useAbcObservationStore } from '../../../../stores/observations/useAbcObservationStore';
import { AbcBehaviorReview } from './AbcBehaviorReview';
import { AbcReviewQueueScreen } from './AbcReviewQueueScreen';

const clinical = setUpClinicalDb();
/**
 * Serves as the id of the new behavior when it is saved and as the behaviorId of the review, so
 * the two have to be the same string.
 */
const CAPTURED = 'a captured behavior';
/**
 * The objective that holds the captured observations, set anew before each test.
 */
let abcGoalId: string;
let alerts: ReturnType<typeof catchAlerts>;

/** Observes a behaviour that isn't on the care plan; the first time adds it. */
async function observe(changes: Partial<AbcObservationInput> = {}): Promise<string> {
  // Picks the first option of each section of the template, so the observations made here have the
  // same answers unless a test changes them.
  const template = await loadAbcTemplate();
  // Each call generates its own id and so adds an observation instead of changing an earlier one.
  // The changes are spread last and win over these values.
  const observation = {
    observationId: generateId(),
    encounterServiceId: clinical.id('session-ready'),
    patientId: clinical.id('mia'),
    performerId: clinical.id('clinician'),
    effectiveAtIso: '2026-06-01T10:00:00.000Z',
    comment: null,
    selections: template.map(({ options }) => ({ optionId: options[0]?.id ?? '', detail: null })),
    finished: true,
    generateIdFn: generateId,
    ...changes,
  };
  const { goalId } = await saveAbcObservationWithObjective(observation, {
    newBehavior: CAPTURED,
    patientId: clinical.id('mia'),
    name: 'Climbs shelves',
    description: ' Stood on a shelf ',
    episodeOfCareId: clinical.id('mia-episode'),
  });
  return goalId;
}

// The order counts: the push is stubbed before anything is saved, and the database is reset before
// the one finished observation that the tests start from is added.
beforeEach(async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  alerts = catchAlerts();
  await clinical.reset();
  abcGoalId = await observe();
});
// Screens are unmounted while the stubs are still in place, and the real functions come back
// afterwards.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/**
 * Opens the review of the captured behavior with the right to edit the care plan. The last
 * argument names the screens that lie beneath it in the stack, for tests that go back.
 */
const openReview = (
  params: Partial<StudentsParams['AbcBehaviorReview']> = {},
  below?: Parameters<typeof renderRoute>[3],
) =>
  renderRoute(
    'AbcBehaviorReview',
    {
      patientId: clinical.id('mia'),
      behaviorId: CAPTURED,
      behaviorName: 'Climbs shelves',
      abcGoalId,
      canEditCarePlan: true,
      ...params,
    },
    AbcBehaviorReview,
    below,
  );
/**
 * Waits for the element to appear, so it can be used straight after opening a screen that is still
 * loading.
 */
const press = async (testID: string) => fireEvent.click(await screen.findByTestId(testID));
const pressNamed = async (name: string | RegExp) =>
  fireEvent.click(await screen.findByRole('button', { name }));
/**
 * Reads the queue from the database and not from the screen, so an empty list proves that the
 * decision was stored.
 */
const waiting = async () =>
  (await fetchAbcReviewItems(clinical.id('mia'))).map(({ behaviorName }) => behaviorName);

it('leads from the queue to what was recorded of a behavior', async () => {
  // A second observation by another person, left unfinished. The queue and the review treat it
  // differently, as the following checks show.
  await observe({
    performerId: clinical.id('supervisor'),
    finished: false,
    comment: 'not shown yet',
    effectiveAtIso: '2026-06-02T10:00:00.000Z',
  });
  renderRoute('AbcReviewQueue', { patientId: clinical.id('mia') }, AbcReviewQueueScreen);
  await screen.findByText('Recorded during a session and not on the care plan.');
  // The queue counts the unfinished observation too: there are 2, and the last date, June 2, is
  // that of the unfinished one.
  await pressNamed(/^Climbs shelves, .+ · 2 observations · last 6\/02\/26$/);
  await screen.findByText(/^AbcBehaviorReview .*"onCarePlan":false/);
  // The first screen has to go before the second is rendered, or queries would find elements of
  // both.
  cleanup();

  openReview({ canEditCarePlan: false });
  const banner = await screen.findByTestId('abc-review-banner');
  // Both people are named, including the one whose observation is unfinished.
  expect(banner.textContent).toMatch(/Recorded by .+ and .+ during sessions\./);
  expect(screen.getByTestId('abc-review-topography').textContent).toContain('Stood on a shelf');
  // The figures rest on finished observations alone: Demand has 1, not 2, and the heading gives
  // the unfinished one separately.
  expect(screen.getByTestId('abc-review-tiles').textContent).toContain('Demand (1)');
  expect(screen.getByRole('heading', { name: 'Observations: 1, 1 unfinished' })).toBeTruthy();
  expect(screen.queryByText('not shown yet')).toBeNull();
  // Without the right to edit the care plan the decisions are not offered, while the report can
  // still be opened.
  expect(screen.queryByTestId('abc-review-actions')).toBeNull();
  await press('abc-review-open-report');
  await screen.findByText(
    new RegExp(`^ObjectiveDetails .*"objectiveId":"${abcGoalId}".*"scrollToAbcObservations":true`),
  );
});

it.each([
  [900, false],
  [320, true],
])('in a window %i high the decisions scroll with the page: %s', async (height, areInPage) => {
  // jsdom does no layout, so the window's height is put on the document element by hand and a
  // resize event makes the screen read it again. The property must be configurable, because it is
  // defined several times.
  const setHeight = (value: number) => {
    Object.defineProperty(document.documentElement, 'clientHeight', { value, configurable: true });
    window.dispatchEvent(new Event('resize'));
  };
  setHeight(height);
  openReview();
  const actions = await screen.findByTestId('abc-review-actions');
  // In a low window the actions are inside the scrolling page; in a high one they are outside it.
  expect(screen.getByTestId('abc-review-scroll').contains(actions)).toBe(areInPage);
  // The property outlives the test, so a high window is left for the tests that follow.
  setHeight(900);
});

it('shows what a sync brings while people look at it', async () => {
  // Called before the screens are rendered, so that the listeners they set up can be told of a
  // sync later.
  const landSync = catchSyncs();
  renderRoute('AbcReviewQueue', { patientId: clinical.id('mia') }, AbcReviewQueueScreen);
  await screen.findByText(/1 observation ·/);
  // Saved behind the screen's back. The new count is expected after the sync has landed.
  await observe();
  landSync();
  await screen.findByText(/2 observations ·/);
  cleanup();

  openReview();
  await screen.findByRole('heading', { name: 'Observations: 2' });
  await observe();
  // Changes the title directly in the database, so the list of matches can show the new name only
  // if the sync made it load again as well.
  await clinical.rows(
    "UPDATE msemr_careplan SET msemr_title = 'Throws shoes' WHERE id = ?",
    clinical.id('mia-throwing'),
  );
  landSync();
  await screen.findByRole('heading', { name: 'Observations: 3' });
  await pressNamed('Resolve into the care plan');
  await waitFor(() =>
    expect(screen.getByTestId(`abc-review-match-${clinical.id('mia-throwing')}`).textContent).toContain(
      'Throws shoes',
    ),
  );
});

it('never calls a queue empty that could not be read', async () => {
  // The store outlives a single test. Going back to its initial state removes items loaded
  // earlier, which could otherwise be shown in place of the failure.
  useAbcObservationStore.setState(useAbcObservationStore.getInitialState());
  vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database closed'));
  renderRoute('AbcReviewQueue', { patientId: clinical.id('mia') }, AbcReviewQueueScreen);
  await screen.findByText('Could not load the behaviors that are waiting for review.');
  // A failed read leaves no items either, so the screen has to tell it apart from a queue that is
  // really empty.
  expect(screen.queryByTestId('abc-review-queue-empty')).toBeNull();
});

it('moves the observations onto the behavior that was meant', async () => {
  openReview();
  await pressNamed('Resolve into the care plan');
  await press(`abc-review-match-${clinical.id('mia-throwing')}`);
  await screen.findByText(new RegExp(`^BehaviorDetails .*"behaviorId":"${clinical.id('mia-throwing')}"`));
  // The observation is now found under the ABC objective of the matched behavior, and nothing is
  // left waiting.
  expect(await listAbcObservationHistory(clinical.id('mia-throwing-abc'))).toHaveLength(1);
  expect(await waiting()).toEqual([]);
});

it('puts the behavior on the care plan under a category', async () => {
  openReview();
  await pressNamed('Resolve into the care plan');
  await press('abc-review-match-new');
  await pressNamed('Disruption, 1 behavior');
  // Putting it on the care plan keeps the captured behavior's own id, whereas a match leads to the
  // id of the existing behavior.
  await screen.findByText(new RegExp(`^BehaviorDetails .*"behaviorId":"${CAPTURED}"`));
  expect(await waiting()).toEqual([]);
});

it('asks before a behavior is dismissed, and keeps its observations', async () => {
  openReview();
  await press('abc-review-dismiss');
  // Pressing the button only asks; the decision is made by the alert's own button.
  expect(alerts.last()?.title).toBe('Dismiss this behavior?');
  await alerts.press('Dismiss');
  await waitFor(() => expect(screen.queryByText('Review behavior')).toBeNull());
  expect(await waiting()).toEqual([]);
  // Dismissing takes the behavior out of the queue but leaves the observation readable under its
  // objective.
  expect(await listAbcObservationHistory(abcGoalId)).toHaveLength(1);
});

it('takes back no decision that a colleague or another tab has made since it was opened', async () => {
  openReview();
  // Waits until the review has loaded, so that it still shows the state from before the decision
  // made next.
  await screen.findByTestId('abc-review-dismiss');
  const { promoteCapturedBehavior } = useAbcObservationStore.getState();
  // Goes through the store and not the screen, standing in for a decision made elsewhere.
  await promoteCapturedBehavior(CAPTURED, clinical.id('Disruption'), abcGoalId);
  await press('abc-review-dismiss');
  await alerts.press('Dismiss');
  await waitFor(() => expect(screen.queryByText('Review behavior')).toBeNull());
  expect(alerts.last()?.title).toBe('Already Reviewed');
  const [goal] = await clinical.rows('SELECT * FROM msemr_goal WHERE id = ?', abcGoalId);
  // The earlier decision stands: the goal is still active although Dismiss was pressed and
  // confirmed.
  expect(goal?.kvtemr_lifecyclestatus).toBe('Active');
});

it('leaves whoever went back meanwhile where they are', async () => {
  const { dismissCapturedBehavior } = useAbcObservationStore.getState();
  // A placeholder that the promise replaces at once, since its executor runs synchronously.
  // Calling letGo later lets the held decision go on.
  let letGo = () => {};
  const held = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  const dismissed = vi.fn();
  // Wraps the real action so that it waits for letGo, then notes when it is done. The decision is
  // therefore still pending while the test goes back.
  useAbcObservationStore.setState({
    dismissCapturedBehavior: (...decision) =>
      held.then(() => dismissCapturedBehavior(...decision)).then(dismissed),
  });
  // Two screens lie beneath the review. If the finished decision went back once more,
  // StudentDetails would be on top instead of the queue.
  openReview({}, [{ name: 'StudentDetails' }, { name: 'AbcReviewQueue' }]);
  await press('abc-review-dismiss');
  await alerts.press('Dismiss');
  await pressNamed('Back');
  letGo();
  await waitFor(() => expect(dismissed).toHaveBeenCalled());
  // Lets the work that follows the decision run before the check; without it a late step back
  // could go unnoticed.
  await act(() => Promise.resolve());
  expect(screen.getByText(/^AbcReviewQueue/)).toBeTruthy();
  // Actions replaced through setState are not mocks, so restoreAllMocks doesn't bring them back
  // and the test has to.
  useAbcObservationStore.setState({ dismissCapturedBehavior });
});

it('stays usable when a decision fails, and when it can not be loaded', async () => {
  // Every query fails while the review opens, which leads to the error with its retry button. The
  // real function must be back before retry is pressed.
  const failing = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('database closed'));
  openReview();
  await screen.findByTestId('abc-review-error');
  failing.mockRestore();
  await press('abc-review-retry');

  const { associateCapturedBehavior } = useAbcObservationStore.getState();
  // Makes the decision itself fail while the database works, so the two failures are tested apart.
  useAbcObservationStore.setState({
    associateCapturedBehavior: () => Promise.reject(new Error('disk full')),
  });
  await pressNamed('Resolve into the care plan');
  await press(`abc-review-match-${clinical.id('mia-throwing')}`);
  await waitFor(() => expect(alerts.last()?.message).toBe('Could not match this behavior.'));
  useAbcObservationStore.setState({ associateCapturedBehavior });
  // The button is disabled while a decision is under way, so the test waits for it to be usable
  // again before opening the choice once more.
  await waitFor(() => expect(screen.getByTestId('abc-review-dismiss').ariaDisabled).not.toBe('true'));
  await pressNamed('Resolve into the care plan');
  // Makes sure that there are choices at all; without it the next check would also pass on an
  // empty list. Together they show that the failed choice isn't kept as selected.
  expect(await screen.findAllByRole('radio', { checked: false })).not.toHaveLength(0);
  expect(screen.queryByRole('radio', { checked: true })).toBeNull();
});
