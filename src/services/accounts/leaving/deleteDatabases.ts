// The step that deletes databases. Those proved free of unsynced work go together; each of the others goes only when the
// strict reset finds it clean. Whatever stays is reported, so that its key and its row stay too.
import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import type { DiscardReason } from '../../../database/custody/unsyncedWork';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';

export interface ResetOutcome {
  /** Of which something stayed, the refused ones included. */
  kept: string[];
  /** Kept because they hold, or may hold, unsynced work. */
  refused: string[];
}

export interface Deletion extends ResetOutcome {
  /** A delete stopped part-way, as opposed to a database that wasn't touched. */
  stoppedPartWay: boolean;
  /** What the reset failed with. */
  failure: { error: unknown } | null;
}

const log = logger.child('AuthStore');

/** Never rejects: a reset that fails counts as having kept everything. */
export async function deleteDatabases(
  keys: readonly string[],
  reset: () => Promise<ResetOutcome>,
): Promise<Deletion> {
  try {
    await markLegacyCopiesSignedOut(keys);
    const { kept, refused } = await reset();
    return { kept, refused, stoppedPartWay: kept.some((key) => !refused.includes(key)), failure: null };
  } catch (error) {
    log.warn('leaving an account: resetEnvs failed — reading it as every database kept', error);
    const isUntouched = isUnsyncedWorkKeptError(error) && !error.brevanResetIncomplete;
    return {
      kept: [...keys],
      refused: isUntouched ? [...keys] : [],
      stoppedPartWay: !isUntouched,
      failure: { error },
    };
  }
}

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
