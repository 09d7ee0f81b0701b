// The one object through which the interface opens, reads, writes and closes the local database of the open
// account. Each operation lives with its job; this class puts the jobs together and names what others may call.

import { dbFilenameForEnv } from '../ground/environment/accountStorageNames';
import { getAccountKey } from '../ground/environment/environments';
import { logger } from '../ground/logger/logger';
import { connectionGenerations } from './base/connectionGeneration';
import { asResultSets } from './base/resultSets';
import type { LockingSqlExecutor, ResultSetConnection } from './base/types';
import { WriteLock } from './base/WriteLock';
import { DatabaseCloser } from './connection/DatabaseCloser';
import { DatabaseConnection } from './connection/DatabaseConnection';
import { DatabaseOpener, type OpenOptions } from './connection/DatabaseOpener';
import { DatabasePersistence } from './connection/DatabasePersistence';
import { FreshWorkerDatabase } from './connection/FreshWorkerDatabase';
import { LogCopies } from './connection/LogCopies';
import { PlannerStatistics } from './connection/PlannerStatistics';
import { reopenAfterWorkerLoss } from './connection/reopenAfterWorkerLoss';
import { runSchemaMigrations } from './connection/runSchemaMigrations';
import { Statements } from './connection/Statements';
import { OpenAccountHold, onAccountRemovedElsewhere } from './custody/accountLocks';
import { LegacySlots } from './custody/LegacySlots';
import { type OldCopyHandle, openOldCopy } from './custody/oldCopySession';
import { SlotRemoval } from './custody/SlotRemoval';
import { StoredSlotCounter } from './custody/StoredSlotCounter';
import { countDatabaseUnsyncedWork } from './custody/unsyncedWork';
import { SealKeys } from './files/SealKeys';
import { ServerImageKeys } from './files/ServerImageKeys';
import { onWorkerLost } from './files/workerPort';
import { PendingChangesQueue } from './queue/PendingChangesQueue';
import { LocalVariables } from './tables/localVariables';

const log = logger.child('DatabaseService.web');

/** An operation of one of the parts, as an operation of the service. */
function bound<Part extends object, Name extends keyof Part>(part: Part, name: Name): Part[Name] {
  // A method taken off its object loses its this, so it is bound to the part once, when the
  // service is built. The result can be handed around on its own, and the cast gives back the
  // signature, type parameters included.
  return (part[name] as (...args: unknown[]) => unknown).bind(part) as Part[Name];
}

/**
 * The parts share one connection, one write lock and one set of keys, all made here. Fields are
 * set from top to bottom, so a part must stand above whatever is built from it, and the parts
 * above the bound operations.
 */
export class DatabaseService implements LockingSqlExecutor {
  private readonly connection = new DatabaseConnection();
  private readonly lock = new WriteLock();
  private readonly openHold = new OpenAccountHold();
  private readonly keys = new SealKeys();
  private readonly serverKeys = new ServerImageKeys(this.keys);
  private readonly persistence = new DatabasePersistence(this.connection, this.lock, this.keys);
  /**
   * Takes the service itself while it is still being built: executeSql and the others are assigned
   * further down, so nothing may be run through it before construction ends. The queue and the
   * statements need each other, and the service is the link that closes the circle.
   */
  private readonly queue: PendingChangesQueue = new PendingChangesQueue(this);
  private readonly statements: Statements = new Statements(
    this.connection,
    this.lock,
    this.persistence,
    this.queue,
  );
  private readonly variables: LocalVariables = new LocalVariables(this);
  private readonly counter = new StoredSlotCounter(this.keys);
  private readonly legacy = new LegacySlots(this.counter);
  private readonly removal = new SlotRemoval(this.counter, this.legacy);
  /**
   * The opener and the closer get the same instances, so that what one opens and holds is what the
   * other closes and lets go. The lock is not passed on by itself.
   */
  private readonly parts = {
    connection: this.connection,
    openHold: this.openHold,
    keys: this.keys,
    serverKeys: this.serverKeys,
    persistence: this.persistence,
    queue: this.queue,
    counter: this.counter,
    legacy: this.legacy,
    removal: this.removal,
  };
  private readonly opener = new DatabaseOpener(this.parts);
  private readonly closer = new DatabaseCloser(this.parts);
  private readonly fresh = new FreshWorkerDatabase(this.connection);
  private readonly planner = new PlannerStatistics(this.connection);
  private readonly logCopies = new LogCopies(this.connection);

  // --- Opening ----------------------------------------------------------------------------------

  /** Opens the current account's database, unless it is open, and brings its schema up to date. */
  async initializeFromDownload(options: OpenOptions | boolean = {}): Promise<void> {
    // Comes before the open, which would otherwise find a database open and leave another
    // account's in place.
    await this.leaveOtherAccount();
    // A bare boolean is short for the one option: true becomes { allowDeleteOnFailure: true }.
    await this.opener.open(typeof options === 'boolean' ? { allowDeleteOnFailure: options } : options);
    await this._runMigrations();
  }

  /**
   * For a database that is about to be filled by a sync. Unlike initializeFromDownload it runs no
   * migrations itself, and finalizeBulkLoad is called once the rows are in.
   */
  async initializeFreshForClientSync(): Promise<void> {
    await this.leaveOtherAccount();
    await this.fresh.initializeFreshForClientSync();
  }

  /** A database that was left open must never pass for the current account's. */
  private async leaveOtherAccount(): Promise<void> {
    // With account A open and B current, the keys differ and A is closed. With none open, or with
    // B open already, nothing happens.
    const openAccount = this.openAccountKey();
    if (openAccount === null || openAccount === getAccountKey()) return;
    log.warn("another account's database was still open — closing it first");
    // Awaited, so that writes still waiting are stored with their own account before the next
    // database opens. If closing fails, so does the open.
    await this.close();
  }

  /** Whose database is open; null when none is. */
  openAccountKey(): string | null {
    // Readiness is asked first, so whatever openedFor holds counts only while the database is
    // open.
    return this.isReady() ? this.connection.openedFor : null;
  }

  readonly isReady = bound(this.connection, 'isReady');
  readonly subscribeReady = bound(this.connection, 'subscribeReady');
  readonly waitUntilReady = bound(this.connection, 'waitUntilReady');
  readonly finalizeBulkLoad = bound(this.fresh, 'finalizeBulkLoad');

  /** The file of the current account in the host's database directory. For callers outside this program, and for tests. */
  workerDbName(): string {
    // Goes by the current account, not by the open one. The two can differ between a switch of
    // accounts and the next open.
    return dbFilenameForEnv(getAccountKey());
  }

  /** A failed migration never stops the open: the next one goes on where this one stopped. */
  private async _runMigrations(): Promise<void> {
    // Without a ready database there is nothing to migrate, and nothing to persist either.
    if (!this.isReady()) return;
    await this.lock.withWriteLock(async () => {
      try {
        // The lock is already held here. The locking executeSql would wait for it to be released,
        // which cannot happen before this callback ends.
        const unlocked = { executeSql: this.executeSqlUnlocked };
        const applied = await runSchemaMigrations(asResultSets(unlocked));
        if (applied) log.info(`migrations applied ${applied.from} → ${applied.to}`);
      } catch (error) {
        log.warn('migrations failed (non-fatal — retried on the next open):', error);
      }
    });
    // Runs after the lock is released and whatever the outcome, so that the steps which did
    // succeed before a failure are stored too.
    await this.persistNow();
  }

  // --- Statements -------------------------------------------------------------------------------

  readonly executeSql = bound(this.statements, 'executeSql');
  /**
   * For callers that already hold the write lock, as the migrations above do. Called without it, a
   * write could land in the middle of someone else's transaction.
   */
  readonly executeSqlUnlocked = bound(this.statements, 'executeSqlUnlocked');
  /**
   * The callback must write through the tx it is given. A write through the service would wait for
   * this same transaction to end, and neither would go on. If the callback throws, its rows and
   * its queue entries are undone together, while reads from outside do not wait for it.
   */
  readonly transaction = bound(this.statements, 'transaction');
  /**
   * The statements take effect together or not at all. On a closed database the call resolves
   * without doing anything, so a resolved promise alone does not prove a write.
   */
  readonly executeBatch = bound(this.statements, 'executeBatch');
  readonly writeColumnarRows = bound(this.statements, 'writeColumnarRows');
  /**
   * Takes a function that is asked for the next batch until it returns null. After a failure no
   * more are asked for, and the call rejects only when none is under way.
   */
  readonly writeColumnarBatches = bound(this.statements, 'writeColumnarBatches');
  /**
   * Resolves to the function that releases the lock. The caller must call it on every path,
   * failures included, or later writes wait for good.
   */
  readonly acquireWriteLock = bound(this.lock, 'acquireWriteLock');
  /** Runs under the write lock: no other write comes in between. */
  readonly readUnderWriteLock = bound(this.lock, 'withCurrentConnection');

  /** For callers that read result sets. */
  async getDatabase(): Promise<ResultSetConnection & { close(): Promise<void> }> {
    // The object is new at each call but the database behind it is shared: its close closes the
    // database for everyone, not just this handle.
    return { ...asResultSets(this), close: () => this.close() };
  }

  readonly ensureAppSessionsTable = bound(this.variables, 'ensureAppSessionsTable');
  readonly getLocalVariable = bound(this.variables, 'getLocalVariable');
  readonly setLocalVariable = bound(this.variables, 'setLocalVariable');
  readonly deleteLocalVariable = bound(this.variables, 'deleteLocalVariable');
  /**
   * Gives an empty text once the remembered session is no longer in progress. Given a
   * practitioner, it can also find one that was started elsewhere.
   */
  readonly getInProgressSessionId = bound(this.variables, 'getInProgressSessionId');
  readonly setInProgressSessionId = bound(this.variables, 'setInProgressSessionId');
  /**
   * Forgets the session only if it is the one named, so a late call for an earlier session does no
   * harm.
   */
  readonly clearInProgressSessionId = bound(this.variables, 'clearInProgressSessionId');

  readonly copyLogAfter = bound(this.logCopies, 'copyLogAfter');
  readonly ensurePlannerStatistics = bound(this.planner, 'ensurePlannerStatistics');
  readonly refreshPlannerStatistics = bound(this.planner, 'refreshPlannerStatistics');
  readonly runPostSyncPlannerMaintenance = bound(this.planner, 'runPostSyncPlannerMaintenance');

  // --- Pending changes --------------------------------------------------------------------------

  readonly ensurePendingChangesTable = bound(this.queue, 'ensurePendingChangesTable');
  /**
   * May be left unawaited, as closing waits for it. Inside a transaction use the one on tx, so
   * that the entry is undone with the row it speaks of.
   */
  readonly enqueueChange = bound(this.queue, 'enqueueChange');
  readonly settleQueuedWrites = bound(this.queue, 'settleQueuedWrites');
  readonly getPendingChanges = bound(this.queue, 'getPendingChanges');
  readonly getUnsentSinceOpening = bound(this.queue, 'getUnsentSinceOpening');
  readonly getPendingChangeCount = bound(this.queue, 'getPendingChangeCount');
  readonly getPendingChangeStats = bound(this.queue, 'getPendingChangeStats');
  /**
   * The operations taken from queue.pushed are bound to that object, not to the queue, so it must
   * exist as soon as the queue is constructed.
   */
  readonly claimPendingChange = bound(this.queue.pushed, 'claimPendingChange');
  readonly claimPendingChanges = bound(this.queue.pushed, 'claimPendingChanges');
  readonly recordSentRow = bound(this.queue.pushed, 'recordSentRow');
  readonly recordSentValues = bound(this.queue.pushed, 'recordSentValues');
  readonly removePendingChange = bound(this.queue.pushed, 'removePendingChange');
  readonly removePendingChanges = bound(this.queue.pushed, 'removePendingChanges');
  readonly incrementPendingAttempt = bound(this.queue.pushed, 'incrementPendingAttempt');
  readonly getDirtyFieldsMap = bound(this.queue, 'getDirtyFieldsMap');
  readonly getConflictBase = bound(this.queue, 'getConflictBase');
  readonly hasPendingObservationChangesForSession = bound(
    this.queue,
    'hasPendingObservationChangesForSession',
  );
  readonly getPendingClinicalDescendants = bound(this.queue, 'getPendingClinicalDescendants');
  readonly getEncounterAssignmentIdsWithPendingSync = bound(
    this.queue,
    'getEncounterAssignmentIdsWithPendingSync',
  );
  readonly getEncounterAssignmentIdsNotYetOnServer = bound(
    this.queue,
    'getEncounterAssignmentIdsNotYetOnServer',
  );
  readonly updateRecordFields = bound(this.queue, 'updateRecordFields');
  // Only tests change rows through these three. The program writes through `queries/queuedWrites.ts`.
  readonly updateRecord = bound(this.queue, 'updateRecord');
  readonly upsertRecord = bound(this.queue, 'upsertRecord');
  readonly upsertRecords = bound(this.queue, 'upsertRecords');

  // --- Sealing and persisting the in-memory database --------------------------------------------

  /** The key that seals the in-memory database; an empty text forgets it. */
  setSessionDatabaseKey(key: string): void {
    // The key is set first, whether or not a database is open; with the two conditions swapped, a
    // key given before opening would be lost. Setting 'k1' twice schedules one new sealing at
    // most, since the second call reports no change. Forgetting the key reports none either, so
    // the image stays as it was stored.
    if (this.keys.setSessionDatabaseKey(key) && this.connection.db) this.persistence.schedulePersist();
  }

  readonly persistNow = bound(this.persistence, 'persistNow');
  readonly setEnvServerDatabaseKey = bound(this.serverKeys, 'setEnvServerDatabaseKey');
  readonly clearEnvServerDatabaseKey = bound(this.serverKeys, 'clearEnvServerDatabaseKey');

  /** "absent" when there is no old copy, null when this session cannot open it. */
  openLegacySlotForOldCopyPush(): Promise<OldCopyHandle | 'absent' | null> {
    return openOldCopy(this.keys);
  }

  // --- Closing and deleting ---------------------------------------------------------------------

  get connectionGeneration(): number {
    // A getter, because the number changes while the service lives; a field would keep the one
    // from construction.
    return connectionGenerations.connectionGeneration;
  }

  /**
   * Lets writes that are already waiting finish and stores them. Meanwhile new data writes are
   * refused, but reads still work, so whileOpen can count what is there.
   */
  readonly close = bound(this.closer, 'close');
  /**
   * Changes the generation at once, so waiting work is cancelled instead of finished. Use close
   * where that work must be kept.
   */
  readonly closeConnection = bound(this.closer, 'closeConnection');
  readonly deleteDatabase = bound(this.closer, 'deleteDatabase');
  readonly deleteBundledDatabase = bound(this.closer, 'deleteBundledDatabase');
  readonly closeRemovedAccount = bound(this.closer, 'closeRemovedAccount');

  /**
   * Inside the arrow the name means the imported function, not this field, so it does not call
   * itself.
   */
  readonly reopenAfterWorkerLoss = (): Promise<void> => reopenAfterWorkerLoss(this, this.connection);

  // --- Slots and custody ------------------------------------------------------------------------

  /** The unsynced work in the open database, or null when it is not that account's. */
  async countUnsyncedWorkInFile(accountKey: string): Promise<number | null> {
    // Null means not counted and must not be read as 0: with one account open, asking for another
    // gives null however much work that one has waiting.
    return this.openAccountKey() === accountKey ? countDatabaseUnsyncedWork(this) : null;
  }

  readonly countStoredSlotOrNoKey = bound(this.counter, 'countStoredSlotOrNoKey');
  readonly holdsOnlyLegacyCopy = bound(this.legacy, 'holdsOnlyLegacyCopy');
  readonly readLegacyPlainSlotForCopy = bound(this.legacy, 'readLegacyPlainSlotForCopy');
  readonly noteLegacyPlainSlotCopySent = bound(this.legacy, 'noteLegacyPlainSlotCopySent');
  readonly deleteLegacyPlainSlotIfClean = bound(this.legacy, 'deleteLegacyPlainSlotIfClean');
  readonly deleteAccountNamedSlotsIfClean = bound(this.removal, 'deleteAccountNamedSlotsIfClean');

  readonly isAccountOpenElsewhere = bound(this.openHold, 'isAccountOpenElsewhere');
}

/**
 * Made when the module loads, without opening anything. The two handlers below act on this same
 * instance.
 */
export const databaseService = new DatabaseService();

// Nobody awaits this handler, so a failure is caught and logged here instead of ending as an
// unhandled rejection.
onAccountRemovedElsewhere(() => {
  databaseService.closeRemovedAccount().catch((error) => {
    log.warn('closing an account removed elsewhere failed', error);
  });
});
// The reopening also starts from an event and not from a caller, so the log is the one place where
// its failure shows.
onWorkerLost(() => {
  databaseService.reopenAfterWorkerLoss().catch((error) => {
    log.warn('the database did not open again after its worker had ended', error);
  });
});
