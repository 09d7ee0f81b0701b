// Leads the clinician through the end of a session: nothing may still be running or half done, an early end is asked about,
// and behaviours without data are confirmed on a screen of their own, which then ends the session.

import { announceForAccessibility } from '../../../../components/page/announceForAccessibility';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import type { Session } from '../../../../services/sessions/list/Session';
import {
  isColleaguesSession,
  isDirectTreatmentClass,
  isSessionRunning,
} from '../../../../services/sessions/status/sessionStatusRules';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { readSessionTargetList } from '../observations/sessionTargetList';
import { listedRateTargets } from '../stopwatches/listedRateTargets';
import type { ActiveStopwatch } from '../stopwatches/readStoredStopwatches';
import { askEarlyEnd, type EarlyEndParams, earlyEndParams } from './askEarlyEnd';
import { askToDropTimers, hasNoUnfinishedAbc, showRunningTimers } from './endGates';
import type { FlowScreen } from './FlowScreen';

interface ShownStopwatch extends ActiveStopwatch {
  /** A row of the list can stop it. */
  readonly isListed: boolean;
}

const log = logger.child('SessionDetailsScreen');

export class SessionEndFlow {
  private isEnding = false;
  private isCheckingAbc = false;

  constructor(private readonly screen: FlowScreen) {}

  /** A second press asks nothing twice, and ends no session anew. */
  async end(): Promise<void> {
    if (this.isEnding) return;
    this.isEnding = true;
    try {
      await this.passGates(false);
    } finally {
      this.isEnding = false;
    }
  }

  /** `dropsTimers`: the clinician has agreed to lose the time of stopwatches that can't be stopped. */
  private async passGates(dropsTimers: boolean): Promise<void> {
    const { sessionId, stopwatches } = this.screen;
    // The end may be asked for on a target's own screen, whose stopwatch still runs. Periods that are over end first.
    await stopwatches.restore(() => false);
    stopwatches.advance(listedRateTargets(sessionId));
    const session = this.runningSession();
    if (!session) return;
    const running = this.runningStopwatches();
    if (isDirectTreatmentClass(session.class) && !dropsTimers && running.length > 0) {
      await this.stopForTimers(running);
      return;
    }
    if ((await this.passesAbcGate(session.id, session.class)) && this.runningSession()) {
      await this.confirm(dropsTimers);
    }
  }

  /** Null once the screen was left, and when a sync tells that the session has ended on another device: that end stays. */
  private runningSession(): Session | null {
    const session = this.screen.getSession();
    return session && this.screen.isHere() && isSessionRunning(session) ? session : null;
  }

  /** One check at a time: a second attempt to end waits for no second alert. */
  async passesAbcGate(sessionId: string, encounterClass: string): Promise<boolean> {
    if (this.isCheckingAbc) return false;
    this.isCheckingAbc = true;
    try {
      return await hasNoUnfinishedAbc(sessionId, encounterClass);
    } finally {
      this.isCheckingAbc = false;
    }
  }

  private async stopForTimers(running: readonly ShownStopwatch[]): Promise<void> {
    log.info('Session has running stopwatches — blocking end', { count: running.length });
    const { isLoading, isUnavailable } = readSessionTargetList(this.screen.sessionId);
    // While the list isn't known, nothing tells that a target has left it.
    if (isLoading || isUnavailable || running.some(({ isListed }) => isListed)) showRunningTimers(running);
    else if (await askToDropTimers(running)) await this.passGates(true);
  }

  private async confirm(dropsTimers: boolean): Promise<void> {
    const { sessionId, navigation } = this.screen;
    // The list may have brought a target back, whose time can then be saved.
    if (dropsTimers && this.runningStopwatches().some(({ isListed }) => isListed)) {
      await this.passGates(false);
      return;
    }
    const decision = await askEarlyEnd(sessionId, { isAbandoned: () => !this.screen.isHere() });
    const session = this.runningSession();
    if (decision.kind === 'cancel' || !session) return;
    const params = earlyEndParams(decision);
    if (isConfirmedHere(session) && readSessionTargetList(sessionId).needsZeroCheck) {
      const endsSession = { encounterAssignmentId: sessionId, endsSession: true };
      navigation.navigate('ConfirmZeroBehaviors', { ...endsSession, ...params });
      return;
    }
    const isAgreed = decision.kind !== 'notEarly' || (await askToEnd());
    if (isAgreed && this.runningSession()) this.endNow(params, dropsTimers);
  }

  private endNow(params: EarlyEndParams, dropsTimers: boolean): void {
    const { sessionId, stopwatches, endLocationFailure } = this.screen;
    if (dropsTimers) {
      const dropped = this.runningStopwatches().filter(({ isListed }) => !isListed);
      log.info('Discarding unreachable stopwatches', { count: dropped.length });
      for (const { targetId } of dropped) stopwatches.forget(targetId);
    }
    log.info('Removing all stopwatches for session', { sessionId });
    log.info('Session ended by user', { sessionId });
    const onEndGpsCaptureFailed = endLocationFailure(sessionId);
    void useSessionsStore.getState().endSession(sessionId, { ...params, onEndGpsCaptureFailed });
    useDataCollectionStore.getState().setSessionStatus('incomplete');
    announceForAccessibility('Session ended');
  }

  private runningStopwatches(): ShownStopwatch[] {
    const { sessionId, stopwatches } = this.screen;
    const { targets } = readSessionTargetList(sessionId);
    return stopwatches.active().map(([targetId, { targetName }]) => {
      const target = targets.find(({ id }) => id === targetId);
      return { targetId, targetName: targetName ?? target?.name, isListed: target !== undefined };
    });
  }
}

/** What did not occur in a treatment is for a colleague to say who has it by now, and may go on with it. */
export const isConfirmedHere = (session: Session): boolean =>
  isDirectTreatmentClass(session.class) && !isColleaguesSession(session, useAuthStore.getState().userId);

const askToEnd = (): Promise<boolean> =>
  ask('End Session', 'Are you sure you want to end this session?', [
    { text: 'Cancel', answer: false, style: 'cancel' },
    { text: 'End Session', answer: true },
  ]);
