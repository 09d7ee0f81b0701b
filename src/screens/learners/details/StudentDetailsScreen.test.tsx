// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { AxiosError, type AxiosResponse } from 'axios';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../tests/support/screens/catchSyncs';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../../../tests/support/screens/renderRoute';
import { type ToastApi, ToastContext, type ToastRequest } from '../../../components/toasts/toastContext';
import { databaseService } from '../../../database/databaseService';
import * as brevanApi from '../../../ground/environment/brevanApi';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { StudentsParams } from '../../../routes/routes';
import { apiClient } from '../../../services/api/apiClient';
import { PaperDataService } from '../../../services/reports/PaperDataService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { SessionsState } from '../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useStudentsStore } from '../../../stores/useStudentsStore';
import { holdUnsavedGuidance } from '../guidance/leaveLearner';
import { LearnerSplitView } from '../LearnerSplitView';
import { StudentDetailsScreen } from './StudentDetailsScreen';

/**
 * Renders the learner's screen in jsdom over stored clinical rows and drives it by roles, labels
 * and text, as a user would. Before each test the flags are turned on, the window is set to 900
 * and the toasts are emptied. Three groups follow: the screen with its tabs, guidance with its
 * unsent text, and the paper data dialog. Tests of a sync write their rows by SQL first and call
 * landSync after that, so that one landing brings the finished change.
 */
const screens = setUpClinicalScreens('supervisor');
const { clinical } = screens;

/**
 * jsdom does no layout, so the width is defined by hand and a resize event tells listeners of it.
 * Without configurable, a later call with another width would throw. The event is sent inside act,
 * so the renders it causes are done on return.
 */
function setWindowWidth(width: number) {
  Object.defineProperty(document.documentElement, 'clientWidth', { value: width, configurable: true });
  act(() => void window.dispatchEvent(new Event('resize')));
}

// A width of 900 is the starting point; tests that choose from the pane of learners widen the
// window to 1600 themselves. The array of toasts is emptied in place, because toastHost keeps
// pushing to that same array.
beforeEach(() => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  vi.spyOn(brevanApi, 'getBrevanPullOrgId').mockReturnValue('https://north.practice.example');
  setWindowWidth(900);
  toasts.length = 0;
});

const toasts: ToastRequest[] = [];
/**
 * Records requests and draws none, so tests read the messages and call the actions straight from
 * the array.
 */
const toastHost: ToastApi = { showToast: (toast) => void toasts.push(toast), hideToast: () => {} };

function LearnerScreen() {
  return (
    <ToastContext.Provider value={toastHost}>
      <StudentDetailsScreen />
    </ToastContext.Provider>
  );
}
/**
 * A screen other than the details that also shows the pane, for the test that unsaved guidance is
 * asked about there too.
 */
const ScreenOverLearner = () => <LearnerSplitView patientId={clinical.id('mia')} />;
/**
 * The given params are spread last, so a test can add a tab or replace the learner.
 */
const open = (params: Partial<StudentsParams['StudentDetails']> = {}) =>
  renderRoute('StudentDetails', { patientId: clinical.id('mia'), ...params }, LearnerScreen, [
    { name: 'StudentsList' },
  ]);
const showTab = async (name: string) => fireEvent.click(await screen.findByRole('tab', { name }));
const type = (field: string, text: string) =>
  fireEvent.change(screen.getByRole('textbox', { name: field }), { target: { value: text } });
/**
 * Without a status the error carries no response, as when no answer came at all; with one, such as
 * 404, the code under test can tell the kind of refusal. The cast is needed because the response
 * holds nothing but its status.
 */
const refusal = (status?: number) =>
  new AxiosError('refused', '', undefined, undefined, status ? ({ status } as AxiosResponse) : undefined);

describe('the screen of a learner', () => {
  it('says who it is, and offers changes of the care plan to its editors only', async () => {
    open();
    await screen.findByText(/^Known as Mimi · \d+ years old · Supervising BCBA: Sam Reyes$/);
    await press('Change care plan view');
    // Another screen appears as its route name followed by its params, so one match checks both
    // where the press led and what it handed over.
    await screen.findByText(/^CarePlanViewSelector .*"initialView":"standard"/);
  });

  it('keeps a viewer from the editors’ controls', async () => {
    useAuthStore.setState({ userId: clinical.id('clinician') });
    open();
    // The goal is awaited first. While the screen is still loading the query below would find no
    // controls either, and the test would prove nothing.
    await screen.findByRole('button', { name: 'Goal: Names and asks for things' });
    expect(screen.queryByRole('button', { name: /^(Change care plan view|Add to care plan)$/ })).toBeNull();
  });

  it('gives editors their controls once it can be read that they are', async () => {
    // Just the timeouts are faked, and they still move on with real time, so the find calls go on
    // polling while the wait for the next try can be jumped over.
    vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
    const read = databaseService.executeSql;
    let isBroken = true;
    // Rejects the statements that contain = 'BCBA' as long as isBroken holds and passes the rest
    // to the real function, which was kept before the spy took its place. The care plan can thus
    // load while the role can not be read.
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      isBroken && sql.includes("= 'BCBA'")
        ? Promise.reject(new Error('timed out'))
        : (read(sql, params) as never),
    );
    open();
    await screen.findByRole('button', { name: 'Goal: Names and asks for things' });
    expect(screen.queryByRole('button', { name: 'Change care plan view' })).toBeNull();
    isBroken = false;
    // Jumps 5,000 ms ahead, within which the role has to be read once more, now that its query
    // works again.
    await act(() => vi.advanceTimersByTimeAsync(5_000));
    await screen.findByRole('button', { name: 'Change care plan view' });
    vi.useRealTimers();
  });

  it('follows what a sync changes of the learner and of one’s own role, whatever tab is shown', async () => {
    const landSync = catchSyncs();
    // The codes are kept before they are cleared, so that the loop below can write back exactly
    // what was there.
    const roles = await clinical.rows('SELECT id, msemr_code_id AS code FROM msemr_practitionerrolecode');
    await clinical.rows('UPDATE msemr_practitionerrolecode SET msemr_code_id = NULL');
    open();
    await screen.findByRole('heading', { name: 'Mia Stone' });
    expect(screen.queryByRole('button', { name: 'Change care plan view' })).toBeNull();
    for (const { id, code } of roles) {
      await clinical.rows(
        'UPDATE msemr_practitionerrolecode SET msemr_code_id = ? WHERE id = ?',
        code as string,
        id as string,
      );
    }
    // Role and name are both in the database before landSync, so a single landing has to bring the
    // new heading and the editors' menu.
    await clinical.rows("UPDATE contact SET lastname = 'Rivers' WHERE id = ?", clinical.id('mia'));
    landSync();
    await screen.findByRole('heading', { name: 'Mia Rivers' });
    await screen.findByRole('button', { name: 'Change care plan view' });
  });

  it('says when a search of the care plan finds nothing', async () => {
    setWindowWidth(1100);
    open();
    await screen.findByRole('button', { name: 'Goal: Names and asks for things' });
    fireEvent.change(screen.getByRole('searchbox', { name: 'Search targets' }), {
      target: { value: 'zebra' },
    });
    await screen.findByText('No results found');
  });

  it('shows the tab that the route asks for once', async () => {
    open({ detailsTab: 'profile' });
    await screen.findByRole('heading', { name: 'General Information' });
    // The request of the route must not win again: once the profile was shown, a press on another
    // tab has to stay in force.
    await showTab('CARE PLAN tab');
    await screen.findByRole('button', { name: 'Goal: Names and asks for things' });
  });

  it('turns to another learner of the pane', async () => {
    setWindowWidth(1600);
    open();
    fireEvent.click(await screen.findByRole('button', { name: 'Leo Park' }));
    await screen.findByRole('heading', { name: 'Leo Park' });
    expect(screen.queryByText(/Known as Mimi/)).toBeNull();
    fireEvent.click(screen.getByRole('tab', { name: 'Sessions tab for Leo Park' }));
    fireEvent.click(await screen.findByRole('button', { name: 'New Session' }));
    // The name in the params shows that the new session is bound to Leo, though the screen was
    // opened for Mia.
    await screen.findByText(/^SessionScheduling .*"lockPatientName":"Leo Park"/);
  });

  it('opens a goal without a name while the learner is still being read', async () => {
    setWindowWidth(1600);
    open();
    const leo = await screen.findByRole('button', { name: 'Leo Park' });
    await screen.findByRole('heading', { name: 'Mia Stone' });
    const { getStudentById } = useStudentsStore.getState();
    // This read never settles, so Leo stays in the loading state. Mia's heading was awaited
    // before, so her own read went through the real function.
    act(() => useStudentsStore.setState({ getStudentById: () => new Promise(() => {}) }));
    fireEvent.click(leo);
    await screen.findByRole('heading', { name: 'Loading…' });
    const [goal] = await screen.findAllByRole('button', { name: /^Goal: / });
    fireEvent.click(goal as HTMLElement);
    // While the name is unknown it has to be left out of the params; the placeholder in the
    // heading must not travel on as a name.
    expect((await screen.findByText(/^GoalDetails /)).textContent).not.toContain('patientName');
    useStudentsStore.setState({ getStudentById });
  });

  it('shows the sessions that a sync brings', async () => {
    const landSync = catchSyncs();
    // There is no WHERE, so all stored sessions move to the given moment: first to 2001, far from
    // the period shown, and later to now, inside it.
    const moveSessions = (day: string) =>
      clinical.rows('UPDATE kvt_encounterassignment SET kvt_periodstart = ?, kvt_periodend = ?', day, day);
    await moveSessions('2001-01-01T12:00:00Z');
    open({ detailsTab: 'sessions' });
    await screen.findAllByText('No sessions scheduled');
    await moveSessions(new Date().toISOString());
    landSync();
    expect(await screen.findAllByTestId('session-card')).not.toEqual([]);
  });

  it('drops the sessions of one learner before those of the next are read', async () => {
    setWindowWidth(1600);
    const { fetchSessionsForPatient } = useSessionsStore.getState();
    // Mia's sessions are read as usual and Leo's never arrive, so a card that is still there after
    // the switch could only be one of hers.
    const ofMia: SessionsState['fetchSessionsForPatient'] = (patientId, ...period) =>
      patientId === clinical.id('mia')
        ? fetchSessionsForPatient(patientId, ...period)
        : new Promise(() => {});
    useSessionsStore.setState({ fetchSessionsForPatient: ofMia });
    open({ detailsTab: 'sessions' });
    const sessions = () => screen.queryAllByTestId('session-card');
    await waitFor(() => expect(sessions()).not.toEqual([]));
    fireEvent.click(screen.getByRole('button', { name: 'Leo Park' }));
    await screen.findByRole('heading', { name: 'Leo Park' });
    expect(sessions()).toEqual([]);
    useSessionsStore.setState({ fetchSessionsForPatient });
  });
});

describe('guidance', () => {
  // Goes by way of the profile, where the guidance tab is found, and waits for a stored note, so
  // each test starts with the notes already read.
  const openGuidance = async () => {
    open({ detailsTab: 'profile' });
    await showTab('BCBA Guidance tab');
    await screen.findByText('Offer a choice first.');
  };

  it('keeps the typed text when it can not be sent, and sends it as the same request', async () => {
    const post = vi.spyOn(apiClient, 'post').mockRejectedValueOnce(refusal());
    await openGuidance();
    await press('Add guidance note');
    type('Guidance title', 'Mornings');
    // A title alone is not enough: Save stays disabled until there is text as well.
    expect(screen.getByRole('button', { name: 'Save' }).getAttribute('aria-disabled')).toBe('true');
    type('Guidance text', 'Give a warning before changes.');
    await press('Save');
    await waitFor(() => expect(screens.alerts.last()?.message).toMatch(/Your text is still here\.$/));

    post.mockResolvedValueOnce({ data: { id: 'new', noteText: 'Give a warning before changes.' } });
    await press('Save');
    await screen.findByTestId('care-team-note-new');
    // The calls are listed in order, the refused one first. Both must carry one requestId, so that
    // the second try counts as the same request and not as another note.
    const [first, second] = post.mock.calls.map(([, body]) => (body as { requestId: string }).requestId);
    expect(second).toBe(first);
    expect(screen.queryByTestId('guidance-form-new')).toBeNull();
  });

  it('asks before typed text is left behind', async () => {
    await openGuidance();
    await press('Add guidance note');
    type('Guidance text', 'Give a warning before changes.');
    await press('Go back');
    expect(screens.alerts.last()?.title).toBe('Discard Changes?');
    // Going back only raises the question; until it is answered the text has to stay in its field.
    expect(screen.getByDisplayValue('Give a warning before changes.')).toBeTruthy();
    setWindowWidth(1600);
    await press('Leo Park');
    // Leo must not appear while the question is open. The switch is made only after Discard.
    expect(screen.queryByRole('heading', { name: 'Leo Park' })).toBeNull();
    await screens.alerts.press('Discard');
    await screen.findByRole('heading', { name: 'Leo Park' });
  });

  it('is asked about also when another learner is chosen on a screen over it', async () => {
    setWindowWidth(1600);
    // Marks Mia as having unsaved guidance though no form is on screen. Calling release at the end
    // takes the mark away, so that it does not reach later tests.
    const release = holdUnsavedGuidance(clinical.id('mia'));
    renderRoute('SessionRecurrenceList', { patientId: clinical.id('mia') }, ScreenOverLearner);
    await press('Leo Park');
    expect(screens.alerts.last()?.title).toBe('Discard Changes?');
    const detailsOfLeo = new RegExp(`^StudentDetails .*${clinical.id('leo')}`);
    expect(screen.queryByText(detailsOfLeo)).toBeNull();
    await screens.alerts.press('Discard');
    await screen.findByText(detailsOfLeo);
    release();
  });

  it('keeps what was typed in view when a sync takes the role from its author', async () => {
    const landSync = catchSyncs();
    await openGuidance();
    await press('Add guidance note');
    type('Guidance text', 'Offer two choices.');
    await clinical.rows('UPDATE msemr_practitionerrolecode SET msemr_code_id = NULL');
    landSync();
    await showTab('CARE PLAN tab');
    // The menu's disappearance shows that the loss of the role has been read. Going back to the
    // form earlier would not test what happens after it.
    await waitFor(() => expect(screen.queryByRole('button', { name: 'Change care plan view' })).toBeNull());
    await showTab('PROFILE tab');
    await showTab('BCBA Guidance tab');
    expect(screen.getByDisplayValue('Offer two choices.')).toBeTruthy();
  });

  it('keeps what was typed in view when the notes can not be read again', async () => {
    await openGuidance();
    await press('More options for Before a session');
    fireEvent.click(await screen.findByText('Edit'));
    type('Guidance text', 'Offer two choices.');
    // Leaving the tab and coming back makes the notes be read again, and by then the statements on
    // annotation fail. The other queries keep working, so the rest of the screen stays usable.
    await showTab('CARE PLAN tab');
    const read = databaseService.executeSql;
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('annotation') ? Promise.reject(new Error('timed out')) : (read(sql, params) as never),
    );
    await showTab('PROFILE tab');
    await showTab('BCBA Guidance tab');
    await screen.findByText('Guidance couldn’t be loaded.');
    expect(warn.mock.calls.join('\n')).toContain('Care team notes query failed');
    expect(screen.getByDisplayValue('Offer two choices.')).toBeTruthy();
  });

  it('keeps what was typed into a note that was deleted elsewhere, for a new one', async () => {
    // The 404 on the edit tells that the note is gone. The form then turns into one for a new
    // note, and the second Save goes out as a post.
    vi.spyOn(apiClient, 'put').mockRejectedValueOnce(refusal(404));
    const post = vi
      .spyOn(apiClient, 'post')
      .mockResolvedValueOnce({ data: { id: 'again', noteText: 'Offer two choices.' } });
    await openGuidance();
    await press('More options for Before a session');
    fireEvent.click(await screen.findByText('Edit'));
    type('Guidance text', 'Offer two choices.');
    await press('Save');
    await screen.findByTestId('guidance-form-new');
    expect(screens.alerts.last()?.message).toBe(
      'This guidance is no longer available. It may have been deleted. Your text is still here.',
    );
    await press('Save');
    await screen.findByTestId('care-team-note-again');
    // The title was never typed in this test, so finding it here shows that it was carried over
    // from the note being edited.
    expect(post.mock.lastCall?.[1]).toMatchObject({
      noteText: 'Offer two choices.',
      title: 'Before a session',
    });
  });

  it('closes the form of a note that was deleted elsewhere while nothing was typed', async () => {
    const landSync = catchSyncs();
    await openGuidance();
    await press('More options for Before a session');
    fireEvent.click(await screen.findByText('Edit'));
    // All notes go, the one being edited among them. As nothing was typed there is nothing to
    // keep, and the message expected below lacks the sentence about the text still being here.
    await clinical.rows('DELETE FROM annotation');
    landSync();
    await screen.findByTestId('guidance-empty-state');
    expect(screens.alerts.last()?.message).toBe(
      'This guidance is no longer available. It may have been deleted.',
    );
  });

  it('is removed for everybody after a question', async () => {
    const remove = vi.spyOn(apiClient, 'delete').mockResolvedValueOnce({ data: '' });
    await openGuidance();
    await press('More options for Before a session');
    fireEvent.click(await screen.findByText('Delete'));
    // The question names the note. The request to the server is expected once, after Delete is
    // confirmed.
    expect(screens.alerts.last()?.message).toMatch(/^‘Before a session’ will be removed/);
    await screens.alerts.press('Delete');
    await screen.findByTestId('guidance-empty-state');
    expect(remove).toHaveBeenCalledOnce();
  });
});

describe('paper data', () => {
  const openDialog = async () => {
    open();
    await press('More options');
    fireEvent.click(await screen.findByText('Download Paper Data'));
  };

  it('can be asked for again after a failure', async () => {
    const generate = vi
      .spyOn(PaperDataService, 'generatePdfForStudent')
      .mockRejectedValueOnce(new Error('Server returned 500'))
      .mockResolvedValueOnce();
    await openDialog();
    await press('Generate PDF');
    // The host draws nothing, so the action is taken from the recorded toast as soon as one with
    // this label is there.
    const retry = await vi.waitUntil(
      () => toasts.find(({ action }) => action?.label === 'Try Again')?.action,
    );
    act(() => retry.onPress());
    await waitFor(() => expect(generate).toHaveBeenCalledTimes(2));
    // The learner's id and name must be the same on the second try. The third argument is left out
    // of the comparison, since it holds the options of that run.
    expect(generate.mock.calls[1]?.slice(0, 2)).toEqual([clinical.id('mia'), 'Mia Stone']);
  });

  it('is cancelled without a word when the dialog is closed', async () => {
    let signal: AbortSignal | undefined;
    // Keeps the signal for the checks below. The promise can end in one way only, by rejecting
    // when the signal is aborted.
    vi.spyOn(PaperDataService, 'generatePdfForStudent').mockImplementation((_id, _name, options) => {
      signal = options?.signal;
      return new Promise((_resolve, reject) =>
        signal?.addEventListener('abort', () => reject(signal?.reason)),
      );
    });
    await openDialog();
    await press('Generate PDF');
    // Before the call is made signal is undefined and so is the compared value, which is not
    // false; this therefore also waits for the work to have begun.
    await waitFor(() => expect(signal?.aborted).toBe(false));
    await press('Close');
    await waitFor(() => expect(signal?.aborted).toBe(true));
    // The toast of the start is the only one: closing the dialog adds neither a failure nor a
    // success.
    expect(toasts.map(({ message }) => message)).toEqual(['Generating paper data…']);
  });
});
