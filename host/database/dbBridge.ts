// Runs the database worker process and hands each page a port straight to it, so that database traffic
// never passes through the host's main process. A worker that ended is started again on the next request.

import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { EVENTS, MESSAGES } from '../channels';
import type {
  IpcMain,
  MessageChannelMainConstructor,
  UtilityProcess,
  UtilityProcessInstance,
} from '../framework/types';

/**
 * Lies in the user-data directory, which is the browser engine's profile too: the engine clears folders
 * of its own names at start-up, so this name must never be one of them.
 */
export const DB_DIR_NAME = 'brevan-db';

export interface DesktopDbBridgeOptions {
  ipcMain: Pick<IpcMain, 'on'>;
  utilityProcess: UtilityProcess;
  MessageChannelMain: MessageChannelMainConstructor;
  getUserDataDir(): string;
  workerEntry?: string;
}

/**
 * Linux's C library otherwise returns the memory of each large answer to the system, and has it cleared anew for the
 * next: that takes as long as reading the rows.
 */
const KEPT_MEMORY = {
  MALLOC_MMAP_THRESHOLD_: `${32 * 1024 * 1024}`,
  MALLOC_TRIM_THRESHOLD_: `${64 * 1024 * 1024}`,
  MALLOC_TOP_PAD_: `${1024 * 1024}`,
};

export function installDesktopDbBridge(options: DesktopDbBridgeOptions): {
  /** Starts the worker if none is running. */
  ensureWorker(): UtilityProcessInstance;
} {
  const { ipcMain, utilityProcess, MessageChannelMain, getUserDataDir } = options;
  const workerEntry = options.workerEntry ?? fileURLToPath(new URL('./dbWorker.js', import.meta.url));
  let running: UtilityProcessInstance | null = null;

  function ensureWorker(): UtilityProcessInstance {
    if (running) return running;
    const worker = utilityProcess.fork(workerEntry, [], {
      serviceName: DB_DIR_NAME,
      env: {
        ...process.env,
        ...KEPT_MEMORY,
        BREVAN_DB_DIR: path.join(getUserDataDir(), DB_DIR_NAME),
      },
    });
    worker.once('exit', () => {
      if (running === worker) running = null;
    });
    running = worker;
    return worker;
  }

  ipcMain.on(MESSAGES.requestDbPort, (event) => {
    try {
      const { port1, port2 } = new MessageChannelMain();
      ensureWorker().postMessage(null, [port1]);
      event.sender.postMessage(EVENTS.dbPort, null, [port2]);
    } catch (error) {
      // No port is sent; the page's own wait runs out and it asks again.
      console.warn('[desktopDb] connect request failed:', error);
    }
  });

  return { ensureWorker };
}
