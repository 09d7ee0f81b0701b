// Deletes the databases at a sign-out of the whole device. What isn't proved free of unsynced work stays, with its key.

import { isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { classifyUnsyncedWork } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { openMarkersOf } from '../opening/openFailureOf';
import { resetEnvsUnderProof } from './resetEnvsUnderProof';

export interface FilesTeardown {
  /** The open account's database, or part of it, stays. */
  activeKept: boolean;
  /** Environment and account keys of which something stays. */
  keptKeys: string[];
  /** Those that the reset itself kept. */
  filesKept: string[];
  /** A delete stopped part-way, as opposed to a database that wasn't touched. */
  stoppedPartWay: boolean;
}

export interface FilesTeardownRequest {
  envKeys: readonly string[];
  keepUnproven: boolean;
  unprovenKeys: ReadonlySet<string>;
}

const SIGN_OUT_CONFIRMED = { discardUnsyncedWork: 'sign-out-confirmed' } as const;

const log = logger.child('AuthStore');

/** Rejects when a delete fails that nothing may keep. */
export async function tearDownFiles(request: FilesTeardownRequest): Promise<FilesTeardown> {
  const { envKeys, keepUnproven } = request;
  const options = keepUnproven && !(await closeProvenClean()) ? {} : SIGN_OUT_CONFIRMED;
  const teardown: FilesTeardown = { activeKept: false, keptKeys: [], filesKept: [], stoppedPartWay: false };

  await markLegacyCopiesSignedOut(envKeys);
  const deletes: [name: string, run: () => Promise<unknown>][] = [
    ['deleteBundledDatabase', () => databaseService.deleteBundledDatabase(options)],
    ['deleteDatabase', () => databaseService.deleteDatabase(options)],
    ['initialSyncService.reset', () => initialSyncService.reset(options)],
  ];
  for (const [name, run] of deletes) {
    try {
      if ((await run()) === 'kept') Object.assign(teardown, { activeKept: true, stoppedPartWay: true });
    } catch (error) {
      if (!keepUnproven || !isUnsyncedWorkKeptError(error)) throw error;
      noteKeptDatabase(teardown, name, error);
    }
  }
  await resetScope(teardown, request);

  const activeKeys = [getAccountKey(), getEnvironmentName()];
  if (activeKeys.some((key) => teardown.keptKeys.includes(key))) teardown.activeKept = true;
  teardown.filesKept = [...teardown.keptKeys];
  if (teardown.activeKept) teardown.keptKeys = [...new Set([...teardown.keptKeys, ...activeKeys])];
  return teardown;
}

/** Closes the database, and tells whether nothing unsynced was in it: once it is closed nobody can count it any more. */
async function closeProvenClean(): Promise<boolean> {
  if (!databaseService.isReady()) return false;
  let isClean = false;
  try {
    await databaseService.close({
      whileOpen: async () => {
        isClean = (await classifyUnsyncedWork(getAccountKey(), { removesParkedCopies: true })) === 'clean';
      },
    });
    return isClean;
  } catch (error) {
    log.warn('logout: closing the database before its deletion failed', error);
    return false;
  }
}

function noteKeptDatabase(teardown: FilesTeardown, step: string, error: unknown): void {
  teardown.activeKept = true;
  const why = '(no override: a kept-data stop or an unconfirmed copy)';
  if (openMarkersOf(error).brevanResetIncomplete) {
    teardown.stoppedPartWay = true;
    log.note(`logout: ${step} stopped part-way; what is left stays on the device ${why}`, error);
  } else {
    log.note(`logout: ${step} kept a database it could not prove clean ${why}`, error);
  }
}

/** A reset that fails as a whole counts as having kept everything. */
async function resetScope(
  teardown: FilesTeardown,
  { envKeys, keepUnproven, unprovenKeys }: FilesTeardownRequest,
): Promise<void> {
  try {
    const { kept, refused } = keepUnproven
      ? { kept: await initialSyncService.resetEnvs(envKeys), refused: [] }
      : await resetEnvsUnderProof(envKeys, unprovenKeys, SIGN_OUT_CONFIRMED.discardUnsyncedWork);
    teardown.keptKeys = [...kept];
    if (kept.some((key) => !refused.includes(key))) teardown.stoppedPartWay = true;
  } catch (error) {
    log.warn('logout: resetEnvs failed', error);
    teardown.activeKept = true;
    teardown.keptKeys = [...envKeys];
    if (!isUnsyncedWorkKeptError(error) || error.brevanResetIncomplete) teardown.stoppedPartWay = true;
  }
}
