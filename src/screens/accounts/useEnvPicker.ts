// Everything the account list shows and does. Account operations end in the authentication store, from whose state the root
// navigator chooses what follows: nothing here navigates.
import { useEffect, useMemo, useRef, useState } from 'react';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import type { AccountKey } from '../../config/environmentKeys';
import { getAccountKey } from '../../ground/environment/environments';
import type { EnvPickerState } from '../../services/accounts/accountStores';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { REMOVED_ACCESS } from '../../services/accounts/records/removedAccess';
import { refreshDiscovery } from '../../services/accounts/signIn/refreshDiscovery';
import { supportResidueKeys } from '../../services/accounts/support/supportResidue';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';
import { shownAccountError } from '../signIn/shownAccountError';
import { distinctOwners, environmentName, groupByOwner, type ListKind, listedAccounts } from './accountRows';
import type { ErrorSignIn } from './EnvErrorArea';
import { log } from './environmentsLog';
import { useIdentityActions } from './groups/useIdentityActions';
import { useAccountRemoval } from './signOut/useAccountRemoval';
import { useDeviceData } from './useDeviceData';
import { useRowGuards } from './useRowGuards';
import { useRowOpening } from './useRowOpening';
import { useSlotHolder } from './useSlotHolder';
import { useStoredAccounts } from './useStoredAccounts';

export function useEnvPicker() {
  const { isAuthenticated, envManagerMode: mode, discoveringEnvs } = useAuthStore();
  const error = useAuthStore((state) => shownAccountError(state.error));
  const { discoveredEnvs, syncProgress } = useEnvPickerStore();
  const isSupportSession = useSupportSessionStore((state) => state.sessionId !== null);
  const isSupportAllowed = useSupportSessionStore((state) => state.eligible === true);
  const stored = useStoredAccounts(mode);
  const kind: ListKind = !isAuthenticated && !mode && discoveredEnvs.length > 0 ? 'pick' : 'switch';

  const source = kind === 'pick' ? discoveredEnvs : mode ? stored.entries : NO_ENTRIES;
  const rows = useMemo(
    () => listedAccounts(source, supportResidueKeys(isSupportSession)),
    [source, isSupportSession],
  );
  const activeKey = getAccountKey();
  const device = useDeviceData(rows, isAuthenticated ? activeKey : null);
  const guards = useRowGuards();
  const opening = useRowOpening(guards);
  const removal = useAccountRemoval({ guards, rows, device, reread: stored.reread });

  const [slotChecks, setSlotChecks] = useState(0);
  const recheckSlot = () => setSlotChecks((count) => count + 1);
  const signature = rows.map(accountKeyOfEntry).join(',');
  const slot = useSlotHolder(mode === 'switch', `${signature} ${slotChecks}`);
  const identityActions = useIdentityActions({ guards, reread: stored.reread, recheckSlot });
  const adding = useAddAccount(stored.read, recheckSlot);

  useLeaveEmptyManager(mode !== null && stored.isLoaded && !isSupportSession && rows.length === 0);
  useEffect(() => {
    if (isAuthenticated && mode === 'manage') useAuthStore.getState().setEnvManagerMode(null);
  }, [isAuthenticated, mode]);

  const chooseErrorSignIn = (message: string): ErrorSignIn | undefined => {
    // Only the server's list of accounts lets a removed one back: opening it again would be refused for ever.
    if (message === REMOVED_ACCESS) return { spokenLabel: 'Sign in again', start: adding.addAccount };
    const target = findSignInTarget(rows, syncProgress, message, activeKey);
    if (!target) return undefined;
    const who = target.authEmail || target.env.ostrelEmail || environmentName(target);
    return { spokenLabel: `Sign in again as ${who}`, start: () => void opening.signInAgain(target) };
  };

  const [onlyRow] = rows;
  // A session that is being ended still stands in its store while the engineer's own accounts come back.
  const opensAlone =
    kind === 'pick' &&
    !isSupportSession &&
    !discoveringEnvs &&
    rows.length === 1 &&
    onlyRow !== undefined &&
    !syncProgress[accountKeyOfEntry(onlyRow)]?.needsReauth;
  return {
    kind,
    mode,
    error,
    rows,
    groups: groupByOwner(rows, device.storedEmail),
    syncProgress,
    activeKey,
    isAuthenticated,
    isSupportSession,
    isSupportAllowed,
    isListLoaded: stored.isLoaded,
    device,
    guards,
    opening,
    removal,
    slot,
    identityActions,
    ...adding,
    refresh: () => refreshList(stored.read),
    errorSignIn: kind === 'pick' && error && !isSupportSession ? chooseErrorSignIn(error) : undefined,
    isOpeningOnlyRow: useOpenOnlyRow(opensAlone ? onlyRow : undefined, opening.openAccountRow),
  };
}

export type EnvPicker = ReturnType<typeof useEnvPicker>;

const NO_ENTRIES: readonly DiscoveredAccount[] = [];

/** Whose new sign-in would mend the error: an account that asks for it, or the one that an ended session speaks of. */
function findSignInTarget(
  rows: readonly DiscoveredAccount[],
  syncProgress: EnvPickerState['syncProgress'],
  error: string,
  activeKey: AccountKey,
): DiscoveredAccount | undefined {
  const asking = rows.find((row) => {
    const progress = syncProgress[accountKeyOfEntry(row)];
    return progress?.phase === 'error' && progress.needsReauth && !progress.needsAccountSetup;
  });
  if (asking) return asking;
  if (!/session/i.test(error) || !/sign in again/i.test(error)) return undefined;
  const active = rows.find((row) => accountKeyOfEntry(row) === activeKey);
  return active ?? (distinctOwners(rows) === 1 ? rows[0] : undefined);
}

/** A list of one is no choice: it opens by itself, once. True until that has failed. */
function useOpenOnlyRow(
  onlyRow: DiscoveredAccount | undefined,
  open: (entry: DiscoveredAccount) => Promise<boolean>,
): boolean {
  const wasTried = useRef(false);
  const [hasFailed, setHasFailed] = useState(false);
  const openOnce = useEventCallback(async (entry: DiscoveredAccount) => {
    wasTried.current = true;
    if (!(await open(entry))) setHasFailed(true);
  });
  useEffect(() => {
    if (onlyRow && !wasTried.current) void openOnce(onlyRow);
  }, [onlyRow, openOnce]);
  return onlyRow !== undefined && !hasFailed;
}

/** The root navigator then shows the sign-in. */
function useLeaveEmptyManager(isEmpty: boolean): void {
  useEffect(() => {
    if (!isEmpty) return;
    log.info('EnvManager: last account signed out — leaving the manager so the app routes to Login');
    useAuthStore.getState().setEnvManagerMode(null);
  }, [isEmpty]);
}

function useAddAccount(read: () => Promise<void>, recheckSlot: () => void) {
  const isRunning = useRef(false);
  const [isAdding, setIsAdding] = useState(false);
  const addAccount = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsAdding(true);
    try {
      await useAuthStore.getState().discoverMoreEnvs();
      await read();
    } catch (error) {
      // The store shows why.
      log.note('EnvManager: discoverMoreEnvs failed', error);
    } finally {
      isRunning.current = false;
      setIsAdding(false);
      recheckSlot();
    }
  };
  return { isAdding, addAccount: () => void addAccount() };
}

async function refreshList(read: () => Promise<void>): Promise<void> {
  try {
    await refreshDiscovery('pull-to-refresh', true);
    await read();
  } catch (error) {
    log.warn('EnvManager: refreshing the environment list failed', error);
  }
}
