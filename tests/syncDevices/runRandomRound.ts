// Two devices of one person and a server, all of them changed at random while the network fails in every way and devices
// die in the middle of their work. At the end they must hold the same rows, with nobody's last word lost.

import type { PracticeServer } from '../../practice-server/startPracticeServer';
import type { LoggedRequest } from '../../practice-server/traffic/RequestLog';
import { observationNoteText } from '../../src/shared/observations/observationNotes';
import { checkRound, NOTE } from './checkRound';
import { EditHistory } from './EditHistory';
import { RandomEdits } from './RandomEdits';
import { type RandomNumbers, randomNumbers } from './randomNumbers';
import { ORGANISATION, randomFault } from './roundSubjects';
import { type DeviceEdit, DeviceKilledError, type DoneEdit, SyncDevice } from './SyncDevice';

export interface RoundOptions {
  seed: number;
  steps: number;
  server: PracticeServer;
  /** The built device program. */
  program: string;
  /** Else through the record API, as the server's flags say. */
  sendsByPlatform: boolean;
}

export interface RoundReport {
  edits: number;
  calls: number;
  syncs: number;
  restarts: number;
  faults: number;
}

/** They write no column that the random edits change. */
const SHARED_WRITERS = [
  'changeTargetPhase',
  'ensureBehaviorObjective',
  'moveTargetToPhase',
  'saveAbcObservation',
  'saveAbcObservationWithObjective',
  'savePhaseProgressionConfig',
  'saveStepRules',
  'saveTaskAnalysisSteps',
];
const CALL_SEEDS = 12;
const MINUTE_MS = 60_000;
/** Changes that may have arrived without an answer are held back this long. */
const HOLD_MS = 6 * MINUTE_MS;
const SETTLING_SYNCS = 12;
/** How far the clock of a device may be from the server's. */
const CLOCK_ERRORS_MS = [0, 20_000, 20 * MINUTE_MS, -20 * MINUTE_MS];
const LOG_LENGTH = Number(process.env.DEVICE_LOG_LENGTH ?? 20_000);

export async function runRandomRound({
  seed,
  steps,
  server,
  program,
  sendsByPlatform,
}: RoundOptions): Promise<RoundReport> {
  const devices = ['first', 'second'].map((name) => new SyncDevice(name, program, server.url));
  const round = new RandomRound(randomNumbers(seed), server, devices, sendsByPlatform);
  try {
    await Promise.all(devices.map((device) => device.start()));
    await round.begin();
    for (let step = 0; step < steps; step++) await round.step();
    await round.settle();
    await checkRound(round);
    return round.report;
  } catch (error) {
    const logs = devices.map(({ name, log }) => `--- ${name}\n${log.join('').slice(-LOG_LENGTH)}`).join('\n');
    throw new Error(`The round with seed ${seed} failed: ${String(error)}\n${logs}`, { cause: error });
  } finally {
    await Promise.all(devices.map((device) => device.dispose()));
    server.control.removeRule();
  }
}

const isChange = ({ method, path }: LoggedRequest): boolean =>
  method !== 'GET' && /^\/api\/v1\/push|\/tables\//.test(path);

class RandomRound {
  readonly report: RoundReport = { edits: 0, calls: 0, syncs: 0, restarts: 0, faults: 0 };
  readonly history = new EditHistory();
  readonly exclusions = new Map<string, string[]>();
  private readonly edits: RandomEdits;
  private readonly running = new Set<Promise<unknown>>();
  private readonly clockErrorsMs = new Map<SyncDevice, number>();
  private clockMs = 0;
  private lastTimeMs = Date.now();

  constructor(
    private readonly random: RandomNumbers,
    readonly server: PracticeServer,
    readonly devices: readonly SyncDevice[],
    readonly sendsByPlatform: boolean,
  ) {
    this.edits = new RandomEdits(random, this.history);
  }

  begin(): Promise<void> {
    return this.edits.begin(async (sql) => {
      const rows = (await this.devices[0]?.call('query', { sql })) ?? [];
      return rows.map(({ id }) => String(id));
    });
  }

  async step(): Promise<void> {
    const { random } = this;
    const device = random.pick(this.devices);
    const choice = random.next();
    if (choice < 0.1) await this.callWriter(device);
    else if (choice < 0.6) await this.edit(device);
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

  /** Both devices do the same for the same thing now and then, before they know of each other. */
  private async callWriter(device: SyncDevice): Promise<void> {
    const call = { name: this.random.pick(SHARED_WRITERS), seed: this.random.below(CALL_SEEDS) };
    try {
      if (await device.call('write', call)) this.report.calls += 1;
    } catch (error) {
      if (!(error instanceof DeviceKilledError)) throw error;
    }
  }

  private async edit(device: SyncDevice): Promise<void> {
    // No two exclusions have the same time: their lines are told apart by it.
    const now = () => new Date(++this.lastTimeMs).toISOString();
    const edits = this.edits.next(device.name, now);
    let done: DoneEdit[] | null = null;
    try {
      done = await device.call('edit', edits);
      if (this.random.chance(0.5)) await device.call('push');
    } catch (error) {
      if (!(error instanceof DeviceKilledError)) throw error;
    }
    for (const [index, edit] of edits.entries()) {
      this.noteEdit(device.name, edit, done?.[index] ?? null);
      if (edit.kind === 'insert') this.edits.ids.get(edit.table)?.push(edit.id);
    }
  }

  /** Null when the device was killed before it could say what it did. */
  private noteEdit(writer: string, edit: DeviceEdit, done: DoneEdit | null): void {
    const { kind, table, id, values = {}, at = '' } = edit;
    const seen = done?.seen ?? null;
    for (const row of done?.rows ?? [`${table}/${id}`]) {
      this.report.edits += 1;
      if (kind === 'delete') {
        this.history.deleted.add(row);
      } else if (kind === 'exclusion') {
        if (done) this.exclusions.set(row, [...(this.exclusions.get(row) ?? []), at]);
      } else {
        const shown = seen && { ...seen, [NOTE]: observationNoteText(seen.kvtemr_valuetext) };
        this.history.noteWrite({ writer, row, values, seen: shown, isCertain: done !== null });
      }
    }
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
    this.server.control.addRule(randomFault(this.random));
  }

  private changeOnServer(): void {
    const { table, id, values } = this.edits.nextOnServer();
    const seen = this.server.control.row(ORGANISATION, table, id);
    if (!seen || seen.deleted) return;
    this.server.control.changeRow(ORGANISATION, table, id, values);
    this.history.noteWrite({ writer: 'server', row: `${table}/${id}`, values, seen });
    this.report.edits += 1;
  }

  private async restart(device: SyncDevice): Promise<void> {
    this.report.restarts += 1;
    await device.kill();
    try {
      await device.start();
    } catch {
      // It was killed in its first download, which must begin anew: people try again when the network is back.
      this.server.control.removeRule();
      await device.kill();
      await device.start();
    }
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
    // One that comes between the devices' last syncs would look like a difference.
    this.server.control.verdict('*', 'hold');
    await this.waitForSyncs();
    let quietSyncs = 0;
    for (let sync = 0; quietSyncs < 2; sync++) {
      if (sync === SETTLING_SYNCS)
        throw new Error(`The devices did not settle: ${await this.describeQueues()}`);
      await this.moveClock(HOLD_MS);
      const lastRequest = this.server.control.requests().at(-1)?.number;
      const phases: string[] = [];
      for (const device of this.devices) phases.push(await device.call('sync'));
      const isQuiet =
        phases.every((phase) => phase === 'done') &&
        (await this.queued()).length === 0 &&
        // What a sync settles is pushed right after it: the other device has yet to see that.
        !this.server.control.requests(lastRequest).some(isChange);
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
}
