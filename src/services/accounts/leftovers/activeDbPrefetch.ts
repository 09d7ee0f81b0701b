// In a plain browser the open account's database can be fetched while the user still chooses how to unlock. The desktop
// window builds its databases itself and fetches nothing.

import { isClientInitialSyncEnabled } from '../../../database/files/isClientInitialSyncEnabled';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { accountKeyOfEntry, type DiscoveredAccount } from '../records/accountLists';
import { loadStoredAccounts } from '../signIn/storedAccounts';

const log = logger.child('AuthStore');

/** Stays after it has ended, until somebody waited for it. */
let prefetch: Promise<void> | null = null;

export function prefetchActiveDbBlob(): void {
  if (isClientInitialSyncEnabled() || prefetch) return;
  prefetch = fetchOpenDatabase().catch((error: unknown) =>
    log.warn('prefetchActiveDbBlob: prefetch failed (setup will download normally):', errorMessage(error)),
  );
}

export async function awaitActiveDbPrefetch(): Promise<void> {
  await prefetch;
  prefetch = null;
}

/** The stored entry of the open account. */
export async function resolveActiveAccountMeta(): Promise<DiscoveredAccount | null> {
  const accountKey = getAccountKey();
  return (await loadStoredAccounts()).find((entry) => accountKeyOfEntry(entry) === accountKey) ?? null;
}

async function fetchOpenDatabase(): Promise<void> {
  const account = await resolveActiveAccountMeta();
  if (!account) return;
  log.info('prefetchActiveDbBlob: downloading the DB blob in the background during setup');
  await initialSyncService.executeForEnv(account.env, undefined, account.authEmail);
  log.info('prefetchActiveDbBlob: done');
}
