// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createStackNavigator } from '@react-navigation/stack';
import { act, cleanup, configure, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { addDays, format, startOfDay } from 'date-fns';
import { Text } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { setUpCollectionSession } from '../../../../tests/support/collectionSession';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { setWindowWidth, stubResizeObserver } from '../../../../tests/support/window/pageLayout';
import { ToastProvider } from '../../../components/toasts/ToastProvider';
import { DELETED_PROMPT_LEVEL_SEQUENCE, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { MEDIUM_DATE_FORMAT } from '../../../config/constants';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { generateId } from '../../../ground/ids/ids';
import { AbcCaptureStack } from '../../../navigation/stacks/AbcCaptureStack';
import type { AbcCaptureParams } from '../../../routes/routes';
import { getAbcObservation } from '../../../services/behaviors/abcObservations';
import { fetchAbcReviewItems } from '../../../services/behaviors/abcReviewItems';
import { saveAbcObservation } from '../../../services/behaviors/saveAbcObservation';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { useAbcObservationStore } from '../../../stores/observations/useAbcObservationStore';
import { AbcTargetPanel } from './AbcTargetPanel';

// Whether an element is hidden takes long to find out on a page this large.
configure({ defaultHidden: true });
/**
 * sessionId and store are functions that are called inside the helpers and tests, so each use gets
 * the value of that moment and not one from when the module was loaded.
 */
const { clinical, sessionId, store, row } = setUpCollectionSession();
const Stack = createStackNavigator();
/**
 * Lets a test move to another screen and back without a button for it.
 */
const navigation = createNavigationContainerRef<Record<string, undefined>>();
let alerts: ReturnType<typeof catchAlerts>;

stubResizeObserver();
setWindowWidth(1280);

beforeEach(() => {
  alerts = catchAlerts();
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  // The store belongs to its module and outlives a test. Its initial state includes its functions,
  // so a saveEvent that a test has replaced is put back here too, even if that test failed
  // halfway.
  useAbcObservationStore.setState(useAbcObservationStore.getInitialState());
});
afterEach(cleanup);

const GOAL = 'mia-throwing-abc';

/**
 * The panel is live and not editing, so only unfinished observations can be pressed in its list.
 * Tests that reopen a finished one therefore pass its id to openEntry.
 */
function Session() {
  return (
    <>
      <Text>The session</Text>
      <AbcTargetPanel
        goalId={clinical.id(GOAL)}
        behaviorName="Throwing things"
        encounterAssignmentId={sessionId()}
        encounterServiceId={sessionId()}
        isLiveMode
        isEditing={false}
      />
    </>
  );
}

/**
 * The capture stack is placed on top of the session from the start, with a nested state that opens
 * the named screen directly. Leaving it uncovers the session, which is how the tests can tell that
 * it was left.
 */
function openCapture<Name extends keyof AbcCaptureParams>(name?: Name, params?: AbcCaptureParams[Name]) {
  const capture = name ? [{ name: 'AbcCapture', state: { routes: [{ name, params }] } }] : [];
  render(
    <ToastProvider>
      <NavigationContainer ref={navigation} initialState={{ routes: [{ name: 'Session' }, ...capture] }}>
        <Stack.Navigator screenOptions={{ headerShown: false, animation: 'none' }}>
          <Stack.Screen name="Session" component={Session} />
          <Stack.Screen name="AbcCapture" component={AbcCaptureStack} />
          <Stack.Screen name="Other">{() => null}</Stack.Screen>
        </Stack.Navigator>
      </NavigationContainer>
    </ToastProvider>,
    { wrapper: TestWindow },
  );
}
const openPicker = () =>
  openCapture('AbcBehaviorPicker', { encounterAssignmentId: sessionId(), patientId: clinical.id('mia') });
/**
 * The given params are spread last and win over the defaults, also when they are undefined:
 * encounterAssignmentId: undefined takes the session away.
 */
const openEntry = (params: Partial<AbcCaptureParams['AbcObservationEntry']> = {}) =>
  openCapture('AbcObservationEntry', {
    encounterAssignmentId: sessionId(),
    goalId: clinical.id(GOAL),
    behaviorName: 'Throwing things',
    ...params,
  });

/**
 * Waits for the button and fails if more than one matches. A string has to be the whole accessible
 * name, while a regular expression may match a part of it.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }));
/**
 * Clicks one after the other. Naming the chosen option again takes the choice back, so the same
 * name twice in a row leaves an empty choice empty and a chosen one chosen.
 */
const choose = async (...options: string[]) => {
  for (const name of options) fireEvent.click(await screen.findByRole('radio', { name }));
};
const type = async (label: string | RegExp, text: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value: text } });
/**
 * Throws if the button is absent, so false means that it is there and can be pressed.
 */
const isOff = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true';
/**
 * Null when no reason is shown, which is different from a reason without text.
 */
const reason = () => screen.queryByTestId('abc-save-blocked-reason')?.textContent ?? null;
/**
 * The text has to match as a whole, so the panel's sentence about no ABC observations does not
 * count as the capture screen still being open.
 */
const backInSession = () => waitFor(() => expect(screen.queryByText('ABC observation')).toBeNull());
/** On another tab or device. */
const completeElsewhere = async (observationId: string, comment: string) => {
  // Writes through the service and not through the form, so an open form has to notice the change
  // by itself. What was stored is spread first, and the new comment and the finished state replace
  // theirs.
  const stored = await getAbcObservation(observationId);
  if (!stored) throw new Error('not stored');
  await saveAbcObservation({
    ...stored,
    effectiveAtIso: stored.effectiveAtIso ?? '',
    encounterServiceId: sessionId(),
    patientId: clinical.id('mia'),
    performerId: clinical.id('clinician'),
    comment,
    finished: true,
    generateIdFn: generateId,
  });
};
/**
 * Reads the stored rows themselves, limited to the code of ABC observations. The query sets no
 * order, so a test that expects several rows would have to sort them first.
 */
const observations = () =>
  clinical.rows(
    `SELECT id, msemr_status AS status, msemr_comment AS comment, msemr_effectivetypedatetime AS at,
       kvt_encounterservice_id AS session, kvt_target_id AS goal
     FROM msemr_observation WHERE msemr_code_id = ?`,
    OBSERVATION_CODE_IDS.AbcObservation,
  );

describe('choosing the behavior', () => {
  it('keeps what the search names, apart by the care plan', async () => {
    openPicker();
    const row = await screen.findByRole('button', { name: /^Throwing things, .*collecting ABC$/ });
    expect(within(row).getByText('Reduce Duration · Reduce Frequency · Reduce Rate')).toBeTruthy();
    // Nothing matches this word, so the section heading has to go along with its rows.
    await type('Search behaviors', 'zebra');
    expect(screen.getByTestId('abc-picker-no-matches')).toBeTruthy();
    expect(screen.queryByText('On this care plan')).toBeNull();
  });

  it('offers what a sync brings', async () => {
    const landSync = catchSyncs();
    openPicker();
    await screen.findByRole('button', { name: /^Throwing things, / });
    const behavior = clinical.id('mia-throwing');
    await clinical.rows("UPDATE msemr_careplan SET msemr_title = 'Throwing toys' WHERE id = ?", behavior);
    // The title was changed directly in the database. This call plays the sync that brought it,
    // after which the picker has to show the new name without being reopened.
    landSync();
    await screen.findByRole('button', { name: /^Throwing toys, / });
  });

  it('makes one behavior and one objective of a new name, however many observations follow', async () => {
    openPicker();
    await press('New behavior');
    // A name of nothing but spaces makes no behavior: the button can be pressed again, and the
    // list at the end holds a single one.
    await type('New behavior input', '  ');
    fireEvent.keyDown(screen.getByLabelText('New behavior input'), { key: 'Enter' });
    await press('New behavior');
    await type('New behavior input', ' Climbs shelves ');
    fireEvent.keyDown(screen.getByLabelText('New behavior input'), { key: 'Enter' });

    await screen.findByTestId('abc-first-save-notice');
    await type('What it looked like', 'Stood on the second shelf');
    // Two saves that stay for another observation and one that leaves make the three observations
    // counted below. The single heading in each round shows that no further entry screen is
    // visible on top of the first.
    for (const next of ['Save & record another', 'Save & record another', 'Save & back to session']) {
      await choose('Demand', 'Redirected');
      expect(screen.getAllByRole('heading', { name: 'ABC observation' })).toHaveLength(1);
      await press(next);
      // The form has to be empty before the next round. A click on an option that is still chosen
      // would take it back instead of choosing it.
      await waitFor(() => expect(screen.queryByRole('radio', { checked: true })).toBeNull());
    }
    await backInSession();
    // An array has to match in length too, so this also proves that the three saves did not make
    // three behaviors. The name was typed with spaces around it and is stored without them.
    expect(await fetchAbcReviewItems(clinical.id('mia'))).toMatchObject([
      { behaviorName: 'Climbs shelves', observationCount: 3, onCarePlan: false },
    ]);
    const plans = await clinical.rows(
      "SELECT kvt_topography AS text FROM msemr_careplan WHERE msemr_title = 'Climbs shelves'",
    );
    expect(plans).toEqual([{ text: 'Stood on the second shelf' }]);
  });
});

describe('an observation in a session', () => {
  it('is saved once everything required is there', async () => {
    openEntry();
    // The second click takes the choice back, so the form is as good as untouched: it gives no
    // reason, yet neither saving nor finishing later is possible.
    await choose('Demand', 'Demand');
    expect([reason(), isOff('Save & back to session'), isOff('Finish later')]).toEqual([null, true, true]);
    await choose('Demand');
    expect(reason()).toBe('Choose a consequence to save.');
    // Both the antecedents and the consequences have an option called Other. The second one is the
    // consequence, whose detail is filled in next.
    const [, other] = screen.getAllByRole('radio', { name: 'Other' });
    fireEvent.click(other as HTMLElement);
    // Spaces alone do not count as the detail that Other requires.
    await type('Consequence detail, required', '  ');
    expect(reason()).toBe('Other needs a supporting detail before this can be saved.');
    expect(isOff('Save & record another')).toBe(true);
    await type('Consequence detail, required', 'Left the room');
    await type('Comment', ' Calm after a minute ');
    await press('Save & back to session');
    await backInSession();
    expect(await observations()).toMatchObject([
      { status: 'final', comment: 'Calm after a minute', session: sessionId(), goal: clinical.id(GOAL) },
    ]);
    // The session stayed mounted below the entry, so its panel has to read the new observation by
    // itself. The target in the session store has to learn of it as well.
    await screen.findByText('Demand · Other');
    await waitFor(() => expect(row(GOAL).hasObservations).toBe(true));
    expect(alerts.count()).toBe(0);
  });

  it('has no section whose options are all retired', async () => {
    await clinical.rows(
      `UPDATE msemr_codeableconcept SET kvt_sequence = ? WHERE msemr_name IN ('Home', 'Classroom')`,
      DELETED_PROMPT_LEVEL_SEQUENCE,
    );
    openEntry();
    // Waits until the options are there. Before that the headings would be absent anyway, and the
    // check below would prove nothing.
    await screen.findAllByRole('radio', { name: 'Demand' });
    expect(screen.queryByText(/^(Context|Setting)$/)).toBeNull();
  });

  it('offers the options that the organisation has now, also when there were none at first', async () => {
    const landSync = catchSyncs();
    // The prefix has six characters, so no code system is found under its usual address. Later
    // substr starts at the seventh character and restores it: "later abc" becomes "abc" again.
    await clinical.rows("UPDATE kvtemr_codesystem SET kvtemr_url = 'later ' || kvtemr_url");
    openEntry();
    await screen.findByTestId('abc-no-template');
    await clinical.rows('UPDATE kvtemr_codesystem SET kvtemr_url = substr(kvtemr_url, 7)');
    landSync();
    await screen.findByRole('radio', { name: 'Demand' });
  });

  it('can be finished later, where it was left', async () => {
    openEntry();
    await choose('Transition', 'Home');
    await press('Finish later');
    await backInSession();
    const [left] = await observations();
    expect(left).toMatchObject({ status: 'preliminary' });

    // The name is the one EventRow composes: the state, the time and then the labels. The row can
    // be pressed because the observation is unfinished and the panel is live.
    await press(/^Unfinished ABC observation, .*, Transition · Home$/);
    expect((await screen.findByTestId('abc-resuming-notice')).textContent).toMatch(/^Continuing/);
    // Home was stored as chosen, so the first click takes it back and the second chooses it again.
    // Only the consequence is really new.
    await choose('Home', 'Home', 'Item removed');
    await press('Save & back to session');
    await backInSession();
    // The same single row, with its id and time unchanged: finishing updates the observation and
    // does not add a second one.
    expect(await observations()).toEqual([{ ...left, status: 'final' }]);
  });

  it('that was opened again follows what is stored, and is never made unfinished by an older form', async () => {
    openEntry();
    await choose('Transition', 'Home');
    await press('Finish later');
    await backInSession();
    const [left] = await observations();
    await press(/^Unfinished ABC observation/);
    await screen.findByText(/^Continuing/);
    // The other screen is put on top, so the form stays mounted with what it holds while the
    // observation is changed behind it.
    act(() => navigation.navigate('Other'));
    await act(() => completeElsewhere(String(left?.id), 'Hit another child. Parents were told.'));
    act(() => navigation.goBack());
    // The notice goes from Continuing to Editing, which shows that the untouched form has taken
    // over the finished state and not just the comment.
    await screen.findByText(/^Editing/);
    expect(await screen.findByDisplayValue('Hit another child. Parents were told.')).toBeTruthy();

    // A form with changes keeps them.
    await choose('Redirected');
    await type('Comment', 'Calm');
    act(() => navigation.navigate('Other'));
    await act(() => completeElsewhere(String(left?.id), 'The nurse was called.'));
    act(() => navigation.goBack());
    await press('Save & back to session');
    await backInSession();
    // The form started from the comment about the other child and changed it to "Calm", while the
    // stored one became "The nurse was called." Both new texts are kept, the stored one first, and
    // the observation stays finished.
    expect(await observations()).toMatchObject([{ comment: 'The nurse was called.\nCalm', status: 'final' }]);
  });

  it('belongs to its session when it is entered after it', async () => {
    // Midnight three days ago in local time, so that the session's day is clearly not the day on
    // which the observation is entered.
    const start = addDays(startOfDay(new Date()), -3).toISOString();
    await clinical.rows(
      'UPDATE kvt_encounterassignment SET kvt_periodstart = ? WHERE id = ?',
      toSqlUtcDateTime(new Date(start)),
      sessionId(),
    );
    // The start was changed in the database only. The store has to load the session again before
    // the form can take its date from there.
    await act(() => store().loadTargetsForSession(sessionId(), 'ready-to-submit'));
    openEntry();
    await screen.findByText(`Throwing things · ${format(start, MEDIUM_DATE_FORMAT)}`);
    await choose('Demand', 'Redirected');
    await press('Save & back to session');
    await backInSession();
    expect(await observations()).toMatchObject([{ at: start, session: sessionId() }]);
  });

  it('asks before a detail is dropped that has no option to be stored with', async () => {
    openEntry();
    await choose('Demand');
    await type('Consequence detail', 'Left the room');
    await press('Finish later');
    expect(alerts.last()?.message).toBe(
      'To keep what you wrote under Consequence, choose an option there first.',
    );
    // Nothing may be stored while the question is still open. Only the answer below stores the
    // observation, without the detail.
    expect(await observations()).toEqual([]);
    await alerts.press('Finish later');
    await backInSession();
    expect(await observations()).toMatchObject([{ status: 'preliminary' }]);
  });

  it('can be saved after another session was looked at on another tab', async () => {
    openEntry();
    await choose('Demand', 'Redirected');
    act(() => navigation.navigate('Other'));
    await act(() => store().loadTargetsForSession(clinical.id('session-ready')));
    act(() => navigation.goBack());
    // The store holds one session at a time, and the other one was loaded in between. Saving has
    // to wait until this session is back and loading has ended.
    await waitFor(() => expect(store()).toMatchObject({ encounterServiceId: sessionId(), isLoading: false }));
    await press('Save & back to session');
    await backInSession();
    expect(await observations()).toMatchObject([{ session: sessionId(), status: 'final' }]);
  });

  it('asks before changes are dropped, and only then', async () => {
    openEntry();
    await type('Antecedent detail', 'Asked to clean up');
    await press('Back');
    // A detail without an option can't be stored, so this message does not suggest finishing
    // later. Once Demand is chosen, the next one does.
    expect(alerts.last()?.message).toBe('This observation has not been saved yet.');
    await choose('Demand');
    await press('Back');
    expect(alerts.last()).toEqual({
      title: 'Leave without saving?',
      message: 'Use Finish later to keep this observation and come back to it.',
      buttons: ['Keep editing', 'Leave'],
    });
    await alerts.press('Leave');
    await backInSession();
    await press('Record an ABC observation for Throwing things');
    await choose('Demand', 'Redirected');
    await press('Save & back to session');
    await backInSession();
    const [saved] = await observations();
    cleanup();

    openEntry({ observationId: String(saved?.id) });
    expect((await screen.findByTestId('abc-resuming-notice')).textContent).toMatch(/^Editing/);
    // A finished observation can't be made unfinished again, so the button is not offered.
    expect(screen.queryByRole('button', { name: 'Finish later' })).toBeNull();
    // Transition replaces the stored Demand, and the second click brings Demand back. The form
    // then equals what is stored, so leaving asks nothing.
    await choose('Transition', 'Demand');
    await press('Back');
    await backInSession();
    expect(alerts.count()).toBe(0);
  });

  it('is not offered to be saved again while what it says could not be read', async () => {
    openEntry();
    await choose('Demand', 'Redirected');
    await press('Save & back to session');
    await backInSession();
    const saved = await observations();
    cleanup();

    // Bound before the spy is set, so that the other queries still reach the real method. Only
    // those that read an observation fail.
    const read = databaseService.executeSql.bind(databaseService);
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('FROM msemr_observation o') ? Promise.reject(new Error('busy')) : read(sql, params),
    );
    openEntry({ observationId: String(saved[0]?.id) });
    await screen.findByText(/^This observation could not be loaded/);
    expect(screen.queryByRole('button', { name: /^Save/ })).toBeNull();
    expect(screen.queryAllByRole('radio')).toEqual([]);
    vi.mocked(databaseService.executeSql).mockRestore();
    // The failed read must not have led to anything being written over the stored observation.
    expect(await observations()).toEqual(saved);
    await press('Try again');
    await screen.findByText(/^Editing/);
    // Demand and Redirected are chosen again, so the retry has filled the form with what was
    // stored.
    expect(screen.getAllByRole('radio', { checked: true })).toHaveLength(2);
  });

  it('says when its options could not be read, and shows them once they can be', async () => {
    const read = databaseService.executeSql.bind(databaseService);
    // Here the query for the options fails, and the other reads go through.
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('FROM kvtemr_codesystem cs') ? Promise.reject(new Error('busy')) : read(sql, params),
    );
    openEntry();
    await screen.findByText(/^This could not be loaded/);
    vi.mocked(databaseService.executeSql).mockRestore();
    await press('Try again');
    await screen.findByRole('radio', { name: 'Demand' });
  });

  it('stays on the screen when it could not be stored', async () => {
    openEntry();
    await choose('Demand', 'Redirected');
    // The real function is kept so that it can be put back after the first failure. The second
    // failure below has to come from the missing session and not from the replacement.
    const { saveEvent } = useAbcObservationStore.getState();
    useAbcObservationStore.setState({ saveEvent: () => Promise.reject(new Error('disk full')) });
    await press('Save & back to session');
    await waitFor(() => expect(alerts.last()?.message).toBe('Failed to save the ABC observation.'));
    useAbcObservationStore.setState({ saveEvent });
    // The button has to be usable again after a failure, or the next press would do nothing.
    await waitFor(() => expect(isOff('Save & back to session')).toBe(false));

    // Empties the session store while the form is open, so the save is refused with a message of
    // its own.
    store().reset();
    await press('Save & back to session');
    await waitFor(() => expect(alerts.last()?.message).toBe('This session is not open for data collection.'));
    expect(await observations()).toEqual([]);
    // Neither failure may cost the user the two choices already made.
    expect(screen.getAllByRole('radio', { checked: true })).toHaveLength(2);
  });
});

it('is entered for an earlier day outside a session, and never for a later one', async () => {
  // The session id is explicitly undefined, which overrides the default of openEntry. The patient
  // has to be given instead, as there is no session to take it from.
  openEntry({ encounterAssignmentId: undefined, patientId: clinical.id('mia') });
  await choose('Demand', 'Redirected');
  const tomorrow = addDays(new Date(), 1);
  // Only Date is faked, so the timers that the waiting helpers depend on keep running. With the
  // clock a day ahead, "Go to today" picks what is really tomorrow.
  vi.useFakeTimers({ now: tomorrow, toFake: ['Date'] });
  await press('Select date of session');
  await press('Go to today');
  // Back on the real clock the picked day lies in the future, and saving has to refuse it.
  vi.useRealTimers();
  await press('Save');
  await waitFor(() => expect(alerts.last()?.message).toBe('Date cannot be in the future.'));

  await press('Select date of session');
  await press('Go to today');
  await press('Save');
  await backInSession();
  // A day without a session is stored as its local midnight, converted to UTC. The single row also
  // shows that the refused save stored nothing.
  expect(await observations()).toMatchObject([
    { session: null, at: toSqlUtcDateTime(startOfDay(new Date())), status: 'final' },
  ]);
});
