/*
 * Two devices work against one served backend, and the test checks which rows stand once both have
 * synced. First both add the same objective, which must end up as one set of rows, survive an
 * edit, and come back after a deletion; then each device adds rows of its own, and all of these
 * must remain. New rows are found by comparing the row names of a device before and after a write.
 * The steps build on each other, so their order matters: the row list taken after the first add is
 * the yardstick for the later comparisons.
 */
import { expect, it } from 'vitest';
import { serveDevices } from '../../../tests/support/serveDevices';
import { compareDevices } from '../../../tests/syncDevices/compareDevices';
import type { SyncDevice } from '../../../tests/syncDevices/SyncDevice';
import { SYNCED_TABLES } from '../../database/tables/syncedTables';

const LONGEST_MS = 120_000;
/** With some numbers there is nothing to add. */
const ATTEMPTS = 30;
const ADDED_BY_EACH = [
  'insertTargetFromLibraryItem',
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
  // The table stands in front of the id, so equal ids in two tables stay distinct and a name can
  // be split into both parts again for the deletions.
  const sql = SYNCED_TABLES.map((table) => `SELECT '${table}/' || id AS name FROM ${table}`);
  const rows = await Promise.all(sql.map((query) => device.call('query', { sql: query })));
  return rows.flat().map(({ name }) => String(name));
}

/** Gives the rows that the call adds with the first number that brings some: devices with the same rows add the same thing. */
async function add(device: SyncDevice, name: string): Promise<string[]> {
  const before = new Set(await rowsOf(device));
  // The bound is exclusive, so the numbers 1 to 29 are tried. Only new names count: a write that
  // merely changes or removes rows leads on to the next number.
  for (let seed = 1; seed < ATTEMPTS; seed += 1) {
    await device.call('write', { name, seed });
    const rows = (await rowsOf(device)).filter((row) => !before.has(row));
    if (rows.length > 0) return rows;
  }
  throw new Error(`${name} adds nothing`);
}

it.each(['all', 'all-record'] as const)(
  'an objective that two devices add before they sync is there once, also when it is added again; all else stays from both (%s)',
  async (flags) => {
    server.control.reset({ flags });
    const first = createDevice('first');
    const second = createDevice('second');
    const devices = [first, second];
    const syncAll = async () => {
      // Two rounds, because the first device syncs before the second has sent its rows and gets
      // them only on its next turn.
      for (const device of [first, second, first, second]) await device.call('sync');
      expect(await compareDevices(first, second, flags === 'all')).toEqual([]);
    };
    await Promise.all(devices.map((device) => device.start()));
    const differenceTo = async (rows: readonly string[]) => {
      const stored = await rowsOf(second);
      // First the rows that the second device has beyond the expected ones, then those that it
      // lacks. Two empty lists mean the same set.
      return [stored.filter((row) => !rows.includes(row)), rows.filter((row) => !stored.includes(row))];
    };
    const addObjective = (device: SyncDevice) => add(device, 'ensureBehaviorObjective');
    const rows = await addObjective(first);
    const all = await rowsOf(first);
    // What was made of it since stays, also when the other device, which doesn't know of it yet, sends it later.
    const id = rows.find((row) => row.startsWith('msemr_goal/'))?.split('/')[1] ?? '';
    const values = { msemr_name: 'Throw less' };
    await first.call('edit', [{ kind: 'update', table: 'msemr_goal', id, values }]);
    await first.call('sync');
    const sql = `SELECT msemr_name, datetime(kvt_changedon) AS proposedOn FROM msemr_goal
      JOIN kvt_goallifecycleactivity ON kvt_goal_id = msemr_goal.id WHERE msemr_goal.id = ?`;
    const made = await first.call('query', { sql, params: [id] });
    await second.setClock(60_000);
    // The second device has not synced since the first one added the objective, and its clock was
    // set in between. Equal names show that the ids depend on neither.
    expect(await addObjective(second)).toEqual(rows);
    await syncAll();
    expect(await differenceTo(all)).toEqual([[], []]);
    expect(await second.call('query', { sql, params: [id] })).toEqual(made);
    expect(made).toMatchObject([values]);

    const deletions = rows.map((row) => {
      const [table = '', id = ''] = row.split('/');
      return { kind: 'delete', table, id } as const;
    });
    await first.call('edit', deletions);
    await syncAll();
    // Nothing extra may be left, and the objective's rows must be gone. `arrayContaining` lets
    // other rows be missing too.
    expect(await differenceTo(all)).toEqual([[], expect.arrayContaining(rows)]);
    await addObjective(first);
    await syncAll();
    // Adding on one device alone must bring back the very same ids, or both lists would have
    // entries.
    expect(await differenceTo(all)).toEqual([[], []]);

    const added: string[] = [];
    for (const device of devices) {
      for (const name of ADDED_BY_EACH) added.push(...(await add(device, name)));
    }
    // Both devices start again at number 1 without syncing in between, so a shared id would show
    // here as a set smaller than the list.
    expect(new Set(added).size).toBe(added.length);
    await syncAll();
    expect(await differenceTo([...all, ...added])).toEqual([[], []]);
  },
  LONGEST_MS,
);
