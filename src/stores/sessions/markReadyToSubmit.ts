// Marks a session whose data are complete as ready to submit, and has the server validate it.
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { isEvvSession } from '../../queries/sessions/evvSessions';
import { rewriteSession, type SessionFields } from '../../queries/sessions/sessions';
import {
  deriveSessionStatus,
  presentReadyToSubmitStatus,
} from '../../services/sessions/status/deriveSessionStatus';
import {
  hasSessionEnded,
  isClosedAssignment,
  isSessionOpen,
  isSessionRunning,
  resolveDisplayStatus,
  WAITING_STATUSES,
} from '../../services/sessions/status/sessionStatusRules';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../services/sync/syncService';
import { notifySessionEnded } from '../../services/targets/sessionEnded';
import type { Session, SessionsStore } from './SessionsState';
import { changeSession, findSession } from './sessionsMemory';
import { runTrackedSessionWrite } from './trackedWrites';

/** What the session's verdict allows. */
interface Readiness {
  /** The server validates the session while it still runs: its status stays until then. */
  readonly isHeld: boolean;
  /** The stored verdict is missing, from before the session was ready, or a refusal whose reason may be gone. */
  readonly needsValidation: boolean;
}

export function markReadyToSubmit(store: SessionsStore, id: string): void {
  void withSession(store, id, (session) => mark(store, session));
}

export function handInAgain(store: SessionsStore, id: string): void {
  void withSession(store, id, (session) => {
    // Data that are entered before a session has ended don't end it.
    if (resolveDisplayStatus(session) === 'declined' && hasSessionEnded(session.assignmentStatus)) {
      mark(store, session);
    }
  });
}

/** The rules need to know how the session stands, also one that isn't listed. */
async function withSession(store: SessionsStore, id: string, act: (session: Session) => void): Promise<void> {
  const session = findSession(store, id) ?? (await store.getState().fetchSessionById(id));
  if (session) act(session);
}

function mark(store: SessionsStore, session: Session): void {
  const readiness = readinessOf(session);
  if (!readiness.isHeld && !mayBecomeReady(session)) return;
  if (!readiness.isHeld && !isNotEnded(session)) showReady(store, session, readiness);
  const beforeWrite = guardCurrentConnectionGeneration();
  runTrackedSessionWrite('markReadyToSubmit', async () => {
    try {
      await write(store, session, readiness, beforeWrite);
    } catch (error) {
      // Nobody should take the session for one that can be submitted.
      void store.getState().loadSessions();
      throw error;
    }
  });
}

function showReady(
  store: SessionsStore,
  { id, cancellationReason, ...session }: Session,
  { needsValidation }: Readiness,
): void {
  const validationStatus = needsValidation ? 'Pending' : session.validationStatus;
  const status = deriveSessionStatus('ReadytoSubmit', validationStatus, cancellationReason);
  const change: Partial<Session> = {
    assignmentStatus: 'ReadytoSubmit',
    validationStatus,
    status: presentReadyToSubmitStatus(status, validationStatus),
  };
  changeSession(store, id, change);
}

const isNotEnded = ({ assignmentStatus }: Session): boolean =>
  assignmentStatus === 'Scheduled' || assignmentStatus === 'InProgress';

const hasNoVerdict = ({ validationStatus }: Session): boolean =>
  !validationStatus || validationStatus === 'null';

function readinessOf(session: Session): Readiness {
  const { validationStatus = '', assignmentStatus } = session;
  const isHeld = validationStatus === 'Validating' && isNotEnded(session);
  const isOutdated =
    !isHeld &&
    assignmentStatus !== 'ReadytoSubmit' &&
    ['Validating', 'Passed', 'Error'].includes(validationStatus);
  const needsValidation = hasNoVerdict(session) || validationStatus === 'Failed' || isOutdated;
  return { isHeld, needsValidation };
}

function mayBecomeReady(session: Session): boolean {
  const status = resolveDisplayStatus(session);
  return isSessionOpen(status) || (WAITING_STATUSES.includes(status) && !session.validationStatus);
}

async function write(
  store: SessionsStore,
  session: Session,
  readiness: Readiness,
  beforeWrite: () => void,
): Promise<void> {
  const { id, validationStatus } = session;
  const { isHeld, needsValidation } = readiness;
  const keepsStatus = isHeld || (isNotEnded(session) && (await isReadyByItsEnd(session)));
  // It was never started, and its data were entered by hand: nothing else ends it.
  const endsNow = !keepsStatus && isNotEnded(session);
  if (endsNow) {
    beforeWrite();
    showReady(store, session, readiness);
  }
  const fields: SessionFields = keepsStatus
    ? {}
    : { statuscode: 'ReadytoSubmit', ...(needsValidation && { kvt_validationstatus: 'Pending' }) };
  if (validationStatus === 'Validating') fields.kvt_validationstatus = 'Pending';
  if (Object.keys(fields).length === 0) return;
  await rewriteSession(id, (stored) => {
    beforeWrite();
    if (stored && isClosedAssignment(stored.statuscode)) throw new Error('the session is closed already');
    return { fields };
  });
  if (endsNow) notifySessionEnded(id, databaseService.connectionGeneration);
  if ((hasNoVerdict(session) || validationStatus === 'Failed') && syncService.getIsOnline()) {
    onlineValidationStatusService.enqueue(id);
  }
}

/** A session that runs, whose times are still to come, and a visit that is verified by location. */
const isReadyByItsEnd = async (session: Session): Promise<boolean> =>
  isSessionRunning(session) || (await isEvvSession(session.id)) !== false;
