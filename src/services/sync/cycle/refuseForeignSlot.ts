// The credential slot holds somebody other than the owner of the open account: nothing may be sent or fetched.

import { logger } from '../../../ground/logger/logger';
import type { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { recordPullRefusal } from './pullRefusal';
import { emitSyncPhase } from './syncPhases';

const log = logger.child('Sync');

/** `moment` is "refusing the cycle" before it began, "aborting" after. */
export function refuseForeignSlot(
  { slotIdentity }: SlotIdentityMismatchError,
  moment: 'refusing the cycle' | 'aborting',
): void {
  recordPullRefusal('wrongIdentity', slotIdentity);
  log.note(`[sync] ${moment} — the credential slot holds another identity`);
  emitSyncPhase('error');
}
