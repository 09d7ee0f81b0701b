// A picture of what the window shows, for a feedback report. The page draws itself again onto a canvas, so that no
// permission is needed and nothing outside the window can get into the picture.

export const SCREEN_CAPTURE_TIMEOUT_MS = 5_000;

export interface FeedbackScreenshot {
  readonly dataUri: string;
  readonly bytes: Uint8Array;
}

const PNG_PREFIX = 'data:image/png;base64,';

export function isScreenCaptureSupported(): boolean {
  return typeof document !== 'undefined' && typeof SVGForeignObjectElement !== 'undefined';
}

/** The picture as base64 text. */
export async function captureWindow(): Promise<string> {
  const { toPng } = await import('html-to-image');
  const dataUri = await toPng(document.body, {
    width: window.innerWidth,
    height: window.innerHeight,
    pixelRatio: 1,
    backgroundColor: getComputedStyle(document.body).backgroundColor,
    filter: (node) => !(node instanceof HTMLElement && node.dataset.testid === 'feedback-sheet-overlay'),
  });
  return dataUri.slice(dataUri.indexOf(',') + 1);
}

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
    clearTimeout(timer);
  }
}

export function screenshotOf(base64: string): FeedbackScreenshot {
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return { dataUri: `${PNG_PREFIX}${base64}`, bytes };
}
