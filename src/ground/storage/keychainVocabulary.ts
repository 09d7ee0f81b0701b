// The words of the keychain interface. In the desktop window and in a browser only a biometric access control
// has an effect; accessibility is a matter of phone keychains.

export const KEYCHAIN_ACCESS_CONTROL = {
  BIOMETRY_ANY: 'BiometryAny',
  BIOMETRY_ANY_OR_DEVICE_PASSCODE: 'BiometryAnyOrDevicePasscode',
  DEVICE_PASSCODE: 'DevicePasscode',
  APPLICATION_PASSWORD: 'ApplicationPassword',
  BIOMETRY_CURRENT_SET: 'BiometryCurrentSet',
  BIOMETRY_CURRENT_SET_OR_DEVICE_PASSCODE: 'BiometryCurrentSetOrDevicePasscode',
} as const;
export type KeychainAccessControl = (typeof KEYCHAIN_ACCESS_CONTROL)[keyof typeof KEYCHAIN_ACCESS_CONTROL];

export const KEYCHAIN_ACCESSIBLE = {
  WHEN_UNLOCKED: 'WhenUnlocked',
  AFTER_FIRST_UNLOCK: 'AfterFirstUnlock',
  ALWAYS: 'Always',
  WHEN_PASSCODE_SET_THIS_DEVICE_ONLY: 'WhenPasscodeSetThisDeviceOnly',
  WHEN_UNLOCKED_THIS_DEVICE_ONLY: 'WhenUnlockedThisDeviceOnly',
  AFTER_FIRST_UNLOCK_THIS_DEVICE_ONLY: 'AfterFirstUnlockThisDeviceOnly',
  ALWAYS_THIS_DEVICE_ONLY: 'AlwaysThisDeviceOnly',
} as const;
export type KeychainAccessible = (typeof KEYCHAIN_ACCESSIBLE)[keyof typeof KEYCHAIN_ACCESSIBLE];

export const KEYCHAIN_BIOMETRY_TYPE = {
  TOUCH_ID: 'TouchID',
  FACE_ID: 'FaceID',
  FINGERPRINT: 'Fingerprint',
  FACE: 'Face',
  IRIS: 'Iris',
} as const;
export type KeychainBiometryType = (typeof KEYCHAIN_BIOMETRY_TYPE)[keyof typeof KEYCHAIN_BIOMETRY_TYPE];
