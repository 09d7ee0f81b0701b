// The work of a signed-in user that no screen owns: the periodic sync, the server's checks of submitted sessions, and
// what both have to tell. It starts with the tabs and ends with them; a lock ends nothing.
import { useEffect } from 'react';
import { useOnForeground } from '../../components/hooks/useOnForeground';
import { type ToastApi, useToast } from '../../components/toasts/toastContext';
import { isE2eSyncDisabled } from '../../config/e2eMode';
import { renewAgingSessionWhenOnline } from '../../services/auth/renewAgingSessionWhenOnline';
import { logger } from '../../services/logger/logger';
import { registerStoreReset } from '../../services/platform/StoreResetRegistry';
import { shellCollaborator } from '../../services/platform/shellCollaborators';
import { SubmitConfirmation } from '../../services/session/submit/SubmitConfirmation';
import { onlineValidationStatusService } from '../../services/session/validation/OnlineValidationStatusService';
import { subscribeSyncNotices } from '../../services/sync/status/syncNotices';
import { syncService } from '../../services/sync/syncService';
import { deliveryNoticeVariant } from '../../shared/signatureNotices';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';

const NOTICE_DURATION_MS = 8000;
/** A notice is gone before the next one comes. */
const NOTICE_SPACING_MS = 8600;
const SYNC_ENDS: ReadonlySet<string> = new Set(['completed', 'error', 'pendingRetry']);

const log = logger.child('Index');

/** Notices that wait for the one before them. They outlast the tabs, but not the account. */
const waitingNotices: string[] = [];
registerStoreReset('waitingNotices', () => {
  waitingNotices.length = 0;
});

export function useMainTabsWork(): void {
  const toast = useToast();
  useOnForeground(() => {
    void renewAgingSessionWhenOnline('foreground');
    void syncService.onAppForeground();
  });
  useEffect(runPeriodicSync, []);
  useEffect(followValidation, []);
  useEffect(() => showStepChanges(toast), [toast]);
  useEffect(() => showSyncNotices(toast), [toast]);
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

function showStepChanges({ showToast, hideToast }: ToastApi): (() => void) | undefined {
  let shown: string | null = null;
  const withdraw = () => {
    if (shown !== null) hideToast(shown);
    shown = null;
  };
  const unsubscribe = shellCollaborator('phaseProgression')?.subscribeStepChangeNotices(
    ({ message, added, pending }) => {
      shown = message;
      const variant = added === true && pending !== true ? 'success' : 'warning';
      showToast({ message, variant, duration: NOTICE_DURATION_MS, numberOfLines: 0 });
    },
    NOTICE_SPACING_MS,
    withdraw,
  );
  return () => {
    unsubscribe?.();
    withdraw();
  };
}

/** What the server refused. Several notices at once wait for each other: a toast replaces the one before it. */
function showSyncNotices({ showToast }: ToastApi): () => void {
  let pause: ReturnType<typeof setTimeout> | undefined;
  const showNext = () => {
    pause = undefined;
    const message = waitingNotices.shift();
    if (message === undefined) return;
    const variant = deliveryNoticeVariant(message) ?? 'warning';
    showToast({ message, variant, duration: NOTICE_DURATION_MS, numberOfLines: 0 });
    pause = setTimeout(showNext, NOTICE_SPACING_MS);
  };
  const unsubscribe = subscribeSyncNotices((message) => {
    waitingNotices.push(message);
    if (pause === undefined) showNext();
  });
  if (pause === undefined) showNext();
  return () => {
    clearTimeout(pause);
    unsubscribe();
  };
}
