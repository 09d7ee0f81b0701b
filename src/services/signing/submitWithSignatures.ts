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
  /** The times and the note that were signed; missing where they couldn't be read. */
  readonly contents?: string;
  readonly startedAtMs: number;
  /** Set once the submit has failed as far as this device can tell. */
  readonly failedAtMs?: number;
}

const log = logger.child('SubmitSignatures');
/** Sessions that were submitted from a page that is still open: it has the drawings, and stores them itself. */
const openPages = new Set<string>();
const inOrder = createSerialQueue();

/** `storeSubmitSignatures` is to follow, and `leaveSubmitSignatures` when the page has closed. Rejects as `submit` does. */
export async function submitWithSignatures(
  sessionId: string,
  signatures: DrawnSignatures,
  submit: () => Promise<void>,
): Promise<void> {
  openPages.add(sessionId);
  const startedAtMs = presentTime().getTime();
  const { connectionGeneration } = databaseService;
  const contents = await readContents(sessionId).catch(() => undefined);
  const kept: KeptSignatures = { signatures, contents, startedAtMs };
  await keep(sessionId, kept);
  try {
    await submit();
  } catch (error) {
    // By now the database of another account may be open: signatures never get there.
    if (databaseService.connectionGeneration === connectionGeneration) {
      await keep(sessionId, { ...kept, failedAtMs: presentTime().getTime() });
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
export const storeSubmitSignatures = (sessionId: string, signatures: DrawnSignatures): Promise<string[]> =>
  recordSubmitSignatures(sessionId, signatures, keptName(sessionId));

/** To be called when the session's signing page has closed. */
export function leaveSubmitSignatures(sessionId: string): void {
  openPages.delete(sessionId);
}

/** The kept signatures that count as not sent yet. They have no records of their own: each names its session. */
export function listKeptSignatures(): Promise<QueuedChange[]> {
  return databaseService.executeSql<QueuedChange>(
    `SELECT '' AS id, 'kvt_attestation' AS tableName, substr(variable_name, ?) AS recordId, 0 AS attempts,
       strftime('%Y-%m-%dT%H:%M:%SZ', (variable_value ->> 'startedAtMs') / 1000, 'unixepoch') AS createdAt
     FROM ${KEPT_SIGNATURES}`,
    [KEPT_SIGNATURES_PREFIX.length + 1],
  );
}

/**
 * Stores the signatures of interrupted submits whose session turns out submitted. To be called after each sync: unless that
 * failed, it has told what became of the session. Never rejects.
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
  if (openPages.has(sessionId)) return;
  const kept: KeptSignatures = JSON.parse(value);
  const session = await getRecordById('kvt_encounterassignment', sessionId);
  const isSubmitted = toAssignmentStatusName(session?.statuscode as string) === 'Submitted';
  // The server may have taken the session all the same: a later sync will tell.
  if (session && !isSubmitted && (kept.failedAtMs || hasSyncFailed)) return;
  // Another device may have submitted the session with another note or other times after this one ended.
  const isOther = kept.contents !== undefined && kept.contents !== (await readContents(sessionId));
  // The server holds the signed note, not what was edited here after a submit that got no answer. Once it has refused that
  // edit, the signed note stands here again.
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
  // The time of a submit is stored in whole seconds.
  return submittedAtMs > startedAtMs - 1_000 && submittedAtMs <= failedAtMs;
}

registerStoreReset('submitSignatures', () => openPages.clear());
