// Decides whether a data point may be recorded now. A refused action changes nothing, on screen or in the database.

import { logger } from '../../ground/logger/logger';
import { refusesCommand, trackCommand } from '../../ground/platform/commandGate';
import type { DataOwner } from '../../services/observations/persistence/summaryObservation';
import { useAuthStore } from '../auth/useAuthStore';
import type { DataCollectionStore } from './DataCollectionState';

interface GuardedWrite {
  /** None for a write that belongs to whatever target is open. */
  readonly targetId?: string;
  /** The write needs the ids of the session and its learner. */
  readonly requireIds?: boolean;
}

const log = logger.child('DataCollectionStore');

/** The user is told then. */
export function refuseIfAccountClosing(): boolean {
  if (!refusesCommand()) return false;
  log.note('Data-collection write refused: the account is closing');
  return true;
}

/** True when the write may go on. */
export function guardDataCollectionWrite(
  store: DataCollectionStore,
  { targetId, requireIds = true }: GuardedWrite = {},
): boolean {
  if (refuseIfAccountClosing()) return false;
  const state = store.getState();
  const isOpen = state.currentTargetEncounterAssignmentId !== null;
  const isOtherSession = isOpen && state.currentTargetEncounterAssignmentId !== state.encounterAssignmentId;
  const isOtherTarget = isOpen && targetId !== undefined && state.currentTarget?.id !== targetId;
  if (isOtherSession || isOtherTarget) {
    log.warn('Data-collection write refused: not for the target and loaded session the store holds');
    return false;
  }
  if (requireIds && isOpen && !(state.encounterServiceId && state.patientId)) {
    log.note('Data-collection write refused: this session is still loading its ids');
    return false;
  }
  return true;
}

/** Runs the action unless the account is closing; closing then waits for it. */
export function admitDataCollectionCommand<T>(refused: T, action: () => Promise<T>): Promise<T> {
  if (refuseIfAccountClosing()) return Promise.resolve(refused);
  const running = action();
  trackCommand(running);
  return running;
}

/** Null until the session's row is on this device. */
export function dataOwner(store: DataCollectionStore): DataOwner | null {
  const { encounterServiceId: sessionId, patientId } = store.getState();
  return sessionId ? { sessionId, patientId, performerId: useAuthStore.getState().userId } : null;
}
