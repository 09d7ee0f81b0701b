import { isDesktopDbAvailable } from './isDesktopDbAvailable';

/** Whether this device builds an account's first local database itself; a plain browser window does not. */
export function isClientInitialSyncEnabled(): boolean {
  return isDesktopDbAvailable();
}
