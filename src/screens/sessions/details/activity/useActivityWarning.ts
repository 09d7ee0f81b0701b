/*
 * Compares the progress of a running session with activity thresholds and passes on the warning
 * text, if there is one. The thresholds come from the snapshot in the session store or, when it
 * has none, from the environment settings, which then become the snapshot. Rendering combines them
 * with the addressed counts and the elapsed minutes, and a redraw timed to the session's own
 * minutes keeps the comparison current.
 */
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { presentTime } from '../../../../ground/platform/serverClock';
import { getSessionActivityThresholdSettings } from '../../../../queries/environmentVariables';
import { elapsedSessionMinutes } from '../../../../services/sessions/inSessionGuidance';
import {
  type SessionActivityThreshold,
  sessionActivityWarning,
} from '../../../../shared/sessions/sessionActivityWarning';
import { parseDateMs } from '../../../../shared/time/dates';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { SessionTargetList } from '../observations/sessionTargetList';
import { useReadValue } from '../useReadValue';
import { useRedraw } from '../useRedraw';
import type { SessionFacts } from '../useSessionFacts';
import { countAddressed } from './sessionActivity';

const MINUTE_MS = 60_000;

/** Tells that a running session is below the organisation's thresholds; null when it isn't. */
export function useActivityWarning(facts: SessionFacts, { targets }: SessionTargetList): string | null {
  const { id, startDate, actualStartTime } = facts.session;
  const isActive = featureFlagService.isEnabled('enableSessionActivityThresholds') && facts.isInProgress;
  // The session id is the key, since thresholds are held per session.
  const thresholds = useReadValue(isActive ? id : null, () => readThresholds(id), null);
  // The actual start takes precedence, so a session begun late is timed from when it really began.
  const startMs = parseDateMs(actualStartTime ?? startDate);
  // Waits for the next full minute since the start rather than a fixed minute from now: 150,000 ms
  // after the start, the remainder is 30,000 and the wait is 30,000 ms. A start that parses to
  // zero or NaN asks for no redraw.
  useRedraw(isActive && startMs > 0, () => MINUTE_MS - ((Date.now() - startMs) % MINUTE_MS));
  // Covers both a session that isn't watched and one whose thresholds have not arrived or could
  // not be read.
  if (!isActive || !thresholds) return null;
  const addressed = countAddressed(targets);
  return sessionActivityWarning(thresholds, {
    elapsedMinutes: elapsedSessionMinutes(startDate, actualStartTime, presentTime().getTime()),
    programsAddressed: addressed.goals,
    skillAcquisitionTargetsAddressed: addressed.targets,
    behaviorReductionObjectivesAddressed: addressed.behaviors,
  });
}

/** A session keeps the thresholds that it began with. */
async function readThresholds(sessionId: string): Promise<SessionActivityThreshold | null> {
  // Reads the store directly instead of subscribing, as this runs outside of rendering.
  const store = useSessionsStore.getState();
  const kept = store.getSessionActivityThresholdSnapshot(sessionId) as SessionActivityThreshold | null;
  // A snapshot ends the read here, so the settings are queried only for a session that has none.
  if (kept) return kept;
  try {
    const thresholds = await getSessionActivityThresholdSettings();
    // Reached only after a successful query. A failed one leaves no snapshot, so a later read can
    // query the settings again.
    store.setSessionActivityThresholdSnapshot(sessionId, thresholds);
    return thresholds;
  } catch {
    // Its reads have logged why. Without thresholds there is no warning.
    return null;
  }
}
