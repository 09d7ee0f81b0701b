// Whose session the device's one credential slot holds around a change of accounts: who should be in it, and what happens
// to whoever leaves it.
import type { AccountKey } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { loadAccountCredentials } from '../../auth/credentials/accountCredentials';
import { publishCredentialToStashes } from '../../auth/credentials/credentialStashSync';
import { reconcileStoredBearer } from '../../auth/credentials/reconcileStoredBearer';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { accountKeyOfEntry, CorruptAccountListError, type DiscoveredAccount } from '../records/accountLists';
import { supportSessionId } from '../records/supportSession';
import { loadStoredAccountsStrict } from '../signIn/storedAccounts';

const log = logger.child('AuthStore');

/** The recorded owner of an account; the fallback where no account records its owner. Null: not known. */
export async function accountRowIdentity(
  accountKey: AccountKey | null,
  fallback: string | null,
): Promise<string | null> {
  if (!accountKey) return fallback;
  let rows: DiscoveredAccount[];
  try {
    rows = await loadStoredAccountsStrict();
  } catch (error) {
    const what =
      error instanceof CorruptAccountListError
        ? 'the account rows could not be read'
        : 'could not read the account rows';
    log.warn(`accountRowIdentity: ${what} — treating the owner as unknown`, error);
    return null;
  }
  const row = rows.find((candidate) => accountKeyOfEntry(candidate) === accountKey);
  if (row?.authEmail) return row.authEmail;
  return rows.some(({ authEmail }) => authEmail) ? null : fallback;
}

/**
 * True when the slot holds the identity afterwards; else it holds nobody, rather than somebody else. During a support session
 * the engineer keeps it.
 */
export async function restoreCredentialSlot(
  accountKey: AccountKey | null,
  identity: string | null,
): Promise<boolean> {
  if (supportSessionId()) return false;
  const holder = await slotHolderEmail();
  if (identity && identity === holder) return true;
  try {
    const stash = accountKey ? await loadAccountCredentials(accountKey) : null;
    if (stash && (await auth0Service.injectCredentials(stash))) return true;
  } catch (error) {
    log.warn('restoreCredentialSlot: re-injecting the stash failed', error);
  }
  if (holder) {
    await auth0Service.clearCredentials();
    if (accountKey) await dropForeignBearer(accountKey);
  }
  return false;
}

/** A refused session must not stay: the next start would sign this person in. Never rejects. */
export async function clearSlot(why: string): Promise<void> {
  try {
    await auth0Service.clearCredentials();
  } catch (error) {
    log.warn(`clearing the credential slot after ${why} failed`, error);
  }
}

/**
 * For an account whose owner does not hold the slot: requests must not go on in the name of whoever signed in last. A
 * support session's bearer stays, since the session is ended with it.
 */
export async function dropForeignBearer(accountKey: AccountKey): Promise<void> {
  if (supportSessionId()) return;
  await reconcileStoredBearer({ kind: 'foreign', slotIdentity: '', canRepoint: false }, accountKey);
}

/** Keeps the credential of whoever holds the slot in that person's stashes. Never rejects. */
export async function refreshOutgoingStash(accounts: readonly DiscoveredAccount[]): Promise<void> {
  try {
    const slot = await auth0Service.getSessionCredentials();
    if (slot) await publishCredentialToStashes(slot, accounts);
  } catch (error) {
    log.warn('refreshOutgoingStash: could not refresh a sibling stash (continuing)', error);
  }
}
