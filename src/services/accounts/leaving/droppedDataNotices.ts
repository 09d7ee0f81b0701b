// Before an account's data goes from this device, its owed notice about refused session data is shown: it would go too.
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import {
  joinDroppedClinicalDataMessages,
  readDroppedClinicalDataMessage,
} from '../../sync/status/droppedClinicalData';
import type { NamedAccount } from './cleanProofs';
import { type LeavingMode, showSessionDataNotAccepted } from './leavingDialogs';

/** Resolves when the user has acknowledged. */
export async function showDroppedDataNoticesBeforeTeardown(
  includesOpenAccount: boolean,
  accounts: readonly NamedAccount[],
  mode: LeavingMode,
): Promise<void> {
  if (!featureFlagService.isEnabled('enableDroppedClinicalDataNotice')) return;
  const ofOpenAccount = includesOpenAccount ? await readDroppedClinicalDataMessage() : null;
  const messages = ofOpenAccount === null ? [] : [ofOpenAccount];
  const labels: string[] = [];
  for (const { key, label } of accounts) {
    const message = await readDroppedClinicalDataMessage(key);
    if (message === null) continue;
    messages.push(message);
    labels.push(label);
  }
  if (messages.length === 0) return;
  if (labels.length > 0 && ofOpenAccount !== null) labels.unshift('The account you are signed in to');
  const list = labels.length > 0 ? labels.map((label) => `• ${label}`).join('\n') : null;
  await showSessionDataNotAccepted(list, mode, joinDroppedClinicalDataMessages(messages));
}
