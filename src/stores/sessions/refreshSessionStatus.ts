// Derives the status of one session anew, as its screen opens: from its row, from the server's verdict where that may have
// changed, and from its data. A session that is ready but was never validated is sent to validation.
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import {
  presentReadyToSubmitStatus,
  ROW_DECIDED_STATUSES,
} from '../../services/sessions/status/deriveSessionStatus';
import { noteCompleteness, statusFromData } from '../../services/sessions/status/noteCompleteness';
import { readStoredStatus, type StoredStatus } from '../../services/sessions/status/readStoredStatus';
import { recordedNote } from '../../services/sessions/status/runStatusPipeline';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../services/sync/syncService';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';
import { useAuthStore } from '../auth/useAuthStore';
import { recheckDeclined } from './recheckDeclined';
import { requestValidation } from './requestValidation';
import type { Session, SessionsStore } from './SessionsState';
import { findSession, patchSession } from './sessionsMemory';

const WAITING_STATUSES: readonly SessionStatus[] = ['pending-validation', 'validating'];
const TOUCHED_STATUSES: readonly SessionStatus[] = ['incomplete', 'ready-to-submit', 'in-progress'];
/** The server has yet to decide. */
const OPEN_VERDICTS: readonly (string | undefined)[] = ['Pending', 'Validating', 'Generating'];

const log = logger.child('SessionsStore');

/** Never rejects: the shown status stays when the session can't be read. */
export async function refreshSessionStatus(store: SessionsStore, id: string): Promise<void> {
  try {
    await refresh(store, id);
  } catch (error) {
    log.warn('refreshSessionStatus failed', error);
  }
}

async function refresh(store: SessionsStore, id: string): Promise<void> {
  if (!findSession(store, id)) return;
  const stored = await readStoredStatus(id);
  if (!stored) return store.getState().loadSessions();
  const row = await leftProgress(store, id, stored);
  if (!row) return;
  if (row.isDecided) return showDecided(store, id, row);

  // What the device knows is shown before the server is asked: its answer may take long.
  await showDerived(store, id, row);
  const asksServer = !OPEN_VERDICTS.includes(row.validationStatus) && syncService.getIsOnline();
  const newer = asksServer && (await pollVerdict(id)) ? await readStoredStatus(id) : null;
  if (newer?.isDecided) {
    watchVerdict(id, newer);
    patchChanged(store, id, verdictOf(newer));
    return;
  }
  const isNewer = newer !== null && newer.status !== 'in-progress';
  if (isNewer) await showDerived(store, id, newer);
  await sendToValidation(store, id, isNewer ? newer : row);
}

/** Null for the session that runs here. One that runs on no device, or on another one, is incomplete. */
async function leftProgress(
  store: SessionsStore,
  id: string,
  row: StoredStatus,
): Promise<StoredStatus | null> {
  if (runsHere(store, id)) return null;
  if (row.status !== 'in-progress') return row;
  const adoptingUserId = store.getState().inProgressSession ? null : useAuthStore.getState().userId;
  if ((await databaseService.getInProgressSessionId(adoptingUserId)) === id) return null;
  return { ...row, status: 'incomplete', assignmentStatus: 'Incomplete' };
}

/** Whether the server's answer changed the stored session. */
async function pollVerdict(id: string): Promise<boolean> {
  try {
    return await onlineValidationStatusService.updateLocalPendingValidationStatusSessions([id]);
  } catch (error) {
    log.note('could not ask for the verdict on a session', error);
    return false;
  }
}

function watchVerdict(id: string, { status, validationStatus }: StoredStatus): void {
  const isOpen = WAITING_STATUSES.includes(status) && OPEN_VERDICTS.includes(validationStatus);
  if (isOpen && syncService.getIsOnline()) onlineValidationStatusService.enqueue(id);
}

const verdictOf = ({ status, validationStatus, declinedReason }: StoredStatus): Partial<Session> => ({
  status,
  validationStatus,
  ...(status === 'declined' && declinedReason && { declinedReason }),
});

// --- Decided by the row ---------------------------------------------------------------------------

async function showDecided(store: SessionsStore, id: string, stored: StoredStatus): Promise<void> {
  watchVerdict(id, stored);
  const isReasonMissing = stored.status === 'declined' && !stored.declinedReason;
  const asksServer = isReasonMissing && syncService.getIsOnline();
  if (asksServer) await pollVerdict(id);
  // The user may have gone on with the session meanwhile.
  const row = asksServer ? await readStoredStatus(id) : stored;
  if (!row?.isDecided) return refreshAgain(store, id);
  const data = await databaseService.getObservationDataForEncounters([id], []);
  patchChanged(store, id, { ...verdictOf(row), ...recordedNote(data.get(id)) });
  if (row.status === 'declined' && (await recheckDeclined([id]))) await refreshAgain(store, id);
}

async function refreshAgain(store: SessionsStore, id: string): Promise<void> {
  try {
    await refresh(store, id);
  } catch (error) {
    log.note('refresh after a declined re-check failed', error);
  }
}

// --- Derived from the data ------------------------------------------------------------------------

async function showDerived(store: SessionsStore, id: string, row: StoredStatus): Promise<void> {
  const shown = findSession(store, id);
  if (!shown || !isOpenToData(shown.status)) return;
  const data = (await databaseService.getObservationDataForEncounters([id])).get(id);
  const session = findSession(store, id);
  if (!session) return;
  const isTouched = TOUCHED_STATUSES.includes(row.status);
  const derived = session.serviceChainGap
    ? { status: row.status, reason: session.incompleteReason }
    : statusFromData(session.startDate, noteCompleteness(session.class, data), isTouched);
  const status = presentReadyToSubmitStatus(derived.status, row.validationStatus);
  patchChanged(store, id, {
    status,
    assignmentStatus: row.assignmentStatus,
    validationStatus: row.validationStatus,
    incompleteReason: status === 'incomplete' ? derived.reason : undefined,
    ...recordedNote(data),
  });
}

async function sendToValidation(store: SessionsStore, id: string, row: StoredStatus): Promise<void> {
  const session = findSession(store, id);
  if (session?.status !== 'pending-validation' || runsHere(store, id)) return;
  if (await requestValidation(session, row)) {
    patchSession(store, id, { validationStatus: 'Pending' }, 'mirror');
  }
}

/** The data may change what is shown, also where the row is no longer waiting for a verdict. */
const isOpenToData = (status: SessionStatus): boolean =>
  !ROW_DECIDED_STATUSES.includes(status) || status === 'in-progress' || WAITING_STATUSES.includes(status);

const runsHere = (store: SessionsStore, id: string): boolean => store.getState().inProgressSession?.id === id;

/** Leaves a session alone that was started since it was read. */
function patchChanged(store: SessionsStore, id: string, change: Partial<Session>): void {
  if (runsHere(store, id)) return;
  const session = findSession(store, id);
  const fields = Object.keys(change) as (keyof Session)[];
  if (session && fields.some((field) => session[field] !== change[field])) {
    patchSession(store, id, change, 'mirror');
  }
}
