// Opens the account's database after the PIN was accepted, and tells the user why it didn't open.
import { ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { openActiveDbForPinUnlock } from '../../../services/accounts/opening/openActiveDbForPinUnlock';
import { readSlotIdentity } from '../../../services/auth/identity/slotIdentity';
import { slotHeldByAnotherMessage } from '../../../services/auth/identity/slotMessages';
import { readOwnerEmail } from '../readOwnerEmail';
import type { PinLogin } from './PinLogin';

/** Gives whether the sign-in goes on; it may do so without a database. */
export async function openForPin(login: PinLogin): Promise<boolean> {
  // signIn gets here only with a PIN that the device's hash accepted: on the database-proof path,
  // going on means that opened, recoverFromServerKey or redownload is set.
  const outcome = await openActiveDbForPinUnlock('loginWithPin');
  switch (outcome) {
    case 'opened':
      login.opened = true;
      return true;
    case 'resync':
      // opened stays false, so finalizeLoginSuccess gets dbReady false.
      return true;
    case 'blocked':
    case 'blocked-no-copy':
      login.reportDatabaseBlocked(outcome);
      return false;
    case 'blocked-reset-incomplete':
      // explicitKeep stops new storage warnings from turning this into a device-full message;
      // resetIncomplete picks the text, whatever outcome is passed.
      login.reportDatabaseBlocked('blocked-no-copy', { explicitKeep: true, resetIncomplete: true });
      return false;
    case 'blocked-another-account':
      login.stop({ error: ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE });
      return false;
    case 'blocked-timeout':
      // Raises the time-out streak, and at its limit sends the user to the password sign-in.
      login.noteOpenTimeout();
      return false;
    case 'blocked-identity': {
      // The outcome doesn't say who holds the slot, so it is read here; any kind but 'foreign'
      // passes null.
      const slot = await readSlotIdentity(login.account.accountKey);
      login.stop({
        needsPinEntry: false,
        hasAttemptedBiometricAutoLogin: true,
        error: slotHeldByAnotherMessage(
          slot.kind === 'foreign' ? slot.slotIdentity : null,
          await readOwnerEmail(login.account.accountKey),
        ),
      });
      return false;
    }
  }
}
