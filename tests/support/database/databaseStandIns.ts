// What the database of a test gets in place of services: `connectDatabase(databaseStandIns())`. A test that needs something
// else names it.
import type { DatabaseParts } from '../../../src/database/base/databaseParts';
import type { OwedRepull } from '../../../src/database/base/owedRepulls';

export function databaseStandIns(parts: Partial<DatabaseParts> = {}): DatabaseParts {
  const owed: OwedRepull[] = [];
  const owe = async (entries: OwedRepull[]) => void owed.push(...entries);
  return {
    databaseKeys: databaseKey('a database key'),
    owedRepulls: { oweFullRepull: owe, oweFullRepullIfNotOwed: owe, readOwedFullRepulls: async () => owed },
    withAccountLifecycle: (action) => action(),
    countUnsyncedWorkInFile: async () => null,
    ...parts,
  };
}

export const databaseKey = (key: string): DatabaseParts['databaseKeys'] => ({
  getOpenKeyOrThrow: async () => key,
  clearMemory: () => undefined,
});
