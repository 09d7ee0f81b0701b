// What kind of device and pointer the interface runs with.
import { Platform } from 'react-native';

/** True everywhere but on iOS phones and tablets; an iOS app running on a Mac counts as desktop. */
export function isDesktopLikePlatform(): boolean {
  return Platform.OS !== 'ios' || isIosAppOnMac();
}

export function isIosAppOnMac(): boolean {
  const constants = (Platform.constants ?? {}) as { readonly isMacCatalyst?: boolean };
  return Platform.OS === 'ios' && constants.isMacCatalyst === true;
}

let finePointer: boolean | undefined;

/** Whether a mouse or its like is the main pointer; worked out once. */
export function hasFinePointer(): boolean {
  finePointer ??= matchesFinePointer();
  return finePointer;
}

function matchesFinePointer(): boolean {
  try {
    return globalThis.matchMedia?.('(hover: hover) and (pointer: fine)').matches ?? false;
  } catch {
    return false;
  }
}
