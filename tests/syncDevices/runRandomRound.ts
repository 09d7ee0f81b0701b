// Two devices of one person and a server, all of them changed at random while the network fails in every way and devices
// die in the middle of their work. At the end they must hold the same rows, with nobody's last word lost.
import { randomUUID } from 'node:crypto';
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import type { Rule } from '../../practice-server/traffic/Rules';
import type { SqlRow } from '../../src/database/base/types';
import { EditHistory } from './EditHistory';
import { type RandomNumbers, randomNumbers } from './randomNumbers';
import { type DeviceEdit, DeviceKilledError, SyncDevice } from './SyncDevice';

export interface RoundOptions {
  seed: number;
  steps: number;
  server: PracticeServer;
  /** The built device program. */
  program: string;
}

export interface RoundReport {
  edits: number;
  syncs: number;
  restarts: number;
  faults: number;
}

interface Subject {
  table: string;
  columns: readonly string[];
  /** Rows that may be edited. */
  where?: string;
  isCreatable?: boolean;
  isDeletable?: boolean;
  /** Columns that may be emptied: everywhere else a null from the server keeps what a device has. */
  emptied?: readonly string[];
}

const OPEN_SESSION = `kvt_encounterservice_id IN
  (SELECT id FROM kvt_encounterassignment WHERE statuscode NOT IN ('Submitted', 'Canceled', 'Inactive'))`;

const WHOLE_NUMBER = 'kvtemr_valueinteger';

const SUBJECTS: readonly Subject[] = [
  {
    table: 'msemr_goal',
    columns: ['msemr_name', 'kvt_instructions', 'kvt_requiredmaterial'],
    isCreatable: true,
  },
  { table: 'msemr_careplan', columns: ['kvt_topography', 'kvt_antecedentintervention'] },
  { table: 'kvtemr_goaltarget', columns: ['kvtemr_detailtext'], isCreatable: true, isDeletable: true },
  {
    table: 'msemr_observation',
    columns: ['msemr_comment', 'msemr_valuestring', WHOLE_NUMBER],
    where: OPEN_SESSION,
    isCreatable: true,
    isDeletable: true,
    emptied: ['msemr_valuestring', WHOLE_NUMBER],
  },
  {
    table: 'msemr_observationcomponent',
    columns: ['msemr_valuestring'],
    where: `msemr_observation_id IN (SELECT id FROM msemr_observation WHERE ${OPEN_SESSION})`,
    isCreatable: true,
    isDeletable: true,
  },
];

const ORGANISATION = 'north';
const MINUTE_MS = 60_000;
/** Changes that may have arrived without an answer are held back this long. */
const HOLD_MS = 6 * MINUTE_MS;
const SETTLING_SYNCS = 12;
/** How far the clock of a device may be from the server's. */
const CLOCK_ERRORS_MS = [0, 20_000, 20 * MINUTE_MS, -20 * MINUTE_MS];
/** Few, so that both devices add the same level to a target. */
const LEVELS_PER_TARGET = 2;
/** A device can't know what the other one has just deleted, nor what an answer said that it stopped waiting for. */
const EXPECTED_PROBLEMS = ['reference', 'version'];
const LOG_LENGTH = Number(process.env.DEVICE_LOG_LENGTH ?? 20_000);

export async function runRandomRound({ seed, steps, server, program }: RoundOptions): Promise<RoundReport> {
  const devices = ['first', 'second'].map((name) => new SyncDevice(name, program, server.url));
  const round = new RandomRound(randomNumbers(seed), server, devices);
  try {
    await Promise.all(devices.map((device) => device.start()));
    await round.begin();
    for (let step = 0; step < steps; step++) await round.step();
    await round.settle();
    await round.check();
    return round.report;
  } catch (error) {
    const logs = devices.map(({ name, log }) => `--- ${name}\n${log.join('').slice(-LOG_LENGTH)}`).join('\n');
    throw new Error(`The round with seed ${seed} failed: ${String(error)}\n${logs}`, { cause: error });
  } finally {
    await Promise.all(devices.map((device) => device.dispose()));
    server.control.removeRule();
  }
}

class RandomRound {
  readonly report: RoundReport = { edits: 0, syncs: 0, restarts: 0, faults: 0 };
  private readonly history = new EditHistory();
  /** By table. */
  private readonly ids = new Map<string, string[]>();
  private readonly running = new Set<Promise<unknown>>();
  private readonly clockErrorsMs = new Map<SyncDevice, number>();
  /** The targets that both devices know from the start. */
  private targetIds: string[] = [];
  /** By target. */
  private readonly promptLevelIds = new Map<string, string[]>();
  private promptLevelModel = '';
  private clockMs = 0;
  private lastValue = 0;

  constructor(
    private readonly random: RandomNumbers,
    private readonly server: PracticeServer,
    private readonly devices: readonly SyncDevice[],
  ) {}

  async begin(): Promise<void> {
    for (const { table, where } of SUBJECTS) {
      const rows = await this.devices[0]?.call('query', {
        sql: `SELECT id FROM ${table} ${where ? `WHERE ${where}` : ''} ORDER BY id`,
      });
      this.ids.set(table, rows?.map(({ id }) => String(id)) ?? []);
    }
    this.targetIds = [...(this.ids.get('msemr_goal') ?? [])];
    const [level] = (await this.devices[0]?.call('query', { sql: 'SELECT id FROM kvt_promptlevel' })) ?? [];
    this.promptLevelModel = String(level?.id);
  }

  async step(): Promise<void> {
    const { random } = this;
    const device = random.pick(this.devices);
    const choice = random.next();
    if (choice < 0.6) await this.edit(device);
    else if (choice < 0.78) this.sync(device);
    else if (choice < 0.82) await device.call('push');
    else if (choice < 0.88) this.addFault();
    else if (choice < 0.92) this.changeOnServer();
    else if (choice < 0.95) await this.restart(device);
    else if (choice < 0.96) await this.moveClock(random.below(70) * MINUTE_MS);
    else if (choice < 0.97) await this.setClockWrong(device);
    else await this.waitForSyncs();
  }

  // --- What happens -----------------------------------------------------------------------------------

  private async edit(device: SyncDevice): Promise<void> {
    const edits = this.random.chance(0.1)
      ? this.addPromptLevel(device.name)
      : Array.from({ length: 1 + this.random.below(5) }, () => this.makeEdit(device.name));
    let touched: string[][] | null = null;
    try {
      touched = await device.call('edit', edits);
      if (this.random.chance(0.5)) await device.call('push');
    } catch (error) {
      if (!(error instanceof DeviceKilledError)) throw error;
    }
    for (const [index, edit] of edits.entries()) {
      const row = `${edit.table}/${edit.id}`;
      for (const reached of touched?.[index] ?? [row]) {
        if (edit.kind === 'delete') this.history.deleted.add(reached);
        else this.history.noteWrite(device.name, reached, edit.values ?? {}, touched !== null);
        this.report.edits += 1;
      }
      if (edit.kind === 'insert') this.ids.get(edit.table)?.push(edit.id);
    }
  }

  private makeEdit(writer: string): DeviceEdit {
    const { random } = this;
    const { table, columns, isCreatable, isDeletable, emptied } = random.pick(SUBJECTS);
    const id = random.pick(this.ids.get(table) ?? []);
    const column = random.pick(columns);
    const isEmptied = emptied?.includes(column) && random.chance(0.3);
    const values = { [column]: isEmptied ? null : this.nextValue(writer, column) };
    if (isCreatable && random.chance(0.2))
      return { kind: 'insert', table, id: randomUUID(), from: id, values };
    if (isDeletable && random.chance(0.08)) return { kind: 'delete', table, id };
    return { kind: 'update', table, id, values };
  }

  /** The target, itself new at times, names the level, and the level its target. */
  private addPromptLevel(writer: string): DeviceEdit[] {
    const { random } = this;
    const table = 'msemr_goal';
    const modelId = random.pick(this.targetIds);
    const isNewTarget = random.chance(0.5);
    const targetId = isNewTarget ? randomUUID() : modelId;
    const target = { msemr_name: this.nextValue(writer) };
    const levelIds =
      this.promptLevelIds.get(targetId) ?? Array.from({ length: LEVELS_PER_TARGET }, () => randomUUID());
    this.promptLevelIds.set(targetId, levelIds);
    const id = random.pick(levelIds);
    const level = { kvt_name: this.nextValue(writer), kvt_target_id: targetId };
    return [
      { kind: isNewTarget ? 'insert' : 'update', table, id: targetId, from: modelId, values: target },
      { kind: 'insert', table: 'kvt_promptlevel', id, from: this.promptLevelModel, values: level },
      { kind: 'update', table, id: targetId, values: { kvt_activeprompt_id: id } },
    ];
  }

  private nextValue(writer: string, column?: string): string | number {
    this.lastValue += 1;
    return column === WHOLE_NUMBER ? this.lastValue : `${writer} ${this.lastValue}`;
  }

  private sync(device: SyncDevice): void {
    this.report.syncs += 1;
    const run = device.call('sync').catch((error) => {
      if (!(error instanceof DeviceKilledError)) throw error;
    });
    this.running.add(run);
    run.finally(() => this.running.delete(run)).catch(() => undefined);
  }

  private async waitForSyncs(): Promise<void> {
    await Promise.all(this.running);
  }

  private addFault(): void {
    this.report.faults += 1;
    this.server.control.addRule(this.makeFault());
  }

  private makeFault(): Rule {
    const { random } = this;
    const times = 1 + random.below(3);
    const line = { path: '/api/v1/push', table: random.pick(SUBJECTS).table };
    const push = { path: random.pick(['/api/v1/push', `/record/${ORGANISATION}/tables/*`]) };
    return random.pick<Rule>([
      { match: push, times, do: { drop: 'before' } },
      { match: push, times, do: { drop: 'after' } },
      { match: push, times, do: { status: 503, body: '' } },
      { match: { path: '/api/v1/pull' }, times, do: { delayMs: 200 } },
      { match: line, times, do: { result: { retry: true } } },
      { match: line, times, do: { result: { error: 'Something went wrong', code: 'server_error' } } },
      { match: { path: '/api/v1/pull' }, times, do: { cutAfterLines: random.below(120) } },
      { match: { path: '/api/v1/pull' }, times, do: { drop: 'before' } },
      { match: { path: '/api/v1/pull' }, times, do: { pullError: random.pick(SUBJECTS).table } },
      { match: { path: '/api/v1/pu*' }, times: 1 + random.below(6), do: { drop: 'before' } },
    ]);
  }

  private changeOnServer(): void {
    const { table, columns } = this.random.pick(SUBJECTS);
    const column = this.random.pick(columns);
    const id = this.random.pick(this.ids.get(table) ?? []);
    const row = this.server.control.row(ORGANISATION, table, id);
    if (!row || row.deleted) return;
    const values = { [column]: this.nextValue('server', column) };
    this.server.control.changeRow(ORGANISATION, table, id, values);
    this.history.noteWrite('server', `${table}/${id}`, values);
    this.report.edits += 1;
  }

  private async restart(device: SyncDevice): Promise<void> {
    this.report.restarts += 1;
    await device.kill();
    await device.start();
  }

  /** Time passes for everybody alike. */
  private async moveClock(ms: number): Promise<void> {
    this.clockMs += ms;
    this.server.control.setClock({ stampOffsetMs: this.clockMs });
    for (const device of this.devices) await this.setClock(device);
  }

  private async setClockWrong(device: SyncDevice): Promise<void> {
    this.clockErrorsMs.set(device, this.random.pick(CLOCK_ERRORS_MS));
    await this.setClock(device);
  }

  private setClock(device: SyncDevice): Promise<void> {
    return device.setClock(this.clockMs + (this.clockErrorsMs.get(device) ?? 0));
  }

  // --- The end ----------------------------------------------------------------------------------------

  /** The network works again, and everybody syncs until nothing is left to do. */
  async settle(): Promise<void> {
    this.server.control.removeRule();
    await this.waitForSyncs();
    let quietSyncs = 0;
    for (let sync = 0; quietSyncs < 2; sync++) {
      if (sync === SETTLING_SYNCS)
        throw new Error(`The devices did not settle: ${await this.describeQueues()}`);
      await this.moveClock(HOLD_MS);
      const phases: string[] = [];
      for (const device of this.devices) phases.push(await device.call('sync'));
      const isQuiet = phases.every((phase) => phase === 'done') && (await this.queued()).length === 0;
      quietSyncs = isQuiet ? quietSyncs + 1 : 0;
    }
  }

  private async queued(): Promise<string[]> {
    const found: string[] = [];
    for (const device of this.devices) {
      const rows = await device.call('query', {
        sql: 'SELECT tableName, recordId, operation, attempts FROM __pending_changes',
      });
      found.push(...rows.map((row) => `${device.name}: ${Object.values(row).join(' ')}`));
    }
    return found;
  }

  private async describeQueues(): Promise<string> {
    const queued = await this.queued();
    return `${queued.length} queued change(s)\n${queued.slice(0, 20).join('\n')}`;
  }

  async check(): Promise<void> {
    const faults = (await Promise.all([...this.history.rows].map((row) => this.checkRow(row)))).flat();
    const problems = this.server.control.problems().filter(({ kind }) => !EXPECTED_PROBLEMS.includes(kind));
    if (problems.length > 0) faults.push(`problems: ${JSON.stringify(problems.slice(0, 5))}`);
    if (faults.length > 0) throw new Error(`${faults.length} fault(s)\n${faults.slice(0, 30).join('\n')}`);
  }

  /** What the server was sent for a row, and what it answered. */
  private pushesOf(id: string, column: string): string[] {
    return this.server.control
      .requests(undefined, '/api/v1/push')
      .filter(({ body }) => String(body).includes(id))
      .map(({ time, status, body, answer }) => {
        const [sent, answered] = [body, answer].map((text) =>
          String(text)
            .split('\n')
            .find((line) => line.includes(id)),
        );
        const { base = null, row = {} } = JSON.parse(sent ?? '{}');
        return `  ${time} base ${base}, ${column} ${row[column]} → ${status} ${answered?.slice(0, 200)}`;
      });
  }

  private async checkRow(row: string): Promise<string[]> {
    const [table = '', id = ''] = row.split('/');
    const stored = this.server.control.row(ORGANISATION, table, id);
    const onServer = stored?.deleted ? null : stored;
    const faults: string[] = [];
    const copies: (SqlRow | null)[] = [];
    let isOrphan = false;
    for (const device of this.devices) {
      const [copy = null] = await device.call('query', {
        sql: `SELECT * FROM ${table} WHERE id = ?`,
        params: [id],
      });
      copies.push(copy);
      if ((copy === null) === (onServer === null)) continue;
      if (copy && (await isSettledOrphan(device, table, id))) {
        isOrphan = true;
        if (!(await device.call('hasLossNotice')))
          faults.push(`nobody was told that ${row} was not accepted`);
      } else {
        faults.push(`${row} is ${copy ? 'only' : 'not'} on the ${device.name} device`);
      }
    }
    if (!onServer) {
      if (!isOrphan && !this.history.deleted.has(row)) faults.push(`${row} is gone, and nobody deleted it`);
      return faults;
    }
    for (const column of this.history.columnsOf(row)) {
      const value = onServer[column];
      const others = copies.map((copy) => copy?.[column]);
      if (others.some((other) => other !== value)) {
        faults.push(`${row} ${column}: ${JSON.stringify({ server: value, devices: others })}`);
      }
      if (!this.history.isAllowed(row, column, value) && !this.history.deleted.has(row)) {
        faults.push(`${row} ${column} is ${value}: ${this.history.describe(row, column)}`);
        faults.push(...this.pushesOf(id, column));
      }
    }
    return faults;
  }
}

/** It was created below a row that the other device deleted meanwhile: it stays here, and its user is told. */
async function isSettledOrphan(device: SyncDevice, table: string, id: string): Promise<boolean> {
  const marks = await device.call('query', {
    sql: 'SELECT 1 FROM AppLocalVariable WHERE variable_name = ?',
    params: [`SettledOrphanInsert:${table}:${id}`],
  });
  return marks.length > 0;
}
