// The work of a signed-in user that no screen owns: the periodic sync, the server's checks of submitted sessions, and
// what both have to tell. It starts with the tabs and ends with them; a lock ends nothing.
import { useEffect } from 'react';
import { useOnForeground } from '../../components/hooks/useOnForeground';
import { useToast } from '../../components/toasts/toastContext';
import { isE2eSyncDisabled } from '../../config/e2eMode';
import { logger } from '../../ground/logger/logger';
import { renewAgingSessionWhenOnline } from '../../services/accounts/signIn/renewAgingSessionWhenOnline';
import { SubmitConfirmation } from '../../services/sessions/submit/SubmitConfirmation';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { storeLeftSubmitSignatures } from '../../services/signing/submitWithSignatures';
import { syncService } from '../../services/sync/syncService';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { showNotices } from './showNotices';

const SYNC_ENDS: ReadonlySet<string> = new Set(['completed', 'error', 'pendingRetry']);

const log = logger.child('Index');

export function useMainTabsWork(): void {
  const toast = useToast();
  useOnForeground(() => {
    void renewAgingSessionWhenOnline('foreground');
    void syncService.onAppForeground();
  });
  useEffect(runPeriodicSync, []);
  useEffect(followValidation, []);
  useEffect(() => showNotices(toast), [toast]);
}

function runPeriodicSync(): (() => void) | undefined {
  if (isE2eSyncDisabled()) {
    log.info('E2E sync disabled — pausing all sync');
    syncService.pause();
    return undefined;
  }
  log.info('starting periodic sync');
  syncService.startPeriodicSync();
  return () => {
    log.info('stopping periodic sync');
    syncService.stopPeriodicSync();
  };
}

/** A sync may have brought sessions to follow, or left a submit unanswered. */
function followValidation(): () => void {
  log.info('starting');
  onlineValidationStatusService.start(() => void useSessionsStore.getState().loadSessions());
  const unsubscribe = syncService.onStatusChange((status) => {
    if (!SYNC_ENDS.has(status)) return;
    void storeLeftSubmitSignatures({ hasSyncFailed: status !== 'completed' });
    onlineValidationStatusService
      .seedFromDatabase()
      .catch((error: unknown) => log.warn('post-sync seed error:', error));
    SubmitConfirmation.sweep().catch((error: unknown) =>
      log.warn('post-sync submit-confirmation sweep error:', error),
    );
  });
  return () => {
    log.info('stopping');
    unsubscribe();
    onlineValidationStatusService.stop();
  };
}
