// Fills the open database for a test run, once the app that the harness started has one.
import { useEffect, useRef, useState } from 'react';
import { getE2eSeedScenario, isE2eSyncDisabled } from '../config/e2eMode';
import { databaseService } from '../database/databaseService';
import { logger } from '../ground/logger/logger';
import { useAuthStore } from '../stores/auth/useAuthStore';

declare const __PACKAGED__: boolean;

const DATABASE_POLL_MS = 5_000;
/**
 * 24 waits of 5 seconds: two minutes until the hook gives up.
 */
const MAX_POLLS = 24;

const log = logger.child('App');

export function useSeedScenario(): void {
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated);
  const needsInitialSync = useAuthStore((state) => state.needsInitialSync);
  // State and not a ref, because each new count has to render and run the effect again; that is
  // what keeps the polling going.
  const [polls, setPolls] = useState(0);
  // Set when the scenario starts and also when the waiting is given up. Later changes of the
  // sign-in or sync state then do nothing for as long as the component stays mounted.
  const isDone = useRef(false);
  useEffect(() => {
    const scenario = getE2eSeedScenario();
    if (!isE2eSyncDisabled() || isDone.current || !scenario || !isAuthenticated || needsInitialSync) {
      return undefined;
    }
    // Asked before the limit is checked, so a database that opens during the last wait is still
    // filled.
    if (databaseService.isReady()) {
      // Set before the asynchronous work begins, or a rerun of the effect meanwhile would start a
      // second one. A scenario that fails isn't tried again either.
      isDone.current = true;
      void seed(scenario);
      return undefined;
    }
    if (polls >= MAX_POLLS) {
      isDone.current = true;
      log.warn('E2E seed scenario skipped — database never became ready');
      return undefined;
    }
    // The cleanup cancels this timer when a dependency changes or the component goes, so no two
    // waits run side by side. The count survives such a change: the limit holds for all waits
    // together.
    const timer = setTimeout(() => setPolls(polls + 1), DATABASE_POLL_MS);
    return () => clearTimeout(timer);
  }, [isAuthenticated, needsInitialSync, polls]);
}

async function seed(scenario: string): Promise<void> {
  // Leaves the scenarios out of an installed build.
  if (__PACKAGED__) return;
  try {
    const { runSeedScenario } = await import('../e2e/runSeedScenario');
    await runSeedScenario(scenario, { userId: useAuthStore.getState().userId });
    // Loaded only after the scenario has resolved, so that the store reads what was written. A
    // failure in either step ends in the log, which lets the caller ignore the promise.
    const { useSessionsStore } = await import('../stores/sessions/useSessionsStore');
    await useSessionsStore.getState().loadSessions();
  } catch (error) {
    log.warn('E2E seed scenario failed', error);
  }
}
