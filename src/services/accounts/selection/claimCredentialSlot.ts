// Makes sure that the device's credential slot does not hold another person when an account is opened.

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
import { loadStoredAccounts } from '../signIn/storedAccounts';
import { accountRowIdentity, dropForeignBearer, refreshOutgoingStash } from './credentialSlot';
import type { Selection } from './Selection';

const log = logger.child('AuthStore');

/** Rejects with `SlotIdentityMismatchError` while somebody else holds the slot. */
export async function claimCredentialSlot(selection: Selection): Promise<void> {
  const { accountKey, ownerEmail, env } = selection;
  const holder = await slotHolderEmail();
  if (holder && holder === normalizeEmail(ownerEmail)) return;
  if ((await readSlotIdentity(accountKey)).kind === 'match') return;

  if (holder) await refreshOutgoingStash(await loadStoredAccounts());
  const stash = await loadOwnStash(accountKey);
  if (stash && (await install(stash, accountKey))) return;
  if (holder && !isSupportSessionServer(env.ostrelUrl)) {
    throw new SlotIdentityMismatchError(
      accountKey,
      holder,
      auth0Service.canRepointCredentialSlot(),
      ownerEmail,
    );
  }
  if (!holder && (await takesOverFromAnother(selection))) {
    throw new InitialSyncAuthError(`No session to open "${env.name}" after another person's account`);
  }
  if (!holder) await dropForeignBearer(accountKey);
  if (!holder && !stash) {
    log.info('no stored creds and no readable slot identity — proceeding; the next renew asks for sign-in');
  }
}

/** Whoever has worked in one person's account gets into another's only by that person's sign-in. */
async function takesOverFromAnother({ previous, ownerEmail, env }: Selection): Promise<boolean> {
  if (!previous || isSupportSessionServer(env.ostrelUrl)) return false;
  const { accountKey, userEmail } = previous;
  const earlierOwner = (await accountRowIdentity(accountKey, userEmail)) ?? userEmail;
  return normalizeEmail(earlierOwner) !== normalizeEmail(ownerEmail);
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
