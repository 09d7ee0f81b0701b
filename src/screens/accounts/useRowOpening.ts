// Opens, switches to and signs in to the accounts of the list. What follows a success is decided by the authentication
// store; a failure is shown by it.
import type { AccountKey } from '../../config/environmentKeys';
import { getAccountKey } from '../../ground/environment/environments';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';
import { useSupportSessionExit } from '../shell/support/useSupportSessionExit';
import { log } from './environmentsLog';
import type { RowAction } from './rows/envRowState';
import { openSupportAccount } from './support/openSupportAccount';
import type { RowGuards } from './useRowGuards';

export interface RowOpening {
  /** False when it was refused or failed. */
  readonly openAccountRow: (entry: DiscoveredAccount) => Promise<boolean>;
  readonly pressRow: (entry: DiscoveredAccount, action: RowAction) => void;
  readonly signInAgain: (entry: DiscoveredAccount) => Promise<void>;
}

export function useRowOpening(guards: RowGuards): RowOpening {
  const { exit } = useSupportSessionExit();

  const openAccountRow = async (entry: DiscoveredAccount): Promise<boolean> => {
    if (guards.isBusy()) return false;
    guards.setBusy(accountKeyOfEntry(entry));
    const { sessionId, targetEmail } = useSupportSessionStore.getState();
    if (sessionId && targetEmail && entry.authEmail === targetEmail) {
      const isOpen = await openSupportAccount(entry.env, targetEmail);
      guards.setBusy(null);
      return isOpen;
    }
    try {
      // Always by name: the person signed in last may have been signed out since, and the account's data is its owner's.
      await useAuthStore.getState().selectDiscoveredEnv(entry.env, entry.authEmail || undefined);
      // The row stays busy until the screen goes away.
      return true;
    } catch {
      // The store shows why.
      guards.setBusy(null);
      return false;
    }
  };

  const switchTo = async (entry: DiscoveredAccount) => {
    const key = accountKeyOfEntry(entry);
    if (guards.isBusy() || key === getAccountKey()) return;
    guards.setBusy(key);
    const { setEnvManagerMode, switchDiscoveredEnv } = useAuthStore.getState();
    setEnvManagerMode(null);
    try {
      await switchDiscoveredEnv(key);
      if (needsReauth(key)) await switchDiscoveredEnv(key, { forceReauth: true });
    } catch (error) {
      log.warn('EnvManager: sign-in after a failed switch did not start', error);
    } finally {
      guards.setBusy(null);
    }
  };

  const signInAgain = async (entry: DiscoveredAccount) => {
    if (guards.isBusy()) return;
    const key = accountKeyOfEntry(entry);
    guards.setBusy(key);
    try {
      await useAuthStore.getState().switchDiscoveredEnv(key, { forceReauth: true });
    } catch (error) {
      log.warn('EnvManager: signing in again did not start', error);
    } finally {
      guards.setBusy(null);
    }
  };

  const endSessionThenOpen = async (entry: DiscoveredAccount) => {
    if (guards.isBusy()) return;
    guards.setBusy(accountKeyOfEntry(entry));
    try {
      await exit();
    } catch (error) {
      log.warn('end-then-open: ending the support session failed', error);
      return;
    } finally {
      guards.setBusy(null);
    }
    await openAccountRow(entry);
  };

  const pressRow = (entry: DiscoveredAccount, action: RowAction) => {
    if (useSupportSessionStore.getState().sessionId) {
      endSessionThenOpen(entry).catch((error) => log.warn('end-then-open failed', error));
    } else if (action === 'sign-in') void signInAgain(entry);
    // A database that could not be built before is built as its account is opened.
    else void (useAuthStore.getState().isAuthenticated ? switchTo(entry) : openAccountRow(entry));
  };
  return { openAccountRow, pressRow, signInAgain };
}

const needsReauth = (key: AccountKey) => useEnvPickerStore.getState().syncProgress[key]?.needsReauth === true;
