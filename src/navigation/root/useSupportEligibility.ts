// Finds out whether somebody remembered on this device may start a support session. One search runs at a time; one that
// nobody answered is repeated a few times, ever more slowly.
import { useEffect, useRef } from 'react';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import {
  supportAccessLog as log,
  SUPPORT_ELIGIBILITY_RETRY_DELAYS_MS,
} from '../../screens/shell/support/supportAccessStart';
import { checkSupportEligibility } from '../../services/accounts/records/supportAccess';
import {
  listSupportIdentityCandidates,
  rosterSignature,
  type SupportIdentityCandidate,
} from '../../services/accounts/support/supportIdentityCandidates';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';

/**
 * Lives in a ref, so it outlasts renders without causing any. The search and its helpers change
 * this one object in place.
 */
interface ProbeState {
  isRunning: boolean;
  /** The people last asked about, and how often. */
  roster: string | null;
  /**
   * Counts searches for the same roster, starting at 1, and picks the delay of the next retry.
   */
  attempts: number;
  retry: ReturnType<typeof setTimeout> | undefined;
}

/** Null while unknown. */
export function useSupportEligibility(): boolean | null {
  const eligible = useSupportSessionStore((state) => state.eligible);
  const probedRoster = useSupportSessionStore((state) => state.probedRoster);
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const userEmail = useAuthStore((state) => state.userEmail);
  const probe = useRef<ProbeState>({ isRunning: false, roster: null, attempts: 0, retry: undefined }).current;

  // Runs whenever one of the effect's values changes, also after its own writes to the store. It
  // therefore has to end without a write once the answer is settled.
  const search = useEventCallback(async () => {
    if (!userEmail && !isAuthenticated) {
      // Writes only if there is something to reset.
      if (eligible !== null) useSupportSessionStore.getState().setEligible(null);
      return;
    }
    // A call during a running search is dropped, not queued, so two searches never change the
    // probe at once.
    if (probe.isRunning) return;
    probe.isRunning = true;
    try {
      await probeCandidates(probe);
    } catch (error) {
      log.warn('support eligibility probe failed', error);
      // A failure counts as a no, and no retry is planned for it.
      useSupportSessionStore.getState().setEligible(false);
    } finally {
      probe.isRunning = false;
    }
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may change whom to ask
  useEffect(() => void search(), [search, eligible, probedRoster, isAuthenticated, userEmail]);
  // Without this a retry could still invalidate the store after the hook is gone.
  useEffect(() => () => clearTimeout(probe.retry), [probe]);
  return eligible;
}

async function probeCandidates(probe: ProbeState): Promise<void> {
  const candidates = await listSupportIdentityCandidates();
  const roster = rosterSignature(candidates);
  // Read after the wait for the list, so that the comparison uses the store as it is now.
  const { eligible, probedRoster, setEligible } = useSupportSessionStore.getState();
  // Storing an answer makes the effect search again; this return ends that cycle. The second
  // comparison is needed after an unknown result, which is stored without a roster.
  if (eligible !== null && (roster === probedRoster || roster === probe.roster)) return;
  // The same people again means a retry; a changed roster starts over with the shortest delay.
  probe.attempts = roster === probe.roster ? probe.attempts + 1 : 1;
  probe.roster = roster;
  if (candidates.length === 0) {
    setEligible(false);
    return;
  }
  const found = await findEligible(candidates);
  if (found === 'unknown' || found === 'nobody') {
    // The roster is stored only if everybody was answered with a no. After an unknown result it
    // stays null.
    setEligible(false, { roster: found === 'nobody' ? roster : null });
    if (found === 'unknown') retryLater(probe);
    return;
  }
  log.info(`support access: eligible identity found (${found.source})`);
  setEligible(true, { identity: found.identity, accountKey: found.accountKey, roster });
}

/**
 * Asks one after another and stops at the first yes. An unknown answer does not end the search:
 * unknown, then yes gives the second person, while unknown, then no gives 'unknown'.
 */
async function findEligible(
  candidates: readonly SupportIdentityCandidate[],
): Promise<SupportIdentityCandidate | 'nobody' | 'unknown'> {
  let isAnyUnknown = false;
  for (const candidate of candidates) {
    // Somebody whose source is 'remembered' counts as a yes without a request.
    const answer = candidate.source === 'remembered' ? 'yes' : await checkSupportEligibility(candidate.jwt);
    if (answer === 'yes') return candidate;
    if (answer === 'unknown') isAnyUnknown = true;
  }
  return isAnyUnknown ? 'unknown' : 'nobody';
}

function retryLater(probe: ProbeState): void {
  // With delays of 5, 20 and 60 seconds, attempt 1 reads index 0 and waits 5 seconds. Attempt 4
  // reads past the end, gets undefined and plans nothing.
  const delayMs = SUPPORT_ELIGIBILITY_RETRY_DELAYS_MS[probe.attempts - 1];
  clearTimeout(probe.retry);
  if (delayMs === undefined) return;
  // Does not search by itself: it invalidates the stored answer, and the effect reacts to that.
  probe.retry = setTimeout(() => useSupportSessionStore.getState().invalidateEligibility(), delayMs);
}
