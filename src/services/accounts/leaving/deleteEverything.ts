// The step that deletes databases when everybody leaves: also those of no account go, which earlier versions left behind.
// What isn't proved free of unsynced work stays, with its key.

import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { classifyUnsyncedWork } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { closeDatabase } from './closeAccount';
import { type Deletion, deleteDatabases, resetEnvsUnderProof } from './deleteDatabases';

export interface FullDeletion extends Deletion {
  /** The open account's database, or part of it, stays. */
  openKept: boolean;
  /** As `kept`, with both keys of the open account when it stays. */
  keptKeys: string[];
}

export interface FullDeletionRequest {
  envKeys: readonly string[];
  /** Nothing goes on the user's word alone. */
  keepUnproven: boolean;
  unprovenKeys: ReadonlySet<string>;
}

type OpenDatabase = 'gone' | 'kept' | 'part-way';

const SIGN_OUT_CONFIRMED = { discardUnsyncedWork: 'sign-out-confirmed' } as const;

const log = logger.child('AuthStore');

/** Rejects when a delete fails that nothing may keep. */
export async function deleteEverything({
  envKeys,
  keepUnproven,
  unprovenKeys,
}: FullDeletionRequest): Promise<FullDeletion> {
  const open = await deleteOpenDatabase(keepUnproven);
  const deletion = await deleteDatabases(envKeys, async () =>
    keepUnproven
      ? { kept: await initialSyncService.resetEnvs(envKeys), refused: [] }
      : resetEnvsUnderProof(envKeys, unprovenKeys, SIGN_OUT_CONFIRMED.discardUnsyncedWork),
  );
  const openKeys = [getAccountKey(), getEnvironmentName()];
  const openKept =
    open !== 'gone' || deletion.failure !== null || openKeys.some((key) => deletion.kept.includes(key));
  return {
    ...deletion,
    stoppedPartWay: deletion.stoppedPartWay || open === 'part-way',
    openKept,
    keptKeys: openKept ? [...new Set([...deletion.kept, ...openKeys])] : deletion.kept,
  };
}

async function deleteOpenDatabase(keepUnproven: boolean): Promise<OpenDatabase> {
  const options = keepUnproven && !(await closeProvenClean()) ? {} : SIGN_OUT_CONFIRMED;
  const deletes: [name: string, run: () => Promise<unknown>][] = [
    ['deleteBundledDatabase', () => databaseService.deleteBundledDatabase(options)],
    ['deleteDatabase', () => databaseService.deleteDatabase(options)],
    ['initialSyncService.reset', () => initialSyncService.reset(options)],
  ];
  let outcome: OpenDatabase = 'gone';
  for (const [name, run] of deletes) {
    try {
      if ((await run()) === 'kept') outcome = 'part-way';
    } catch (error) {
      if (!keepUnproven || !isUnsyncedWorkKeptError(error)) throw error;
      const isPartWay = error.brevanResetIncomplete;
      if (isPartWay || outcome === 'gone') outcome = isPartWay ? 'part-way' : 'kept';
      const what = isPartWay ? 'stopped part-way' : 'kept a database it could not prove clean';
      log.note(`logout: ${name} ${what} (no override: a kept-data stop or an unconfirmed copy)`, error);
    }
  }
  return outcome;
}

/** Whether nothing unsynced was in the database when it was closed: afterwards nobody can count it any more. */
async function closeProvenClean(): Promise<boolean> {
  if (!databaseService.isReady()) return false;
  let isClean = false;
  const isClosed = await closeDatabase(async () => {
    isClean = (await classifyUnsyncedWork(getAccountKey(), { removesParkedCopies: true })) === 'clean';
  });
  return isClosed && isClean;
}
