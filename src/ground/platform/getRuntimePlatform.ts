// Names the platform the interface runs on, as error reporting and the feedback report send it.
import { Platform } from 'react-native';
import { settings } from '../../config/settings';
import { isDesktopWindow } from './isDesktopWindow';

/** "ios", "android", the desktop host's word (a setting), "browser" or "unknown". */
export function getRuntimePlatform(): string {
  switch (Platform?.OS) {
    case 'ios':
    case 'android':
      return Platform.OS;
    case 'web':
      return isDesktopWindow() ? settings.desktopPlatformName : 'browser';
    default:
      return 'unknown';
  }
}
