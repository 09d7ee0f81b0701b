// The names of others who were present at a session can't be written until their concept has been pulled. After a sync
// the names kept meanwhile are written.

import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { CommandAdmissionClosedError } from '../../../ground/platform/CommandAdmissionClosedError';
import { isCommandAdmissionClosed, runEncounterServicesCommand } from '../../../ground/platform/commandGate';
import {
  flushPendingOtherIndividualsPresent,
  keptOtherIndividualsPresent,
} from '../../../queries/notes/sessionNotes';

const log = logger.child('SyncService');

/** Never rejects. */
export async function flushKeptOtherIndividualsPresent(): Promise<void> {
  const accountKey = getAccountKey();
  const isSameAccount = () => getAccountKey() === accountKey;
  try {
    const kept = await keptOtherIndividualsPresent();
    if (kept.length === 0 || isCommandAdmissionClosed() || !isSameAccount()) return;
    const written = await runEncounterServicesCommand(async () =>
      isSameAccount() ? flushPendingOtherIndividualsPresent() : 0,
    );
    if (written > 0) log.info(`wrote ${written} kept Other Individuals Present record(s)`);
  } catch (error) {
    if (error instanceof CommandAdmissionClosedError) return;
    log.warn('kept Other Individuals Present records could not be written', error);
  }
}
