// Derives the status of one session anew, as its screen opens: from its row, from the server's verdict where that may have
// changed, and from its data. A session that holds all it needs is sent to validation unless it was. What the user does
// meanwhile wins over what was read.
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { getObservationDataForEncounters } from '../../queries/sessions/sessionDataState';
import { awaitSessionWrites } from '../../services/sessions/list/readSessionRows';
import {
  presentReadyToSubmitStatus,
  ROW_DECIDED_STATUSES,
} from '../../services/sessions/status/deriveSessionStatus';
import { readStoredStatus, type StoredStatus } from '../../services/sessions/status/readStoredStatus';
import { recordedNote, runStatusPipeline } from '../../services/sessions/status/runStatusPipeline';
import { WAITING_STATUSES } from '../../services/sessions/status/sessionStatusRules';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { isAwaitedStatus } from '../../services/sessions/validation/validationStatuses';
import { syncService } from '../../services/sync/syncService';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';
import { useAuthStore } from '../auth/useAuthStore';
import { recheckDeclined } from './recheckDeclined';
import { requestValidation } from './requestValidation';
import type { Session, SessionsStore } from './SessionsState';
import { findSession, patchSession, sessionsMemory } from './sessionsMemory';
import { readStoredTimes } from './showStoredTimes';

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
  const { resetCount } = sessionsMemory;
  const run = new StatusRefresh(store, id);
  sessionsMemory.changesDuringReads.add(run.changes);
  try {
    await run.run();
  } finally {
    sessionsMemory.changesDuringReads.delete(run.changes);
  }
  if (run.isOutdated() && sessionsMemory.resetCount === resetCount) await refresh(store, id);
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
  const isOpen = WAITING_STATUSES.includes(status) && isAwaitedStatus(validationStatus);
  if (isOpen && syncService.getIsOnline()) onlineValidationStatusService.enqueue(id);
}

const verdictOf = ({ status, validationStatus, declinedReason }: StoredStatus): Partial<Session> => ({
  status,
  validationStatus,
  ...(status === 'declined' && declinedReason && { declinedReason }),
});

/** The data may change what is shown, also where the row is no longer waiting for a verdict. */
const isOpenToData = (status: SessionStatus): boolean =>
  !ROW_DECIDED_STATUSES.includes(status) || status === 'in-progress' || WAITING_STATUSES.includes(status);

class StatusRefresh {
  readonly changes = new Map<string, Partial<Session>>();

  constructor(
    private readonly store: SessionsStore,
    private readonly id: string,
  ) {}

  /** The user has changed the session since it was read. */
  isOutdated(): boolean {
    return this.changes.has(this.id);
  }

  async run(): Promise<void> {
    const { store, id } = this;
    if (!this.shown()) return;
    await awaitSessionWrites();
    await this.showTimes();
    const stored = await readStoredStatus(id);
    if (!stored) return store.getState().loadSessions();
    const row = await this.leftProgress(stored);
    if (!row) return;
    if (row.isDecided) return this.showDecided(row);

    // What the device knows is shown before the server is asked: its answer may take long.
    await this.showDerived(row);
    const asksServer = !isAwaitedStatus(row.validationStatus) && syncService.getIsOnline();
    const newer = asksServer && (await this.askServer()) ? await readStoredStatus(id) : null;
    if (newer?.isDecided) {
      watchVerdict(id, newer);
      this.patch(verdictOf(newer));
      return;
    }
    const isNewer = newer !== null && newer.status !== 'in-progress';
    if (isNewer) await this.showDerived(newer);
    await this.sendToValidation(isNewer ? newer : row);
  }

  /** Null for the session that runs here. One that runs on no device, or on another one, is incomplete. */
  private async leftProgress(row: StoredStatus): Promise<StoredStatus | null> {
    if (this.runsHere()) return null;
    if (row.status !== 'in-progress') return row;
    const adoptingUserId = this.store.getState().inProgressSession ? null : useAuthStore.getState().userId;
    if ((await databaseService.getInProgressSessionId(adoptingUserId)) === this.id) return null;
    return { ...row, status: 'incomplete', assignmentStatus: 'Incomplete' };
  }

  private async askServer(): Promise<boolean> {
    const hasChanged = await pollVerdict(this.id);
    if (hasChanged) await this.showTimes();
    return hasChanged;
  }

  /** With a verdict the device also takes over times that the server has changed: nobody signs others than the stored ones. */
  private async showTimes(): Promise<void> {
    const times = await readStoredTimes(this.id);
    // A start or an end may be shown already and not be written yet.
    if (times && !sessionsMemory.unwrittenChanges.has(this.id)) this.patch(times);
  }

  // --- Decided by the row -------------------------------------------------------------------------

  private async showDecided(stored: StoredStatus): Promise<void> {
    const { id } = this;
    watchVerdict(id, stored);
    const isReasonMissing = stored.status === 'declined' && !stored.declinedReason;
    const asksServer = isReasonMissing && syncService.getIsOnline();
    if (asksServer) await this.askServer();
    // The user may have gone on with the session meanwhile.
    const row = asksServer ? await readStoredStatus(id) : stored;
    if (!row?.isDecided) return this.refreshAgain();
    const data = await getObservationDataForEncounters([id], []);
    this.patch({ ...verdictOf(row), ...recordedNote(data.get(id)) });
    if (row.status === 'declined' && (await recheckDeclined([id]))) await this.refreshAgain();
  }

  private async refreshAgain(): Promise<void> {
    try {
      await refresh(this.store, this.id);
    } catch (error) {
      log.note('refresh after a declined re-check failed', error);
    }
  }

  // --- Derived from the data ----------------------------------------------------------------------

  private async showDerived(row: StoredStatus): Promise<void> {
    const shown = this.shown();
    if (!shown || !isOpenToData(shown.status)) return;
    const { assignmentStatus, validationStatus } = row;
    const ofRow = presentReadyToSubmitStatus(row.status, validationStatus);
    const session: Session = { ...shown, assignmentStatus, validationStatus, status: ofRow };
    await runStatusPipeline([session]);
    const { status, incompleteReason, narrativeText, narrativeJson } = session;
    const note = { narrativeText, narrativeJson };
    this.patch({ status, assignmentStatus, validationStatus, incompleteReason, ...note });
  }

  private async sendToValidation(row: StoredStatus): Promise<void> {
    const session = this.shown();
    if (session?.status !== 'pending-validation' || this.runsHere() || this.isOutdated()) return;
    if (!(await requestValidation(session, row))) return;
    this.patch({ assignmentStatus: 'ReadytoSubmit', validationStatus: 'Pending' });
  }

  // --- What is shown ------------------------------------------------------------------------------

  private shown(): Session | null {
    return findSession(this.store, this.id);
  }

  private runsHere(): boolean {
    return this.store.getState().inProgressSession?.id === this.id;
  }

  private patch(change: Partial<Session>): void {
    if (this.runsHere() || this.isOutdated()) return;
    const session = this.shown();
    const fields = Object.keys(change) as (keyof Session)[];
    if (session && fields.some((field) => session[field] !== change[field])) {
      patchSession(this.store, this.id, change);
    }
  }
}
