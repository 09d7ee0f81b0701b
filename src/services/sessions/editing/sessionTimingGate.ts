// Before a session is signed: when its times were moved to the real start and end, the clinician confirms them.
import { Alert } from 'react-native';
import { formatTime } from '../../../ground/dates/formatDates';
import { logger } from '../../../ground/logger/logger';
import { getSessionTimingFeatureFlag } from '../../../queries/environmentVariables';
import { type EncounterAssignment, getAssignmentById } from '../../../queries/sessions/sessions';
import { parseDateMs } from '../../../shared/time/dates';

/**
 * The caller either goes on to signing or opens the session for editing.
 */
export type TimingGateAnswer = 'proceedToSignAndSubmit' | 'switchToSessionEditMode';

const log = logger.child('sessionTimingGate');

/**
 * Asks only when there is a moved session to confirm. A switched-off feature, a session that isn't
 * found, unmoved times and a failed read all arrive here as null and let the signing go on.
 */
export async function sessionTimingGate(sessionId: string): Promise<TimingGateAnswer> {
  const session = await readMovedSession(sessionId);
  return session ? askToConfirm(session) : 'proceedToSignAndSubmit';
}

/** The session, when its times differ from those it was scheduled for. */
async function readMovedSession(sessionId: string): Promise<EncounterAssignment | null> {
  try {
    // Checked first, so that no session is read while the feature is off.
    if (!(await getSessionTimingFeatureFlag())) return null;
    const session = await getAssignmentById(sessionId);
    return session && hasMoved(session) ? session : null;
  } catch (error) {
    log.warn('timing gate could not read its inputs; deferring to Gate 2', error);
    return null;
  }
}

/**
 * One moved end is enough: a session that started as scheduled but ended later is confirmed too.
 */
function hasMoved(session: EncounterAssignment): boolean {
  const { periodStart, periodEnd, scheduledPeriodStart, scheduledPeriodEnd } = session;
  // Without a scheduled time there is nothing to compare, so it counts as not moved. Times are
  // compared as parsed values, because the same instant may be written in different ways.
  const differs = (scheduled: string | null, now: string | null) =>
    Boolean(scheduled) && parseDateMs(scheduled) !== parseDateMs(now);
  return differs(scheduledPeriodStart, periodStart) || differs(scheduledPeriodEnd, periodEnd);
}

function askToConfirm({ periodStart, periodEnd }: EncounterAssignment): Promise<TimingGateAnswer> {
  const times = [periodStart, periodEnd].map((time) => (time ? formatTime(time) : '')).join(' - ');
  // Settles when a button is pressed. The alert can't be dismissed otherwise, which would leave
  // the caller waiting for good.
  return new Promise((resolve) => {
    Alert.alert(
      'Confirm Session Time',
      `Please confirm the new session times based on when you started and ended your session. ${times}.`,
      [
        { text: 'Edit', onPress: () => resolve('switchToSessionEditMode') },
        { text: 'Confirm', onPress: () => resolve('proceedToSignAndSubmit') },
      ],
      { cancelable: false },
    );
  });
}
