// Starts the session of a screen. Only one session runs at a time: while another one does, the clinician goes on with that
// one, or ends it through the same gates as on its own screen and then starts this one.

import { databaseService } from '../../../../database/databaseService';
import { formatDate, formatTime } from '../../../../ground/dates/formatDates';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import { presentTime } from '../../../../ground/platform/serverClock';
import type { Session } from '../../../../services/sessions/list/Session';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { takeAccountGuard } from '../../../../stores/sessions/accountGuard';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { type ActiveStopwatch, readActiveStopwatches } from '../stopwatches/readStoredStopwatches';
import { askEarlyEnd, earlyEndParams } from './askEarlyEnd';
import { showRunningTimers } from './endGates';
import type { FlowScreen } from './FlowScreen';
import { isConfirmedHere, type SessionEndFlow } from './SessionEndFlow';

/**
 * 'cancel' has no branch in `start`: matching neither of the two others, it leaves everything as
 * it is.
 */
type Answer = 'cancel' | 'continue' | 'endAndStart';

const log = logger.child('SessionDetailsScreen');

/**
 * Reads the store anew at each call. A result kept across an `await` may be outdated, so the
 * methods below call this again after every question.
 */
const runningSession = (): Session | null => useSessionsStore.getState().inProgressSession;

/**
 * `start` either starts at once or asks about the session that runs. The answer leads to that
 * session's screen, or through `endAndStart` to the gates, the question about an early end, and
 * then the end and the start in this order.
 */
export class SessionStartFlow {
  /**
   * Held from the answer 'endAndStart' until the switch is over or given up. `start` looks at it
   * before asking, `endAndStart` once more after the answer, since two questions could be open at
   * the same time.
   */
  private isSwitching = false;

  constructor(
    private readonly screen: FlowScreen,
    private readonly ends: SessionEndFlow,
    /** Starts the session of the screen. */
    private readonly startNow: (pressedAt?: Date) => Promise<void>,
  ) {}

  async start(): Promise<void> {
    if (this.isSwitching) return;
    // After a start that worked, the running session is the screen's own, the second look below
    // finds no other, and the method ends there.
    if (!this.otherRunningSession()) {
      await this.startNow();
      // Refused when another one started while the clinician was asked about the location.
      if (!this.screen.isHere()) return;
    }
    const running = this.otherRunningSession();
    if (!running) return;
    const answer = await askAboutRunning(running);
    // Whatever runs now counts, not what ran when the question came.
    if (answer === 'continue') this.continueRunning();
    if (answer === 'endAndStart') await this.endAndStart();
  }

  /**
   * Null when nothing runs and also when the screen's own session does. For screen A, a running A
   * gives null and a running B gives B.
   */
  private otherRunningSession(): Session | null {
    const running = runningSession();
    return running?.id === this.screen.sessionId ? null : running;
  }

  /**
   * Replaces the screen instead of adding one, so going back doesn't lead to the session that
   * wasn't started. `isHere` is taken off the screen object here and called alone, so its
   * implementation can't depend on `this`.
   */
  private continueRunning(): void {
    const { sessionId, navigation, isHere } = this.screen;
    const running = runningSession();
    if (!running || running.id === sessionId || !isHere()) return;
    const { scrollToIdOnBack } = this.screen.getParams();
    navigation.replace('SessionDetails', { encounterAssignmentId: running.id, scrollToIdOnBack });
  }

  private async endAndStart(): Promise<void> {
    const running = runningSession();
    if (this.isSwitching || !this.screen.isHere() || running?.id === this.screen.sessionId) return;
    this.isSwitching = true;
    try {
      // The other session may have ended while the question was open; then there is nothing to end
      // and no gate to pass.
      if (!running) await this.startNow();
      else if (await this.passesGates(running)) await this.endAndStartAfter(running);
    } finally {
      this.isSwitching = false;
    }
  }

  /**
   * Stopwatches come first, and running ones stop the switch before the ABC check asks anything.
   * Both checks wait, so the screen is looked at again afterwards.
   */
  private async passesGates(running: Session): Promise<boolean> {
    const stopwatches = await this.readRunningStopwatches(running.id);
    if (stopwatches.length > 0) {
      log.info('End & Start New blocked — in-progress session has running stopwatches', {
        targetIds: stopwatches.map(({ targetId }) => targetId),
      });
      if (this.screen.isHere()) showRunningTimers(stopwatches);
      return false;
    }
    return (await this.ends.passesAbcGate(running.id, running.class)) && this.screen.isHere();
  }

  /**
   * The session to end isn't the one on this screen, so its stopwatches are read from storage. A
   * failed read counts as none running and doesn't hold up the switch.
   */
  private async readRunningStopwatches(sessionId: string): Promise<ActiveStopwatch[]> {
    try {
      return await readActiveStopwatches(sessionId);
    } catch (error) {
      log.warn('Failed to check running timers before end-and-start-new', error);
      return [];
    }
  }

  private async endAndStartAfter(checked: Session): Promise<void> {
    const { sessionId, navigation, isHere } = this.screen;
    const isTreatment = isConfirmedHere(checked);
    // A treatment keeps the ID that passed the gates. For others the database tells what runs now,
    // and an empty ID means that nothing has to be ended.
    const runningId = isTreatment ? checked.id : await readRunningId(checked.id);
    if (runningId === sessionId || !isHere()) return;
    // An empty object goes on without a question, while null means that the clinician cancelled or
    // the screen was left.
    const params = runningId ? await this.askAboutEarlyEnd(runningId) : {};
    if (!params) return;
    // The confirming screen receives both IDs and takes over from here, so this branch neither
    // ends nor starts anything itself.
    if (isTreatment) {
      navigation.navigate('ConfirmZeroBehaviors', {
        encounterAssignmentId: checked.id,
        startSessionAfter: sessionId,
        endsSession: true,
        ...params,
      });
      return;
    }
    // Taken before the end is awaited, so the start is given the time of the press and not the
    // later moment when the end was done.
    const pressedAt = presentTime();
    // A missing end location may be reported while the old session is still ending. The notice
    // waits until the new start is through.
    const failure = new HeldNotice(this.screen.endLocationFailure(runningId));
    const account = takeAccountGuard();
    if (runningId) {
      const onEndGpsCaptureFailed = () => failure.raise();
      await useSessionsStore.getState().endSession(runningId, { ...params, onEndGpsCaptureFailed });
    }
    // Also for those who have gone on meanwhile, unless they have started yet another session.
    if (isHere() || (account.isSameUser() && !this.otherRunningSession())) await this.startNow(pressedAt);
    failure.release();
  }

  /** Null when the clinician goes back on it. */
  private async askAboutEarlyEnd(runningId: string) {
    const isAbandoned = () => !this.screen.isHere();
    const decision = await askEarlyEnd(runningId, { isAbandoned });
    // The screen may have been left while the question was open, so even a real answer counts as
    // null then.
    return decision.kind === 'cancel' || isAbandoned() ? null : earlyEndParams(decision);
  }
}

/** Shows its notice at once, but not before it is released. */
class HeldNotice {
  private isOwed = false;
  private isReleased = false;

  constructor(private readonly show: () => void) {}

  /**
   * Raised before the release, the notice is only noted and `release` shows it; raised after it,
   * it shows at once.
   */
  raise(): void {
    if (this.isReleased) this.show();
    else this.isOwed = true;
  }

  release(): void {
    this.isReleased = true;
    if (this.isOwed) this.show();
  }
}

/** Empty when no session runs. */
async function readRunningId(checkedId: string): Promise<string> {
  try {
    return await databaseService.getInProgressSessionId(useAuthStore.getState().userId);
  } catch (error) {
    log.warn('End & Start New could not read the session in progress; ending the one it checked', error);
    return checkedId;
  }
}

function askAboutRunning(running: Session): Promise<Answer> {
  const end = running.endDate ? ` – ${formatTime(running.endDate)}` : '';
  // Empty or missing names are filtered out before the lines are joined, so they leave no blank
  // line in the message.
  const lines = [
    'Another session is currently in progress:',
    running.patientName,
    `${formatDate(running.startDate)}, ${formatTime(running.startDate)}${end}`,
    running.locationName,
  ];
  return ask<Answer>('Session In Progress', lines.filter(Boolean).join('\n'), [
    { text: 'Cancel', answer: 'cancel', style: 'cancel' },
    { text: 'Continue Current', answer: 'continue' },
    { text: 'End & Start New', answer: 'endAndStart', style: 'destructive' },
  ]);
}
