// Shows the times of a session as they are stored: what a start, an end and the places of a visit make of its period is
// decided where they are written.
import { logger } from '../../ground/logger/logger';
import { getAssignmentById } from '../../queries/sessions/sessions';
import { toIsoUtc } from '../../shared/time/dates';
import { takeAccountGuard } from './accountGuard';
import type { Session, SessionsStore } from './SessionsState';
import { changeSession } from './sessionsMemory';

const log = logger.child('SessionsStore');

/** Never rejects: what is shown stays when the session can't be read. */
export async function showStoredTimes(store: SessionsStore, id: string): Promise<void> {
  const guard = takeAccountGuard();
  const times = await readStoredTimes(id);
  if (times && guard.holds()) changeSession(store, id, times);
}

/** Null when the session isn't there or can't be read. */
export async function readStoredTimes(id: string): Promise<Partial<Session> | null> {
  try {
    const row = await getAssignmentById(id);
    if (!row) return null;
    const startDate = toIsoUtc(row.periodStart);
    return {
      ...(startDate && { startDate }),
      endDate: toIsoUtc(row.periodEnd),
      actualStartTime: toIsoUtc(row.actualPeriodStart),
      actualEndTime: toIsoUtc(row.actualPeriodEnd),
      startLatitude: row.startLatitude,
      startLongitude: row.startLongitude,
    };
  } catch (error) {
    log.note('the stored times of a session could not be read', error);
    return null;
  }
}
