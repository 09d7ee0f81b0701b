// Before an account's data goes from this device, its owed notice about refused session data is shown: it would go too.
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { readDroppedClinicalDataFlag } from '../../sync/status/droppedClinicalData';
import type { NamedAccount } from './cleanProofs';
import { type LeavingMode, showSessionDataNotAccepted } from './leavingDialogs';

/** Resolves when the user has acknowledged. */
export async function showDroppedDataNoticesBeforeTeardown(
  includesOpenAccount: boolean,
  accounts: readonly NamedAccount[],
  mode: LeavingMode,
): Promise<void> {
  if (!featureFlagService.isEnabled('enableDroppedClinicalDataNotice')) return;
  const isOpenAffected = includesOpenAccount && (await readDroppedClinicalDataFlag());
  const labels: string[] = [];
  for (const { key, label } of accounts) if (await readDroppedClinicalDataFlag(key)) labels.push(label);
  if (labels.length > 0) {
    if (isOpenAffected) labels.unshift('The account you are signed in to');
    await showSessionDataNotAccepted(labels.map((label) => `• ${label}`).join('\n'), mode);
  } else if (isOpenAffected) {
    await showSessionDataNotAccepted(null, mode);
  }
}
