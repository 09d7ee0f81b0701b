// @vitest-environment jsdom
import {
  createNavigationContainerRef,
  NavigationContainer,
  StackActions,
  useRoute,
} from '@react-navigation/native';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { addMinutes } from 'date-fns';
import { Text } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { drawStroke } from '../../../../tests/support/window/drawStroke';
import { ToastContext } from '../../../components/toasts/toastContext';
import { notifyFeatureFlagsChanged } from '../../../ground/flags/featureFlagChanges';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { drainCommands, runEncounterServicesCommand } from '../../../ground/platform/commandGate';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import * as exports from '../../../services/notes/fetchSessionNoteExport';
import { readServerNoteText } from '../../../services/notes/readServerNoteText';
import type { Session } from '../../../services/sessions/list/Session';
import { SessionRefreshService } from '../../../services/sessions/pulled/SessionRefreshService';
import * as pushes from '../../../services/sessions/submit/pushSessionQueue';
import * as uploads from '../../../services/signing/drainSignatureUploads';
import { resolveSignatureRequirements } from '../../../services/signing/signatureRequirements';
import { supervisorSignatureService } from '../../../services/signing/supervisorSignatureService';
import { tellOfWritesApart } from '../../../services/sync/onSyncLanded';
import { syncService } from '../../../services/sync/syncService';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { SignAndSubmitSessionScreen } from './SignAndSubmitSessionScreen';

// Runs the real screen inside a navigation container and over a test database, while mocks stand
// in for the server's document, the uploads and the push of the queue. The setup arranges a submit
// that succeeds; a test then bends one answer, row or store value and reads the outcome from the
// attestation table, the toasts, the alerts and the details screen. Several tests unmount the
// screen and open it again: the stores are reset only after a test, so what was drawn is still
// there the second time.
vi.mock(import('../../../services/notes/fetchSessionNoteExport'), async (original) => ({
  ...(await original()),
  fetchSessionNoteExport: vi.fn(),
}));
// Like the mock above, this replaces one function and keeps the rest of its module. In the export
// module that leaves isSessionNoteExportRefused real, which sorts a rejected fetch into refused or
// failed.
vi.mock(import('../../../services/signing/drainSignatureUploads'), async (original) => ({
  ...(await original()),
  drainSignatureUploads: vi.fn(),
}));
vi.mock(import('../../../services/sessions/submit/pushSessionQueue'), async (original) => ({
  ...(await original()),
  pushSessionQueue: vi.fn(),
}));
// With spy the real requirements still apply, but a single call can be given another answer, as
// the test of the changed template does.
vi.mock('../../../services/signing/signatureRequirements', { spy: true });
vi.mock(import('../../../services/notes/readServerNoteText'), () => ({
  readServerNoteText: vi.fn(),
}));
vi.mock(import('./useSubmitStatements'), () => ({ useSubmitStatements: () => [] }));

const clinical = setUpClinicalDb();
const Stack = createPlainStack();
const navigation = createNavigationContainerRef();
const showToast = vi.fn();
const submitSession = vi.fn(async () => {});
const loadSessions = vi.fn(async () => {});
const push = vi.mocked(pushes.pushSessionQueue);
const upload = vi.mocked(uploads.drainSignatureUploads);
const sessionId = () => clinical.id('session-ready');
const PAD = 'Service provider live signature pad';
let alerts: ReturnType<typeof catchAlerts>;
let pushAfterMutation: ReturnType<typeof vi.spyOn>;
let refresh: MockInstance<typeof SessionRefreshService.fetchAndApplyRemoteSession>;
let sync: MockInstance<typeof syncService.sync>;

beforeEach(async () => {
  // jsdom does no layout and reports a height of 0. The event makes code that keeps the window's
  // size read the new value.
  Object.defineProperty(document.documentElement, 'clientHeight', { value: 900, configurable: true });
  window.dispatchEvent(new Event('resize'));
  vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
  vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
  pushAfterMutation = vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  sync = vi.spyOn(syncService, 'sync').mockResolvedValue();
  refresh = vi.spyOn(SessionRefreshService, 'fetchAndApplyRemoteSession').mockResolvedValue(null);
  vi.spyOn(supervisorSignatureService, 'fetchExpectedSupervisorSigners').mockResolvedValue(['Ann Reed']);
  // One feature is on and all others are off. Tests that switch the signatures off, or every flag
  // on, override this spy.
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
    (flag) => flag === 'enableSessionNoteSignatures',
  );
  // The mock is made once for the whole file, so its calls are cleared here; otherwise the counts
  // of fetches would include those of earlier tests.
  vi.mocked(exports.fetchSessionNoteExport).mockClear().mockResolvedValue('<p>Note</p>');
  vi.mocked(readServerNoteText).mockResolvedValue(null);
  alerts = catchAlerts();
  showToast.mockClear();
  submitSession.mockReset();
  await clinical.reset();
  await clinical.rows('DELETE FROM kvt_attestation');
  await clinical.rows('DELETE FROM signature_upload_queue');
  // An accepted push: the queue is emptied and the answer is true. The upload below likewise
  // deletes its rows, which is how a signature that has arrived looks; tests leave or mark those
  // rows for the other outcomes.
  push.mockImplementation(async () => clinical.clearQueue().then(() => true));
  upload.mockImplementation(async () => void (await clinical.rows('DELETE FROM signature_upload_queue')));
  // Read only after the reset, so that the store starts with the row as the database now has it.
  // The store's own submitSession and loadSessions give way to mocks, so no test submits for real.
  const session = await useSessionsStore.getState().fetchSessionById(sessionId());
  useSessionsStore.setState({ submitSession, loadSessions, sessions: session ? [session] : [] });
});
afterEach(() => {
  // The screen goes first. Were the stores reset under a mounted screen, it would still react to
  // the change.
  cleanup();
  resetAllStores();
  vi.restoreAllMocks();
});

/**
 * Prints its parameters, so that a test can tell from the text with which ones the screen was
 * reached.
 */
const Details = () => <Text>{`details ${JSON.stringify(useRoute().params)}`}</Text>;

function open() {
  // Both routes start with the id alone. The text "initialTab":"general" can therefore appear only
  // after the submit screen has navigated, and the tests wait for it as the sign of a finished
  // submit.
  const params = { encounterAssignmentId: sessionId() };
  render(
    <ToastContext.Provider value={{ showToast, hideToast: () => {} }}>
      <NavigationContainer
        ref={navigation}
        initialState={{
          routes: [
            { name: 'SessionDetails', params },
            { name: 'SignAndSubmitSession', params },
          ],
        }}
      >
        <Stack.Navigator>
          <Stack.Screen name="SessionDetails" component={Details} />
          <Stack.Screen name="SignAndSubmitSession" component={SignAndSubmitSessionScreen} />
        </Stack.Navigator>
      </NavigationContainer>
    </ToastContext.Provider>,
    { wrapper: TestWindow },
  );
}
const press = async (name: string) => {
  // A click on a disabled button would do nothing, and the test would fail later for an unclear
  // reason. After the wait the empty act lets pending updates finish, and the button is looked up
  // again because they may have replaced it.
  await waitFor(() =>
    expect(screen.getByRole('button', { name }).getAttribute('aria-disabled')).not.toBe('true'),
  );
  await act(async () => {});
  fireEvent.click(screen.getByRole('button', { name }));
};
const signAndSubmit = async () => {
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await press('Submit');
};
/**
 * Works while the signature is optional and not yet drawn, since both are part of the button's
 * name. The search for the signer accepts any radio with a name, but fails if there is more than
 * one.
 */
const signAsCaregiver = async () => {
  await press('Caregiver signature, optional');
  await drawStroke('Caregiver live signature pad');
  fireEvent.click(await screen.findByRole('radio', { name: /./ }));
};
/**
 * Reads what was stored, not what was drawn: a signature that is still on the pad doesn't count,
 * and an empty list means that none was saved.
 */
const signed = () => clinical.rows('SELECT kvt_name AS name FROM kvt_attestation');

it.each([
  ['arrives', () => {}, 'Session Submitted'],
  ['is on its way', () => upload.mockResolvedValue(), 'Session submitted. Signatures are still sending.'],
  [
    'is refused',
    () =>
      upload.mockImplementation(
        async () => void (await clinical.rows("UPDATE signature_upload_queue SET refusedAt = 'now'")),
      ),
    'Session submitted, but your organization’s server did not accept the signatures. Please contact support.',
  ],
])('submits a signed session, and tells when its signature %s', async (_case, arrange, message) => {
  // This runs before the screen opens and changes only the upload. If the queue is emptied the
  // signature has arrived, if its rows stay it is still on its way, and if refusedAt is set it was
  // refused.
  arrange();
  open();
  await signAndSubmit();
  await screen.findByText(/"initialTab":"general"/);
  expect(screen.queryByTestId('sign-and-submit-scroll')).toBeNull();
  expect(submitSession).toHaveBeenCalledExactlyOnceWith(sessionId(), true);
  // Nobody waits for the document a second time without a caregiver.
  expect(exports.fetchSessionNoteExport).toHaveBeenCalledOnce();
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
  expect(showToast.mock.lastCall?.[0].message).toBe(message);
  // Another push is asked for whenever rows are left in the upload queue, also when they were
  // refused, and not when the queue is empty.
  expect(pushAfterMutation).toHaveBeenCalledTimes(message === 'Session Submitted' ? 0 : 1);
});

/** As a sync does it, which shows what it has stored. */
const moveEnd = async (minutes: number) => {
  // The new end is counted from the start, so the minutes are the whole duration: 90 gives "1h
  // 30m", 105 gives "1h 45m". The database changes but the store doesn't, so the screen knows
  // nothing of it yet.
  const { startDate } = useSessionsStore.getState().getSessionById(sessionId()) as Session;
  await clinical.rows(
    'UPDATE kvt_encounterassignment SET kvt_periodend = ? WHERE id = ?',
    addMinutes(startDate, minutes).toISOString(),
    sessionId(),
  );
};
/**
 * Both steps of a sync: the row is written, then the store takes the times from it, and the open
 * screen sees them.
 */
const syncEnd = async (minutes: number) => {
  await moveEnd(minutes);
  await act(() => useSessionsStore.getState().showStoredTimes(sessionId()));
};

it('has no caregiver sign for times that were changed after the signature', async () => {
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await signAsCaregiver();
  await syncEnd(90);
  // The first press only shows the new times and the second one submits. The clinician's signature
  // still counts afterwards, while the caregiver's, who never saw these times, is left out.
  await press('Submit');
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
});

it('lets the clinician look again at times that another device has changed, however often it does', async () => {
  // The change comes to light during the submit itself, and just once: later calls get null again.
  // Of the three presses the first stops at this change, the second at the sync that follows with
  // 105 minutes, and the third submits.
  refresh.mockImplementationOnce(async () => {
    await moveEnd(90);
    return { changed: true, changedFields: ['End time'], isSubmittedElsewhere: false };
  });
  open();
  await signAndSubmit();
  await screen.findByText(
    'This session was changed on another device. The end time was updated to the latest version.',
  );
  expect(alerts.last()?.title).toBe('Session Updated');
  expect(screen.getByText('Duration: 1h 30m')).toBeTruthy();
  // The document tells the times, too.
  await waitFor(() => expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(2));
  expect(loadSessions).toHaveBeenCalledOnce();
  await syncEnd(105);
  await press('Submit');
  expect(alerts.last()?.message).toContain('check them and tap Submit again');
  expect(screen.getByText('Duration: 1h 45m')).toBeTruthy();
  expect(submitSession).not.toHaveBeenCalled();
  await press('Submit');
  await waitFor(() => expect(submitSession).toHaveBeenCalledOnce());
});

it('submits nothing that was submitted elsewhere, and tells that the caregiver’s signature was not saved', async () => {
  // No field is reported as changed, so isSubmittedElsewhere alone has to end the submit and lead
  // back to the details.
  refresh.mockResolvedValue({ changed: false, changedFields: [], isSubmittedElsewhere: true });
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await signAsCaregiver();
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(alerts.last()).toMatchObject({
    title: 'Session Already Submitted',
    message: expect.stringContaining('This caregiver signature wasn’t saved.'),
  });
  expect(submitSession).not.toHaveBeenCalled();
  expect(await signed()).toEqual([]);
});

it.each([
  ['under the drawing hand', 0],
  ['after a submit that failed', 1],
])('lets the clinician look again at times that a sync has changed %s', async (_case, failures) => {
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  // The number is both the switch and the expected count. With 0 nothing has been submitted when
  // the times change, and one call follows; with 1 the failed call is there already, and the next
  // press makes it 2.
  if (failures > 0) {
    submitSession.mockRejectedValueOnce(new Error('no answer'));
    await press('Submit');
    await waitFor(() => expect(alerts.last()?.message).toContain('There was an issue submitting'));
  }
  await syncEnd(90);
  await press('Submit');
  expect(alerts.last()?.message).toContain('check them and tap Submit again');
  expect(screen.getByText('Duration: 1h 30m')).toBeTruthy();
  expect(submitSession).toHaveBeenCalledTimes(failures);
  await press('Submit');
  await waitFor(() => expect(submitSession).toHaveBeenCalledTimes(failures + 1));
});

it('offers no submit once another tab has submitted the session', async () => {
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  // The element is kept and looked at again after the store has changed. There is no wait in
  // between, so the button has to be disabled by the very render that the new status causes.
  const submit = screen.getByRole('button', { name: 'Submit' });
  await waitFor(() => expect(submit.getAttribute('aria-disabled')).not.toBe('true'));
  act(() =>
    useSessionsStore.setState(({ sessions }) => ({
      sessions: sessions.map((session) => ({ ...session, status: 'submitted' })),
    })),
  );
  expect(submit.getAttribute('aria-disabled')).toBe('true');
  screen.getByText('This session has already been submitted.');
});

it('lets the clinician look again at a note that another device has changed', async () => {
  // The first reading gives the text on which the page was opened, every later one a different
  // text, so the comparison during the submit finds a change.
  vi.mocked(readServerNoteText).mockResolvedValueOnce('shown').mockResolvedValue('changed');
  open();
  await press('Signatures, Not signed');
  // Set once the signatures can be opened, which takes a loaded note. The first document is
  // therefore the old one, and the second fetch brings the changed one.
  vi.mocked(exports.fetchSessionNoteExport).mockResolvedValue('<p>Changed</p>');
  await drawStroke(PAD);
  await signAsCaregiver();
  await press('Submit');
  await waitFor(() =>
    expect(alerts.last()?.message).toContain('The session note was updated to the latest version.'),
  );
  expect(submitSession).not.toHaveBeenCalled();
  expect(sync).toHaveBeenCalledOnce();
  await waitFor(() => expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(2));
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(submitSession).toHaveBeenCalledOnce();
  // The second press submits without the caregiver, whose signature belonged to the earlier text.
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
});

it('asks for a new signature when the note was edited after the last one, not when only its white space differs', async () => {
  const changeNote = (change: (text: string) => string) =>
    useSessionsStore.setState(({ sessions }) => ({
      sessions: sessions.map((session) => ({
        ...session,
        narrativeText: change(session.narrativeText ?? ''),
      })),
    }));
  // Gives the attribute itself, not a boolean: the text 'true' while the button is disabled.
  const isBlocked = () => screen.getByRole('button', { name: 'Submit' }).getAttribute('aria-disabled');
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await waitFor(() => expect(isBlocked()).not.toBe('true'));
  // Closing the screen keeps the stores, so the same signature is put to the test against the text
  // with an added line break, and it still allows a submit.
  cleanup();
  changeNote((text) => `${text}\r\n`);
  open();
  await waitFor(() => expect(isBlocked()).not.toBe('true'));
  // One fetch for each opening so far. The third one below comes from the edit alone, as the
  // screen stays open.
  expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(2);
  // In another tab, for instance.
  act(() => changeNote(() => 'Went badly.'));
  await waitFor(() => expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(3));
  // Finding the button under this name shows that the signature no longer counts: after a real
  // change of words the section is back to not signed.
  await press('Signatures, Not signed');
  expect(isBlocked()).toBe('true');
});

it.each([
  [new Error('Cannot submit session: Your device is offline.'), 'Your device is offline.'],
  [
    new Error('DESKTOP_DB_WORKER_GONE'),
    'The submit was interrupted on this device. Please tap Submit again.',
  ],
])('says why a submit failed, and keeps the signature for the next one: %s', async (error, message) => {
  // The error is thrown once. The first case loses its technical beginning in the message, the
  // second, a bare code, becomes a sentence.
  submitSession.mockRejectedValueOnce(error);
  open();
  await signAndSubmit();
  await waitFor(() =>
    expect(alerts.last()).toMatchObject({
      title: 'Issue Submitting Session',
      message,
    }),
  );
  expect(await signed()).toEqual([]);
  // The screen is closed and opened again, and Submit is pressed with no new stroke, so the
  // signature must have outlived both the failure and the closing.
  cleanup();
  open();
  await press('Submit');
  await waitFor(async () => expect(await signed()).toHaveLength(1));
});

describe('what comes up once the clinician has gone on to another session', () => {
  // A toast is taken before an alert, since the outcome decides which of them appears. Both are
  // fresh for each test.
  const told = () => showToast.mock.lastCall?.[0].message ?? alerts.last()?.message;
  const unchanged = { changed: false, changedFields: [] as string[], isSubmittedElsewhere: false };

  const openNext = () =>
    navigation.dispatch(StackActions.push('SessionDetails', { encounterAssignmentId: 'next' }));
  /** The server answers once they are gone. */
  async function submitAndGoOn(answer: typeof unchanged, goOn: () => void) {
    // The function does nothing until refresh is called, because only then is the promise made
    // that it resolves. The wait for that call must come before end(), or the answer would never
    // arrive.
    let end = () => {};
    refresh.mockImplementationOnce(() => new Promise((resolve) => (end = () => resolve(answer))));
    open();
    await signAndSubmit();
    await waitFor(() => expect(refresh).toHaveBeenCalled());
    act(goOn);
    end();
    await waitFor(() => expect(told()).toBeTruthy());
  }

  it.each([
    ['failed', unchanged, 'There was an issue submitting your session.'],
    [
      'refused',
      unchanged,
      'Session submitted, but your organization’s server did not accept the signatures.',
    ],
    ['changed', { ...unchanged, changedFields: ['End time'] }, 'This session was just changed'],
    ['submitted elsewhere', { ...unchanged, isSubmittedElsewhere: true }, 'This session '],
  ])('says which session it means: %s', async (way, answer, text) => {
    if (way === 'failed') submitSession.mockRejectedValueOnce(new Error('no answer'));
    // Set for each case, but it shows only where the submit goes through; the others end before
    // any upload.
    upload.mockImplementation(
      async () => void (await clinical.rows("UPDATE signature_upload_queue SET refusedAt = 'now'")),
    );
    await submitAndGoOn(answer, openNext);
    // The message has to begin with the weekday, date and time of the session, on a line of its
    // own. 9:30 AM is the start in the test data.
    expect(told()).toMatch(new RegExp(`^\\w+day, \\w{3} \\d+ at 9:30 AM\n${text}`));
  });

  it('tells the time to which the office has moved the session meanwhile', async () => {
    submitSession.mockRejectedValueOnce(new Error('no answer'));
    await submitAndGoOn(unchanged, () => {
      openNext();
      // The start moves by 45 minutes after the screen was left, from 9:30 to 10:15. The message
      // therefore has to take the time when it is told, not when Submit was pressed.
      useSessionsStore.setState(({ sessions }) => ({
        sessions: sessions.map((session) => ({
          ...session,
          startDate: addMinutes(session.startDate, 45).toISOString(),
        })),
      }));
    });
    expect(told()).toMatch(/ at 10:15 AM\nThere was an issue/);
  });
});

it('stores signatures that could not be stored with the next press, and submits nothing twice', async () => {
  open();
  // Without its table the upload queue can't be written, so storing the signatures fails although
  // the session has been submitted.
  await clinical.rows('ALTER TABLE signature_upload_queue RENAME TO elsewhere');
  await signAndSubmit();
  await waitFor(() =>
    expect(alerts.last()?.message).toMatch(/^Your session was submitted, but its signatures/),
  );
  await clinical.rows('ALTER TABLE elsewhere RENAME TO signature_upload_queue');
  // The failed attempt has left no attestation behind, so the next press stores one signature, not
  // a second copy.
  expect(await signed()).toEqual([]);
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(await signed()).toHaveLength(1);
  // One call after two presses: the second press only makes up for the signatures.
  expect(submitSession).toHaveBeenCalledOnce();
});

it('takes nothing from the pads while it submits: what was cleared or drawn then would not be what is stored', async () => {
  // submitSession stays open until the test ends it, which holds the screen in the middle of a
  // submit.
  let endSubmit = () => {};
  submitSession.mockImplementation(() => new Promise<void>((resolve) => (endSubmit = resolve)));
  open();
  await signAndSubmit();
  await waitFor(() => expect(submitSession).toHaveBeenCalledOnce());
  // The hidden option finds the pad even if it is kept from assistive technology. The pad stays on
  // the page, but an inert ancestor takes all input from it.
  expect(screen.getByRole('img', { name: PAD, hidden: true }).closest('[inert]')).not.toBeNull();
  endSubmit();
  await screen.findByText(/"initialTab":"general"/);
});

it('has an account that closes during a submit wait for the signatures, too', async () => {
  let endSubmit = () => {};
  const answer = new Promise<void>((resolve) => (endSubmit = resolve));
  // Run as a command, so that the gate knows of the submit and has something to wait for.
  submitSession.mockImplementation(() => runEncounterServicesCommand(() => answer));
  open();
  await signAndSubmit();
  await waitFor(() => expect(submitSession).toHaveBeenCalledOnce());
  // Draining begins while the submit is still open. The signatures are stored after it, so the
  // check below, which doesn't wait, passes only if draining lasted until they were written.
  const closing = drainCommands();
  endSubmit();
  expect(await closing).toBe(true);
  expect(await signed()).toHaveLength(1);
});

it('leaves out a caregiver’s drawing that the template no longer asks for', async () => {
  open();
  await press('Signatures, Not signed');
  await press('Caregiver signature, optional');
  await drawStroke('Caregiver live signature pad');
  cleanup();
  // Applies to the next reading only, which is that of the second opening. The drawing from the
  // first one still exists then, but the requirements no longer name a caregiver.
  vi.mocked(resolveSignatureRequirements).mockResolvedValueOnce([
    { type: 'service_provider_live', blocksSubmit: true },
  ]);
  open();
  await signAndSubmit();
  await screen.findByText(/"initialTab":"general"/);
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
});

it('opens the pads only over a note that can be read', async () => {
  // Only the first fetch fails; the retry gets the document from the setup, and with it the pads
  // open.
  vi.mocked(exports.fetchSessionNoteExport).mockRejectedValueOnce(new Error('no answer'));
  open();
  await screen.findByText("Couldn't load the session note");
  const reason = document.getElementById('sign-and-submit-signature-required-reason');
  expect(reason?.textContent).toBe('Signatures open when the note loads');
  expect(screen.getByTestId('sign-and-submit-signatures-locked')).toBeTruthy();
  await press('Try again');
  await press('Signatures, Not signed');
  expect(screen.getByText(/The supervising BCBA \(Ann Reed\) signs after you submit\./)).toBeTruthy();
});

it('asks for the signature when the features arrive while it is open', async () => {
  // With every feature off the screen asks for no signature, so Submit is enabled at first without
  // a stroke.
  vi.mocked(featureFlagService.isEnabled).mockReturnValue(false);
  open();
  const submit = screen.getByRole('button', { name: 'Submit' });
  await waitFor(() => expect(submit.getAttribute('aria-disabled')).not.toBe('true'));
  vi.mocked(featureFlagService.isEnabled).mockReturnValue(true);
  // The changed answer of the service isn't enough: the open screen has to be told before it reads
  // the flags again and blocks the button.
  act(notifyFeatureFlagsChanged);
  expect(submit.getAttribute('aria-disabled')).toBe('true');
});

it('submits without note and signatures where they are switched off', async () => {
  vi.mocked(featureFlagService.isEnabled).mockReturnValue(false);
  open();
  expect(screen.queryByText('Full session note export')).toBeNull();
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(await signed()).toEqual([]);
});

/** As another tab does it, once the server has it. */
const correctData = () =>
  clinical.rows(
    `UPDATE msemr_observationcomponent SET msemr_valuequantityvalue = 1 - msemr_valuequantityvalue
     WHERE msemr_valuequantityvalue IN (0, 1)
       AND msemr_observation_id IN (SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?)`,
    sessionId(),
  );

/**
 * The rows stay in the table and only their status changes, so data can drop out of a session
 * without anything being deleted.
 */
const excludeData = () =>
  clinical.rows(
    "UPDATE msemr_observation SET msemr_status = 'entered-in-error' WHERE kvt_encounterservice_id = ?",
    sessionId(),
  );

// The correction turns 0 into 1 and 1 into 0, so each value it touches differs afterwards.
it.each([
  ['corrected', correctData],
  ['excluded', excludeData],
])('has no caregiver sign for data that were %s after the signature', async (_case, change) => {
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await signAsCaregiver();
  // The data change while the screen is closed. On the next opening the caregiver's signature is
  // already gone, as "1 of 2 signed" tells, and a single press submits, since the clinician sees
  // the new data from the start.
  cleanup();
  await change();
  open();
  await screen.findByRole('button', { name: 'Signatures, 1 of 2 signed' });
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
});

it('lets the clinician look again at data that were corrected under the page', async () => {
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await correctData();
  // The write went straight to the database; this call tells the open page of it, which then
  // fetches the document a second time.
  act(tellOfWritesApart);
  await waitFor(() => expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(2));
  // The signature was drawn over the earlier data, so this press only asks for another look, and
  // the next one submits.
  await press('Submit');
  expect(alerts.last()?.message).toContain('check them and tap Submit again');
  expect(submitSession).not.toHaveBeenCalled();
  await press('Submit');
  await waitFor(() => expect(submitSession).toHaveBeenCalledOnce());
});

it('lets the clinician look again at data that another device has changed, as the server’s document tells', async () => {
  // The sync brings the correction and doesn't end until the page has fetched again. The submit
  // thus meets data that are already on the screen, and still has to stop and point them out.
  sync.mockImplementation(async () => {
    await correctData();
    act(tellOfWritesApart);
    // The page shows them before the sync has ended.
    await waitFor(() => expect(exports.fetchSessionNoteExport).toHaveBeenCalledTimes(3));
  });
  open();
  await press('Signatures, Not signed');
  await drawStroke(PAD);
  await signAsCaregiver();
  // From here on the server's document differs from the one that was shown at the opening and
  // signed by the caregiver.
  vi.mocked(exports.fetchSessionNoteExport).mockResolvedValue('<p>Another score</p>');
  await press('Submit');
  await waitFor(() =>
    expect(alerts.last()?.message).toContain('The recorded data was updated to the latest version.'),
  );
  expect(submitSession).not.toHaveBeenCalled();
  await press('Submit');
  await screen.findByText(/"initialTab":"general"/);
  // Two presses, one sync: the second press finds the same document as before and goes on to the
  // submit, without the caregiver's signature.
  expect(sync).toHaveBeenCalledOnce();
  expect(await signed()).toEqual([{ name: 'Service Provider Live Signature' }]);
});
