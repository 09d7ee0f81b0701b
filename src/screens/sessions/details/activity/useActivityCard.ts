/*
 * Works out the figures of a session's activity card: what has been addressed, how much time has
 * passed, and an hourly minimum to measure against. Two feature flags and the display status
 * decide whether there is a card, and a redraw every 30 seconds keeps the time moving while the
 * session is in progress. The hooks are all called before the early return, because React needs
 * them in the same order on every render.
 */
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { getEnvironmentVariableInt } from '../../../../queries/environmentVariables';
import type { SessionTargetList } from '../observations/sessionTargetList';
import { useReadValue } from '../useReadValue';
import { useRedraw } from '../useRedraw';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionActivityCardProps } from './SessionActivityCard';
import { countAddressed, elapsedTime } from './sessionActivity';

const REFRESH_MS = 30_000;

/** Null when the card isn't shown. */
export function useActivityCard(
  facts: SessionFacts,
  { targets }: SessionTargetList,
  isEvv: boolean | null,
): Omit<SessionActivityCardProps, 'onLayout'> | null {
  const isReminderOn = featureFlagService.isEnabled('enableSessionActivityReminder');
  const isStatusOn = featureFlagService.isEnabled('enableInSessionActivityStatus');
  const { session, displayStatus } = facts;
  // The key is null while the reminder is off, when the result below doesn't use the minimum.
  const minimumPerHour = useReadValue<number | null>(
    isReminderOn ? 'minimum' : null,
    () => getEnvironmentVariableInt('kvt_SessionActivityMinimumTargetsPerHour'),
    null,
  );
  useRedraw((isReminderOn || isStatusOn) && facts.isInProgress, () => REFRESH_MS);
  const isRunning = displayStatus === 'in-progress';
  // The status flag alone shows the card for a running session only. The reminder flag shows it in
  // other states too, such as 'scheduled', but not for a canceled session.
  if (displayStatus === 'canceled' || !(isReminderOn || (isStatusOn && isRunning))) return null;
  return {
    addressed: countAddressed(targets),
    elapsed: elapsedTime(session, isRunning, isEvv),
    minimumPerHour: isRunning && isReminderOn ? minimumPerHour : null,
  };
}
