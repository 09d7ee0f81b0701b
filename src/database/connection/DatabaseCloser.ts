// Closes the connection in two stages: first what was accepted so far is stored, then whoever still holds the write lock
// is turned away. Deleting a database closes it first, and only after custody allowed the deletion.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import {
  drainCommands,
  runRefusingDataWrites,
  runWithAdmissionClosed,
} from '../../ground/platform/commandGate';
import { settleWithin } from '../../shared/time/waiting';
import { connectionGenerations } from '../base/connectionGeneration';
import { databaseParts } from '../base/databaseParts';
import type { OpenAccountHold } from '../custody/accountLocks';
import {
  isUnsyncedWorkKeptError,
  resetIncompleteError,
  UnsyncedWorkKeptError,
} from '../custody/custodyErrors';
import type { SlotRemoval } from '../custody/SlotRemoval';
import { assertNoUnsyncedWork, type CustodyOptions, type DiscardOptions } from '../custody/unsyncedWork';
import { deleteDesktopDbFiles } from '../files/desktopDb';
import { isDesktopDbAvailable } from '../files/isDesktopDbAvailable';
import type { SealKeys } from '../files/SealKeys';
import type { ServerImageKeys } from '../files/ServerImageKeys';
import { recordWorkerFileDeleteOutcome } from '../files/workerFileOutcomes';
import type { PendingChangesQueue } from '../queue/PendingChangesQueue';
import type { DatabaseConnection } from './DatabaseConnection';
import type { DatabasePersistence } from './DatabasePersistence';

const SEED_LOADED_KEY = '@brevanvima:brevan_vima_seed_db_loaded';
/** Writes wait for each other, and for a sync that has been told to stop. */
const QUEUED_WRITES_WAIT_MS = 10_000;

const log = logger.child('DatabaseService.web');

export interface CloseOptions {
  /** Runs once queued commands have settled, while the connection is still open. */
  whileOpen?: () => Promise<unknown>;
}

export interface CloserParts {
  connection: DatabaseConnection;
  persistence: DatabasePersistence;
  keys: SealKeys;
  serverKeys: ServerImageKeys;
  queue: PendingChangesQueue;
  openHold: OpenAccountHold;
  removal: SlotRemoval;
}

export class DatabaseCloser {
  constructor(private readonly parts: CloserParts) {}

  close(options: CloseOptions = {}): Promise<void> {
    return runWithAdmissionClosed(async () => {
      if (!(await drainCommands())) {
        log.note('close(): a queued command did not settle in time — closing anyway');
      }
      // What waits for the write lock has been accepted; what comes from now on is refused. So whoever counts the queue finds
      // every change in it.
      await runRefusingDataWrites(async () => {
        await settleWithin(this.parts.queue.settleQueuedWrites(), QUEUED_WRITES_WAIT_MS);
        try {
          await options.whileOpen?.();
        } catch (error) {
          log.warn('close(): whileOpen failed — closing anyway', error);
        }
        await this.closeConnection();
      });
    });
  }

  async closeConnection(): Promise<void> {
    const generation = connectionGenerations.connectionGeneration;
    connectionGenerations.closingGeneration = generation;
    try {
      await this.parts.queue.enqueueChain;
    } catch (error) {
      log.debug('close(): pending-change chain rejected earlier — continuing close', error);
    }
    connectionGenerations.releasedGeneration = generation;
    try {
      await this.closeWorker();
      await this.closeMemory();
    } finally {
      this.endGeneration();
    }
  }

  private endGeneration(): void {
    this.parts.queue.reset();
    this.parts.persistence.reset();
    connectionGenerations.advance();
    this.parts.openHold.dropOpenLock();
  }

  private async closeWorker(): Promise<void> {
    const { connection } = this.parts;
    if (!connection.workerDb) return;
    try {
      await connection.workerDb.close();
    } catch (error) {
      log.warn('worker DB close error', error);
    }
    connection.workerDb = null;
  }

  private async closeMemory(): Promise<void> {
    const { connection, persistence } = this.parts;
    if (!connection.db) return;
    await persistence.persistNow();
    try {
      connection.db?.close();
    } catch (error) {
      log.warn('close error', error);
    }
    connection.db = null;
  }

  /** Closes the database, with the guard counting what is in it while it is open; a refusal is raised after. */
  async guardThenClose(site: string, options: CustodyOptions = {}): Promise<void> {
    const guard = () => assertNoUnsyncedWork([getAccountKey()], site, options);
    if (!this.parts.connection.isReady() || options.discardUnsyncedWork) {
      await guard();
      await this.close();
      return;
    }
    let refusal: unknown = null;
    await this.close({
      whileOpen: () =>
        guard().catch((error) => {
          refusal = error;
        }),
    });
    if (refusal) throw refusal;
  }

  /** Closes and deletes the account's stored database on both engines. */
  async deleteDatabase(options: DiscardOptions = {}): Promise<void> {
    const site = 'deleteDatabase';
    const { keys, serverKeys } = this.parts;
    const fileName = dbFilenameForEnv(getAccountKey());
    await this.refuseBesideWorkerFile(site, fileName, options);
    await this.guardThenClose(site, { ...options, removesParkedCopies: true });
    await this.wipeSlots(site, options);
    log.info('deleteDatabase: cleared in-memory DB + persisted copies');
    keys.setSessionDatabaseKey('');
    serverKeys.clear();
    if (isDesktopDbAvailable()) await deleteWorkerFiles(fileName);
  }

  /** Closes and deletes the browser-side copies only; keys and worker files stay. */
  async deleteBundledDatabase(options: DiscardOptions = {}): Promise<void> {
    const site = 'deleteBundledDatabase';
    await this.guardThenClose(site, options);
    await this.wipeSlots(site, options);
    globalThis.localStorage?.removeItem(SEED_LOADED_KEY);
    log.info('deleted persisted plaintext + encrypted blob');
  }

  /** Another window removed the account that this one has open. */
  async closeRemovedAccount(): Promise<void> {
    const { connection, keys, openHold } = this.parts;
    if (!connection.isReady() && !openHold.isHeld) return;
    databaseParts.databaseKeys.clearMemory();
    keys.setSessionDatabaseKey('');
    try {
      await this.close();
    } finally {
      openHold.dropOpenLock();
      globalThis.location?.reload();
    }
  }

  /** The count of the open in-memory database says nothing about a worker file that lies beside it. */
  private async refuseBesideWorkerFile(
    site: string,
    fileName: string,
    options: DiscardOptions,
  ): Promise<void> {
    const reason = options.discardUnsyncedWork;
    if (!this.parts.connection.db || !isDesktopDbAvailable()) return;
    if (reason === 'account-deleted' || reason === 'remote-wipe') return;
    if (!(await this.parts.removal.workerFilePresent(fileName))) return;
    log.warn(
      `${site}: a worker file lies beside the counted in-memory database — nothing is closed or deleted`,
    );
    throw new UnsyncedWorkKeptError(site, { reason: 'uncounted' });
  }

  private async wipeSlots(site: string, options: DiscardOptions): Promise<void> {
    try {
      await this.parts.removal._wipePersistedBytes(site, options);
    } catch (error) {
      if (isUnsyncedWorkKeptError(error)) throw error;
      log.warn(`${site}: a database slot could not be deleted — keeping it with its key and flags`, error);
      throw resetIncompleteError(site, 'a database slot could not be deleted');
    }
  }
}

async function deleteWorkerFiles(fileName: string): Promise<void> {
  try {
    const outcome = await deleteDesktopDbFiles(fileName, { includeParked: true });
    recordWorkerFileDeleteOutcome(fileName, outcome);
    if (outcome === 'deleted') return;
    log.warn(
      `deleteDatabase: the worker file could not be fully removed (${outcome}) — what is left stays on disk`,
    );
  } catch (error) {
    recordWorkerFileDeleteOutcome(fileName, 'live-kept');
    log.warn('deleteDatabase: worker file removal failed — what is left stays on disk', error);
  }
}
