// What the user reads about a sync that can't pull or a device that can't save.

import {
  verifiedEmailForSyncMessage,
  workSignInUnconfirmedMessage,
} from '../services/auth/identity/emailVerificationTexts';
import type { PullRefusalKind } from '../services/sync/cycle/pullRefusal';

export { DROPPED_CLINICAL_DATA_MESSAGE } from '../services/sync/status/droppedClinicalData';

export const PERSIST_FAILURE_MESSAGE =
  'Recent changes are not being saved on this device. Free up storage space — work may be lost if you close the app.';

const wrongIdentityMessage = (holder: string): string =>
  `This device is signed in as ${holder}, so this account can’t sync. ` +
  'Go to Settings > Manage Environments and tap Switch back — nothing is deleted.';

export const PULL_REFUSAL_MESSAGES: Readonly<Record<PullRefusalKind, string>> = {
  noAccess: 'This account does not have access to this environment. Please contact your administrator.',
  accessRevoked: 'Your organization has turned off your Vima access. Please contact your administrator.',
  emailUnverified: verifiedEmailForSyncMessage(),
  wrongIdentity: wrongIdentityMessage('someone else'),
};

/** `resendShown`: the screen offers to send the link again. */
export function pullRefusalMessage(
  kind: PullRefusalKind,
  email: string | null,
  linkSent = true,
  resendShown = false,
): string {
  if (kind === 'wrongIdentity' && email) return wrongIdentityMessage(email);
  if (kind !== 'emailUnverified') return PULL_REFUSAL_MESSAGES[kind];
  return linkSent ? verifiedEmailForSyncMessage(email, { resendShown }) : workSignInUnconfirmedMessage(email);
}

/** A support engineer can't verify the customer's address. */
export function resendVerificationShown(
  kind: PullRefusalKind | null,
  linkSent: boolean,
  isSupportSessionActive: boolean,
): boolean {
  return kind === 'emailUnverified' && linkSent && !isSupportSessionActive;
}

/** Whether another sync may end better than the refused one, once the user has done what the message asks for. */
export const canSyncHelp = (refusal: PullRefusalKind | null): boolean =>
  refusal === null || refusal === 'emailUnverified';
