// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { setWindowWidth, stubResizeObserver } from '../../../../tests/support/window/pageLayout';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { loadTargetDataState } from '../../../queries/targets/targetHistory';
import { notifyDataPointReverted } from '../../../services/sync/status/syncNotices';
import { ObjectiveDetailsScreen } from './ObjectiveDetailsScreen';

// Runs while the module loads, because jsdom has no ResizeObserver and the rendered screen may ask
// for one as soon as it mounts.
stubResizeObserver();
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * Signs in, turns the seeded name into an id and renders the screen through its route, so the
 * route params are the only input a test gives it. Rows that a test changes before this call are
 * there for the first read. The id is returned for tests that look at the stored rows afterwards.
 */
function open(objective: string, canEditCarePlan = true, scrollToAbcObservations = false) {
  clinical.signIn('supervisor');
  const objectiveId = clinical.id(objective);
  renderRoute(
    'ObjectiveDetails',
    { objectiveId, patientId: clinical.id('mia'), canEditCarePlan, scrollToAbcObservations },
    ObjectiveDetailsScreen,
  );
  return objectiveId;
}
/** The newest change of the objective's phase. */
const setPhase = (objective: string, lifecycleStatus: string) =>
  clinical.put('kvt_goallifecycleactivity', {
    id: `${objective}-${lifecycleStatus}`,
    kvt_goal_id: clinical.id(objective),
    kvt_lifecyclestatus: lifecycleStatus,
    kvt_changedon: new Date(Date.now() - 60_000).toISOString(),
    statecode: 'Active',
  });

it('starts a future objective as baseline while it has no data', async () => {
  // Without observations the objective has no data, so the start prompt offers the single choice
  // "Start". With data it would offer Baseline and Active instead.
  await clinical.rows('DELETE FROM msemr_observation');
  await setPhase('mia-throwing-frequency', 'Proposed');
  const id = open('mia-throwing-frequency');
  await screen.findByText('Maximum count');
  await press('Start objective');
  expect(screens.alerts.last()).toMatchObject({
    title: 'Start objective as baseline?',
    buttons: ['Cancel', 'Start'],
  });
  await screens.alerts.press('Start');
  await screen.findByRole('img', { name: 'Target status: Baseline' });
  // Without baseline data it can't be activated.
  expect(screen.queryByRole('button', { name: /objective$/ })).toBeNull();
  // The new phase has to show in the history as well as in the badge, so the change was recorded
  // as an entry and not just as a status.
  fireEvent.click(screen.getByRole('tab', { name: 'History tab' }));
  await screen.findByRole('button', { name: /^Phase change, .*, Baseline/ });
  // The row keeps the raw status: what the screen calls Baseline is stored as "Accepted".
  const [goal] = await clinical.rows(
    'SELECT kvtemr_lifecyclestatus AS status FROM msemr_goal WHERE id = ?',
    id,
  );
  expect(goal).toEqual({ status: 'Accepted' });
});

it('offers no second change of the phase while one waits to be stored', async () => {
  await setPhase('mia-throwing-frequency', 'Accepted');
  open('mia-throwing-frequency');
  await press('Activate objective');
  let finishOther = () => {};
  // This command stays pending until finishOther is called, which holds up the change that the
  // next press asks for. Without it the change could be stored before the busy button is ever
  // seen.
  void runCarePlanCommand(() => new Promise<void>((resolve) => (finishOther = resolve)));
  await screens.alerts.press('Activate');
  // The button keeps its old label while the change waits; only its busy state differs. The click
  // that follows must open no prompt, so the count of alerts stays at 0 after the first one was
  // answered.
  const button = await screen.findByRole('button', { name: 'Activate objective', busy: true });
  fireEvent.click(button);
  expect(screens.alerts.count()).toBe(0);
  // Lets the waiting change through; the badge turning Active shows that it was held up and not
  // dropped.
  finishOther();
  await screen.findByRole('img', { name: 'Target status: Active' });
});

it('counts ABC observations as data', async () => {
  // Turns on this one flag and answers false for every other.
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flag === 'enableAbcObservation');
  await clinical.put('msemr_observation', {
    id: 'abc',
    kvt_target_id: clinical.id('mia-throwing-abc'),
    msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
    statecode: 'Active',
  });
  await setPhase('mia-throwing-abc', 'Accepted');
  const id = open('mia-throwing-abc');
  // The button needs a baseline objective that has data, so finding it already shows that the
  // screen counted the observation. The loader is then asked directly for both of its answers.
  await screen.findByRole('button', { name: 'Activate objective' });
  expect(await loadTargetDataState(id)).toEqual({ hasData: true, hasActiveData: true });
});

it('shows the observations that somebody comes for, also of a future objective', async () => {
  await setPhase('mia-throwing-frequency', 'Proposed');
  // The third argument sets scrollToAbcObservations, which must lead to the History tab even
  // though the objective has not started.
  open('mia-throwing-frequency', true, true);
  await screen.findByRole('img', { name: 'Target status: Future' });
  expect(screen.getByRole('tab', { name: 'History tab', selected: true })).toBeTruthy();
});

it('names the learner also in a wide window: the objectives of others are called the same', async () => {
  // Wide enough for the desktop layout, where the breadcrumb starts with the learner's name
  // because the toolbar's title is the objective's.
  setWindowWidth(1280);
  open('mia-throwing-frequency');
  await screen.findByText('Mia Stone / Disruption / Throwing things');
  // The width outlives the test, so it is put back for the tests after this one, which work with
  // the narrow layout.
  setWindowWidth(0);
});

it('asks for the missing settings before anything else', async () => {
  // With these rows gone the objective counts as unconfigured: the main action becomes "Configure
  // objective" and the tabs are not rendered.
  await clinical.rows('DELETE FROM msemr_careteamparticipant');
  open('mia-throwing-frequency');
  await press('Configure objective');
  await screen.findByText(/^BehaviorConfiguration /);
  expect(screen.queryByRole('tab')).toBeNull();
  // Takes the first screen away, or the queries below would search both renders.
  cleanup();

  // The same objective for somebody who may not edit: the settings can still be read, but no
  // button to edit, to change the phase or to open the menu is offered.
  open('mia-throwing-frequency', false);
  await screen.findByText('Maximum count');
  expect(screen.queryByRole('button', { name: /Edit|objective|More actions/ })).toBeNull();
});

it('says that earlier data may be missing where the objective is older than those on this device', async () => {
  // Waits for the counts to be listed before returning. A check that the note is absent would
  // otherwise pass simply because nothing had loaded yet.
  const show = async () => {
    open('mia-throwing-frequency');
    fireEvent.click(await screen.findByRole('tab', { name: 'History tab' }));
    await screen.findAllByRole('button', { name: /^Count, / });
  };
  const note = /^Data from before .* may be missing/;
  await show();
  expect(screen.queryByText(note)).toBeNull();
  cleanup();
  // Has no WHERE, so every phase change moves to 2020, and the objective becomes older than the
  // data on the device.
  await clinical.rows("UPDATE kvt_goallifecycleactivity SET kvt_changedon = '2020-01-01 10:00:00'");
  await show();
  await screen.findByText(note);
});

it('narrows the data points to chosen people, and reads the history again when the server took one back', async () => {
  const performers = await clinical.rows<{ id: string }>(
    'SELECT id FROM msemr_observation WHERE kvt_target_id = ? ORDER BY id',
    clinical.id('mia-throwing-frequency'),
  );
  const [first] = performers;
  // Gives one observation to the supervisor, so that the history holds data points of two people
  // and there is something to narrow. The value 77 marks the row before it changes to 88 further
  // down.
  await clinical.rows(
    'UPDATE msemr_observation SET kvt_performer_id = ?, msemr_valuetypequantityvalue = 77 WHERE id = ?',
    clinical.id('supervisor'),
    first?.id ?? '',
  );
  open('mia-throwing-frequency');
  const chips = await screen.findAllByRole('checkbox');
  // One checkbox for each person. The "All" chip has the role of a button and is not among them.
  expect(chips).toHaveLength(2);
  const entries = () => screen.getAllByText(/^(Count|Phase change)/).length;
  // Counted before a chip is pressed, as the measure for the narrowed list.
  const all = entries();
  for (const chip of chips) {
    if (chip.ariaLabel === (await nameOf('supervisor'))) fireEvent.click(chip);
  }
  await waitFor(() => expect(entries()).toBeLessThan(all));
  // Clears the choice, so that the changed data point can't be hidden by it later.
  await press('Show all providers');

  // Writes straight to the table, so the screen learns of the new value only by reading again.
  await clinical.rows(
    'UPDATE msemr_observation SET msemr_valuetypequantityvalue = 88 WHERE id = ?',
    first?.id ?? '',
  );
  notifyDataPointReverted('another');
  // The id comes in capitals here and must still match the one that the screen holds. The call
  // before it names a data point that is not in this history.
  notifyDataPointReverted((first?.id ?? '').toUpperCase());
  await screen.findByText('88');
});
/**
 * Declared after the test that calls it, which works because the test bodies run once the whole
 * module has been evaluated.
 */
const nameOf = async (person: string) =>
  (
    await clinical.rows<{ name: string }>(
      'SELECT fullname AS name FROM contact WHERE id = ?',
      clinical.id(person),
    )
  )[0]?.name;
