// Opens the current account's database: on the host's encrypted worker when its file is of a usable size, else in
// memory from what the browser's slots hold. A failing open deletes nothing that may hold unsynced work.

import { dbFilenameForEnv } from '../../ground/environment/accountStorageNames';
import { getAccountKey } from '../../ground/environment/environments';
import { errorText } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { awaitCommandSnapshot } from '../../ground/platform/commandGate';
import { databaseParts } from '../base/databaseParts';
import {
  DATABASE_UNREADABLE,
  isStorageFullError,
  type OpenFailureMarkers,
  openFailure,
} from '../base/openFailures';
import { clearReportFlags } from '../base/reportFlags';
import { asRows } from '../base/resultSets';
import { noteRefusedFile } from '../base/storageWarnings';
import type { OpenAccountHold } from '../custody/accountLocks';
import { type DesktopDbFile, holdsDatabase, openDesktopDb, probeDesktopDbFile } from '../files/desktopDb';
import { isDesktopDbAvailable } from '../files/isDesktopDbAvailable';
import { rememberRemovalMark } from '../files/slots';
import { forgetWorkerFileDeleteOutcome } from '../files/workerFileOutcomes';
import { createLocalVariableTable } from '../tables/localVariables';
import type { DatabaseConnection } from './DatabaseConnection';
import { MemoryDatabaseOpener, type MemoryOpenerParts, type MemoryOpenOptions } from './MemoryDatabaseOpener';

export interface OpenOptions extends MemoryOpenOptions {
  // The account layer passes these on every platform; neither engine here reads them.
  openDbName?: string;
  openBudgetMs?: number;
  invalidateSync?: boolean;
  onOpenPhase?: (phase: string) => void;
}

const log = logger.child('DatabaseService.web');

export class DatabaseOpener {
  private readonly connection: DatabaseConnection;
  private readonly openHold: OpenAccountHold;
  private readonly memory: MemoryDatabaseOpener;

  constructor(parts: MemoryOpenerParts & { openHold: OpenAccountHold }) {
    this.connection = parts.connection;
    this.openHold = parts.openHold;
    this.memory = new MemoryDatabaseOpener(parts);
  }

  async open(options: OpenOptions): Promise<void> {
    if (this.connection.isReady()) {
      log.info('initializeFromDownload: already open, skipping');
    } else {
      await awaitCommandSnapshot();
      const accountKey = getAccountKey();
      if (!this.openHold.isHeld) await this.openHold.holdOpenLock(accountKey);
      try {
        const file = await findWorkerFile(accountKey);
        if (typeof file === 'object') {
          // Nothing here may need the browser's storage: on a full disk it does not even open.
          await this.openWorker(accountKey, file);
        } else {
          await rememberRemovalMark(accountKey);
          await this.memory.open(accountKey, options, file === 'unread');
        }
      } finally {
        if (!this.connection.isReady()) this.openHold.dropOpenLock();
      }
    }
    clearReportFlags(getAccountKey());
  }

  /** A file that does not open ends the open: nothing else may take its place. */
  private async openWorker(accountKey: string, file: DesktopDbFile): Promise<void> {
    const name = dbFilenameForEnv(accountKey);
    const key = await databaseParts.databaseKeys.getOpenKeyOrThrow();
    const worker = await openDesktopDb(name, key).catch((error: Error) => {
      throw Object.assign(error, markersOf(error));
    });
    try {
      await worker.executeSql('SELECT 1 FROM sqlite_master LIMIT 1');
    } catch (error) {
      await worker.close().catch(() => undefined);
      throw openFailure(
        `DATABASE_OPEN_FAILED: worker DB did not decrypt (${errorText(error)})`,
        markersOf(error),
      );
    }
    try {
      await createLocalVariableTable(asRows(worker));
      await worker.executeSql('PRAGMA journal_mode = WAL');
      await worker.executeSql('PRAGMA synchronous = NORMAL');
    } catch (error) {
      log.warn('worker DB steady-state setup failed (continuing):', error);
    }
    await this.connection.adoptWorker(accountKey, worker);
    forgetWorkerFileDeleteOutcome(name);
    log.info('opened the encrypted worker database', { bytes: file.sizeBytes });
  }
}

/**
 * Only a file that can be read and makes no sense speaks against the key. Anything else must not be taken for a wrong
 * PIN, nor lead to another key or a new database.
 */
function markersOf(error: unknown): OpenFailureMarkers {
  const code = String((error as { code?: unknown }).code);
  if (code === 'SQLITE_NOTADB' || code.startsWith('SQLITE_CORRUPT')) return {};
  if (isStorageFullError(error)) return noteRefusedFile('worker open', errorText(error));
  return { brevanOpenFailure: DATABASE_UNREADABLE, brevanDataPreserved: true };
}

/** "none": the account has no worker file of a usable size. "unread": it can't be told. */
async function findWorkerFile(accountKey: string): Promise<DesktopDbFile | 'none' | 'unread'> {
  if (!isDesktopDbAvailable()) return 'none';
  try {
    const file = await probeDesktopDbFile(dbFilenameForEnv(accountKey));
    return holdsDatabase(file) ? file : 'none';
  } catch (error) {
    log.warn('worker DB probe failed — falling back to the legacy open paths:', error);
    return 'unread';
  }
}
