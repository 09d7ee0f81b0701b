// Which accounts the list shows, in which order and under whose name.
import { type AccountKey, accountKeyFor, environmentKeyFor } from '../../config/environmentKeys';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  dedupeAccountEntries,
} from '../../services/accounts/records/accountLists';
import { normalizeEmail } from '../../services/auth/identity/normalizeEmail';

/** "pick": a signed-out person chooses where to begin. "switch": the accounts of the device are managed. */
export type ListKind = 'pick' | 'switch';

export interface AccountGroup {
  /** Normalised e-mail. */
  readonly key: string;
  /** As written; may be empty. */
  readonly email: string;
  readonly rows: readonly DiscoveredAccount[];
}

/** `storedEmail`: of the person signed in last. */
export function effectiveEmail({ authEmail, env }: DiscoveredAccount, storedEmail: string): string {
  return authEmail || storedEmail || env.ostrelEmail || '';
}

export function keyWithEmail(entry: DiscoveredAccount, storedEmail: string): AccountKey {
  return accountKeyFor(entry.env, effectiveEmail(entry, storedEmail));
}

export function environmentName({ env }: DiscoveredAccount): string {
  return env.name || environmentKeyFor(env);
}

export function listedAccounts(
  entries: readonly DiscoveredAccount[],
  hidden: ReadonlySet<AccountKey>,
): DiscoveredAccount[] {
  const shown = entries.filter((entry) => !hidden.has(accountKeyOfEntry(entry)));
  return dedupeAccountEntries(shown).sort(
    (a, b) =>
      compareNames(a.env.name, b.env.name) ||
      compareNames(a.authEmail || a.env.ostrelEmail, b.authEmail || b.env.ostrelEmail),
  );
}

export function groupByOwner(rows: readonly DiscoveredAccount[], storedEmail: string): AccountGroup[] {
  const groups = new Map<string, { key: string; email: string; rows: DiscoveredAccount[] }>();
  for (const row of rows) {
    const email = effectiveEmail(row, storedEmail);
    const key = normalizeEmail(email);
    const group = groups.get(key);
    if (group) group.rows.push(row);
    else groups.set(key, { key, email, rows: [row] });
  }
  return [...groups.values()];
}

/** An empty address counts as one of its own. */
export function distinctOwners(rows: readonly DiscoveredAccount[]): number {
  return new Set(rows.map(({ authEmail }) => normalizeEmail(authEmail))).size;
}

function compareNames(a = '', b = ''): number {
  return a.localeCompare(b, undefined, { sensitivity: 'base' });
}
