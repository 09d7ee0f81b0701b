import { expect, it } from 'vitest';
import { serveDevices } from '../../../tests/support/serveDevices';
import { compareDevices } from '../../../tests/syncDevices/compareDevices';
import type { SyncDevice } from '../../../tests/syncDevices/SyncDevice';
import { SYNCED_TABLES } from '../../database/tables/syncedTables';

const LONGEST_MS = 120_000;
/** With some numbers there is nothing to add. */
const ATTEMPTS = 30;
const REMOVABLE = ['ensureBehaviorObjective', 'insertTargetFromLibraryItem'];
const ADDED = [
  'createGoalIfNotExists',
  'addBehaviorToCarePlan',
  'createCustomBehavior',
  'createUserGoal',
  'insertLibraryTargetDefinition',
  'copySystemTargetDefinition',
];

const { server, createDevice } = await serveDevices();

/** As "table/id". */
async function rowsOf(device: SyncDevice): Promise<string[]> {
  const sql = SYNCED_TABLES.map((table) => `SELECT '${table}/' || id AS name FROM ${table}`);
  const rows = await Promise.all(sql.map((query) => device.call('query', { sql: query })));
  return rows.flat().map(({ name }) => String(name));
}

/** The first number with which the call adds rows, and those. */
async function add(device: SyncDevice, name: string): Promise<{ seed: number; rows: string[] }> {
  const before = new Set(await rowsOf(device));
  for (let seed = 1; seed < ATTEMPTS; seed += 1) {
    await device.call('write', { name, seed });
    const rows = (await rowsOf(device)).filter((row) => !before.has(row));
    if (rows.length > 0) return { seed, rows };
  }
  throw new Error(`${name} adds nothing`);
}

it.each(['all', 'all-record'] as const)(
  'what two devices add for one thing before they sync is there once, also when it was removed and is added again (%s)',
  async (flags) => {
    server.control.reset({ flags });
    const first = createDevice('first');
    const second = createDevice('second');
    const devices = [first, second];
    const syncAll = async () => {
      for (const device of [first, second, first, second]) await device.call('sync');
      expect(await compareDevices(first, second, flags === 'all')).toEqual([]);
    };
    await Promise.all(devices.map((device) => device.start()));
    const addOnBoth = async (name: string) => {
      const added = await add(first, name);
      // The same number brings the same call.
      await second.call('write', { name, seed: added.seed });
      return added;
    };
    const differenceTo = async (rows: readonly string[]) => {
      const stored = await rowsOf(second);
      return [stored.filter((row) => !rows.includes(row)), rows.filter((row) => !stored.includes(row))];
    };
    for (const name of REMOVABLE) {
      const { seed, rows } = await addOnBoth(name);
      const all = await rowsOf(first);
      await syncAll();
      expect(await differenceTo(all)).toEqual([[], []]);
      const deletions = rows.map((row) => {
        const [table = '', id = ''] = row.split('/');
        return { kind: 'delete', table, id } as const;
      });
      await first.call('edit', deletions);
      await syncAll();
      expect(await differenceTo(all)).toEqual([[], expect.arrayContaining(rows)]);
      await first.call('write', { name, seed });
      await syncAll();
      expect(await differenceTo(all)).toEqual([[], []]);
    }
    const added = new Map<string, string[]>();
    for (const name of ADDED) added.set(name, (await addOnBoth(name)).rows);
    const all = await rowsOf(first);
    // What was made of it since stays, also when the other device sends it later.
    const [behavior] =
      added.get('addBehaviorToCarePlan')?.filter((row) => row.startsWith('msemr_careplan/')) ?? [];
    const id = behavior?.split('/')[1] ?? '';
    const values = { msemr_title: 'Throws shoes' };
    await first.call('edit', [{ kind: 'update', table: 'msemr_careplan', id, values }]);
    await syncAll();
    expect(await differenceTo(all)).toEqual([[], []]);
    const sql = 'SELECT msemr_title FROM msemr_careplan WHERE id = ?';
    expect(await second.call('query', { sql, params: [id] })).toEqual([values]);
  },
  LONGEST_MS,
);
