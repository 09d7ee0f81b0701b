// @vitest-environment jsdom

import {
  createNavigationContainerRef,
  NavigationContainer,
  StackActions,
  useRoute,
} from '@react-navigation/native';
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { addDays, format, getDate, setDate } from 'date-fns';
import { Alert, Text } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { databaseService } from '../../../database/databaseService';
import { runEncounterServicesCommand } from '../../../ground/platform/commandGate';
import { fetchDriveTimeRoute } from '../../../queries/sessions/driveTime';
import * as sessionDataState from '../../../queries/sessions/sessionDataState';
import * as sessions from '../../../queries/sessions/sessions';
import type { SessionSchedulingParams } from '../../../routes/routes';
import type { Session } from '../../../services/sessions/list/Session';
import * as brevanPushRoute from '../../../services/sync/push/platform/brevanPushRoute';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { CancelSessionScreen } from './cancel/CancelSessionScreen';
import { type FormActions, useSessionForm } from './form/useSessionForm';
import { SessionSchedulingScreen } from './SessionSchedulingScreen';

const clinical = setUpClinicalDb();
const Stack = createPlainStack();
const navigation = createNavigationContainerRef();
/**
 * No dialog appears in these tests; an answer is given by calling onPress of the last button in
 * the recorded call.
 */
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
// Keeps a save from starting a push, so that the tests can look at the changes still queued.
vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();

// The database is reset before the clinician's id is asked for, and the recorded alerts are
// cleared because some tests expect none at all.
beforeEach(async () => {
  alert.mockClear();
  useSessionsStore.getState().reset();
  await clinical.reset();
  useAuthStore.setState({ userId: clinical.id('clinician') });
});
afterEach(cleanup);

/**
 * Prints its route params, so that a test can tell a return after a save, which brings scrollToId,
 * from the list as it was opened, without params.
 */
function SessionsList() {
  return <Text>{`list ${JSON.stringify(useRoute().params)}`}</Text>;
}

/**
 * A stack inside a screen of another stack, to check that canceling leaves the whole inner stack
 * and not just its top screen.
 */
function SessionOfOtherTab() {
  return (
    <Stack.Navigator>
      <Stack.Screen name="SessionDetails" component={Text} />
      <Stack.Screen name="SessionScheduling" component={SessionSchedulingScreen} />
      <Stack.Screen name="CancelSession" component={CancelSessionScreen} />
    </Stack.Navigator>
  );
}

/**
 * Starts with the form on top of the list, since a stack state without an index focuses its last
 * route. The list beneath gives goBack and a finished save somewhere to land.
 */
function open(params: SessionSchedulingParams) {
  render(
    <NavigationContainer
      ref={navigation}
      initialState={{ routes: [{ name: 'SessionsList' }, { name: 'SessionScheduling', params }] }}
    >
      <Stack.Navigator>
        <Stack.Screen name="SessionsList" component={SessionsList} />
        <Stack.Screen name="SessionScheduling" component={SessionSchedulingScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
}

const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }));
const button = (name: RegExp) => screen.getByRole('button', { name });
/**
 * The date row is disabled until the stored session has been read into the form, which makes it
 * the sign that loading is over.
 */
const untilFilled = () =>
  waitFor(() => expect(button(/^Date/).getAttribute('aria-disabled')).not.toBe('true'));
const canSave = () => screen.getByTestId('ok-button').getAttribute('aria-disabled') !== 'true';

/** To be called before the screen opens. Gives what lets a sync land. */
function followSyncs(): () => Promise<void> {
  // Records only the listeners added from now on, so one that the screen had added earlier would
  // never hear of the sync.
  const follow = vi.spyOn(syncService, 'onStatusChange');
  return () =>
    act(async () => {
      for (const [listener] of follow.mock.calls) {
        listener('pullingChanges');
        listener('completed');
      }
    });
}

const today = format(new Date(), 'yyyy-MM-dd');
/**
 * Without an offset the text is read as local time and then turned into UTC, so "13:10" is shown
 * as 1:10 PM in whatever zone the tests run.
 */
const at = (time: string) => new Date(`${today}T${time}:00`).toISOString();
const mia = () => ({
  lockPatientId: clinical.id('mia'),
  lockEpisodeOfCareId: clinical.id('mia-episode'),
  lockPatientName: 'Mia Stone',
});

describe('a new session', () => {
  // The slot gives the times and the params give the learner, so service and location are what is
  // missing before it can be saved.
  it('leads from a time slot through service and location to the list, and is written once', async () => {
    open({ date: today, startTime: at('21:00'), endTime: at('21:45'), ...mia() });
    expect(canSave()).toBe(false);
    await press(/^Select service Direct Treatment/);
    await press(/^North Clinic/);
    await waitFor(() => expect(canSave()).toBe(true));
    const save = screen.getByTestId('ok-button');
    // Both clicks fall into one act, before a render in between could disable the button, so the
    // second must be ignored by other means.
    act(() => {
      save.click();
      save.click();
    });

    await screen.findByText(/^list .*scrollToId/);
    // One insert of each shows that the second click wrote nothing. The encounter comes first, as
    // the assignment refers to it.
    expect(await clinical.queued()).toEqual(['insert msemr_encounter', 'insert kvt_encounterassignment']);
    // The new row's id is known only from the queue, so the query looks it up there. 21:00 to
    // 21:45 must come out as 45 minutes.
    const [session] = await clinical.rows(
      `SELECT ea.kvt_duration AS minutes, ea.kvt_careplanactivity_id AS activity, e.kvt_location_id AS place
       FROM kvt_encounterassignment ea JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       WHERE ea.id = (SELECT recordId FROM __pending_changes WHERE tableName = 'kvt_encounterassignment')`,
    );
    expect(session).toEqual({
      minutes: 45,
      activity: clinical.id('mia-activity-direct'),
      place: clinical.id('clinic'),
    });
  });

  // Another command stays unfinished until endSubmit is called, so the save has to wait. The form
  // must be inert from the click on, since an edit made while waiting would show on screen but be
  // missing from what is saved.
  it('takes no changes while it waits for the submit of another one: they were not saved with it', async () => {
    let endSubmit = () => {};
    void runEncounterServicesCommand(() => new Promise<void>((resolve) => (endSubmit = resolve)));
    open({ date: today, startTime: at('21:00'), endTime: at('21:45'), ...mia() });
    await press(/^Select service Direct Treatment/);
    await press(/^North Clinic/);
    await waitFor(() => expect(canSave()).toBe(true));
    const isTaking = () => !screen.getByTestId('scheduling-scroll').inert;
    expect(isTaking()).toBe(true);
    fireEvent.click(screen.getByTestId('ok-button'));
    // Checked without waiting: the lock must be there as soon as the click is handled.
    expect(isTaking()).toBe(false);
    endSubmit();
    await screen.findByText(/^list .*scrollToId/);
  });

  it('offers what a sync brings while there is nothing to choose from', async () => {
    const landSync = followSyncs();
    const performers = 'msemr_careplanactivityperformer';
    // A prefix of six characters cuts the link between performers and activities, so no service is
    // found; substr from 7 takes it off again, as SQLite counts from 1.
    await clinical.rows(`UPDATE ${performers} SET msemr_activity_id = 'later ' || msemr_activity_id`);
    open({ date: today, startTime: at('21:00'), endTime: at('21:45'), ...mia() });
    await screen.findByText('No services for this date');
    await clinical.rows(`UPDATE ${performers} SET msemr_activity_id = substr(msemr_activity_id, 7)`);
    await landSync();
    await press(/^Select service Direct Treatment/);
  });

  it('leads to the learners again when another day has cleared the chosen one', async () => {
    const { result } = renderHook(() => useSessionForm({}));
    // Reads result.current anew each time, and each choice gets its own act, so that the next one
    // works on the state the last one left.
    const choose = (make: (actions: FormActions) => void) => act(() => make(result.current.actions));
    choose(({ chooseDate }) => chooseDate(new Date()));
    choose(({ chooseLearner }) =>
      chooseLearner({ id: 'mia', name: 'Mia Stone', episodeOfCareId: 'episode' }),
    );
    // Another day clears the learner chosen for the first one, so the form has to open the learner
    // picker again.
    choose(({ chooseDate }) => chooseDate(addDays(new Date(), 1)));
    await waitFor(() => expect(result.current.pickers.openPicker).toBe('learner'));
  });

  it('needs a day first, and tells why a learner can’t be scheduled on it', async () => {
    open({ date: '2001-02-03', ...mia() });
    expect(button(/^Learner, Mia Stone/).getAttribute('aria-disabled')).toBe('true');
    expect(button(/^Service/).ariaLabel).toBe('Service, Select a date first');
    await press('Date, Select date');
    await press(/February 14, 2001/);
    // No assignment covers this day in 2001, so the message names learner and day, and the form
    // can't be saved.
    await screen.findByText('You have no assignments for Mia Stone on Wednesday, February 14, 2001.');
    expect(canSave()).toBe(false);
  });
});

describe('an existing session', () => {
  const sessionId = () => clinical.id('session-today-1300');

  it('shows what is stored, and can be saved once something changed', async () => {
    open({ encounterAssignmentId: sessionId() });
    await screen.findByRole('button', { name: /^Service, Direct Treatment/ });
    expect(
      [button(/^Learner/), button(/^Location/), button(/^Start time/)].map((row) => row.ariaLabel),
    ).toEqual([
      'Learner, Mia Stone',
      "Location, Mia's home, 12 Oak Avenue, Newark, NJ 07104",
      'Start time, 1:00 PM',
    ]);
    // Until the form is filled it can't be saved anyway; only after this does a false canSave show
    // that nothing has changed yet.
    await untilFilled();
    expect(canSave()).toBe(false);
    await press('Set duration to 45m');
    await waitFor(() => expect(canSave()).toBe(true));
    fireEvent.click(screen.getByTestId('ok-button'));
    await waitFor(() => expect(screen.queryByText('Edit Session')).toBeNull());
    expect(await sessions.getAssignmentById(sessionId())).toMatchObject({ duration: 45 });
    // A save that succeeded must not raise the question about unsaved changes on the way out.
    expect(alert).not.toHaveBeenCalled();
  });

  // Removing all participants ends the clinician's part in the care team. A session of today can
  // still be corrected; one of tomorrow can't, and the form says why.
  it.each([
    ['session-today-1300', true],
    ['session-tomorrow', false],
  ])('of a learner whose care team the clinician has left: %s can be corrected: %s', async (name, can) => {
    await clinical.rows('DELETE FROM msemr_careteamparticipant');
    open({ encounterAssignmentId: clinical.id(name) });
    await untilFilled();
    await press('Set duration to 45m');
    await waitFor(() =>
      expect([canSave(), screen.queryByText(/^You have no assignments/) === null]).toEqual([can, can]),
    );
  });

  // A declined session can be saved unchanged, since handing it in again is a change in itself: it
  // goes back to 'Pending'. That must not count as an unsaved edit when the user just leaves.
  it('is left unasked or handed in again as it is, once it was declined', async () => {
    const declined = { encounterAssignmentId: clinical.id('session-declined') };
    await useSessionsStore.getState().readUnlistedSession(declined.encounterAssignmentId, () => true);
    open(declined);
    await untilFilled();
    await act(async () => navigation.goBack());
    expect([screen.queryByText('Edit Session'), alert.mock.calls]).toEqual([null, []]);

    act(() => navigation.dispatch(StackActions.push('SessionScheduling', declined)));
    await untilFilled();
    await waitFor(() => expect(canSave()).toBe(true));
    const save = screen.getByTestId('ok-button');
    act(() => {
      save.click();
      save.click();
    });
    await waitFor(() => expect(screen.queryByText('Edit Session')).toBeNull());
    expect(await clinical.queued()).toEqual(['update kvt_encounterassignment']);
    const { validationStatus } = (await sessions.getAssignmentById(declined.encounterAssignmentId)) ?? {};
    expect(validationStatus).toBe('Pending');
  });

  it('keeps its changes, whichever way it is left, until the user lets them go', async () => {
    open({ encounterAssignmentId: sessionId() });
    await untilFilled();
    await press('Set duration to 45m');
    await waitFor(() => expect(canSave()).toBe(true));
    // Going back is refused while there are changes: the form stays and asks.
    await act(async () => navigation.goBack());
    expect(screen.getByText('Edit Session')).toBeTruthy();
    expect(alert.mock.lastCall?.[0]).toBe('Leave this page?');
    await act(async () => alert.mock.lastCall?.[2]?.at(-1)?.onPress?.());
    expect(screen.queryByText('Edit Session')).toBeNull();
  });

  it('drops its changes when the session was canceled meanwhile', async () => {
    open({ encounterAssignmentId: sessionId() });
    await untilFilled();
    await press('Set duration to 45m');
    await waitFor(() => expect(canSave()).toBe(true));
    // Marks the session as canceled in the store while the form is open. Its edits are moot from
    // then on, so leaving must not ask about them.
    act(() => useSessionsStore.setState({ sessions: [{ id: sessionId(), status: 'canceled' } as Session] }));
    await act(async () => navigation.goBack());
    expect([screen.queryByText('Edit Session'), alert.mock.calls]).toEqual([null, []]);
  });

  it('is left altogether once the session is canceled, also with changes and from another tab', async () => {
    const params = { encounterAssignmentId: sessionId() };
    // The form is the top of the inner stack, with Home beneath it in the outer one, so the list
    // appears only if the inner stack is left altogether.
    const inner = [{ name: 'SessionDetails' }, { name: 'SessionScheduling', params }];
    await useSessionsStore.getState().setViewMode('day');
    render(
      <NavigationContainer
        initialState={{ routes: [{ name: 'Home' }, { name: 'Session', state: { routes: inner } }] }}
      >
        <Stack.Navigator>
          <Stack.Screen name="Home" component={SessionsList} />
          <Stack.Screen name="Session" component={SessionOfOtherTab} />
        </Stack.Navigator>
      </NavigationContainer>,
      { wrapper: TestWindow },
    );
    await untilFilled();
    await press('Set duration to 45m');
    await press('Cancel session');
    fireEvent.click(await screen.findByRole('radio', { name: 'Cancellation reason: School closure' }));
    await press('Confirm cancellation reason');
    await act(async () => alert.mock.lastCall?.[2]?.at(-1)?.onPress?.());
    await waitFor(() => expect(screen.queryByText('Edit Session')).toBeNull());
    expect(screen.getByText(/^list/)).toBeTruthy();
  });

  it('follows what a sync changes until the user changes something', async () => {
    const landSync = followSyncs();
    const moveTo = async (time: string) => {
      const start = { kvt_periodstart: at(time) };
      await databaseService.updateRecordFields('kvt_encounterassignment', sessionId(), start);
      await landSync();
    };
    open({ encounterAssignmentId: sessionId() });
    await untilFilled();
    await moveTo('13:10');
    await screen.findByRole('button', { name: 'Start time, 1:10 PM' });
    await press('Set duration to 45m');
    // The form now has an edit, so this move isn't taken over: it keeps 1:10 PM though 1:20 PM is
    // stored.
    await moveTo('13:20');
    expect(button(/^Start time/).ariaLabel).toBe('Start time, 1:10 PM');
    // The save has to be refused, as it would write over a start that the form never showed.
    fireEvent.click(screen.getByTestId('ok-button'));
    await waitFor(() =>
      expect(alert).toHaveBeenCalledWith('Error', expect.stringContaining('moved in the meantime')),
    );
  });

  it('asks for another place when its own is gone', async () => {
    await clinical.rows('DELETE FROM msemr_location WHERE id = ?', clinical.id('mia-home'));
    open({ encounterAssignmentId: sessionId() });
    const warning = "This session's location is no longer available. Choose a location.";
    await screen.findByText(warning);
    await press('Location, Select location');
    await press(/^North Clinic/);
    await waitFor(() => expect(screen.queryByText(warning)).toBeNull());
  });

  it('keeps its place when the places can’t be read', async () => {
    // Bound before the spy replaces the method; otherwise the calls passed on would end up in the
    // mock again.
    const executeSql = databaseService.executeSql.bind(databaseService);
    const read = vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) => {
      // Only the query for the places fails. A failed read must not be taken for a deleted place,
      // which would ask the user to choose another.
      if (/FROM msemr_location l\s+WHERE/.test(sql)) return Promise.reject(new Error('disk I/O error'));
      return executeSql(sql, params);
    });
    open({ encounterAssignmentId: sessionId() });
    await screen.findByRole('button', { name: /^Location, Mia's home/ });
    expect(screen.queryByText(/no longer available/)).toBeNull();
    read.mockRestore();
  });

  it('waits for a database that is closed, and keeps its changes when that happens later', async () => {
    // The readiness listeners are collected here, so that the test can close and open the database
    // at will.
    const listeners = new Set<() => void>();
    vi.spyOn(databaseService, 'subscribeReady').mockImplementation((listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    });
    const isReady = vi.spyOn(databaseService, 'isReady');
    // The value is set before the listeners are told, as they may ask isReady at once.
    const setReady = (ready: boolean) =>
      act(async () => {
        isReady.mockReturnValue(ready);
        for (const listener of listeners) listener();
      });
    await setReady(false);
    open({ encounterAssignmentId: sessionId() });
    // Lets pending effects and promises settle, so that the disabled row isn't just the first
    // render.
    await act(async () => {});
    expect(button(/^Date, Select date/).getAttribute('aria-disabled')).toBe('true');
    await setReady(true);
    await screen.findByRole('button', { name: /^Learner, Mia Stone/ });
    await untilFilled();

    await press('Set duration to 45m');
    // Set only after the first read, so a call it records would be a second read, one that could
    // overwrite the user's edit.
    const readAgain = vi.spyOn(sessions, 'getSessionForEdit');
    await setReady(false);
    await setReady(true);
    await waitFor(() => expect(canSave()).toBe(true));
    expect(button(/^End time/).ariaLabel).toBe('End time, 1:45 PM');
    expect(readAgain).not.toHaveBeenCalled();
    // The stub never passes on a real change of readiness, so later tests need the real method.
    vi.mocked(databaseService.subscribeReady).mockRestore();
    isReady.mockRestore();
  });

  it('shows a drive from where it begins, with the miles of its route, also when a sync changes both', async () => {
    vi.spyOn(brevanPushRoute, 'assignmentsUseBrevanPush').mockReturnValue(true);
    const landSync = followSyncs();
    await clinical.rows(
      `UPDATE kvt_encounterassignment SET kvt_careplanactivity_id = ?, kvt_authorizationservice_id = ?,
         kvt_location_id = ?, kvt_endlocation_id = ?, kvt_mileage = 8, kvt_mileagesource = 862590000 WHERE id = ?`,
      clinical.id('mia-activity-drive'),
      clinical.id('mia-authorized-drive'),
      clinical.id('clinic'),
      clinical.id('mia-home'),
      sessionId(),
    );
    open({ encounterAssignmentId: sessionId() });
    await screen.findByRole('button', { name: /^Starting location, North Clinic/ });
    expect(screen.getByTestId('drive-time-mileage-line').textContent).toBe('8.0 mi · Calculated from route');

    // Start and miles change together: a form that took over only one would show a mileage that
    // doesn't belong to its route.
    const otherStart = { kvt_location_id: clinical.id('zoe-home'), kvt_mileage: 15 };
    await databaseService.updateRecordFields('kvt_encounterassignment', sessionId(), otherStart);
    await landSync();
    await screen.findByRole('button', { name: /^Starting location, Zoe's home/ });
    expect(screen.getByTestId('drive-time-mileage-line').textContent).toBe('15.0 mi · Calculated from route');
    await press('Set duration to 45m');
    await waitFor(() => expect(canSave()).toBe(true));
    fireEvent.click(screen.getByTestId('ok-button'));
    await waitFor(() => expect(screen.queryByText('Edit Session')).toBeNull());
    // The save must keep the 15 miles that the sync brought, not the 8 with which the form opened.
    expect(await fetchDriveTimeRoute(sessionId())).toMatchObject({ mileage: 15 });
  });

  it('keeps learner and service once it has data', async () => {
    // Makes the session count as having data, which locks learner and service: the two lock icons.
    vi.spyOn(sessionDataState, 'encounterServiceHasObservations').mockResolvedValueOnce(true);
    open({ encounterAssignmentId: sessionId() });
    await untilFilled();
    expect(screen.getAllByTestId('lock-icon')).toHaveLength(2);
    await press(/^Date/);
    // Another day of the same month, so that the calendar needn't turn a page: the 1st, or the 2nd
    // when today is the 1st.
    const otherDay = setDate(new Date(), getDate(new Date()) === 1 ? 2 : 1);
    await press(new RegExp(format(otherDay, 'MMMM d, yyyy')));
    await screen.findByRole('button', { name: 'Location, Select location' });
    expect(button(/^Learner/).ariaLabel).toBe('Learner, Mia Stone');
    expect(button(/^Service/).ariaLabel).toBe('Service, Direct Treatment');
  });
});

it('says why a save failed and keeps the form', async () => {
  open({ date: today, startTime: at('21:00'), endTime: at('21:45'), ...mia() });
  await press(/^Select service Direct Treatment/);
  await press(/^North Clinic/);
  await waitFor(() => expect(canSave()).toBe(true));
  // Fails once only; the form must stay savable, so that the user can try again with the same
  // input.
  vi.spyOn(useSessionsStore.getState(), 'createSession').mockRejectedValueOnce(
    new Error('The disk is full.'),
  );
  fireEvent.click(screen.getByTestId('ok-button'));
  await waitFor(() => expect(alert).toHaveBeenCalledWith('Error', 'The disk is full.'));
  expect(canSave()).toBe(true);
});

it('never offers an empty form for a session that can not be read: its times and place would be saved anew', async () => {
  // Each read fails until the mock is restored, so the error can't vanish through a second attempt
  // behind the scenes.
  const reading = vi.spyOn(sessions, 'getSessionForEdit').mockRejectedValue(new Error('the worker is gone'));
  open({ encounterAssignmentId: clinical.id('session-tomorrow') });
  await screen.findByText('This could not be loaded. What is stored has not changed.');
  expect(screen.queryByRole('button', { name: /^Date/ })).toBeNull();
  reading.mockRestore();
  // The real read is back by now, so trying again fills the form with what is stored.
  await press('Try again');
  await screen.findByRole('button', { name: /^Date/ });
  await untilFilled();
  expect(screen.queryByText(/^Select date/)).toBeNull();
});
