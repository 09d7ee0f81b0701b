// Folds an account of an older single-account installation into the same person's account on the same server, so that the
// picker shows one. Only an unmistakable match is folded; everything else stays untouched.
import { environmentKeyFor, legacyEnvKeyFor, ostrelHostOf } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import {
  clearActiveAccount,
  getAccountKey,
  getEnvironmentName,
} from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { AdoptionOutcome } from '../../sync/initial/adoptLegacyAccountState';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  entryOwnerEmail,
  findSoleOwnerMatch,
  isLegacySessionEntry,
} from '../records/accountLists';

/**
 * Separates legacy session entries from discovered ones, looks for the one discovered account that
 * matches a legacy entry, and moves the legacy state under that account's key. A legacy entry
 * leaves the list only once its fold reports success; without a match, or when the adoption is
 * blocked, it stays. If the state that moved belonged to the open account, the remembered choice
 * of account is cleared too.
 */
const log = logger.child('AuthStore');

/** Gives the entries that remain; the same list when there was nothing to fold. */
export async function reconcileLegacySessionAccounts(
  entries: readonly DiscoveredAccount[],
): Promise<readonly DiscoveredAccount[]> {
  const discovered = entries.filter((entry) => !isLegacySessionEntry(entry));
  // Folding needs both kinds of entry. No discovered entry means there is nothing to fold into,
  // and equal lengths mean that there is no legacy entry.
  if (discovered.length === 0 || discovered.length === entries.length) return entries;
  const folded = new Set<DiscoveredAccount>();
  for (const entry of entries) {
    if (isLegacySessionEntry(entry) && (await foldInto(findMatch(entry, discovered), entry)))
      folded.add(entry);
  }
  return entries.filter((entry) => !folded.has(entry));
}

function findMatch(
  legacy: DiscoveredAccount,
  discovered: readonly DiscoveredAccount[],
): DiscoveredAccount | null {
  const match = findSoleOwnerMatch(legacy, discovered);
  // A match under the legacy entry's own account key is turned down, because the adoption would
  // then have the same key as source and as target.
  if (match && accountKeyOfEntry(match) !== accountKeyOfEntry(legacy)) return match;
  const host = ostrelHostOf(legacy.env);
  log.warn(
    `reconcileLegacySessionAccounts: "${host}" left in place (${whyNot(legacy, discovered)}) — its database and key were left untouched`,
  );
  return null;
}

function whyNot(legacy: DiscoveredAccount, discovered: readonly DiscoveredAccount[]): string {
  const host = ostrelHostOf(legacy.env);
  const owner = entryOwnerEmail(legacy);
  if (!host) return 'no Ostrel URL';
  if (!owner) return 'unknown identity';
  // This count serves the log line only and doesn't affect the fold. Two discovered entries with
  // the same host and owner give "2 discovered owner(s) matched".
  const matches = discovered.filter(
    (entry) => ostrelHostOf(entry.env) === host && entryOwnerEmail(entry) === owner,
  );
  return `${matches.length} discovered owner(s) matched`;
}

/** True when the legacy entry is no longer needed. */
async function foldInto(match: DiscoveredAccount | null, legacy: DiscoveredAccount): Promise<boolean> {
  if (!match) return false;
  const { env, authEmail } = legacy;
  // A failure here doesn't end the fold: the adoption below still runs, and its sources include
  // the legacy form of the environment key.
  try {
    await initialSyncService.migrateLegacyEnvKeyState();
    await initialSyncService.migrateEnvKeyToAccountKey(env, authEmail);
  } catch (error) {
    log.debug('reconcileLegacySessionAccounts: older key state could not be brought forward', error);
  }
  const sources = [
    accountKeyOfEntry(legacy),
    environmentKeyFor(env),
    legacyEnvKeyFor(env),
    getEnvironmentName(),
  ];
  const outcome = await adopt(sources, accountKeyOfEntry(match));
  if (outcome === 'blocked') return false;
  // The outcome 'none' also lets the entry go, but the active account is forgotten only when state
  // really moved and the open key was one of its sources.
  if (outcome === 'adopted' && sources.includes(getAccountKey())) await forgetActiveAccount();
  log.info(`reconcileLegacySessionAccounts: merged a legacy account into "${match.env.name}" (${outcome})`);
  return true;
}

async function adopt(sources: readonly string[], target: string): Promise<AdoptionOutcome> {
  let outcome: AdoptionOutcome;
  try {
    outcome = await initialSyncService.adoptLegacyAccountState(sources, target);
  } catch (error) {
    log.warn('reconcileLegacySessionAccounts: the adoption failed — nothing is merged', errorMessage(error));
    // Reporting a failed adoption as 'blocked' makes foldInto return false, so the entry stays in
    // the list.
    return 'blocked';
  }
  // Only 'none' leads on to the bare database; 'adopted' and 'blocked' are final.
  if (outcome !== 'none') return outcome;
  try {
    return (await initialSyncService.adoptBareLegacyDbInto()) ? 'adopted' : 'none';
  } catch (error) {
    log.warn('reconcileLegacySessionAccounts: the bare legacy database was not adopted', errorMessage(error));
    return 'none';
  }
}

/** Its state lies under another key now: the user picks an account instead of being taken into one. */
async function forgetActiveAccount(): Promise<void> {
  // This comes first and outside the try, so the account in use is dropped even if a stored
  // preference can't be removed afterwards.
  clearActiveAccount();
  try {
    const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT } = STORAGE_KEYS;
    for (const key of [ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT])
      await preferencesStorage.removeAsync(key);
  } catch (error) {
    log.warn('reconcileLegacySessionAccounts: the active account could not be forgotten', error);
  }
}
