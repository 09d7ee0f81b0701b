// Serves the page's database bridge from the real worker entry outside this thread: as a process, which can be killed
// at any moment, or as a thread, whose ports cost what they cost in the desktop window.

import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import type { DbPortMessage } from '../../../host/contract';
import { buildDbWorkerEntry, PROCESS_CHANNEL_AS_PORT, THREAD_PORTS } from './dbWorkerEntry';
import { deafen, installWorkerDb } from './workerDb';

interface RunningWorker {
  /** Serves one more port; the port closes when the worker ends. */
  serve(port: MessagePort): void;
  /** Ends it at once, in the middle of whatever it does. */
  kill(): Promise<void>;
}

export interface RemoteWorkerDb {
  dbDir: string;
  /** The next request starts a new worker, as after a crash. */
  kill(): Promise<void>;
  dispose(): Promise<void>;
}

export function installRemoteWorkerDb(kind: 'process' | 'thread'): RemoteWorkerDb {
  const page = installWorkerDb();
  const entry = buildDbWorkerEntry(kind === 'process' ? PROCESS_CHANNEL_AS_PORT : THREAD_PORTS);
  const start = kind === 'process' ? startProcess : startThread;
  let worker: RunningWorker | null = null;
  const pagePorts: MessagePort[] = [];

  const requestPort = () => {
    worker ??= start(entry.file, page.dbDir);
    const { port1, port2 } = new MessageChannel();
    worker.serve(port2);
    takeInOneByOne(port1);
    pagePorts.push(port1);
    const data: DbPortMessage = { type: 'brevan-db-port' };
    const message = Object.assign(new Event('message'), { source: window, data, ports: [port1] });
    setTimeout(() => window.dispatchEvent(message), 0);
  };
  Object.assign(globalThis, { __desktopDb: { requestPort } });

  const kill = async () => {
    const ending = worker;
    worker = null;
    await ending?.kill();
  };
  return {
    dbDir: page.dbDir,
    kill,
    async dispose() {
      for (const port of pagePorts) deafen(port);
      await kill();
      entry.remove();
      page.dispose();
    },
  };
}

/** In the window every message is a task of its own. Node would take in all that came during the last one at once. */
function takeInOneByOne(port: MessagePort): void {
  const waiting: unknown[] = [];
  let receive: (event: { data: unknown }) => void = () => undefined;
  const next = () => {
    receive({ data: waiting.shift() });
    if (waiting.length > 0) setImmediate(next);
  };
  port.on('message', (data) => {
    if (waiting.push(data) === 1) setImmediate(next);
  });
  Object.defineProperty(port, 'onmessage', {
    set: (listener: typeof receive) => {
      receive = listener;
    },
  });
}

function startProcess(file: string, dbDir: string): RunningWorker {
  const env = { ...process.env, BREVAN_DB_DIR: dbDir };
  const child: ChildProcess = fork(file, { env, serialization: 'advanced' });
  return {
    serve(port) {
      port.on('message', (request) => {
        // A request on its way to a process that was killed is lost without an answer.
        if (child.connected) child.send(request, () => undefined);
      });
      child.on('message', (answer) => port.postMessage(answer));
      child.on('exit', () => port.close());
    },
    async kill() {
      const exit = once(child, 'exit');
      child.kill('SIGKILL');
      await exit;
    },
  };
}

function startThread(file: string, dbDir: string): RunningWorker {
  const worker = new Worker(file, { env: { ...process.env, BREVAN_DB_DIR: dbDir } });
  return {
    serve: (port) => worker.postMessage(port, [port]),
    kill: async () => void (await worker.terminate()),
  };
}
