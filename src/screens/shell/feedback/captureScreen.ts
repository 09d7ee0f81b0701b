// A picture of what the window shows, for a feedback report. Nothing outside the window can get into it.
import { hostBridge } from '../../../ground/platform/hostBridge';

export const SCREEN_CAPTURE_TIMEOUT_MS = 5_000;

export interface FeedbackScreenshot {
  readonly dataUri: string;
  readonly bytes: Uint8Array;
}

const PNG_PREFIX = 'data:image/png;base64,';

export const isScreenCaptureSupported = (): boolean => hostBridge('__screenCapture') !== undefined;

/**
 * Whichever settles first decides the result. The capture itself can't be cancelled, so a picture
 * that arrives after the limit is ignored.
 */
export async function captureScreenWithTimeout(
  capture: () => Promise<string>,
  limitMs: number,
): Promise<string> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_settle, reject) => {
    const error = new Error(`Screen capture timed out after ${limitMs}ms`);
    timer = setTimeout(() => reject(error), limitMs);
  });
  try {
    return await Promise.race([capture(), timeout]);
  } finally {
    // Also runs when the capture wins or fails, so no timer is left behind.
    clearTimeout(timer);
  }
}

/**
 * Expects bare base64 without a data prefix, since atob throws on the colon. For example, "AQI="
 * becomes the bytes 1 and 2. The preview and the bytes come from the same string and so show the
 * same picture.
 */
export function screenshotOf(base64: string): FeedbackScreenshot {
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return { dataUri: `${PNG_PREFIX}${base64}`, bytes };
}
