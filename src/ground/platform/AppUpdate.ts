// Updates from an app store. The desktop host updates itself and a browser always loads the newest version, so there is
// never one to offer here; only the download page is used.
import { settings } from '../../config/settings';
import { openExternalUrl } from './openExternalUrl';

const DOWNLOAD_PAGE_PATH = '/docs/GettingStarted/DownloadVima';

export interface AvailableUpdate {
  displayVersion: string;
}

export const AppUpdate = {
  async getAvailableUpdate(): Promise<AvailableUpdate | null> {
    return null;
  },

  async promptForUpdateIfAvailable(): Promise<void> {},
};

export function openAppDownloadPage(): Promise<void> {
  return openExternalUrl(settings.documentationSiteUrl + DOWNLOAD_PAGE_PATH, {
    failureTitle: 'Unable to Open Download Page',
  });
}
