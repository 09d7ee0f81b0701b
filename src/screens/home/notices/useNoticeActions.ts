// What the buttons of the home screen's notices do: read the dashboard again, with a sync first where one can help, or put the
// account's owner back in the place of somebody else.
import { useState } from 'react';
import { Alert } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { canSyncHelp } from '../../../stores/syncMessages';
import { listTrouble, type SyncState, useSyncStore } from '../../../stores/useSyncStore';
import type { HomeNotice } from './homeNotices';

/**
 * Maps a notice's action to the work behind its button and to whether that work is under way. Both
 * paths end with a reload of the dashboard: a retry first triggers a sync when the sync store
 * reports an error that a sync can help with, and switching back first asks the auth store to
 * restore the account slot. The busy state of a switch is local to the hook, while that of a retry
 * is read from the shared sync store.
 */
export interface NoticeActions {
  run(action: HomeNotice['action']): Promise<void>;
  isBusy(action: HomeNotice['action']): boolean;
}

const SWITCH_BACK_FAILED =
  'Couldn’t switch back. Please try again from Settings > Manage Environments — if it keeps happening, contact support.';

const log = logger.child('HomeDashboardScreen');

export function useNoticeActions(): NoticeActions {
  const [isSwitching, setIsSwitching] = useState(false);
  const isRetrying = useSyncStore((sync) => sync.syncInFlight && syncsFirst(sync));
  const { load } = useHomeDashboardStore.getState();

  const switchBack = async () => {
    if (isSwitching) return;
    setIsSwitching(true);
    // restoreOwner turns its errors into text instead of throwing, so the busy flag is cleared
    // after a failure too, and the reload runs whatever the outcome.
    const failure = await restoreOwner();
    if (failure) Alert.alert('Switch back', failure);
    setIsSwitching(false);
    await load();
  };
  const retry = async () => {
    // Read at the time of the press, not of the render, so the choice to sync follows the current
    // state of the store.
    const sync = useSyncStore.getState();
    if (syncsFirst(sync)) await sync.triggerSync();
    await load();
  };
  const actions: Readonly<Record<HomeNotice['action'], { run(): Promise<void>; isBusy: boolean }>> = {
    retry: { run: retry, isBusy: isRetrying },
    switchBack: { run: switchBack, isBusy: isSwitching },
  };
  return {
    run: useEventCallback((action) => actions[action].run()),
    isBusy: (action) => actions[action].isBusy,
  };
}

const syncsFirst = (sync: SyncState): boolean =>
  listTrouble(sync).hasSyncError && canSyncHelp(sync.pullRefusal);

/** The text for the user when the owner is not back. */
async function restoreOwner(): Promise<string | null> {
  try {
    const result = await useAuthStore.getState().restoreActiveAccountSlot({ interactive: true });
    if (result.status === 'unavailable') return SWITCH_BACK_FAILED;
    // Any status but these two counts as done, and null tells switchBack to show no alert.
    if (result.status !== 'wrong-signer') return null;
    const signer = result.signer || 'a different account';
    return `That sign-in was ${signer}. Tap Switch back again and sign in as this account’s owner.`;
  } catch (error) {
    log.note('switching the credential slot back failed', error);
    return SWITCH_BACK_FAILED;
  }
}
