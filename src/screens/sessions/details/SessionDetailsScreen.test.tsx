// @vitest-environment jsdom
import { act, cleanup, screen, waitFor } from '@testing-library/react';
import { addDays, addHours } from 'date-fns';
import { afterEach, expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { databaseService } from '../../../database/databaseService';
import { noteServerDate } from '../../../ground/platform/serverClock';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { SessionDetailsScreen } from './SessionDetailsScreen';

const { clinical } = setUpClinicalScreens();
// A fake clock left in place would carry over into the tests that expect real time.
afterEach(() => void vi.useRealTimers());

it('follows midnight: a session whose day has come can be started, one that was not held is incomplete', async () => {
  // Only the date and the intervals are faked. `setTimeout` stays real, so the `find` queries
  // still time out in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date() });
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(false);
  useAuthStore.setState({ isAuthenticated: true });
  const open = async (name: string) => {
    const encounterAssignmentId = clinical.id(name);
    renderRoute('SessionDetails', { encounterAssignmentId }, SessionDetailsScreen);
    await screen.findAllByText('Scheduled');
    // The screen starts this refresh on focus without awaiting it. Awaiting one here settles the
    // status before the clock is moved.
    await act(() => useSessionsStore.getState().refreshSessionStatus(encounterAssignmentId));
  };
  // Setting the time fires no timers by itself. The 30 seconds after it let the screen's intervals
  // tick and notice the new date; a whole day is added so that midnight is passed at whatever hour
  // the test runs.
  const passMidnight = () => {
    vi.setSystemTime(addDays(new Date(), 1));
    act(() => void vi.advanceTimersByTime(30_000));
  };
  await open('session-today-1500');
  passMidnight();
  await screen.findAllByText('Incomplete');
  cleanup();

  // Takes back the day that `passMidnight` added, so that tomorrow's session lies ahead again. The
  // first screen is already unmounted and can't answer the queries below.
  vi.setSystemTime(addDays(new Date(), -1));
  await open('session-tomorrow');
  // Checked before midnight, so that the button found afterwards is known to come from the change
  // of day.
  expect(screen.queryByRole('button', { name: 'Start Session' })).toBeNull();
  passMidnight();
  await screen.findByRole('button', { name: 'Start Session' });
});

// The first way moves the device clock itself. The second leaves it alone and only reports a later
// server date, so the submit must depend on the server's time as well.
it.each([
  ['the machine slept meanwhile', (end: Date) => vi.setSystemTime(end)],
  ['the clock is hours behind', (end: Date) => noteServerDate(end.toUTCString())],
])('offers the submit once the session is over, also when %s', async (_case, passTo) => {
  const tooEarly = 'This session cannot be submitted until after the end time of the session.';
  // `setHours` returns milliseconds, so the clock starts at 10:00 today; three hours more make it
  // 13:00.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date().setHours(10, 0) });
  useAuthStore.setState({ isAuthenticated: true });
  renderRoute(
    'SessionDetails',
    { encounterAssignmentId: clinical.id('session-ready') },
    SessionDetailsScreen,
  );
  await screen.findByText(tooEarly);
  passTo(addHours(new Date(), 3));
  act(() => void vi.advanceTimersByTime(30_000));
  expect(screen.queryByText(tooEarly)).toBeNull();
});

it('never says that a session is gone which can not be read', async () => {
  // Each read fails from here on, and the store is emptied so that no session read earlier can
  // fill the screen.
  const reading = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('the worker is gone'));
  useSessionsStore.getState().reset();
  renderRoute(
    'SessionDetails',
    { encounterAssignmentId: clinical.id('session-tomorrow') },
    SessionDetailsScreen,
  );
  await screen.findByText('This could not be loaded. What is stored has not changed.');
  expect(screen.queryByText('Session not found')).toBeNull();
  // The reads must work again before the retry is pressed, or it would fail like the first one.
  reading.mockRestore();
  await press('Try again');
  await screen.findAllByText('Scheduled');
});

it('says no more that a cancellation failed once the agency has made it', async () => {
  const id = clinical.id('session-tomorrow');
  renderRoute('SessionDetails', { encounterAssignmentId: id, initialTab: 'general' }, SessionDetailsScreen);
  await screen.findAllByText('Scheduled');
  // Puts the refusal straight into the store, keyed by session id, without a real attempt to
  // cancel.
  act(() => useSessionsStore.setState({ rejectedStatusChanges: { [id]: 'canceled' } }));
  screen.getByText(/this session is not canceled/);
  // Written past the store, so the screen learns of it through the refresh that follows.
  await databaseService.updateRecordFields('kvt_encounterassignment', id, { statuscode: 'Canceled' });
  await act(() => useSessionsStore.getState().refreshSessionStatus(id));
  await screen.findAllByText('Canceled');
  expect(screen.queryByText(/this session is not canceled/)).toBeNull();
});

it('offers the end of a session that runs here when it is given to a colleague', async () => {
  const id = clinical.id('session-today-1500');
  // The record now runs under the supervisor's name; the id stored below is what marks it as the
  // session in progress on this device.
  await databaseService.updateRecordFields('kvt_encounterassignment', id, {
    statuscode: 'InProgress',
    kvt_encounterpractitioner_id: clinical.id('supervisor'),
  });
  await databaseService.setInProgressSessionId(id);
  await act(() => useSessionsStore.getState().loadInProgressSession());
  const params = { encounterAssignmentId: id, initialTab: 'general' } as const;
  renderRoute('SessionDetails', params, SessionDetailsScreen);
  await screen.findByRole('button', { name: 'End Session' });
});

it('follows what the organisation allows while it is open', async () => {
  const landSync = catchSyncs();
  const params = { encounterAssignmentId: clinical.id('session-today-1500'), initialTab: 'general' } as const;
  renderRoute('SessionDetails', params, SessionDetailsScreen);
  await screen.findByRole('button', { name: 'Edit session' });
  // Changes the database only. The screen is told of it by `landSync`, and it is not rendered
  // anew.
  await clinical.rows(
    "UPDATE environmentvariabledefinition SET defaultvalue = 'yes' WHERE id = ?",
    clinical.id('kvt_BlockCreateOrEditSessionsBTs'),
  );
  landSync();
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Edit session' })).toBeNull());
});
