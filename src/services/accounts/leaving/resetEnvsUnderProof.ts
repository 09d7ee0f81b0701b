// Deletes the databases of accounts that are being signed out. Those proved free of unsynced work go together; each of the
// others goes only when the strict reset finds it clean.
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import type { DiscardReason } from '../../../database/custody/unsyncedWork';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';

export interface ResetOutcome {
  /** Of which something stayed, the refused ones included. */
  kept: string[];
  /** Kept because they hold, or may hold, unsynced work. */
  refused: string[];
}

const log = logger.child('AuthStore');

export async function resetEnvsUnderProof(
  keys: readonly string[],
  unprovenKeys: ReadonlySet<string>,
  discardUnsyncedWork: DiscardReason,
): Promise<ResetOutcome> {
  const provenKeys = keys.filter((key) => !unprovenKeys.has(key));
  const kept = new Set(await initialSyncService.resetEnvs(provenKeys, { discardUnsyncedWork }));
  const refused: string[] = [];
  for (const key of keys) {
    if (!unprovenKeys.has(key)) continue;
    try {
      for (const keptKey of await initialSyncService.resetEnvs([key])) kept.add(keptKey);
    } catch (error) {
      if (!isUnsyncedWorkKeptError(error)) throw error;
      kept.add(key);
      if (error.brevanResetIncomplete) {
        log.warn(
          'a database no check covered stopped part-way through its delete — what is left is kept',
          error,
        );
      } else {
        log.warn('a database no check covered could not be proved free of unsynced work — kept', error);
        refused.push(key);
      }
    }
  }
  return { kept: [...kept], refused };
}
