// Small pieces that the start of a support session and the search for people who may start one share.
import type { AccountKey } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { restoreIdentityAfterSupport } from '../../../services/accounts/support/supportSlotHandover';

/** After the first, second and third question that nobody answered. */
export const SUPPORT_ELIGIBILITY_RETRY_DELAYS_MS: readonly number[] = [5_000, 20_000, 60_000];

export const supportAccessLog = logger.child('supportAccess');

/** Never rejects. */
export async function restoreSlotAfterFailedSupportStart(
  identity: string | null,
  accountKey: AccountKey | null,
): Promise<void> {
  if (!identity) return;
  try {
    await restoreIdentityAfterSupport(identity, accountKey);
  } catch (error) {
    supportAccessLog.warn('restoring the credential slot after a failed start failed', error);
  }
}
