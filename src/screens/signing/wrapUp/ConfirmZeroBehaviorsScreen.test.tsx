// @vitest-environment jsdom
import {
  createNavigationContainerRef,
  NavigationContainer,
  StackActions,
  useRoute,
} from '@react-navigation/native';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { setUpCollectionSession } from '../../../../tests/support/collectionSession';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { databaseService } from '../../../database/databaseService';
import * as sessions from '../../../queries/sessions/sessions';
import type { ConfirmZeroBehaviorsParams } from '../../../routes/routes';
import { subscribeSyncNotices } from '../../../services/sync/status/syncNotices';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { ConfirmZeroBehaviorsScreen } from './ConfirmZeroBehaviorsScreen';

const { store, sessionId, settle, clinical, entries, summary, summaryId } = setUpCollectionSession();
const Stack = createPlainStack();
/**
 * Both store actions are replaced by mocks, so a test can see whether, with what and in which
 * order they were called, without a session really ending or starting.
 */
const endSession = vi.fn(async () => {});
const startSession = vi.fn(async () => ({ started: true, capturesStartLocation: false }));
/**
 * Takes the first argument of each recorded call, in call order. A mock that was not called gives
 * an empty list, which the table of started and ended sessions below relies on.
 */
const idsOf = (action: { mock: { calls: unknown[][] } }) => action.mock.calls.map(([id]) => id);

// The two mocks live as long as the module, so calls recorded by one test would otherwise count in
// the next. Clearing them keeps their default answers.
beforeEach(() => {
  endSession.mockClear();
  startSession.mockClear();
  useSessionsStore.setState({ endSession, startSession });
});
afterEach(cleanup);

/**
 * Prints the route params as JSON, so a test can tell from the text on screen where the flow went
 * and with which params. Most tests wait for "initialTab":"general" in it as the sign that the
 * screen has finished.
 */
const Details = () => <Text>{`details ${JSON.stringify(useRoute().params)}`}</Text>;

/**
 * Lets a test navigate from outside the rendered tree, as the one that covers the screen with
 * Elsewhere does.
 */
const navigation = createNavigationContainerRef();

/**
 * Starts with SessionDetails already beneath the screen, so there is something to return to. The
 * given params are spread last and can add to the session id or replace it.
 */
function open(params: Partial<ConfirmZeroBehaviorsParams> = {}) {
  const session = { encounterAssignmentId: sessionId() };
  render(
    <NavigationContainer
      ref={navigation}
      initialState={{
        routes: [
          { name: 'SessionDetails', params: session },
          { name: 'ConfirmZeroBehaviors', params: { ...session, ...params } },
        ],
      }}
    >
      <Stack.Navigator>
        <Stack.Screen name="SessionDetails" component={Details} />
        <Stack.Screen name="ConfirmZeroBehaviors" component={ConfirmZeroBehaviorsScreen} />
        <Stack.Screen name="Elsewhere" component={Details} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
}

const COUNT = 'mia-throwing-frequency';
const DURATION = 'mia-throwing-duration';
const RATE = 'mia-throwing-rate';

const button = (name: string | RegExp) => screen.findByRole('button', { name });
/**
 * The empty act lets queued promise work and the renders it causes run before the click.
 */
const press = async (name: string | RegExp) => {
  const control = await button(name);
  await act(async () => {});
  fireEvent.click(control);
};
/**
 * Opens the line of the measure, then sets its picker. The screen keeps one line open and toggles
 * it, so a second call in a row for the same measure would close the line before the picker is
 * looked up.
 */
async function give(measure: string, picker: string, value: string) {
  fireEvent.click(await screen.findByText(measure));
  fireEvent.change(await screen.findByLabelText(picker), { target: { value } });
}

it('tells of each value which behavior it is for', async () => {
  open();
  const pickers = await screen.findAllByRole('button', { name: /open picker$/ });
  // Sorted, so the test fixes which descriptions there are and not the order of the lines.
  expect(pickers.map((picker) => picker.getAttribute('aria-description')).sort()).toEqual([
    'Throwing things, Total Count',
    'Throwing things, Total Count (Rate)',
    'Throwing things, Total Duration',
  ]);
});

it('records what happened, confirms what did not, and ends the session', async () => {
  open({ endsSession: true, keepScheduledEnd: true });
  await give('Total Count', 'Select count', '3');
  await give('Total Duration', 'minutes', '1');
  // The minutes were set to 1 already, so this makes 1m 30s, which is stored below as 60 + 30 = 90
  // seconds.
  fireEvent.change(screen.getByLabelText('seconds'), { target: { value: '30' } });
  expect(await button('1m 30s, close picker')).toBeTruthy();
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  await waitFor(() => expect(screen.queryByText('Behavior Scores')).toBeNull());
  expect(screen.getByText('Session ended')).toBeTruthy();
  await settle();
  // A count of 3 becomes three entries, while a duration becomes one entry that holds its seconds.
  // The rate was given no value, so it has to end up as a confirmed zero.
  expect(await entries(COUNT)).toHaveLength(3);
  expect(await entries(DURATION)).toMatchObject([{ msemr_valuequantityvalue: 90 }]);
  expect(store().listItems.find(({ id }) => id === clinical.id(RATE))).toMatchObject({ confirmedZero: true });
  expect(endSession).toHaveBeenCalledExactlyOnceWith(
    sessionId(),
    expect.objectContaining({ keepScheduledEnd: true }),
  );
});

// Each row holds the title, the status and validation status that the lookup answers, and how
// often the session may be ended. Only the one in progress is ended, and a pending validation does
// not prevent that.
it.each([
  ['keeps the end of a session that has ended on another device meanwhile', 'ReadytoSubmit', null, 0],
  ['leaves a session alone that was canceled meanwhile', 'Canceled', null, 0],
  ['ends a session whose changes wait for validation while it runs', 'InProgress', 'Pending', 1],
])('%s', async (_case, statuscode, validationStatus, ends) => {
  vi.spyOn(sessions, 'getAssignmentStatusForEncounter').mockResolvedValue({
    statuscode,
    validationStatus,
    cancellationReason: null,
    submittedOn: null,
    declinedReason: null,
  });
  open({ endsSession: true });
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  // All three cases reach the details first, so a count of 0 means that the end was left out and
  // not that the screen got stuck.
  expect(endSession).toHaveBeenCalledTimes(ends);
});

it('keeps what was given for one behavior when another gets data meanwhile', async () => {
  open({ endsSession: true });
  await give('Total Count', 'Select count', '3');
  // Data for the duration arrives through the store, in milliseconds, while a count of 3 is given
  // but not yet stored. The duration line then has to go, and the rebuilt list must still hold the
  // 3.
  act(() => void store().addInlineDurationObservation(clinical.id(DURATION), 60_000));
  await waitFor(() => expect(screen.queryByText('Total Duration')).toBeNull());
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  await settle();
  expect(await entries(COUNT)).toHaveLength(3);
});

describe('while a sync brings what a colleague has recorded', () => {
  // Writes a summary row and one numbered component per count straight to the database instead of
  // through a store action, so the store is not told. With a count of 2 the components get the
  // sequences 1 and 2 under the same summary id.
  const recordElsewhere = async (target: string, count: number) => {
    const id = summaryId(target);
    await clinical.put('msemr_observation', {
      id,
      kvt_encounterservice_id: sessionId(),
      kvt_target_id: clinical.id(target),
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: count,
      statecode: 'Active',
    });
    for (let entry = 1; entry <= count; entry++) {
      const component = { id: `${target} ${entry}`, msemr_observation_id: id, kvt_sequence: entry };
      await clinical.put('msemr_observationcomponent', component);
    }
  };

  it('keeps the picker that somebody is turning', async () => {
    open();
    await give('Total Count', 'Select count', '3');
    const picker = screen.getByLabelText('Select count');
    // The refresh is started but not awaited, so the checks in between see the screen while the
    // store is still loading. The same element has to stay connected throughout; a picker that was
    // mounted anew would fail here even if it looked alike.
    const isRead = store().loadTargetsForSession(sessionId(), 'in-progress', 'sync_refresh');
    await act(async () => {});
    expect(store().isLoading).toBe(true);
    expect(picker.isConnected).toBe(true);
    await act(() => isRead);
    expect(picker.isConnected).toBe(true);
  });

  // The given count is a total that includes the two entries from elsewhere. With 3 given, one
  // more is needed and the result is 3, not 5; with 0 given, the two that exist stay.
  it.each([
    [3, 3],
    [0, 2],
  ])('counts theirs with the %i that are confirmed', async (given, total) => {
    open({ endsSession: true });
    await give('Total Count', 'Select count', String(given));
    await recordElsewhere(COUNT, 2);
    await press('Confirm');
    await screen.findByText(/"initialTab":"general"/);
    expect(await entries(COUNT)).toHaveLength(total);
    // The quantity on the summary row has to agree with the number of entries below it.
    expect(await summary(COUNT)).toMatchObject({ msemr_valuetypequantityvalue: total });
  });

  it('keeps the values that were given for the same behaviors', async () => {
    open({ endsSession: true });
    await give('Total Count', 'Select count', '3');
    await give('Total Duration', 'minutes', '1');
    // Counts and durations merge differently. One count added here plus 3 given makes 3 in all,
    // because the given number is a total, whereas the 30 seconds added here and the minute that
    // was given stay two entries of 30 and 60.
    await act(async () => {
      store().addInlineCountObservation(clinical.id(COUNT));
      store().addInlineDurationObservation(clinical.id(DURATION), 30_000);
      await settle();
    });
    await press('Confirm');
    await screen.findByText(/"initialTab":"general"/);
    expect(await entries(COUNT)).toHaveLength(3);
    const seconds = (await entries(DURATION)).map((entry) => entry.msemr_valuequantityvalue);
    expect(seconds).toEqual([30, 60]);
  });
});

it('counts nothing twice when the end has to be tried again', async () => {
  const alerts = catchAlerts();
  // Only the first attempt to end fails, after the values have been stored. The second Confirm
  // then meets values that are already there and has to leave 2 entries, not 4.
  endSession.mockRejectedValueOnce(new Error('no end'));
  open({ endsSession: true });
  await give('Total Count', 'Select count', '2');
  await press('Confirm');
  await waitFor(() => expect(alerts.last()?.title).toBe('Issue Saving Session'));
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  await settle();
  expect(await entries(COUNT)).toHaveLength(2);
});

it('stores what was given last when the end has to be tried again', async () => {
  const alerts = catchAlerts();
  endSession.mockRejectedValueOnce(new Error('no end'));
  open({ endsSession: true });
  await give('Total Count', 'Select count', '3');
  await give('Total Duration', 'minutes', '1');
  await press('Confirm');
  await waitFor(() => expect(alerts.last()?.title).toBe('Issue Saving Session'));
  // Both values are changed between the failed end and the second try. The count goes from 3 to 0,
  // so its entries must disappear and the zero be confirmed; the duration goes from 60 to 120
  // seconds and must replace the old entry instead of standing beside it.
  await give('Total Count', 'Select count', '0');
  await give('Total Duration', 'minutes', '2');
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  await settle();
  expect(await entries(COUNT)).toEqual([]);
  expect(store().listItems.find(({ id }) => id === clinical.id(COUNT))).toMatchObject({
    confirmedZero: true,
  });
  expect(await entries(DURATION)).toMatchObject([{ msemr_valuequantityvalue: 120 }]);
});

it('does not end the session before everything is stored', async () => {
  const alerts = catchAlerts();
  open({ endsSession: true });
  await give('Total Count', 'Select count', '2');
  await give('Total Duration', 'minutes', '1');
  // Every transaction fails until the spy is restored, so the first Confirm can't store anything
  // and must not reach the end of the session.
  const refusal = vi.spyOn(databaseService, 'transaction').mockRejectedValue(new Error('disk full'));
  await press('Confirm');
  await waitFor(() => expect(alerts.last()?.title).toBe('Issue Saving Session'));
  expect(alerts.last()?.message).toMatch(/^Your session has not ended yet\./);
  expect(endSession).not.toHaveBeenCalled();
  refusal.mockRestore();
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  // Compares lengths only: two entries for a count of 2, one for the single duration. They also
  // show that the failed attempt left nothing behind that is counted again.
  expect([await entries(COUNT), await entries(DURATION)]).toMatchObject([{ length: 2 }, { length: 1 }]);
  expect(store().listItems.find(({ id }) => id === clinical.id(RATE))).toMatchObject({ confirmedZero: true });
  expect(endSession).toHaveBeenCalledOnce();
});

describe('while another session of the learner was opened elsewhere', () => {
  // Loads another session into the one store that the screen reads too, so the store's list no
  // longer belongs to the session being confirmed.
  const openOther = () => store().loadTargetsForSession(clinical.id('session-today-1500'));

  it('keeps the values that were given, and shows them again', async () => {
    open({ endsSession: true });
    await give('Total Count', 'Select count', '2');
    // Pushing a route covers the screen instead of removing it, so the store changes session while
    // the given count is out of sight. Going back has to bring the 2 back with the right session.
    await act(async () => navigation.dispatch(StackActions.push('Elsewhere')));
    await act(openOther);
    await act(async () => navigation.goBack());
    await press('Confirm');
    await screen.findByText(/"initialTab":"general"/);
    await settle();
    expect(await entries(COUNT)).toHaveLength(2);
  });

  it('records nothing for that one', async () => {
    const alerts = catchAlerts();
    endSession.mockRejectedValueOnce(new Error('no end'));
    open({ endsSession: true });
    await press('Confirm');
    await waitFor(() => expect(alerts.last()?.title).toBe('Issue Saving Session'));
    await act(openOther);
    // The button may or may not still be there once the other session is loaded, and the test
    // allows both. What counts is that no observation row is written for that other session.
    for (const control of screen.queryAllByRole('button', { name: 'Confirm' })) fireEvent.click(control);
    await settle();
    expect(
      await clinical.rows(
        'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?',
        clinical.id('session-today-1500'),
      ),
    ).toEqual([]);
  });
});

it('goes on by itself when nothing is left to confirm', async () => {
  // With all three measures confirmed beforehand, no line is left to show, so the screen moves on
  // without a press. As endsSession is not passed, the session must keep running.
  for (const name of [COUNT, DURATION, RATE]) await store().confirmZeroBehaviors(clinical.id(name));
  open();
  await screen.findByText(/"leaveOnReturn":true/);
  expect(screen.queryByText('Behavior Scores')).toBeNull();
  expect(endSession).not.toHaveBeenCalled();
});

// After the title come the session that the database reports as running, then the ids expected to
// be ended and to be started. When the next session runs already, both lists are empty.
it.each([
  [
    'ends the session that runs before it starts the next',
    'session-ready',
    ['session-ready'],
    ['session-tomorrow'],
  ],
  ['leaves the next session alone when it runs already', 'session-tomorrow', [], []],
])('%s', async (_case, running, ended, started) => {
  vi.spyOn(databaseService, 'getInProgressSessionId').mockResolvedValue(clinical.id(running));
  open({ endsSession: true, startSessionAfter: clinical.id('session-tomorrow') });
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  expect([idsOf(endSession), idsOf(startSession)]).toEqual([
    ended.map((name) => clinical.id(name)),
    started.map((name) => clinical.id(name)),
  ]);
});

it.each([
  ['told to who wanted it: its data would be missing', 'same', 1],
  ['no news for the next person', 'somebody else', 0],
])('a next session that did not start is %s', async (_case, userId, told) => {
  const notices: string[] = [];
  const unsubscribe = subscribeSyncNotices((text) => notices.push(text));
  // The start answers that it failed instead of throwing. In the second case the signed-in user
  // changes during the call, so the notice would reach somebody who never asked for that session.
  startSession.mockImplementationOnce(async () => {
    if (userId !== 'same') useAuthStore.setState({ userId });
    return { started: false, capturesStartLocation: false };
  });
  open({ endsSession: true, startSessionAfter: clinical.id('session-tomorrow') });
  await press('Confirm');
  await screen.findByText(/"initialTab":"general"/);
  // Looks for the wording of this one notice, so that other notices do not disturb the count.
  expect(notices.filter((text) => text.includes('the new one did not start'))).toHaveLength(told);
  unsubscribe();
});

describe('a session whose targets can’t be read', () => {
  // An emptied store forces a fresh read, and the rejected lookup makes that read fail, so the
  // screen never gets lines to confirm.
  beforeEach(() => {
    useDataCollectionStore.getState().reset();
    vi.spyOn(sessions, 'getAssignmentIdById').mockRejectedValue(new Error('no such row'));
  });

  it('does not end', async () => {
    open({ endsSession: true });
    await waitFor(() => expect(screen.queryByText('Behavior Scores')).toBeNull());
    // The details are back with the params they started with. An initialTab among them would mean
    // that the flow had finished as if the session were done.
    expect(screen.getByText(/^details/).textContent).not.toContain('initialTab');
    expect(endSession).not.toHaveBeenCalled();
  });

  // Nobody presses Confirm here. Even without readable targets, the running session has to be
  // ended before the next one starts, or two would run at once.
  it('never runs beside the one that is started after it', async () => {
    vi.spyOn(databaseService, 'getInProgressSessionId').mockResolvedValue(sessionId());
    open({ endsSession: true, startSessionAfter: clinical.id('session-tomorrow'), keepScheduledEnd: true });
    await waitFor(() => expect(idsOf(startSession)).toEqual([clinical.id('session-tomorrow')]));
    expect(endSession).toHaveBeenCalledExactlyOnceWith(
      sessionId(),
      expect.objectContaining({ keepScheduledEnd: true }),
    );
    // Vitest numbers calls across all mocks, so the two numbers can be compared. The fallback of 0
    // makes the check fail if the start was never called, since no call has a lower number.
    expect(endSession.mock.invocationCallOrder[0]).toBeLessThan(
      startSession.mock.invocationCallOrder[0] ?? 0,
    );
    await waitFor(() => expect(screen.queryByText('Behavior Scores')).toBeNull());
  });
});
