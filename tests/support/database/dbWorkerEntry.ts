// Builds the real entry of the database worker process for tests and benches, with a given stand-in for
// the `process.parentPort` that the desktop framework puts there.

import fs from 'node:fs';
import path from 'node:path';
import { buildSync } from 'esbuild';

/** One port, made of the channel that a forked process has to its parent. */
export const PROCESS_CHANNEL_AS_PORT = `process.parentPort = { on(_, listener) {
  listener({ data: null, ports: [{
    on: (event, receive) => event === 'message' && process.on('message', (data) => receive({ data })),
    start() {},
    postMessage: (answer) => process.send(answer),
  }] });
} };`;

/** Ports transferred to a worker thread, in the shape that the framework gives them. */
export const THREAD_PORTS = `import { parentPort as thread } from 'node:worker_threads';
process.parentPort = { on(_, listener) {
  thread.on('message', (port) => listener({ data: null, ports: [{
    on: (event, receive) => port.on(event, (data) => receive({ data })),
    start() {},
    postMessage: (answer) => port.postMessage(answer),
  }] }));
} };`;

/** Gives the built file; it lies inside the project, where the database driver is found. */
export function buildDbWorkerEntry(parentPort: string): { file: string; remove(): void } {
  const cache = path.resolve('.cache');
  fs.mkdirSync(cache, { recursive: true });
  const dir = fs.mkdtempSync(path.join(cache, 'db-worker-'));
  const file = path.join(dir, 'dbWorker.mjs');
  buildSync({
    entryPoints: [path.resolve('host/database/dbWorker.ts')],
    outfile: file,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    banner: { js: parentPort },
  });
  return { file, remove: () => fs.rmSync(dir, { recursive: true, force: true }) };
}
