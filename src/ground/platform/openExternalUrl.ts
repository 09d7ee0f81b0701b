// Hands addresses, texts and the settings page to the operating system, and tells the user what to do
// when it refuses. Addresses stay out of the log: they may hold a phone number or a place.

import { Alert, Clipboard, Linking, Platform } from 'react-native';
import { logger } from '../logger/logger';
import { onSystemRefusal } from './onSystemRefusal';

export interface ExternalUrlTexts {
  failureTitle: string;
  failureMessage?: string;
}

const log = logger.child('externalUrl');

/** Opens a web page, or a phone, mail or map address. Never throws. */
export async function openExternalUrl(url: string, texts: ExternalUrlTexts): Promise<void> {
  const tellRefusal = () => {
    log.note(`openExternalUrl: no handler — ${texts.failureTitle}`);
    Alert.alert(texts.failureTitle, texts.failureMessage ?? `Please open ${url} in your browser.`);
  };
  try {
    if (!canBeHandedOver(url)) throw new Error('kept by the window');
    await Linking.openURL(url);
    onSystemRefusal(url, tellRefusal);
  } catch {
    tellRefusal();
  }
}

/** The desktop window lets no page leave for a call, and doesn't say so. */
const canBeHandedOver = (url: string): boolean => Platform.OS !== 'web' || !url.startsWith('tel:');

/** Opens this application's page of the system settings; a desktop has none. Never throws. */
export async function openAppSettings(): Promise<void> {
  try {
    await Linking.openSettings();
  } catch {
    log.note('openAppSettings: the OS refused the Settings deep link');
    Alert.alert('Unable to Open Settings', 'Please open the Settings app and find Vima.');
  }
}

/** Null when the platform has no clipboard. */
export function getClipboard(): { setString(text: string): void } | null {
  return typeof Clipboard?.setString === 'function' ? Clipboard : null;
}
