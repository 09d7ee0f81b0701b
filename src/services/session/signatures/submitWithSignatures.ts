// Signatures drawn for a submit are stored once the submit stands. Meanwhile they are kept beside it: the session may be
// submitted when the app ends in between, and then nobody could sign it again.
import { databaseService } from '../../../database/databaseService';
import { toAssignmentStatusName } from '../../../shared/optionLabels';
import { logger } from '../../logger/logger';
import { registerStoreReset } from '../../platform/StoreResetRegistry';
import { syncService } from '../../sync/syncService';
import { recordSubmitSignatures, type SubmitSignatures } from './recordSignatures';

const KEPT_PREFIX = 'SubmitSignatures:';
const keptName = (sessionId: string) => KEPT_PREFIX + sessionId;

const log = logger.child('SubmitSignatures');
/** Their screen still has the drawings. */
const handledHere = new Set<string>();

/** `storeSubmitSignatures` is to follow. Rejects as the submit does. */
export async function submitWithSignatures(
  sessionId: string,
  signatures: SubmitSignatures,
  submit: () => Promise<void>,
): Promise<void> {
  handledHere.add(sessionId);
  const attempt = (work: Promise<void>) =>
    work.catch((error: unknown) => log.warn('could not keep signatures beside their submit', error));
  await attempt(databaseService.setLocalVariable(keptName(sessionId), JSON.stringify(signatures)));
  try {
    await submit();
  } catch (error) {
    await attempt(databaseService.deleteLocalVariable(keptName(sessionId)));
    throw error;
  }
}

/** Gives the ids of the new records. */
export async function storeSubmitSignatures(
  sessionId: string,
  signatures: SubmitSignatures,
): Promise<string[]> {
  const ids = await recordSubmitSignatures(sessionId, signatures, keptName(sessionId));
  handledHere.delete(sessionId);
  return ids;
}

/** To be called when the app has started: stores what an earlier run could not. Never rejects. */
export async function storeLeftSubmitSignatures(): Promise<void> {
  try {
    await databaseService.waitUntilReady();
    const kept = await databaseService.executeSql<{ name: string; value: string }>(
      `SELECT variable_name AS name, variable_value AS value FROM AppLocalVariable
       WHERE substr(variable_name, 1, ?) = ?`,
      [KEPT_PREFIX.length, KEPT_PREFIX],
    );
    for (const { name, value } of kept) await storeLeft(name.slice(KEPT_PREFIX.length), value);
  } catch (error) {
    log.warn('could not store the signatures of an interrupted submit', error);
  }
}

async function storeLeft(sessionId: string, value: string): Promise<void> {
  if (handledHere.has(sessionId)) return;
  const session = await databaseService.getRecordById('kvt_encounterassignment', sessionId);
  if (toAssignmentStatusName(session?.statuscode as string) !== 'Submitted') {
    await databaseService.deleteLocalVariable(keptName(sessionId));
    return;
  }
  await recordSubmitSignatures(sessionId, JSON.parse(value), keptName(sessionId));
  syncService.pushAfterMutation();
}

registerStoreReset('submitSignatures', () => handledHere.clear());
