// The lists of accounts that the device stores, and how they are read. A lenient reading may lose what it cannot
// understand; whoever decides about deleting or signing out reads strictly and stops when a list is damaged.
import {
  type AccountKey,
  accountKeyFor,
  type DiscoveredEnv,
  environmentKeyFor,
  ostrelHostOf,
} from '../../../config/environmentKeys';
import { isFields, parseJson } from '../../../shared/text/parseJson';

export interface StoredEnv extends DiscoveredEnv {
  /** The e-mail with which an older single-account installation was signed in. */
  ostrelEmail?: string;
}

export interface DiscoveredAccount {
  env: StoredEnv;
  /** May be empty. */
  authEmail: string;
  /** Only on the entry of an older single-account installation. */
  legacySession?: true;
}

export class CorruptAccountListError extends Error {
  override readonly name = 'CorruptAccountListError';

  constructor(listKey: string) {
    super(`The stored account list "${listKey}" is present but could not be read as a list`);
  }
}

const ENV_TEXT_FIELDS = ['name', 'environmentUrl', 'ostrelUrl', 'initialSyncUrl'] as const;

/** What cannot be read gives no entries. */
export function parseAccountList(stored: string | null | undefined): DiscoveredAccount[] {
  const list = parseJson(stored);
  return Array.isArray(list) ? list.filter(isFields).map(toEntry) : [];
}

export function parseAccountListStrict(
  stored: string | null | undefined,
  listKey: string,
): DiscoveredAccount[] {
  if (!stored) return [];
  const list = parseJson(stored);
  if (!Array.isArray(list) || !list.every(isWellFormed)) throw new CorruptAccountListError(listKey);
  return list.map(toEntry);
}

export function accountKeyOfEntry({ env, authEmail }: DiscoveredAccount): AccountKey {
  return accountKeyFor(env, authEmail);
}

export function entryOwnerEmail({ env, authEmail }: DiscoveredAccount): string {
  return (authEmail || env.ostrelEmail || '').trim().toLowerCase();
}

/** The key may be that of the account or of its environment. */
export function accountListIncludes(list: readonly DiscoveredAccount[], key: string): boolean {
  return list.some((entry) => accountKeyOfEntry(entry) === key || environmentKeyFor(entry.env) === key);
}

export function isLegacySessionEntry({ env, legacySession }: DiscoveredAccount): boolean {
  return legacySession === true || !env.environmentUrl;
}

/** The only account of the same person on the same server; null when there is none, or more than one. */
export function findSoleOwnerMatch(
  entry: DiscoveredAccount,
  list: readonly DiscoveredAccount[],
): DiscoveredAccount | null {
  const host = ostrelHostOf(entry.env);
  const owner = entryOwnerEmail(entry);
  if (!host || !owner) return null;
  const matches = list.filter(
    (other) => ostrelHostOf(other.env) === host && entryOwnerEmail(other) === owner,
  );
  return matches.length === 1 ? (matches[0] ?? null) : null;
}

/** One entry for each environment and owner; one that names its e-mail is preferred. */
export function dedupeAccountEntries(list: readonly DiscoveredAccount[]): DiscoveredAccount[] {
  const kept = new Map<string, DiscoveredAccount>();
  for (const entry of list) {
    const pair = `${environmentKeyFor(entry.env)}\n${entryOwnerEmail(entry)}`;
    const earlier = kept.get(pair);
    if (!earlier || (!earlier.authEmail && entry.authEmail)) kept.set(pair, entry);
  }
  return [...kept.values()];
}

/** Older versions stored the bare environment. */
function toEntry(element: Partial<DiscoveredAccount>): DiscoveredAccount {
  if (!element.env) return { env: element as StoredEnv, authEmail: '' };
  return {
    env: element.env,
    authEmail: element.authEmail ?? '',
    ...(element.legacySession ? { legacySession: true as const } : {}),
  };
}

function isWellFormed(element: unknown): boolean {
  if (!isFields(element)) return false;
  if ('env' in element) return isFields(element.env);
  return ENV_TEXT_FIELDS.some((field) => typeof element[field] === 'string' && element[field] !== '');
}
