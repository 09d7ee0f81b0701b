// What people are told when their organisation removed an account or their access. Texts only; imports nothing.

export const REMOVED_ACCESS_MESSAGE = 'Your organization has removed your Vima access.';
/** Every operation on a removed account fails with this text. */
export const REMOVED_ACCESS = `${REMOVED_ACCESS_MESSAGE} Sign in again to check whether it has been restored.`;
export const ACCOUNT_REMOVED_MESSAGE = 'An account was removed from this device by your organization.';
export const FROZEN_WRITE_REFUSED_MESSAGE =
  'Your organization has removed your Vima access; this change was not saved.';
