// Two devices record on the same targets with the functions of the interface, and sync now and then. At the end both must
// come to rest with the same rows, scores included, and with everything that nobody took back.
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import { compareDevices } from './compareDevices';
import { randomNumbers } from './randomNumbers';
import { ORGANISATION } from './roundSubjects';
import { SyncDevice } from './SyncDevice';

const SESSION = 'kvt_encounterassignment';
const CALLS = [
  'persistObservationToDbAsync',
  'undoComponentObservationFromDb',
  'deleteLastObsComponent',
  'saveObservationEdits',
  'persistConfirmedZero',
  'undoConfirmedZeroCountFromDb',
  'recordTaskAnalysisAnswers',
  'undoTaskAnalysisStepsFromDb',
  'markTrialIncompleteInDb',
  'saveTargetNote',
  'saveObservationNoteEdit',
  'excludeObservation',
  'restoreObservation',
  'saveManualDataPoint',
  'saveManualDataPoint of a stored one',
  'deleteManualDataPoint',
  'saveAbcObservationWithObjective',
  'saveAbcObservation',
  'deleteAbcObservation',
];
/** Few, so that both devices often record on the same target. */
const OPEN_SESSIONS = ['session-incomplete', 'session-ready'];
const SUBMITTED = 862590008;
const CALL_SEEDS = 6;
const SYNC_CHANCE = 0.1;
const SETTLING_SYNCS = 10;

interface RecordingRoundOptions {
  seed: number;
  steps: number;
  server: PracticeServer;
  /** The built device program. */
  program: string;
}

/** Gives how many entries were kept. */
export async function runRecordingRound({
  seed,
  steps,
  server,
  program,
}: RecordingRoundOptions): Promise<number> {
  const random = randomNumbers(seed);
  const first = new SyncDevice('first', program, server.url);
  const second = new SyncDevice('second', program, server.url);
  const devices = [first, second];
  const calls: string[] = [];
  const recorded = new Map<string, string>();
  submitOtherSessions(server);
  try {
    await Promise.all(devices.map((device) => device.start()));
    for (let step = 0; step < steps; step++) {
      const device = random.pick(devices);
      const call = { name: random.pick(CALLS), seed: random.below(CALL_SEEDS) };
      const before = await readEntries(device);
      if (await device.call('write', call)) calls.push(`${device.name} ${call.name} ${call.seed}`);
      const after = await readEntries(device);
      for (const id of after) if (!before.has(id)) recorded.set(id, calls.at(-1) ?? '');
      for (const id of before) if (!after.has(id)) recorded.delete(id);
      if (random.chance(SYNC_CHANCE)) await device.call('sync');
    }
    await settle(devices);
    const kept = await readEntries(first);
    const refused = new Set((await Promise.all(devices.map(readRefused))).flat());
    const faults = [
      ...[...recorded].filter(([id]) => !kept.has(id)).map(([id, call]) => `lost: ${id} of ${call}`),
      ...(await readWrongCounts(first)),
      ...(await compareDevices(first, second)).filter((difference) => !refused.has(difference.split(' ')[0])),
    ];
    if (faults.length > 0) throw new Error(`${faults.length} fault(s)\n${faults.slice(0, 60).join('\n')}`);
    return recorded.size;
  } catch (error) {
    throw new Error(`Recording with seed ${seed} failed: ${String(error)}\n${calls.join('\n')}`, {
      cause: error,
    });
  } finally {
    await Promise.all(devices.map((device) => device.dispose()));
  }
}

function submitOtherSessions({ control, ids }: PracticeServer): void {
  const open = OPEN_SESSIONS.map((name) => ids[name]);
  for (const { id } of control.rows(ORGANISATION, SESSION)) {
    if (!open.includes(String(id)))
      control.changeRow(ORGANISATION, SESSION, String(id), { statuscode: SUBMITTED });
  }
}

/** What a device writes after a pull must not go back and forth between them. */
async function settle(devices: readonly SyncDevice[]): Promise<void> {
  let queued: string[] = [];
  let quietSyncs = 0;
  for (let sync = 0; quietSyncs < 2; sync++) {
    if (sync === SETTLING_SYNCS) throw new Error(`The devices did not settle:\n${queued.join('\n')}`);
    queued = [];
    for (const device of devices) {
      await device.call('sync');
      const rows = await device.call('query', {
        sql: 'SELECT operation, tableName, recordId, dirtyFields FROM __pending_changes',
      });
      queued.push(...rows.map((row) => `${device.name}: ${Object.values(row).join(' ')}`));
    }
    quietSyncs = queued.length === 0 ? quietSyncs + 1 : 0;
  }
}

/** With ids of their own: what both devices derive, as the places of a list, either of them may take away. */
async function readEntries(device: SyncDevice): Promise<Set<string>> {
  const rows = await device.call('query', {
    sql: `SELECT id FROM (SELECT id FROM msemr_observationcomponent UNION ALL SELECT id FROM kvt_goaltargetobservation)
      WHERE substr(id, 15, 1) = '4'`,
  });
  return new Set(rows.map(({ id }) => String(id)));
}

/** New parts of what the other device has deleted stay where they were recorded. */
async function readRefused(device: SyncDevice): Promise<(string | undefined)[]> {
  const marks = await device.call('query', {
    sql: "SELECT variable_name AS name FROM AppLocalVariable WHERE variable_name LIKE 'SettledOrphanInsert:%'",
  });
  return marks.map(({ name }) => String(name).split(':').slice(1).join('/'));
}

async function readWrongCounts(device: SyncDevice): Promise<string[]> {
  const rows = await device.call('query', {
    sql: `SELECT o.id, o.msemr_valuetypequantityvalue AS count, count(*) AS entries FROM msemr_observation o
      JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Obs-Count'
      JOIN kvt_encounterassignment s ON s.id = o.kvt_encounterservice_id AND s.statuscode <> 'Submitted'
      JOIN msemr_observationcomponent entry ON entry.msemr_observation_id = o.id
      GROUP BY o.id HAVING o.msemr_valuetypequantityvalue IS NOT count(*)`,
  });
  return rows.map(({ id, count, entries }) => `the count of ${id} is ${count}, with ${entries} entries`);
}
