/*
 * Takes a screenshot through the host bridge and stores the outcome in the feedback draft. The
 * draft's `screenshot` field drives the hook: undefined means not tried yet, while null records a
 * failure and ends the capture just as a picture does. Without a bridge the hook returns false
 * from the start.
 */
import { useEffect, useState } from 'react';
import type { ScreenCaptureBridge } from '../../../../host/contract';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { logger } from '../../../ground/logger/logger';
import { hostBridge } from '../../../ground/platform/hostBridge';
import { captureScreenWithTimeout, SCREEN_CAPTURE_TIMEOUT_MS, screenshotOf } from './captureScreen';
import type { FeedbackDraftApi } from './feedbackDraft';

const log = logger.child('FeedbackSheetPanel');

/**
 * Takes the picture once for each draft. While the result is true the sheet must be invisible, so that the picture
 * shows what lies under it.
 */
export function useScreenshotCapture({ screenshot, change }: FeedbackDraftApi): boolean {
  const [screen] = useState(() => hostBridge('__screenCapture'));
  const isCapturing = screen !== undefined && screenshot === undefined;
  const keep = useEventCallback(change);
  useEffect(() => {
    if (!screen || !isCapturing) return undefined;
    let isAbandoned = false;
    const capture = async () => {
      // A frame callback runs before its frame is painted, so after a single wait the sheet could
      // still be on the screen. The second wait lets the frame without it come out first.
      await drawnFrame();
      await drawnFrame();
      if (isAbandoned) return;
      const taken = await takeScreenshot(screen);
      if (!isAbandoned) keep({ screenshot: taken });
    };
    void capture();
    return () => {
      isAbandoned = true;
    };
  }, [screen, isCapturing, keep]);
  return isCapturing;
}

async function takeScreenshot({ capture }: ScreenCaptureBridge) {
  try {
    return screenshotOf(await captureScreenWithTimeout(capture, SCREEN_CAPTURE_TIMEOUT_MS));
  } catch (error) {
    log.warn('Screenshot capture failed; sending the report without one', error);
    // Must be null, not undefined: undefined would keep `isCapturing` true and the sheet hidden.
    return null;
  }
}

const drawnFrame = () => new Promise((settle) => requestAnimationFrame(settle));
