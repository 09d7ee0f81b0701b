// The worker engine writes into a log first. Whichever write finds the log long copies it into the database, and is kept
// for that long. Work that writes much, and that somebody waits for, leaves the copying until it is through.

import { logger } from '../../ground/logger/logger';
import type { DesktopDbConnection } from '../files/desktopDb';
import type { DatabaseConnection } from './DatabaseConnection';

/** The engine's own limit, in pages. */
const USUAL_LOG = 1000;
/** 64 MB: ten thousand pushed rows take a quarter of it. */
const LONG_LOG = 16_000;

const log = logger.child('DatabaseService.web');

export class LogCopies {
  constructor(private readonly connection: DatabaseConnection) {}

  async copyLogAfter<T>(work: () => Promise<T>): Promise<T> {
    const { workerDb } = this.connection;
    if (!workerDb) return work();
    await limitLog(workerDb, LONG_LOG);
    try {
      return await work();
    } finally {
      void limitLog(workerDb, USUAL_LOG).then(() => copyLog(workerDb));
    }
  }
}

const limitLog = (worker: DesktopDbConnection, pages: number) =>
  tryPragma(worker, `wal_autocheckpoint = ${pages}`);

const copyLog = (worker: DesktopDbConnection) => tryPragma(worker, 'wal_checkpoint(PASSIVE)');

/** Speed only: the engine copies its log by itself, at the latest when it closes. */
async function tryPragma(worker: DesktopDbConnection, pragma: string): Promise<void> {
  try {
    await worker.executeSql(`PRAGMA ${pragma}`);
  } catch (error) {
    log.debug(`[DB] ${pragma} failed (non-fatal):`, error);
  }
}
