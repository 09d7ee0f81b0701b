// What the person reads when the credential slot can't serve the account, and whom to name in it.
import { supportSessionId } from '../../accounts/records/supportSession';

export function sessionRenewalMessage(email?: string | null): string {
  return email
    ? `Your session for ${email} needs to be renewed. Please sign in again as ${email}. Your work on this device is saved.`
    : 'Your session needs to be renewed. Please sign in again.';
}

export function slotHeldByAnotherMessage(
  slotIdentity?: string | null,
  targetIdentity?: string | null,
): string {
  const holder = `This device is signed in as ${slotIdentity || 'someone else'}.`;
  return targetIdentity
    ? `${holder} Sign in as ${targetIdentity} to open this account.`
    : `${holder} Sign in as this account’s owner to open it.`;
}

/** During a support session the stored e-mail isn't the owner's. */
export function ownerEmailOutsideSupport(email: string | null | undefined): string | null {
  return supportSessionId() ? null : email?.trim() || null;
}
