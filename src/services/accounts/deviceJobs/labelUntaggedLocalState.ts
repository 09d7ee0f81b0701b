// Note drafts and stopwatches of older versions carry no mark of their account, and a plain wipe waits for them. Those whose
// session is found in the open database get the open account's mark.

import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { accountParts, type SessionLookup } from '../accountParts';

const log = logger.child('DeviceJobs');

/** Never rejects. */
export async function labelUntaggedLocalState(): Promise<void> {
  if (!databaseService.isReady()) return;
  const accountKey = getAccountKey();
  const assertSameConnection = guardCurrentConnectionGeneration();
  const findOwnSessions: SessionLookup = async (sessionIds) => {
    const rows = await databaseService.executeSql<{ id: string }>(
      `SELECT id FROM kvt_encounterassignment WHERE id ${IN_ID_LIST}`,
      [idList(sessionIds)],
    );
    // Another account may be open by now: its sessions would give its drafts to this one.
    assertSameConnection();
    return rows.map(({ id }) => id);
  };
  const drafts = async () => {
    const persister = accountParts.sessionNotePersister;
    if (await persister.untaggedDraftsMayBelongTo(accountKey)) {
      await persister.attributeUntaggedDrafts(accountKey, findOwnSessions);
    }
  };
  const stopwatches = async () => {
    if (await accountParts.needsStopwatchOwnerCheck(accountKey)) {
      await accountParts.claimUntaggedStopwatches(accountKey, findOwnSessions);
    }
  };
  await drafts().catch((error: unknown) =>
    log.note('device-jobs: could not label older note drafts:', errorMessage(error)),
  );
  await stopwatches().catch((error: unknown) =>
    log.note('device-jobs: could not label older stopwatch state:', errorMessage(error)),
  );
}
