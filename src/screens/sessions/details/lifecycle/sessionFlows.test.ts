/*
 * Drives SessionEndFlow and SessionStartFlow through the alerts they raise, with real stopwatch
 * storage and stores but with endSession and startNow as spies. Most cases begin a flow without
 * awaiting it, answer its alert, and only then await the flow, because it cannot finish before the
 * answer. The screen's getters read variables of this file, so a test can change the session or
 * leave the screen while a flow waits. Page, spies and stores are set back before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../../tests/support/alerts';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { databaseService } from '../../../../database/databaseService';
import { setActiveAccount } from '../../../../ground/environment/environments';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { EndSessionService } from '../../../../services/sessions/ending/EndSessionService';
import type { Session } from '../../../../services/sessions/list/Session';
import { saveStopwatchState } from '../../../../services/sessions/stopwatchStorage';
import { serializeStopwatch, stopwatchCountKey, stopwatchKey } from '../../../../shared/time/stopwatchFormat';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import type { FlowScreen } from './FlowScreen';
import { SessionEndFlow } from './SessionEndFlow';
import { SessionStartFlow } from './SessionStartFlow';

const sessionOf = (id: string, values: Partial<Session> = {}) =>
  ({
    id,
    class: 'directTreatment',
    status: 'in-progress',
    patientName: 'Mia',
    startDate: '2026-03-04T15:00:00.000Z',
    ...values,
  }) as Session;
const target = {
  id: 'sits',
  name: 'Sits',
  type: 'skill',
  formOfMeasure: 'duration',
  formOfMeasureDetail: 'duration_total',
} as TargetListItem;
/**
 * Differs from the skill in its type, which is what makes the end flow ask for zero confirmation.
 */
const behavior = { ...target, id: 'hits', name: 'Hits', type: 'behavior' } as TargetListItem;

const endSession = vi.fn(async () => {});
const startNow = vi.fn(async () => {});
const navigate = vi.fn();
const replace = vi.fn();

let alerts: ReturnType<typeof catchAlerts>;
/**
 * This and session are reassigned in the middle of some tests. The flows see the change because
 * the screen reads them through functions.
 */
let isHere: boolean;
let session: Session;
let screen: FlowScreen;
let ends: SessionEndFlow;

const show = (listItems: TargetListItem[]) =>
  useDataCollectionStore.setState({ listItems, encounterAssignmentId: 'own', isLoading: false, error: null });

beforeEach(() => {
  page.reset();
  vi.clearAllMocks();
  setActiveAccount('production', 'production~own');
  alerts = catchAlerts();
  // No preview means that there is no early end to ask about, so the plain 'End Session' question
  // comes up.
  vi.spyOn(EndSessionService, 'previewEarlyEnd').mockResolvedValue(null);
  useSessionsStore.setState({ endSession, inProgressSession: null });
  show([target]);
  isHere = true;
  session = sessionOf('own');
  screen = {
    sessionId: 'own',
    navigation: { navigate, replace },
    stopwatches: new SessionStopwatches('own'),
    getParams: () => ({ encounterAssignmentId: 'own', scrollToIdOnBack: 'own' }),
    getSession: () => session,
    isHere: () => isHere,
    endLocationFailure: () => () => {},
  };
  ends = new SessionEndFlow(screen);
});
afterEach(() => vi.restoreAllMocks());

describe('the end of a session', () => {
  it('is asked about once, however often it is pressed', async () => {
    // Both presses come before the alert is answered, so the second meets a flow that is still
    // waiting. It must neither ask again nor end the session twice.
    const presses = [ends.end(), ends.end()];
    await alerts.press('End Session');
    await Promise.all(presses);
    expect(endSession).toHaveBeenCalledOnce();
    expect(alerts.count()).toBe(0);
  });

  it('is confirmed, but not again when its end was shortened', async () => {
    const end = ends.end();
    await alerts.press('End Session');
    await end;
    const onEndGpsCaptureFailed = expect.any(Function);
    expect(endSession).toHaveBeenCalledWith('own', { keepScheduledEnd: true, onEndGpsCaptureFailed });
    // The collection store is told as well, so the screen's own state agrees with the ended
    // session.
    expect(useDataCollectionStore.getState().sessionStatus).toBe('incomplete');

    const shortenedEndIso = '2026-03-04T15:40:00.000Z';
    vi.mocked(EndSessionService.previewEarlyEnd).mockResolvedValue({
      scheduledEndIso: '2026-03-04T16:00:00.000Z',
      shortenedEndIso,
    });
    // The same flow object is used again: the guard against a double press must let go once an end
    // is finished.
    const early = ends.end();
    // The preview is awaited before the question appears, so the test waits for the right title
    // first.
    await vi.waitUntil(() => alerts.last()?.title === 'End session early?');
    // Pressed by position, since the label holds a formatted clock time that depends on where the
    // test runs.
    await alerts.press(alerts.last()?.buttons[0] ?? '');
    await early;
    expect(endSession).toHaveBeenLastCalledWith(
      'own',
      expect.objectContaining({ earlyEndAtIso: shortenedEndIso }),
    );
    // Choosing the shortened time was already a confirmation, so no 'End Session' question may be
    // left open.
    expect(alerts.count()).toBe(0);
  });

  it('waits for a running stopwatch', async () => {
    screen.stopwatches.start(target);
    // Can be awaited directly: this alert only informs, and the flow gives up without waiting for
    // its button.
    await ends.end();
    expect(alerts.last()).toMatchObject({ title: 'Running timers', buttons: ['OK'] });
    expect(alerts.last()?.message).toContain('1. Sits');
    expect(endSession).not.toHaveBeenCalled();
  });

  it('waits for a stopwatch that runs on the target’s own screen, from which the end was asked for', async () => {
    // Written to storage and not started through screen.stopwatches, so the flow passes only if it
    // reads storage afresh.
    await saveStopwatchState(stopwatchKey('own', 'sits'), serializeStopwatch('running', 4_000, 'Sits'));
    await ends.end();
    expect(alerts.last()).toMatchObject({ title: 'Running timers' });
    expect(endSession).not.toHaveBeenCalled();
  });

  it('is not held up by an observation period that is over', async () => {
    // The period is 60 seconds, while the stopwatch below has run for 600,000 ms. It is long over,
    // so it counts as finished and not as running.
    const rate = { ...target, formOfMeasureDetail: 'rate_observation_period', observationPeriodSeconds: 60 };
    const record = vi.fn(() => true);
    show([rate as TargetListItem]);
    useDataCollectionStore.setState({ addInlineRateOpObservation: record });
    useSessionsStore.setState({ getSessionById: () => session });
    await saveStopwatchState(stopwatchKey('own', 'sits'), serializeStopwatch('running', 600_000, 'Sits'));
    await saveStopwatchState(stopwatchCountKey('own', 'sits'), '4');
    // Not awaited, because the question that follows is never answered here.
    void ends.end();
    await vi.waitFor(() => expect(alerts.last()?.title).toBe('End Session'));
    // The count of 4 is recorded once, with the time cut from 600,000 ms to the period's 60,000
    // ms.
    expect(record.mock.calls).toEqual([['sits', 4, 60_000]]);
  });

  it('drops the time of a target that has left the session, when that is agreed', async () => {
    // The store lists only 'sits', so no row could stop this stopwatch. That is why the alert
    // offers to drop its time and not just to wait.
    screen.stopwatches.start({ id: 'gone', name: 'Waves' });
    const end = ends.end();
    await alerts.press('End Without Timers');
    await alerts.press('End Session');
    await end;
    expect(endSession).toHaveBeenCalledOnce();
    expect(screen.stopwatches.active()).toEqual([]);
  });

  it('leaves behaviours without data to the screen that confirms them', async () => {
    show([target, behavior]);
    await ends.end();
    expect(navigate).toHaveBeenCalledWith('ConfirmZeroBehaviors', {
      encounterAssignmentId: 'own',
      endsSession: true,
      keepScheduledEnd: true,
    });
    // The confirmation screen gets endsSession and ends the session from there, so the flow must
    // not do it too.
    expect(endSession).not.toHaveBeenCalled();
  });

  it('leaves it to a colleague who has the session by now to say what did not occur', async () => {
    show([target, behavior]);
    useAuthStore.setState({ userId: 'own' });
    // The signed-in user is 'own' and the practitioner is now somebody else. The behaviour without
    // data is still listed, yet the flow goes straight to the usual question.
    session = sessionOf('own', { practitionerId: 'colleague' });
    const end = ends.end();
    await alerts.press('End Session');
    await end;
    expect(navigate).not.toHaveBeenCalled();
    expect(endSession).toHaveBeenCalledOnce();
  });

  it('leaves a session alone that was submitted on another device meanwhile', async () => {
    const end = ends.end();
    // The status has to change only after the question is up. That shows that the flow reads the
    // session again after the answer and does not trust what it saw before asking.
    await vi.waitUntil(() => alerts.last());
    session = sessionOf('own', { status: 'submitted' });
    await alerts.press('End Session');
    await end;
    expect(endSession).not.toHaveBeenCalled();
  });

  it('ends nothing once the screen was left', async () => {
    const end = ends.end();
    // Set right after the press, while the flow is still in its first waits, so it must stop
    // before raising an alert.
    isHere = false;
    await end;
    expect(alerts.count()).toBe(0);
    expect(endSession).not.toHaveBeenCalled();
  });
});

describe('a start while another session runs', () => {
  const runOther = (values: Partial<Session> = {}) =>
    useSessionsStore.setState({ inProgressSession: sessionOf('other', values) });
  // Each call builds a new start flow, but all share the end flow of the test.
  const start = () => new SessionStartFlow(screen, ends, startNow).start();

  it('goes on with the other one, unless it has ended meanwhile', async () => {
    runOther();
    const first = start();
    await alerts.press('Continue Current');
    await first;
    expect(replace).toHaveBeenCalledWith('SessionDetails', {
      encounterAssignmentId: 'other',
      scrollToIdOnBack: 'own',
    });

    // Cleared because the first half has already called it once, and the second expects no call at
    // all.
    replace.mockClear();
    const second = start();
    await vi.waitUntil(() => alerts.last());
    // The other session ends while the question is open. 'Continue Current' then has nothing to go
    // to, and it must not turn into a start either.
    useSessionsStore.setState({ inProgressSession: null });
    await alerts.press('Continue Current');
    await second;
    expect(replace).not.toHaveBeenCalled();
    expect(startNow).not.toHaveBeenCalled();
  });

  it('asks about the other one also when that began while this one was about to start', async () => {
    // No session runs when the flow first looks, so it goes on to startNow, and the other one
    // appears during that call. The flow has to look again afterwards to ask about it.
    startNow.mockImplementationOnce(async () => runOther());
    const started = start();
    await alerts.press('Continue Current');
    await started;
    expect(replace).toHaveBeenCalledWith('SessionDetails', expect.anything());
  });

  it('is held up by a paused stopwatch of the other one', async () => {
    runOther();
    // Paused time is unsaved time too, so it holds up the end of the other session as a running
    // stopwatch would.
    await saveStopwatchState(stopwatchKey('other', 'sits'), serializeStopwatch('paused', 5_000, 'Sits'));
    // An entry that cannot be parsed must neither stop the reading nor show up in the list. The
    // pattern below ends right after '1. Sits' to prove that.
    await saveStopwatchState(stopwatchKey('other', 'broken'), 'no json');
    const started = start();
    await alerts.press('End & Start New');
    await started;
    expect(alerts.last()?.message).toMatch(/targets:\n1\. Sits$/);
    expect(navigate).not.toHaveBeenCalled();
  });

  it('has the behaviours of the other one confirmed first', async () => {
    runOther();
    const started = start();
    await alerts.press('End & Start New');
    await started;
    // startSessionAfter carries the session that was to start, so that the start is not forgotten
    // while the other one is confirmed and ended.
    expect(navigate).toHaveBeenCalledWith('ConfirmZeroBehaviors', {
      encounterAssignmentId: 'other',
      startSessionAfter: 'own',
      endsSession: true,
      keepScheduledEnd: true,
    });
  });

  it('ends another kind of session itself, then starts', async () => {
    // Not a direct treatment, so there are no behaviours to confirm and the flow ends it without
    // another screen.
    runOther({ class: 'supervision' });
    // The database has to name the same running session as the store.
    vi.spyOn(databaseService, 'getInProgressSessionId').mockResolvedValue('other');
    const started = start();
    await alerts.press('End & Start New');
    await started;
    expect(endSession).toHaveBeenCalledWith('other', expect.anything());
    expect(startNow).toHaveBeenCalledOnce();
  });

  it.each([
    ['follows the end of the other one also when the screen was left meanwhile', null, 1],
    ['is not made when yet another one was started meanwhile', sessionOf('third'), 0],
  ])('%s', async (_case, inProgressSession, starts) => {
    runOther({ class: 'supervision' });
    vi.spyOn(databaseService, 'getInProgressSessionId').mockResolvedValue('other');
    // While the other session ends, the screen is left and the store gets the case's session. With
    // null the way is free and the start is still made once; with 'third' running, it is not made.
    endSession.mockImplementationOnce(async () => {
      isHere = false;
      useSessionsStore.setState({ inProgressSession });
    });
    const started = start();
    await alerts.press('End & Start New');
    await started;
    expect(startNow).toHaveBeenCalledTimes(starts);
  });
});
