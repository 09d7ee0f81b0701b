// Makes sure that whoever opens an account is its owner, and that the device's credential slot does not hold another person.

import { logger } from '../../../ground/logger/logger';
import { loadAccountCredentials } from '../../auth/credentials/accountCredentials';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { credentialBelongsToAccount } from '../../auth/identity/accountOwners';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { readSlotIdentity, slotHolderEmail } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { InitialSyncAuthError } from '../../sync/initial/initialSyncErrors';
import { isSupportSessionServer } from '../records/supportSession';
import { accessTo } from '../records/whoIsHere';
import { loadStoredAccounts } from '../signIn/storedAccounts';
import { dropForeignBearer, refreshOutgoingStash } from './credentialSlot';
import type { Selection } from './Selection';

const log = logger.child('AuthStore');

/** Rejects with `SlotIdentityMismatchError` while somebody else holds the slot, and for whoever has to sign in first. */
export async function claimCredentialSlot(selection: Selection): Promise<void> {
  const { accountKey, ownerEmail, env } = selection;
  const holder = await slotHolderEmail();
  const isOwners =
    holder !== null &&
    (holder === normalizeEmail(ownerEmail) || (await readSlotIdentity(accountKey)).kind === 'match');
  if (isOwners || !holder) assertOwnerIsHere(selection);
  if (isOwners) return;

  if (holder) await refreshOutgoingStash(await loadStoredAccounts());
  // The engineer keeps the slot, also on the computer where the customer was signed in.
  if (isSupportSessionServer(env.ostrelUrl)) return;
  const stash = await loadOwnStash(accountKey);
  if (stash && (await install(stash, accountKey))) return;
  if (holder) {
    throw new SlotIdentityMismatchError(
      accountKey,
      holder,
      auth0Service.canRepointCredentialSlot(),
      ownerEmail,
    );
  }
  await dropForeignBearer(accountKey);
  log.info('the account opens without a session of its owner; the next renewal asks for the sign-in');
}

/** An account on the device opens without any session of the provider: nobody gets into it but by its owner's sign-in. */
export function assertOwnerIsHere({ ownerEmail, env }: Selection): void {
  if (accessTo(ownerEmail) !== 'sign-in') return;
  throw new InitialSyncAuthError(`No session to open "${env.name}": its owner has to sign in`);
}

async function loadOwnStash(accountKey: string): Promise<SessionCredentials | null> {
  const stash = await loadAccountCredentials(accountKey);
  if (!stash?.email || (await credentialBelongsToAccount(accountKey, stash))) return stash;
  log.warn("selectDiscoveredEnv: the credential stashed for the account is not its owner's — not used");
  return null;
}

async function install(stash: SessionCredentials, accountKey: string): Promise<boolean> {
  if (!(await auth0Service.injectCredentials(stash))) return false;
  return (await readSlotIdentity(accountKey)).kind !== 'foreign';
}
