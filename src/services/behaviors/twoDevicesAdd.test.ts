import { afterAll, beforeAll, expect, it } from 'vitest';
import { serveTests } from '../../../tests/support/serveTests';
import { compareDevices } from '../../../tests/syncDevices/compareDevices';
import { buildDeviceProgram, type DeviceEdit, SyncDevice } from '../../../tests/syncDevices/SyncDevice';

const LONGEST_MS = 120_000;
/** For a call with which there is nothing to add. */
const ATTEMPTS = 20;
const ADDED = {
  msemr_goal: 'ensureBehaviorObjective',
  msemr_careplan: 'createGoalIfNotExists',
  kvtemr_codesystemconcept: 'createCustomBehavior',
  msemr_codeableconcept: 'createUserGoal',
  msemr_plandefinitiongoal: 'insertLibraryTargetDefinition',
} as const;

const server = await serveTests();
let program: Awaited<ReturnType<typeof buildDeviceProgram>>;
let devices: SyncDevice[] = [];

beforeAll(async () => {
  program = await buildDeviceProgram();
});
afterAll(async () => {
  await Promise.all(devices.map((device) => device.dispose()));
  program.remove();
});

const idsIn = async (device: SyncDevice, table: string) =>
  (await device.call('query', { sql: `SELECT id FROM ${table} ORDER BY id` })).map(({ id }) => String(id));

it.each(['all', 'all-record'] as const)(
  'what two devices add for one thing before they sync is there once, also when it is removed and added again (%s)',
  async (flags) => {
    server.control.reset({ flags });
    devices = ['first', 'second'].map((name) => new SyncDevice(name, program.file, server.url));
    const [first, second] = devices as [SyncDevice, SyncDevice];
    const syncAll = async () => {
      for (const device of [first, second, first, second]) await device.call('sync');
      expect(await compareDevices(first, second, flags === 'all')).toEqual([]);
    };
    await Promise.all(devices.map((device) => device.start()));
    const before = new Map<string, string[]>();
    for (const table of Object.keys(ADDED)) before.set(table, await idsIn(first, table));
    const seeds = new Map<string, number>();
    for (const [table, name] of Object.entries(ADDED)) {
      const known = (await idsIn(first, table)).length;
      let seed = 0;
      while ((await idsIn(first, table)).length === known && seed < ATTEMPTS) {
        seed += 1;
        await first.call('write', { name, seed });
      }
      // It brings the same call.
      await second.call('write', { name, seed });
      seeds.set(name, seed);
    }
    await syncAll();
    const added = async (table: string) =>
      (await idsIn(second, table)).filter((id) => !before.get(table)?.includes(id));
    const [objective = ''] = await added('msemr_goal');
    expect(await added('msemr_goal')).toEqual([objective]);
    expect(await added('msemr_careplan')).toHaveLength(1);
    expect(await added('kvtemr_codesystemconcept')).toHaveLength(2);
    expect(await added('msemr_codeableconcept')).toHaveLength(2);
    expect(await added('msemr_plandefinitiongoal')).toHaveLength(1);

    const parts = { msemr_careplangoal: 'kvtemr_goal_id', kvtemr_goaltarget: 'kvtemr_goalid_id' };
    const edits: DeviceEdit[] = [];
    for (const [table, column] of Object.entries({ ...parts, msemr_goal: 'id' })) {
      const rows = await first.call('query', {
        sql: `SELECT id FROM ${table} WHERE ${column} = ?`,
        params: [objective],
      });
      edits.push(...rows.map(({ id }) => ({ kind: 'delete', table, id: String(id) }) as const));
    }
    await first.call('edit', edits);
    await syncAll();
    expect(await added('msemr_goal')).toEqual([]);
    await first.call('write', { name: ADDED.msemr_goal, seed: seeds.get(ADDED.msemr_goal) ?? 0 });
    await syncAll();
    expect(await added('msemr_goal')).toEqual([objective]);
    await Promise.all(devices.map((device) => device.dispose()));
  },
  LONGEST_MS,
);
