// What a row of the account list says and allows, from everything that is known about its account.
import type { EnvSyncProgress } from '../../../services/accounts/accountStores';
import { worstStatus } from '../../../services/networkDiagnostics/loginNetworkCheck';
import type { CheckStatus, NetworkCheckResult } from '../../../services/networkDiagnostics/networkCheckTypes';
import type { ListKind } from '../accountRows';

/**
 * What a press on the row would do; `actionOf` picks it from the progress alone.
 */
export type RowAction = 'open' | 'retry' | 'sign-in';
/**
 * 'unknown' means that the count couldn't be had and is shown as a warning. Undefined shows
 * nothing, just like 0.
 */
export type UnsyncedCount = number | 'unknown' | undefined;

export interface EnvRowFacts {
  readonly kind: ListKind;
  readonly name: string;
  readonly email: string;
  readonly progress: EnvSyncProgress | undefined;
  /** The account is open. */
  readonly isActive: boolean;
  readonly isBusy: boolean;
  /** What is being done with the busy account takes it away. */
  readonly isRemoving: boolean;
  /**
   * Another account is being worked on, which disables this row without changing its status line.
   */
  readonly isOtherBusy: boolean;
  readonly hasDatabase: boolean;
  readonly unsynced: UnsyncedCount;
  readonly isSupportSessionEnding: boolean;
}

export interface EnvRowState {
  readonly action: RowAction;
  readonly isOnDevice: boolean;
  readonly isEnabled: boolean;
  readonly isSyncing: boolean;
  readonly statusLine: string;
  readonly hasUnsynced: boolean;
  readonly hasChevron: boolean;
  readonly spokenAction: string;
}

/**
 * Derives everything from the facts and keeps nothing, so the same facts give the same row. The
 * action is worked out first because the status line and the spoken text depend on it.
 */
export function envRowState(facts: EnvRowFacts): EnvRowState {
  const { kind, progress, isActive, isBusy } = facts;
  const isSyncing = progress?.phase === 'syncing';
  // Wider than having a database: an account that is open, syncing or ready counts too, so the box
  // is ticked as soon as a sync begins.
  const isOnDevice = isActive || facts.hasDatabase || isSyncing || progress?.phase === 'ready';
  // A failed sync doesn't disable the row, since pressing it is how one retries or signs in again.
  const isEnabled = !(isBusy || isSyncing || isActive || facts.isOtherBusy || facts.isSupportSessionEnding);
  // Decides the chevron outside 'pick': an account that is here, closed and without an error gets
  // one. A failed row gets none, though it can be pressed.
  const isIdleOnDevice = isOnDevice && !isActive && !isSyncing && progress?.phase !== 'error';
  const action = actionOf(progress);
  return {
    action,
    isOnDevice,
    isEnabled,
    isSyncing,
    statusLine: statusLine(facts, action, isOnDevice),
    hasUnsynced: unsyncedText(facts.unsynced) !== null,
    hasChevron: kind === 'pick' ? isEnabled : isIdleOnDevice,
    spokenAction: `${verbOf(action, kind)} account ${facts.email || facts.name} on ${facts.name}`,
  };
}

/** An account that still needs its setup is opened like any other. */
function actionOf(progress: EnvSyncProgress | undefined): RowAction {
  // Setup is checked before the sign-in, so an account that needs both gives 'open'.
  if (progress?.phase !== 'error' || progress.needsAccountSetup) return 'open';
  return progress.needsReauth ? 'sign-in' : 'retry';
}

/**
 * The first match wins: syncing, opening, error, unsynced work, then the plain states. An account
 * with a failed sync and 3 unsynced changes therefore shows the failure, and the count only turns
 * the line's colour to the warning one.
 */
function statusLine(
  { progress, isBusy, isRemoving, isActive, unsynced }: EnvRowFacts,
  action: RowAction,
  isOnDevice: boolean,
): string {
  if (progress?.phase === 'syncing') {
    // No fraction means no percentage, but 0 is shown as 0%. A fraction of 0.456 gives 45.6,
    // rounded to 46%.
    const { fraction } = progress;
    return fraction === undefined ? 'Connecting…' : `Connecting… ${Math.round(100 * fraction)}%`;
  }
  // While the account is being removed, the line goes on to tell its ordinary state, because
  // 'Opening…' would be false.
  if (isBusy && !isRemoving) return 'Opening…';
  if (progress?.phase === 'error') {
    if (progress.needsAccountSetup) return 'Setup needed — tap to continue';
    return action === 'sign-in' ? 'Sign in needed' : 'Sync failed — tap to retry';
  }
  const pending = unsyncedText(unsynced);
  if (pending) return isActive ? `Active · ${pending}` : pending;
  if (isActive) return 'Active';
  return isOnDevice ? 'Ready' : 'Not on this device';
}

function unsyncedText(count: UnsyncedCount): string | null {
  if (count === 'unknown') return 'Unsynced work — couldn’t be checked';
  // Covers 0 as well as undefined. A count of 1 gives '1 unsynced change', 3 gives '3 unsynced
  // changes'.
  if (!count) return null;
  return `${count} unsynced change${count === 1 ? '' : 's'}`;
}

function verbOf(action: RowAction, kind: ListKind): string {
  if (action === 'retry') return 'Retry sync for';
  if (action === 'sign-in') return 'Sign in again for';
  return kind === 'pick' ? 'Select' : 'Switch to';
}

/** How the device reaches the environment's servers; null when nothing is known. */
export function rowNetwork(
  results: readonly NetworkCheckResult[],
): { readonly status: CheckStatus; readonly text: string } | null {
  // Must come before the texts are chosen: `every` is true for an empty list, which would read as
  // a reachable server with a verified certificate.
  if (results.length === 0) return null;
  return { status: worstStatus(results), text: networkText(results) };
}

/**
 * Sums up all results in one sentence, the gravest finding first. One unreachable server among
 * three is enough for 'not reachable', and one 'resigned' certificate outranks even that.
 */
function networkText(results: readonly NetworkCheckResult[]): string {
  const allReachable = results.every(({ reachable }) => reachable);
  if (results.some(({ certVerdict }) => certVerdict === 'resigned')) {
    return allReachable
      ? 'Server reachable, but the connection is being inspected'
      : 'Server not reachable from this device: the connection is being inspected';
  }
  if (!allReachable) return 'Server not reachable from this device';
  if (results.some(({ status }) => status === 'error')) {
    return 'Server reachable, but this device does not trust its certificate';
  }
  // 'Verified' needs the verdict 'original' from every result; a single one without it makes the
  // whole line 'not checked'.
  return results.every(({ certVerdict }) => certVerdict === 'original')
    ? 'Server reachable, certificate verified'
    : 'Server reachable, certificate not checked';
}
