// The test's side of a device process. A killed device starts again with what its storage and database hold.
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { build, type Plugin } from 'esbuild';
import type { SqlRow, SqlValue } from '../../src/database/base/types';

export interface DeviceEdit {
  /** "exclusion" takes a data point out of analysis, or brings it back. */
  kind: 'insert' | 'update' | 'delete' | 'comment' | 'exclusion';
  table: string;
  id: string;
  values?: Record<string, SqlValue>;
  /** The row that an inserted one is a copy of. */
  from?: string;
  /** The time of an exclusion. */
  at?: string;
}

export interface DoneEdit {
  /** Those that it reached, as "table/id"; none when its row was not there. */
  rows: string[];
  /** The row as it was shown before; null for a new one. */
  seen: SqlRow | null;
}

export interface WriterCall {
  name: string;
  /** Of its random arguments. */
  seed: number;
}

export interface DeviceCommands {
  /** Signs in and opens the database, or builds it. */
  open(): Promise<void>;
  edit(edits: readonly DeviceEdit[]): Promise<DoneEdit[]>;
  /** The functions that write synced tables. */
  writerNames(): Promise<string[]>;
  /** Calls a function of the interface that writes; false when no row fits it now. */
  write(call: WriterCall): Promise<boolean>;
  /** Asks for a push, as every write of the interface does. */
  push(): Promise<void>;
  /** Sends all changes, and fetches nothing. */
  sendAll(): Promise<void>;
  /** For one that the program has begun by itself, with the phases that it puts right afterwards. */
  waitForSync(): Promise<void>;
  /** Gives the last phase of the cycle. */
  sync(): Promise<string>;
  query(query: { sql: string; params?: SqlValue[] }): Promise<SqlRow[]>;
  /** Whether the user was told that recorded data was not accepted. */
  hasLossNotice(): Promise<boolean>;
  clock(offsetMs: number): Promise<void>;
}

interface DeviceAnswer {
  number: number;
  answer?: unknown;
  error?: string;
}

export class DeviceKilledError extends Error {
  override readonly name = 'DeviceKilledError';
}

/** Requests that fail are repeated at once: a test has no time for the network to recover. */
const withoutRetryDelay: Plugin = {
  name: 'without-retry-delay',
  setup({ onLoad }) {
    onLoad({ filter: /src\/config\/constants\.ts$/ }, async ({ path: file }) => ({
      contents: (await fs.promises.readFile(file, 'utf8')).replace(
        /SYNC_RETRY_DELAY_MS = [\d_]+/,
        'SYNC_RETRY_DELAY_MS = 5',
      ),
      loader: 'ts',
    }));
  },
};

/** For looking into a failed round: its errors then name files and lines, but each start takes twice as long. */
const HAS_SOURCE_MAPS = process.env.DEVICE_SOURCE_MAPS === '1';

/** Builds the device program; the file lies inside the project, where its native packages are found. */
export async function buildDeviceProgram(): Promise<{ file: string; remove(): void }> {
  const cache = path.resolve('.cache');
  fs.mkdirSync(cache, { recursive: true });
  const folder = fs.mkdtempSync(path.join(cache, 'sync-device-'));
  const file = path.join(folder, 'device.mjs');
  await build({
    entryPoints: [path.resolve('tests/syncDevices/deviceProcess.ts')],
    outfile: file,
    bundle: true,
    platform: 'node',
    format: 'esm',
    external: ['better-sqlite3*'],
    banner: {
      js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);",
    },
    alias: { 'react-native': 'react-native-web' },
    plugins: [withoutRetryDelay],
    minify: !HAS_SOURCE_MAPS,
    keepNames: true,
    sourcemap: HAS_SOURCE_MAPS && 'inline',
    logLevel: 'error',
  });
  return { file, remove: () => fs.rmSync(folder, { recursive: true, force: true }) };
}

export class SyncDevice {
  private process: ChildProcess | null = null;
  private readonly folder = fs.mkdtempSync(path.join(os.tmpdir(), 'sync-device-'));
  private readonly waiting = new Map<
    number,
    { resolve(answer: unknown): void; reject(error: Error): void }
  >();
  private lastNumber = 0;
  private clockMs = 0;
  /** What the device wrote to its console, for the report of a failed round. */
  readonly log: string[] = [];

  constructor(
    readonly name: string,
    private readonly program: string,
    private readonly serverUrl: string,
  ) {}

  async start(): Promise<void> {
    const child = fork(this.program, {
      silent: true,
      execArgv: HAS_SOURCE_MAPS ? ['--enable-source-maps'] : [],
      env: {
        ...process.env,
        DEVICE_FOLDER: this.folder,
        DEVICE_SERVER: this.serverUrl,
        DEVICE_CLOCK_MS: String(this.clockMs),
        NODE_EXTRA_CA_CERTS: path.resolve('.cache/practice/cert.pem'),
      },
    });
    for (const output of [child.stdout, child.stderr]) {
      output?.on('data', (text) => this.log.push(`${new Date().toISOString().slice(14)} ${text}`));
    }
    child.on('message', (message: DeviceAnswer) => {
      const caller = this.waiting.get(message.number);
      this.waiting.delete(message.number);
      if (message.error !== undefined) caller?.reject(new Error(`${this.name}: ${message.error}`));
      else caller?.resolve(message.answer);
    });
    child.on('exit', () => {
      for (const { reject } of this.waiting.values()) reject(new DeviceKilledError(this.name));
      this.waiting.clear();
    });
    this.process = child;
    await this.call('open');
  }

  call<Name extends keyof DeviceCommands>(
    name: Name,
    ...[argument]: Parameters<DeviceCommands[Name]>
  ): ReturnType<DeviceCommands[Name]> {
    this.lastNumber += 1;
    const number = this.lastNumber;
    const answer = new Promise((resolve, reject) => this.waiting.set(number, { resolve, reject }));
    this.process?.send({ number, name, argument });
    return answer as ReturnType<DeviceCommands[Name]>;
  }

  async setClock(offsetMs: number): Promise<void> {
    this.clockMs = offsetMs;
    await this.call('clock', offsetMs);
  }

  /** As from a backup of its folder; neither of the two may run. */
  copyFrom(device: SyncDevice): void {
    fs.cpSync(device.folder, this.folder, { recursive: true });
  }

  /** As a crash or a power cut does. */
  async kill(): Promise<void> {
    const child = this.process;
    this.process = null;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const exit = once(child, 'exit');
    child.kill('SIGKILL');
    await exit;
  }

  async dispose(): Promise<void> {
    await this.kill();
    fs.rmSync(this.folder, { recursive: true, force: true });
  }
}
