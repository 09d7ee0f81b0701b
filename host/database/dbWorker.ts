// Entry of the database worker process: answers the requests of every port that the host hands over,
// one at a time and in the order of their arrival, whichever port they came from.

import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import type { DbWorkerRequest } from '../contract';
import { createLogSync } from '../createLogSync';
import type { MessagePortMain } from '../framework/types';
import { createDbWorkerCore } from './dbWorkerCore';

// No default: encrypted databases must never land in a directory that nobody keeps track of.
const dbDir = process.env.BREVAN_DB_DIR;
if (!dbDir) throw new Error('dbWorker: BREVAN_DB_DIR not set');

const { packRows } = process.parentPort;
const core = createDbWorkerCore({ driver: Database, fs, path, dbDir, packRows });
const requestLogSync = createLogSync(dbDir, '-wal');

process.parentPort.on('message', ({ ports }) => {
  for (const port of ports) serve(port);
});

function serve(port: MessagePortMain): void {
  const handles: number[] = [];
  port.on('message', ({ data }) => {
    const answer = core.handleRequest(data as DbWorkerRequest);
    if (answer.ok && 'handle' in answer.result) handles.push(answer.result.handle);
    port.postMessage(answer);
    void requestLogSync();
  });
  // A page that reloads or dies closes nothing. An open transaction would keep others from writing, and whoever copied the
  // file would lack what its log holds.
  port.on('close', () => {
    for (const handle of handles) core.handleRequest({ id: 0, op: 'close', handle });
  });
  port.start();
}
