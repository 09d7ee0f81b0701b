// Tells a user who reports a fault that a newer version may have mended it.
import { formatDistanceToNowStrict } from 'date-fns';
import { useEffect, useState } from 'react';
import { APP_VERSION, BUILD_NUMBER, BUILD_TIME } from '../../../config/buildInfo';
import { AppUpdate, type AvailableUpdate } from '../../../ground/platform/AppUpdate';

export interface FeedbackUpdateNotice {
  readonly label: string;
  readonly hint: string;
  /**
   * Null when an update is already downloaded, even if `available` carries a version, and when the
   * available update has no display version.
   */
  readonly latestVersion: string | null;
}

export const isReleaseBuild = BUILD_NUMBER !== 'dev';

export function feedbackUpdateNotice(
  available: AvailableUpdate | null,
  downloadedVersion: string | null,
): FeedbackUpdateNotice | null {
  // A release build made three days ago adds ", built 3 days ago". A dev build adds nothing, and
  // its BUILD_TIME is not parsed.
  const built = isReleaseBuild ? `, built ${formatDistanceToNowStrict(new Date(BUILD_TIME))} ago` : '';
  const hint = `You're on ${APP_VERSION}${built} — this may already be fixed. Send it anyway if it still happens.`;
  // A downloaded update goes first: it gives a notice even when `available` is null, so this line
  // must stay above the null check.
  if (downloadedVersion) return { label: 'An update is downloaded and ready', hint, latestVersion: null };
  if (!available) return null;
  const { displayVersion } = available;
  const label = displayVersion ? `Version ${displayVersion} is available` : 'An update is available';
  return { label, hint, latestVersion: displayVersion };
}

/** Asked once for each time the sheet opens. */
export function useAvailableUpdate(): AvailableUpdate | null {
  const [update, setUpdate] = useState<AvailableUpdate | null>(null);
  useEffect(() => {
    let isMounted = true;
    // A failed request ends in the empty handler: the update stays null and no rejection goes
    // unhandled.
    AppUpdate.getAvailableUpdate().then(
      (answer) => {
        // An answer that comes after the sheet has closed is dropped.
        if (isMounted && answer) setUpdate(answer);
      },
      () => {},
    );
    return () => {
      isMounted = false;
    };
  }, []);
  return update;
}
