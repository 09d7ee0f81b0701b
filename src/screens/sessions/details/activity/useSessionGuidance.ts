/*
 * Tests a running session against guidance rules and joins the messages of the triggered ones into
 * one bulleted text. The rules are loaded asynchronously with the session id as the key, and
 * rendering then tests them against figures made from the targets and the elapsed minutes. As time
 * is one of those figures, a redraw is asked for every minute, but only once there are rules to
 * test.
 */
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { presentTime } from '../../../../ground/platform/serverClock';
import {
  elapsedSessionMinutes,
  type GuidanceRule,
  loadInSessionGuidanceRules,
  sessionGuidanceStats,
  triggeredGuidanceRules,
} from '../../../../services/sessions/inSessionGuidance';
import type { SessionTargetList } from '../observations/sessionTargetList';
import { useReadValue } from '../useReadValue';
import { useRedraw } from '../useRedraw';
import type { SessionFacts } from '../useSessionFacts';

const CLOCK_MS = 60_000;
/**
 * One shared array, so the fallback keeps its identity from render to render.
 */
const NO_RULES: readonly GuidanceRule[] = [];

const log = logger.child('SessionDetailsScreen');

/** What the organisation's rules say of a running session, one line each; null when they are content. */
export function useSessionGuidance(facts: SessionFacts, { targets }: SessionTargetList): string | null {
  const { id, startDate, actualStartTime } = facts.session;
  const isActive = featureFlagService.isEnabled('enableInSessionClinicalGuidance') && facts.isInProgress;
  const rules = useReadValue(isActive ? id : null, loadRules, NO_RULES);
  useRedraw(isActive && rules.length > 0, () => CLOCK_MS);
  if (!isActive) return null;
  const elapsedMinutes = elapsedSessionMinutes(startDate, actualStartTime, presentTime().getTime());
  const triggered = triggeredGuidanceRules(rules, sessionGuidanceStats(targets, elapsedMinutes));
  // Several rules may carry the same message. The Set keeps the first of each in order, so A, B, A
  // gives the two lines A and B.
  const messages = new Set(triggered.map(({ message }) => message));
  // Joining no messages gives an empty string, which the || turns into null.
  return [...messages].map((message) => `• ${message}`).join('\n') || null;
}

async function loadRules(): Promise<readonly GuidanceRule[]> {
  try {
    return await loadInSessionGuidanceRules();
  } catch (error) {
    log.warn('Failed to load in-session clinical guidance rules', error);
    // A failed load counts as having no rules: it reaches the log, but not the caller.
    return NO_RULES;
  }
}
