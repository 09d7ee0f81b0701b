// Everything that the Home tab shows of the practitioner's work: sessions, notes to sign, behaviours to review. Each list is
// read on its own and fails on its own; a late answer never takes the place of a newer one, nor reaches another account.
import { create } from 'zustand';
import { getWriteCount } from '../../database/base/appDataWriteEpoch';
import { databaseService } from '../../database/databaseService';
import { resetAbcReviewEntries } from '../../ground/analytics/abcReviewEntries';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { registerFollowingStore } from '../../services/accounts/signIn/followingStores';
import { awaitSessionWrites } from '../../services/sessions/list/readSessionRows';
import type { Session } from '../../services/sessions/list/Session';
import { clearSyncNotices } from '../../services/sync/status/syncNotices';
import { clearStepChangeNotices } from '../../services/targets/steps/stepChangeNotices';
import { useAuthStore } from '../auth/useAuthStore';
import { CaregiverRetryState } from './CaregiverRetryState';
import {
  type AbcReviewQueue,
  BLANK_HOME_DASHBOARD,
  CAREGIVER_QUEUE_OFF,
  type HomeDashboardFields,
  type HomeDashboardState,
  type SignatureQueue,
  SUPERVISOR_QUEUE_OFF,
} from './HomeDashboardState';
import { loadHomeSessions } from './homeDashboardQuery';
import { mergeQueueRead } from './mergeQueueRead';
import { ReadSequenceGuard } from './ReadSequenceGuard';
import { mergeAbcReview, readAbcReview } from './readAbcReview';
import { readCaregiverQueue, readSupervisorQueue, type UnavailableQueue } from './readSignatureQueues';

/**
 * Holds the home dashboard's state and the reads that fill it. A full load reads the sessions and
 * the behaviour review together, while the two signature queues refresh beside it and write their
 * own results. Session and signature reads take a number from their guard before they wait and
 * must claim it before their answer is shown; `loadGeneration` does the same for a load as a
 * whole. The write counts noted when a read starts let the follow actions skip reading again while
 * nothing has been written since.
 */
const DATABASE_WAIT_MS = 5000;

const sessionReads = new ReadSequenceGuard();
const supervisorReads = new ReadSequenceGuard();
const caregiverReads = new ReadSequenceGuard();
/**
 * `refreshCaregiverSignatures` is a hoisted function declaration, so it can be named here above
 * its body. `void` drops the promise, as nobody waits for a retried refresh.
 */
const caregiverRetries = new CaregiverRetryState(() => void refreshCaregiverSignatures());
/** Raised by every load and every reset. */
let loadGeneration = 0;
/** What had been written to the database when the newest load read it; null when that failed. */
let writesSeen: number | null = null;
/** As `writesSeen`, for the newest reading of the sessions. */
let writesSeenBySessions: number | null = null;

export const useHomeDashboardStore = create<HomeDashboardState>()((set, get) => ({
  ...BLANK_HOME_DASHBOARD,

  async load() {
    // Returns before anything is raised or noted, so a skipped load leaves the generation and
    // `writesSeen` as they were.
    if (useAuthStore.getState().isFastEnvSwitch) return;
    loadGeneration += 1;
    const generation = loadGeneration;
    // Started before the wait for the database, so that a slow database does not hold the queues
    // up. They are awaited only at the end.
    const queues = [refreshSupervisorSignatures(), refreshCaregiverSignatures()];
    // Noted before the reads, not after them: a write that lands while they run then makes
    // `followSync` load again instead of being missed.
    writesSeen = getWriteCount();
    // A false answer does not end the load. The reads still run, and sessions that cannot be read
    // are then shown as unreadable.
    const wasReady = databaseService.isReady() || (await databaseService.waitUntilReady(DATABASE_WAIT_MS));
    const [{ sessions, isNewest }, abcReview] = await Promise.all([readSessions(), readAbcReview()]);
    // A database that was ready before the reads and is not ready after them was closed meanwhile.
    // Missing sessions are then no failure to show, so the state stays untouched.
    const isClosing = wasReady && !databaseService.isReady();
    if (generation === loadGeneration && !(isClosing && sessions === null)) {
      // When a later session read has taken over, `isNewest()` gives false and spreading false
      // adds no fields; the review is still shown.
      set({ ...(isNewest() && shownSessions(sessions)), ...shownReview(get().abcReview, abcReview) });
    }
    // Null equals no count, so the next `followSync` loads everything again. The generation test
    // keeps an overtaken load from wiping the count of a newer one.
    if (generation === loadGeneration && !(sessions && abcReview)) writesSeen = null;
    await Promise.all(queues);
  },

  async followSync() {
    // With 12 noted and 15 now, everything is loaded, the queues included. With 12 still, only the
    // queues are asked.
    if (writesSeen !== getWriteCount()) return get().load();
    // The server keeps these.
    await Promise.all([refreshSupervisorSignatures(), refreshCaregiverSignatures()]);
  },

  async followSessions() {
    // Without a list on show there is nothing to keep up to date; the first reading is left to
    // `load`.
    if (useAuthStore.getState().isFastEnvSwitch || get().sessions === null) return;
    // Must come before the comparison, so that session writes still under way are counted in it.
    await awaitSessionWrites();
    if (writesSeenBySessions === getWriteCount()) return;
    const { sessions, isNewest } = await readSessions();
    // Unlike in `load`, a failed read leaves the shown list and `unreadable` alone. `readSessions`
    // has then cleared its count, so the next call tries again.
    if (sessions && isNewest()) set(shownSessions(sessions));
  },

  removeSupervisorSignature(sessionId) {
    // A read under way may have been answered before the signature was given, and would bring the
    // removed row back.
    supervisorReads.invalidate();
    set({ supervisorSignatures: withoutSession(get().supervisorSignatures, sessionId) });
  },
  removeCaregiverSignature(sessionId) {
    caregiverReads.invalidate();
    set({ caregiverSignatures: withoutSession(get().caregiverSignatures, sessionId) });
  },

  holdCaregiverRetries: () => caregiverRetries.hold(),

  reset() {
    // Stops a load that is still waiting from writing into the blank state. The guards below do
    // the same for reads that run outside a load.
    loadGeneration += 1;
    sessionReads.invalidate();
    supervisorReads.invalidate();
    caregiverReads.invalidate();
    caregiverRetries.clear();
    set(BLANK_HOME_DASHBOARD);
    clearSyncNotices();
    clearStepChangeNotices();
    resetAbcReviewEntries();
  },
}));

/**
 * Gives the answer with a test instead of a verdict: the number is claimed when `isNewest` is
 * called, so call it right before showing the sessions.
 */
async function readSessions(): Promise<{ sessions: Session[] | null; isNewest: () => boolean }> {
  const number = sessionReads.next();
  writesSeenBySessions = getWriteCount();
  const sessions = await loadHomeSessions();
  if (!sessions) writesSeenBySessions = null;
  return { sessions, isNewest: () => sessionReads.claim(number) };
}

async function refreshSupervisorSignatures(): Promise<void> {
  const number = supervisorReads.next();
  const isOn = isSigningOn() && featureFlagService.isEnabled('enableSupervisorSignatures');
  // A queue that is switched off still goes through the claim and the merge, so it replaces rows
  // shown earlier and overtakes a read that began before.
  const answer = isOn ? await readSupervisorQueue() : SUPERVISOR_QUEUE_OFF;
  if (!supervisorReads.claim(number)) return;
  // Read after the wait, so that the merge starts from the rows shown now and not from those at
  // the start.
  const { supervisorSignatures } = useHomeDashboardStore.getState();
  const { rows, isUnreadable } = mergeQueueRead(supervisorSignatures, answer, SUPERVISOR_QUEUE_OFF);
  show({
    supervisorSignatures: rows,
    supervisorSignaturesUnreadable: isUnreadable,
  });
}

async function refreshCaregiverSignatures(): Promise<void> {
  const number = caregiverReads.next();
  const answer = isSigningOn() ? await readCaregiverQueue() : CAREGIVER_QUEUE_OFF;
  // The answer has three forms: an array of rows, null when it could not be read, or an object
  // that says when to try again. From here on at most one of `unavailable` and `queue` is set.
  const unavailable = isUnavailable(answer) ? answer : null;
  const queue = isUnavailable(answer) ? null : answer;
  const { caregiverSignatures, caregiverSignaturesUnavailable } = useHomeDashboardStore.getState();
  if (!caregiverReads.claim(number)) {
    // An overtaken answer is not shown, but its retry is still planned while the state says
    // unavailable. Otherwise a removal during the read could leave that state with no retry to end
    // it.
    if (unavailable && caregiverSignaturesUnavailable) caregiverRetries.schedule(unavailable.retryAfterMs);
    return;
  }
  const { rows, isUnreadable } = mergeQueueRead(caregiverSignatures, queue, CAREGIVER_QUEUE_OFF);
  // The reading time changes only with a real answer: null for a queue that is off, now for rows.
  // After a failed or unavailable read the earlier time stands.
  show({
    caregiverSignatures: rows,
    caregiverSignaturesUnreadable: isUnreadable,
    caregiverSignaturesUnavailable: unavailable !== null,
    ...(queue && { caregiverSignaturesReadAt: queue === CAREGIVER_QUEUE_OFF ? null : Date.now() }),
  });
  // A plain failure, where both are null, neither plans a retry nor cancels one.
  if (unavailable) caregiverRetries.schedule(unavailable.retryAfterMs);
  else if (queue) caregiverRetries.clear();
}

/** Nobody has to look again at what stayed as it was. */
function show(fields: Partial<HomeDashboardFields>): void {
  const shown = useHomeDashboardStore.getState();
  const names = Object.keys(fields) as (keyof HomeDashboardFields)[];
  // Compares by identity, so an equal but new array counts as a change. One changed field is
  // enough to write all the given ones.
  if (names.some((name) => fields[name] !== shown[name])) useHomeDashboardStore.setState(fields);
}

const isSigningOn = (): boolean => featureFlagService.isEnabled('enableSessionNoteSignatures');

const isUnavailable = (answer: SignatureQueue | UnavailableQueue | null): answer is UnavailableQueue =>
  answer !== null && !Array.isArray(answer);

/**
 * A failed read raises the flag only; the sessions shown before stay.
 */
const shownSessions = (sessions: Session[] | null): Partial<HomeDashboardFields> =>
  sessions ? { sessions, unreadable: false } : { unreadable: true };

const shownReview = (current: AbcReviewQueue | null, answer: AbcReviewQueue | null) => ({
  abcReview: mergeAbcReview(current, answer),
});

/**
 * Ids match whatever their case, so "AB-1" removes "ab-1". When no row matches, the same array
 * comes back, and null stays null, so the field keeps its identity.
 */
function withoutSession(queue: SignatureQueue | null, sessionId: string): SignatureQueue | null {
  const id = sessionId.toLowerCase();
  const others = queue?.filter(({ encounterServiceId }) => encounterServiceId.toLowerCase() !== id);
  return others && others.length !== queue?.length ? others : queue;
}

registerFollowingStore('homeDashboard', useHomeDashboardStore);
registerStoreReset('homeDashboardStore', () => useHomeDashboardStore.getState().reset());
