// The server raises a table's scope revision when it serves more rows of it than before: what was pulled earlier is
// then incomplete, and the table is owed a full re-pull.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { byTable } from '../../../../database/tables/schema/TABLES';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import type { PullResult } from '../pullTypes';
import { loadOwedRepulls, oweFullRepullIfNotOwed } from './owedRepulls';

type Revisions = Record<string, number>;

/** The least revision at which a table's rows count as complete. */
export const REQUIRED_SCOPE_REVISIONS: Readonly<Revisions> = byTable(({ pull }) => pull?.scopeRevision);

const log = logger.child('Sync');
const storageKey = () => envKey(STORAGE_KEYS.SEEN_SCOPE_REVISIONS);

type RevisionsOfPull = Pick<PullResult, 'completed' | 'scopeRevisions'>;

export function isBelowRequiredScopeRevision(
  { scopeRevisions }: Pick<PullResult, 'scopeRevisions'>,
  table: string,
): boolean {
  const required = REQUIRED_SCOPE_REVISIONS[table];
  return required !== undefined && (scopeRevisions.get(table) ?? 0) < required;
}

/** For the first build: what it pulled is what the revisions stand for. */
export async function storeScopeRevisions({ completed, scopeRevisions }: RevisionsOfPull): Promise<void> {
  await store(Object.fromEntries([...completed].map((table) => [table, scopeRevisions.get(table) ?? 0])));
}

/** A revision that rose is remembered only once its table is owed: else the next pull finds it risen again. */
export async function noteScopeRevisions({ completed, scopeRevisions }: RevisionsOfPull): Promise<void> {
  if (completed.size === 0) return;
  const seen = await load();
  if (!seen) return;
  const next: Revisions = { ...seen };
  const risen = new Map<string, number>();
  for (const table of completed) {
    const revision = scopeRevisions.get(table) ?? 0;
    if (revision > (seen[table] ?? REQUIRED_SCOPE_REVISIONS[table] ?? 0)) risen.set(table, revision);
    else next[table] = revision;
  }
  if (risen.size > 0) {
    await oweFullRepullIfNotOwed([...risen.keys()].map((table) => ({ table, awaitedColumn: null })));
    const owed = new Set((await loadOwedRepulls())?.map(({ table }) => table));
    const noted = [...risen].filter(([table]) => owed.has(table));
    for (const [table, revision] of noted) next[table] = revision;
    if (noted.length > 0) {
      log.note(`[sync] scope revision rose for ${noted.length} table(s); owed a full re-pull`, {
        revisions: Object.fromEntries(noted),
      });
    }
  }
  if (JSON.stringify(next) !== JSON.stringify(seen)) await store(next);
}

async function load(): Promise<Revisions | null> {
  let stored: string | null;
  try {
    stored = await preferencesStorage.earlyGetString(storageKey());
  } catch (error) {
    log.warn('[sync] scope revisions: reading the stored revisions failed', error);
    return null;
  }
  return parseRevisions(stored);
}

async function store(revisions: Revisions): Promise<void> {
  try {
    await preferencesStorage.setObjectAsync(storageKey(), revisions);
  } catch (error) {
    log.warn('[sync] scope revisions: storing the revisions failed', error);
  }
}

function parseRevisions(stored: string | null): Revisions {
  try {
    const entries = Object.entries((stored && JSON.parse(stored)) || {});
    return Object.fromEntries(
      entries.filter(
        (entry): entry is [string, number] => Number.isInteger(entry[1]) && Number(entry[1]) >= 0,
      ),
    );
  } catch {
    return {};
  }
}
