// Serves the page's database bridge from the real worker engine, in this process, over a temporary
// directory: interface tests run on the very SQL engine, encryption and protocol of the desktop window.

import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { MessageChannel, type MessagePort } from 'node:worker_threads';
import Database from 'better-sqlite3-multiple-ciphers';
import type { DbPortMessage, DbWorkerRequest, DesktopDbBridge } from '../../../host/contract';
import { createDbWorkerCore, type DbWorkerCore } from '../../../host/database/dbWorkerCore';

export interface WorkerDb {
  /** To be placed as `__desktopDb`; `installWorkerDb` does that. */
  bridge: DesktopDbBridge;
  /** Where the encrypted files lie. */
  dbDir: string;
  /** The engine behind the ports, for a look at what the page left on disk. */
  core: DbWorkerCore;
  /** Ends the worker as a crash would: every port closes, every handle is forgotten. */
  crash(): void;
  /** Closes everything and removes the directory. */
  dispose(): void;
}

/**
 * Derives keys in no time: the tenth of a second that an open takes otherwise guards files that are stolen. Its files open
 * with no other driver.
 */
class QuickDatabase extends Database {
  override pragma(source: string, options?: Database.PragmaOptions): unknown {
    if (source.startsWith('key=')) super.pragma('kdf_iter=1');
    return super.pragma(source, options);
  }
}

/** Ports arrive as window messages dispatched on `page`. */
function createWorkerDb(page: EventTarget, dbDir: string = makeTemporaryFolder()): WorkerDb {
  const startCore = () => createDbWorkerCore({ driver: QuickDatabase, fs, path, dbDir });
  let core = startCore();
  let ports: { ofWorker: MessagePort; ofPage: MessagePort }[] = [];

  const bridge: DesktopDbBridge = {
    requestPort() {
      const { port1, port2 } = new MessageChannel();
      const served = core;
      port1.on('message', (request: DbWorkerRequest) => port1.postMessage(served.handleRequest(request)));
      // A port that nobody closes must not keep the test run alive.
      port1.unref();
      ports.push({ ofWorker: port1, ofPage: port2 });
      setTimeout(() => page.dispatchEvent(portMessage(page, port2)), 0);
    },
  };

  function crash(): void {
    for (const { ofWorker } of ports) ofWorker.close();
    ports = [];
    core = startCore();
  }

  return {
    bridge,
    dbDir,
    get core() {
      return core;
    },
    crash,
    dispose() {
      for (const { ofPage } of ports) deafen(ofPage);
      crash();
      fs.rmSync(dbDir, { recursive: true, force: true });
    },
  };
}

/**
 * Places the bridge on the page's global scope. Without a DOM the global scope gets the listener
 * functions of a window, so that modules which ask for `window` find one.
 */
export function installWorkerDb(dbDir?: string): WorkerDb {
  const scope = globalThis as unknown as Record<string, unknown> & EventTarget;
  const hadWindow = 'window' in scope;
  if (!hadWindow) {
    const target = new EventTarget();
    scope.window = scope;
    scope.addEventListener = target.addEventListener.bind(target);
    scope.removeEventListener = target.removeEventListener.bind(target);
    scope.dispatchEvent = target.dispatchEvent.bind(target);
  }
  const workerDb = createWorkerDb(scope.window as EventTarget, dbDir);
  scope.__desktopDb = workerDb.bridge;
  return {
    ...workerDb,
    get core() {
      return workerDb.core;
    },
    dispose() {
      workerDb.dispose();
      delete scope.__desktopDb;
      if (hadWindow) return;
      for (const name of ['window', 'addEventListener', 'removeEventListener', 'dispatchEvent'])
        delete scope[name];
    },
  };
}

/** For a page that is gone: it must not look for its database beside the one that comes next. */
export function deafen(port: MessagePort): void {
  port.dispatchEvent = () => true;
}

const makeTemporaryFolder = () => fs.mkdtempSync(path.join(os.tmpdir(), 'worker-db-'));

function portMessage(source: EventTarget, port: unknown): Event {
  const data: DbPortMessage = { type: 'brevan-db-port' };
  const EventClass = (source as { Event?: typeof Event }).Event ?? Event;
  return Object.assign(new EventClass('message'), { source, data, ports: [port] });
}
