// Finds the session that runs on this device, for the banner and the screens around it.

import { getWriteCount } from '../../database/base/appDataWriteEpoch';
import { databaseService } from '../../database/databaseService';
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { getAssignmentIdById } from '../../queries/sessions/sessions';
import { awaitSessionWrites, readSessionRows } from '../../services/sessions/list/readSessionRows';
import { toSession } from '../../services/sessions/list/toSession';
import { singleFlight } from '../../shared/calls/singleFlight';
import { useAuthStore } from '../auth/useAuthStore';
import { takeAccountGuard } from './accountGuard';
import type { ReloadOptions, Session, SessionsStore } from './SessionsState';
import { sessionsMemory } from './sessionsMemory';

const log = logger.child('SessionsStore');

/** Never rejects: a failed read keeps what is shown. */
export async function loadInProgressSession(
  store: SessionsStore,
  { force = false }: ReloadOptions = {},
): Promise<void> {
  if (useAuthStore.getState().isFastEnvSwitch && !force) return;
  // What is read while a start or an end is being written may be from before it.
  if (!databaseService.isReady() || sessionsMemory.unwrittenChanges.size > 0) return;
  await readRunning(store);
}

/** A read for one account is never shared with the next, nor one from before a write with those after it. */
const readRunning = singleFlight(
  read,
  () => `${getAccountKey()}|${sessionsMemory.resetCount}|${getWriteCount()}`,
);

async function read(store: SessionsStore): Promise<void> {
  const guard = takeAccountGuard();
  const known = store.getState().inProgressSession;
  const show = (session: Session | null) => {
    // Another session was started, or this one ended, since the read began.
    const isOvertaken = store.getState().inProgressSession?.id !== known?.id;
    if (!isOvertaken && guard.isSameUser()) store.setState({ inProgressSession: session });
  };
  try {
    await awaitSessionWrites();
    await databaseService.ensureAppSessionsTable();
    const runningId = await databaseService.getInProgressSessionId(useAuthStore.getState().userId);
    if (!runningId) return show(null);
    const [row] = await readSessionRows(' AND ea.id = ? LIMIT 1', [runningId]);
    if (row) {
      const kept = known?.id === row.id ? known : {};
      return show({ ...kept, ...toSession(row), status: 'in-progress' });
    }
    if (await getAssignmentIdById(runningId)) {
      log.warn('loadInProgressSession: in-progress row not joinable yet — keeping marker');
      return;
    }
    show(null);
    if (guard.holds()) await databaseService.clearInProgressSessionId(runningId);
  } catch (error) {
    log.warn('loadInProgressSession failed — keeping current banner', error);
  }
}
