// A device as a process of its own: the interface's whole sync engine with a database and storage that outlive it. It
// does what the test tells it, one answer for each command; being killed at any moment is a part of the test.
import './deviceGlobals';
import { PracticeDevice } from '../../practice-server/PracticeDevice';
import { accountKeyFor } from '../../src/config/environmentKeys';
import { STORAGE_KEYS } from '../../src/config/storageKeys';
import { connectDatabase, databaseParts } from '../../src/database/base/databaseParts';
import type { SqlRow, SqlTransaction } from '../../src/database/base/types';
import { databaseService } from '../../src/database/databaseService';
import type { SentTableName } from '../../src/database/tables/schema/TABLES';
import { registerDiscoveredEnvironment, setActiveAccount } from '../../src/ground/environment/environments';
import { refreshServerFeatureFlags } from '../../src/ground/flags/serverFeatureFlagService';
import { preferencesStorage } from '../../src/ground/storage/preferencesStorage';
import { secureStorage } from '../../src/ground/storage/secureStorage';
import { isExcludedStatus } from '../../src/queries/observations/exclusionStatus';
import { connectQueries, queryParts } from '../../src/queries/queryParts';
import { inTransaction, type RowFields, updateFields } from '../../src/queries/queuedWrites';
import { getRecordById } from '../../src/queries/records';
import { requireLoggedInUserId } from '../../src/queries/signedInUser';
import { expiryClaimOf } from '../../src/services/auth/identity/tokenClaims';
import { auth0Service } from '../../src/services/auth/provider/auth0Service';
import { backdatedSyncCheckpointKey } from '../../src/services/sync/backfill/backfillCheckpoint';
import { onSyncPhase } from '../../src/services/sync/cycle/syncPhases';
import { initialSyncService } from '../../src/services/sync/initial/initialSyncService';
import { runClientInitialSync } from '../../src/services/sync/initial/runClientInitialSync';
import { startPush } from '../../src/services/sync/push/startPush';
import { readDroppedClinicalDataFlag } from '../../src/services/sync/status/droppedClinicalData';
import { syncService } from '../../src/services/sync/syncService';
import { restorePhases, startRestoringPhases } from '../../src/services/targets/phases/startRestoringPhases';
import {
  appendExclusionEvent,
  EXCLUDED_OBSERVATION_STATUS,
  RESTORED_OBSERVATION_STATUS,
  replaceObservationNoteText,
  VALUE_TEXT_COLUMN,
} from '../../src/shared/observations/observationNotes';
import { connectParts } from '../../src/startup/connectParts';
import { databaseKey } from '../support/database/databaseStandIns';
import { setClockOffset } from './deviceGlobals';
import { randomNumbers } from './randomNumbers';
import type { DeviceCommands, DeviceEdit, DoneEdit } from './SyncDevice';
import { NothingFitsError, Scene } from './writers/Scene';
import { WRITER_CALLS } from './writers/writerCalls';

const { DEVICE_SERVER: serverUrl = '' } = process.env;
/**
 * Goes into the account key and finds the signed-in user's contact in open(), so a contact with
 * this address has to be in the downloaded data.
 */
const EMAIL = 'clinician@practice.example';

async function signIn(): Promise<void> {
  const person = await PracticeDevice.signIn(serverUrl);
  const environment = { initialSyncUrl: serverUrl, ...person.environment } as Parameters<
    typeof accountKeyFor
  >[0];
  const accountKey = accountKeyFor(environment, EMAIL);
  setActiveAccount(registerDiscoveredEnvironment(environment), accountKey);
  // Shared by the two functions below: after a refresh both give the new token.
  let { access_token: accessToken } = person.tokens;
  // The identity provider's client needs a browser; its tokens are the practice server's all the same.
  Object.assign(auth0Service, {
    async getAccessToken({ forceRefresh = false } = {}) {
      // The claim is in seconds and Date.now() in milliseconds of the device's own clock, so
      // moving the clock ahead makes the token expire and be refreshed. A token without the claim
      // counts as expired.
      const isExpired = (expiryClaimOf(accessToken) ?? 0) * 1000 < Date.now();
      if (forceRefresh || isExpired) ({ access_token: accessToken } = await person.refresh());
      return accessToken;
    },
    getSessionCredentials: async () => ({ accessToken, idToken: person.tokens.id_token }),
  });
  await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, accessToken);
  connectParts();
  connectDatabase({ ...databaseParts, databaseKeys: databaseKey('a database key') });
  await preferencesStorage.init();
}

/** What is deleted with a row, and the column in which it names the row. */
const CHILDREN: Readonly<Record<string, readonly [table: string, column: string]>> = {
  msemr_observation: ['msemr_observationcomponent', 'msemr_observation_id'],
  msemr_observationcomponent: ['kvt_goaltargetobservation', 'kvt_observationcomponent_id'],
};

/**
 * Carries out one edit and tells which rows it reached, and what the row held before. An edit
 * whose row or model is not on this device changes nothing and gives no rows.
 */
async function writeEdit(edit: DeviceEdit): Promise<DoneEdit> {
  const { kind, table, id, values = {}, from } = edit;
  const rows = [`${table}/${id}`];
  const known = await getRecordById(table, id);
  // An insert whose id is already here goes on below as an update with the same values. This
  // happens because RandomEdits has only two level ids for a target and picks them repeatedly.
  if (kind === 'insert' && !known) {
    const model = await getRecordById(table, from ?? '');
    if (!model) return { rows: [], seen: null };
    // The order of the spreads matters: the edit's values win over the model's, and the new id
    // over both. The model's version belongs to another row, so the copy starts with none.
    await databaseService.upsertRecord(table, id, { ...model, ...values, id, version: null });
    return { rows, seen: null };
  }
  // What a pull brings from here on is not seen any more.
  return inTransaction(async (tx) => {
    // Read in the transaction that writes, so that `seen` is the very state that the edit
    // replaces. The row found above may have changed or gone since.
    const [seen = null] = await tx.executeSql<SqlRow>(`SELECT * FROM ${table} WHERE id = ?`, [id]);
    if (!seen) return { rows: [], seen };
    if (kind === 'delete') {
      const deleted: string[] = [];
      await deleteWithChildren(tx, table, id, deleted);
      return { rows: deleted, seen };
    }
    await updateFields(tx, table as SentTableName, id, changesOf(edit, seen, values as SqlRow) as RowFields);
    return { rows, seen };
  });
}

/**
 * Turns an edit into column values. A comment and an exclusion both write the text column, so each
 * starts from the text just read instead of replacing it blindly.
 */
function changesOf({ kind, at = '' }: DeviceEdit, seen: SqlRow, values: SqlRow): SqlRow {
  const text = seen[VALUE_TEXT_COLUMN];
  if (kind === 'comment') {
    // An emptied text is stored as null, not as an empty string.
    return { [VALUE_TEXT_COLUMN]: replaceObservationNoteText(text, String(values.note ?? '')) || null };
  }
  if (kind !== 'exclusion') return values;
  const event = { reason: 'Ill', actorName: 'Ana Reyes', occurredAt: at };
  // An exclusion is a toggle: the status just read decides whether the data point is taken out or
  // brought back. Status and event come from the same answer, so they agree, as checkExclusions
  // expects.
  const isExcluded = isExcludedStatus(seen.msemr_status);
  return {
    msemr_status: isExcluded ? RESTORED_OBSERVATION_STATUS : EXCLUDED_OBSERVATION_STATUS,
    [VALUE_TEXT_COLUMN]: appendExclusionEvent(text, { ...event, kind: isExcluded ? 'restored' : 'excluded' }),
  };
}

/**
 * Works from the bottom up, within the caller's transaction: for an observation with one component
 * that has one target link, `deleted` ends as link, component, observation.
 */
async function deleteWithChildren(
  tx: SqlTransaction,
  table: string,
  id: string,
  deleted: string[],
): Promise<void> {
  // A table without children gives an empty list, so `childTable` is undefined and the recursion
  // ends.
  const [childTable, column] = CHILDREN[table] ?? [];
  if (childTable) {
    const children = await tx.executeSql<{ id: string }>(`SELECT id FROM ${childTable} WHERE ${column} = ?`, [
      id,
    ]);
    for (const child of children) await deleteWithChildren(tx, childTable, child.id, deleted);
  }
  // The queued change and the deletion share one transaction: a kill leaves both or neither.
  await tx.enqueueChange(table, id, 'delete');
  await tx.executeSql(`DELETE FROM ${table} WHERE id = ?`, [id]);
  deleted.push(`${table}/${id}`);
}

/**
 * The keys are the names that SyncDevice.call sends, and each returned value goes back as the
 * answer.
 */
const commands: DeviceCommands = {
  async open() {
    await signIn();
    // A device killed before its first download was complete builds its database again; a later
    // start opens the one it has.
    if (await initialSyncService.hasCompletedInitialSync()) await databaseService.initializeFromDownload();
    else await runClientInitialSync();
    // The practice server sends the whole history with the first build.
    await preferencesStorage.removeAsync(backdatedSyncCheckpointKey());
    await refreshServerFeatureFlags();
    const [person] = await databaseService.executeSql<{ id: string }>(
      'SELECT id FROM contact WHERE emailaddress1 = ?',
      [EMAIL],
    );
    // Needs the opened database, from which the id was just read. The id is looked up once for
    // each start and stays undefined when no contact matches.
    connectQueries({ ...queryParts, signedInUserId: () => person?.id });
    startRestoringPhases();
  },
  async edit(edits) {
    const done: DoneEdit[] = [];
    // One after the other, because later edits build on earlier ones: a new target comes first,
    // then its level, then the target's reference to that level. No transaction spans the list, so
    // a kill can leave only the first of them done.
    for (const edit of edits) done.push(await writeEdit(edit));
    return done;
  },
  writerNames: async () => Object.keys(WRITER_CALLS),
  async write({ name, seed }) {
    const call = WRITER_CALLS[name];
    if (!call) throw new Error(`There is no call of ${name}`);
    try {
      // The seed fixes the random numbers, so a call can be repeated with the same ones.
      await call(new Scene(randomNumbers(seed), requireLoggedInUserId()));
      return true;
    } catch (error) {
      // Finding no fitting row is an ordinary outcome for random calls. Other errors go on to the
      // message handler and reject the test's call.
      if (error instanceof NothingFitsError) return false;
      throw error;
    }
  },
  async push() {
    // Not awaited: the answer says that the push was asked for, not that it has arrived.
    syncService.pushAfterMutation();
  },
  async sendAll() {
    await startPush(new AbortController().signal);
  },
  async waitForSync() {
    await syncService.waitForSyncSettled();
    await restorePhases();
  },
  async sync() {
    const phases: string[] = [];
    // Subscribed before the cycle starts, so that its early phases are heard too, and ended before
    // phases are restored, so that the answer is the cycle's own last phase.
    const unsubscribe = onSyncPhase((phase) => phases.push(phase));
    await syncService.sync('manual');
    unsubscribe();
    // By itself it may follow half a second later, when a round is over.
    await restorePhases();
    return phases.at(-1) ?? 'none';
  },
  async query({ sql, params }) {
    return databaseService.executeSql(sql, params);
  },
  hasLossNotice: () => readDroppedClinicalDataFlag(),
  async clock(offsetMs) {
    setClockOffset(offsetMs);
  },
};

// The test was ended: nobody else would end its devices.
process.on('disconnect', () => process.exit());
// Commands are not queued: one that arrives while another is awaiting something starts at once,
// and answers may come in another order. The number tells SyncDevice which caller an answer
// belongs to.
process.on('message', async ({ number, name, argument }: DeviceRequest) => {
  try {
    const run = commands[name] as (argument: unknown) => Promise<unknown>;
    process.send?.({ number, answer: await run(argument) });
  } catch (error) {
    // An error is sent as text, with its stack where it has one; SyncDevice puts the device's name
    // before it and rejects the waiting call.
    process.send?.({
      number,
      error: error instanceof Error ? (error.stack ?? error.message) : String(error),
    });
  }
});

/**
 * Has to match what SyncDevice.call sends: the compiler doesn't check messages between processes.
 */
interface DeviceRequest {
  number: number;
  name: keyof DeviceCommands;
  argument: unknown;
}
