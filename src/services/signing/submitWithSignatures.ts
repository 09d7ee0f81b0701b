// Signatures drawn for a submit are stored once the submit stands. Until then they are kept beside it: the session may be
// submitted although the app ended in between or no answer came, and then nobody could sign it again.
import { KEPT_SIGNATURES, KEPT_SIGNATURES_PREFIX } from '../../database/custody/unsyncedWork';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { presentTime } from '../../ground/platform/serverClock';
import { getSessionPendingChangeIds } from '../../queries/pendingChangeReads';
import { getRecordById } from '../../queries/records';
import { getObservationDataForEncounters } from '../../queries/sessions/sessionDataState';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import { collapseWhitespace } from '../../shared/observations/observationNotes';
import { toAssignmentStatusName } from '../../shared/text/optionLabels';
import { parseUtcMs, toIsoUtc } from '../../shared/time/dates';
import { tellOfWorkSentApart } from '../sync/countUnsyncedWork';
import type { QueuedChange } from '../sync/status/pendingChangeTexts';
import { syncService } from '../sync/syncService';
import { type DrawnSignatures, recordSubmitSignatures } from './recordSignatures';

const keptName = (sessionId: string) => KEPT_SIGNATURES_PREFIX + sessionId;

interface KeptSignatures {
  readonly signatures: DrawnSignatures;
  /** What was signed; missing where that couldn't be read. */
  readonly contents?: string;
  readonly startedAtMs: number;
  /** Set once the submit has failed as far as this device can tell. */
  readonly failedAtMs?: number;
}

const log = logger.child('SubmitSignatures');
/** Their screen still has the drawings. */
const handledHere = new Set<string>();
const inOrder = createSerialQueue();

/** `storeSubmitSignatures` or `leaveSubmitSignatures` is to follow. Rejects as the submit does. */
export async function submitWithSignatures(
  sessionId: string,
  signatures: DrawnSignatures,
  submit: () => Promise<void>,
): Promise<void> {
  handledHere.add(sessionId);
  const startedAtMs = presentTime().getTime();
  const { connectionGeneration } = databaseService;
  const contents = await readContents(sessionId).catch(() => undefined);
  await keep(sessionId, { signatures, contents, startedAtMs });
  try {
    await submit();
  } catch (error) {
    // By now the database of another account may be open: signatures never get there.
    if (databaseService.connectionGeneration === connectionGeneration) {
      await keep(sessionId, { signatures, contents, startedAtMs, failedAtMs: presentTime().getTime() });
    }
    throw error;
  }
}

/** Times and note, to be compared: the server may keep white space in another form, and times without their seconds. */
async function readContents(sessionId: string): Promise<string> {
  const session = await getRecordById('kvt_encounterassignment', sessionId);
  const times = [session?.kvt_periodstart, session?.kvt_periodend].map((time) =>
    toIsoUtc(time as string | null)?.slice(0, 'yyyy-MM-ddTHH:mm'.length),
  );
  const found = await getObservationDataForEncounters([sessionId], []);
  return collapseWhitespace([...times, found.get(sessionId)?.narrativeText].join(' '));
}

async function keep(sessionId: string, kept: KeptSignatures): Promise<void> {
  try {
    await databaseService.setLocalVariable(keptName(sessionId), JSON.stringify(kept));
  } catch (error) {
    log.warn('could not keep signatures beside their submit', error);
  }
}

/** Gives the ids of the new records. */
export async function storeSubmitSignatures(
  sessionId: string,
  signatures: DrawnSignatures,
): Promise<string[]> {
  const ids = await recordSubmitSignatures(sessionId, signatures, keptName(sessionId));
  handledHere.delete(sessionId);
  return ids;
}

/** The drawings are gone from the screen. */
export function leaveSubmitSignatures(sessionId: string): void {
  handledHere.delete(sessionId);
}

/** Those that count as not sent yet. They have no records of their own: each names its session. */
export function listKeptSignatures(): Promise<QueuedChange[]> {
  return databaseService.executeSql<QueuedChange>(
    `SELECT '' AS id, 'kvt_attestation' AS tableName, substr(variable_name, ?) AS recordId, 0 AS attempts,
       strftime('%Y-%m-%dT%H:%M:%SZ', (variable_value ->> 'startedAtMs') / 1000, 'unixepoch') AS createdAt
     FROM ${KEPT_SIGNATURES}`,
    [KEPT_SIGNATURES_PREFIX.length + 1],
  );
}

/**
 * To be called after each sync, which tells what became of the session unless it failed: stores what no screen can any more.
 * Never rejects.
 */
export const storeLeftSubmitSignatures = ({ hasSyncFailed = false } = {}): Promise<void> =>
  inOrder(() => storeAllLeft(hasSyncFailed));

async function storeAllLeft(hasSyncFailed: boolean): Promise<void> {
  try {
    await databaseService.waitUntilReady();
    const kept = await databaseService.executeSql<{ name: string; value: string }>(
      `SELECT variable_name AS name, variable_value AS value FROM AppLocalVariable
       WHERE substr(variable_name, 1, ?) = ?`,
      [KEPT_SIGNATURES_PREFIX.length, KEPT_SIGNATURES_PREFIX],
    );
    for (const { name, value } of kept) {
      await storeLeft(name.slice(KEPT_SIGNATURES_PREFIX.length), value, hasSyncFailed);
    }
  } catch (error) {
    log.warn('could not store the signatures of an interrupted submit', error);
  }
}

async function storeLeft(sessionId: string, value: string, hasSyncFailed: boolean): Promise<void> {
  if (handledHere.has(sessionId)) return;
  const kept: KeptSignatures = JSON.parse(value);
  const session = await getRecordById('kvt_encounterassignment', sessionId);
  const isSubmitted = toAssignmentStatusName(session?.statuscode as string) === 'Submitted';
  // The server may have taken it all the same: a sync will tell.
  if (session && !isSubmitted && (kept.failedAtMs || hasSyncFailed)) return;
  // Another device may have submitted the session with another note or other times after this one ended.
  const { contents = null } = kept;
  const isOther = contents !== null && contents !== (await readContents(sessionId));
  // What was changed here after a submit that got no answer isn't what the server holds: its refusal brings that back.
  if (isOther && isSubmitted && (await getSessionPendingChangeIds(sessionId)).length > 0) return;
  if (!isSubmitted || isOther || !isThatSubmit(kept, session?.kvt_submittedon as string | null)) {
    await databaseService.deleteLocalVariable(keptName(sessionId));
    tellOfWorkSentApart();
    return;
  }
  await recordSubmitSignatures(sessionId, kept.signatures, keptName(sessionId));
  syncService.pushAfterMutation();
}

/** After a failure somebody may have submitted the session anew, with signatures of its own. */
function isThatSubmit({ startedAtMs, failedAtMs }: KeptSignatures, submittedOn: string | null): boolean {
  if (!failedAtMs) return true;
  const submittedAtMs = parseUtcMs(submittedOn);
  // Stored in whole seconds.
  return submittedAtMs > startedAtMs - 1_000 && submittedAtMs <= failedAtMs;
}

registerStoreReset('submitSignatures', () => handledHere.clear());
