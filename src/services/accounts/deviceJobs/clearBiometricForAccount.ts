import { credentialOpensKeptFile } from '../../auth/unlock/biometricClearOwed';
import { biometricService, type ClearGuard } from '../../auth/unlock/biometricService';

/** Clears the device's biometric credential when it is the account's, unless it still opens a kept database file. */
export function clearBiometricForAccount(
  accountKey: string,
  alsoWhen: ClearGuard = () => true,
): Promise<boolean> {
  return biometricService.clearCredentials(async (holder) => {
    if (holder.account && holder.account !== accountKey) return false;
    return (await alsoWhen(holder)) && !(await credentialOpensKeptFile());
  });
}
