// Fills the open database with synthetic rows for a test run, or takes them out again. Nothing is queued for the server: a
// run that seeds has no sync.
import { startOfToday } from 'date-fns';
import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlCommand } from '../database/base/types';
import { databaseService } from '../database/databaseService';
import { toSqlUtcDateTime } from '../shared/time/dates';
import { clearSeededRows } from './clearSeededRows';
import { defaultScenario } from './defaultScenario';
import type { SeedRow } from './SeedRow';

const SCENARIOS = new Map<string, (userId: string) => Promise<void>>([
  ['default', (userId) => writeRows(userId, defaultScenario(userId))],
  ['empty', (userId) => clearSeededRows(defaultScenario(userId))],
]);

export async function runSeedScenario(name: string, { userId }: { userId: string | null }): Promise<void> {
  const run = SCENARIOS.get(name);
  if (!run) throw new Error(`There is no seed scenario "${name}"`);
  if (!userId) throw new Error('A seed scenario needs a signed-in user');
  await run(userId);
}

async function writeRows(userId: string, rows: readonly SeedRow[]): Promise<void> {
  const user = { firstname: 'Test', lastname: 'User', fullname: 'Test User' };
  await databaseService.executeBatch([
    // Somebody who has synced keeps the own name.
    insertCommand('IGNORE', { table: 'contact', id: userId, fields: user }),
    ...rows.map((row) => insertCommand('REPLACE', row)),
  ]);
}

function insertCommand(onConflict: 'IGNORE' | 'REPLACE', { table, id, fields }: SeedRow): SqlCommand {
  const today = toSqlUtcDateTime(startOfToday());
  const row = {
    id,
    ...fields,
    version: '1',
    statecode: 'Active',
    Deleted: 0,
    CreatedAt: today,
    UpdatedAt: today,
  };
  const columns = Object.keys(row).map(quoteIdentifier);
  return [
    `INSERT OR ${onConflict} INTO ${quoteIdentifier(table)} (${columns.join(', ')})
     VALUES (${columns.map(() => '?').join(', ')})`,
    Object.values(row),
  ];
}
