// Starts a load of the shown period, when there is a database to read and a user whose sessions to show.
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { useAuthStore } from '../auth/useAuthStore';
import { SessionLoad, showFailure } from './SessionLoad';
import type { ReloadOptions, SessionsStore } from './SessionsState';
import { sessionsMemory } from './sessionsMemory';

const log = logger.child('SessionsStore');

export async function loadSessions(
  store: SessionsStore,
  { force = false }: ReloadOptions = {},
): Promise<void> {
  const { isFastEnvSwitch, isAuthenticated, userId } = useAuthStore.getState();
  // Returns before the generation is raised, so a load that is under way stays the latest.
  if (isFastEnvSwitch && !force) return;
  // Raised even when this call stops further down, which makes earlier loads outdated: while load
  // 4 runs, a new call takes 5, and 4 is no longer the latest.
  sessionsMemory.loadGeneration += 1;
  const generation = sessionsMemory.loadGeneration;
  const isReady = databaseService.isReady();
  log.info(`loadSessions START (gen ${generation}) — DB ready: ${isReady}`);
  if (!isReady) {
    log.note('loadSessions: DB not ready, aborting');
    showFailure(store);
    return;
  }
  if (!userId) {
    if (isAuthenticated) log.warn('loadSessions: authenticated session has no practitioner id — skipping');
    else log.note('loadSessions: no authenticated user — skipping');
    // Without a user the list, the banner and the count are emptied and no error is shown, so
    // nothing of a former user stays on screen. A database that isn't ready goes through
    // showFailure instead.
    store.setState({
      sessions: [],
      inProgressSession: null,
      pinnedSessionId: null,
      unsyncedSessionCount: 0,
      error: null,
      isLoading: false,
    });
    return;
  }
  store.setState({ isLoading: true, error: null });
  await new SessionLoad(store, userId, generation).run();
}
