// The way back from a session. A running one asks first; one that is over doesn't let go of behaviours without data that
// nobody has confirmed.
import { isToday } from 'date-fns';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import { encounterServiceHasData } from '../../../../queries/sessions/sessionDataState';
import { isBeforeToday } from '../../../../services/observations/collectionGating';
import { CLOSED_STATUSES } from '../../../../services/sessions/status/sessionStatusRules';
import { parseDateMs } from '../../../../shared/time/dates';
import { readSessionTargetList } from '../observations/sessionTargetList';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionDetailsTab } from '../useSessionTabs';
import type { FlowScreen, SessionNavigation } from './FlowScreen';

/**
 * Narrowed to the two calls in use, so that a test can pass a plain object with two spies.
 */
type LeaveNavigation = Pick<SessionNavigation, 'goBack' | 'popTo'>;

const log = logger.child('SessionDetailsScreen');

/** Leaves without a question. */
export function leaveNow(navigation: LeaveNavigation, scrollToId: string | undefined): void {
  // An undefined or empty id falls through to goBack. With merge, the list keeps the params it
  // already has and only scrollToId is replaced.
  if (scrollToId) navigation.popTo('SessionsList', { scrollToId }, { merge: true });
  else navigation.goBack();
}

export interface LeaveRequest {
  readonly screen: FlowScreen;
  readonly facts: SessionFacts;
  readonly activeTab: SessionDetailsTab;
  readonly leave: () => void;
  readonly endSession: () => void;
}

/**
 * A running session takes the first branch and never reaches the zero check. 'cancel' matches
 * neither answer, so nothing happens and the screen stays.
 */
export async function leaveSession(request: LeaveRequest): Promise<void> {
  const { screen, facts, leave, endSession } = request;
  if (facts.isInProgress) {
    const answer = await askAboutRunningSession();
    if (answer === 'end') endSession();
    if (answer === 'leave') leave();
    return;
  }
  const needsConfirmation = await needsZeroConfirmation(request);
  // The zero check may have waited for a read. Without this line, somebody who has gone elsewhere
  // meanwhile would be moved again from there.
  if (!screen.isHere()) return;
  if (!needsConfirmation) leave();
  else screen.navigation.navigate('ConfirmZeroBehaviors', { encounterAssignmentId: screen.sessionId });
}

/** Somebody who looks at another tab is not asked. */
async function needsZeroConfirmation({ screen, facts, activeTab }: LeaveRequest): Promise<boolean> {
  const { session, isOwner, isTreatment } = facts;
  const { status, endDate } = session;
  // These facts are at hand, so they are settled before the target list or stored data is looked
  // at. Without an end date nobody can say that the session is over, and it is left unasked.
  if (!isOwner || !isTreatment || !endDate || activeTab !== 'observations') return false;
  if (CLOSED_STATUSES.includes(status) || !readSessionTargetList(screen.sessionId).needsZeroCheck)
    return false;
  // The end date decides how much must be read: yesterday gives true at once, tomorrow gives false
  // on the next line, and only today goes on to the stored data.
  if (isBeforeToday(endDate)) return true;
  if (!isToday(parseDateMs(endDate))) return false;
  try {
    // For a session that ends today, confirmation is asked for only when it has data.
    return await encounterServiceHasData(screen.sessionId);
  } catch (error) {
    // A failed read must not trap anybody on the screen, so it counts as no confirmation needed.
    log.warn('Could not read whether the session has data; leaving it', error);
    return false;
  }
}

const askAboutRunningSession = () =>
  ask<'end' | 'leave' | 'cancel'>('Leave Session?', 'This session is still in progress.', [
    { text: 'End Session', answer: 'end', style: 'destructive' },
    { text: 'Leave Without Ending', answer: 'leave' },
    { text: 'Cancel', answer: 'cancel', style: 'cancel' },
  ]);
