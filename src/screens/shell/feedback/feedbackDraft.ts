// What the user has typed, chosen and attached so far. The host holds it, so that the sheet can move between modals.
import { createContext, useContext } from 'react';
import type { FeedbackScreenshot } from './captureScreen';
import type { FeedbackTypeValue } from './feedbackTypes';
import type { FeedbackAttachment } from './pickFeedbackAttachment';

export interface FeedbackDraft {
  readonly description: string;
  readonly feedbackType: FeedbackTypeValue | null;
  readonly attachments: readonly FeedbackAttachment[];
  /** Null when the capture failed, undefined when none was tried. */
  readonly screenshot: FeedbackScreenshot | null | undefined;
}

export interface FeedbackDraftApi extends FeedbackDraft {
  readonly change: (patch: Partial<FeedbackDraft>) => void;
}

export const EMPTY_DRAFT: FeedbackDraft = {
  description: '',
  feedbackType: null,
  attachments: [],
  screenshot: undefined,
};

export const FeedbackDraftContext = createContext<FeedbackDraftApi>({ ...EMPTY_DRAFT, change: () => {} });

export function useFeedbackDraft(): FeedbackDraftApi {
  return useContext(FeedbackDraftContext);
}

export function attachedBytes({ screenshot, attachments }: FeedbackDraft): number {
  return attachments.reduce((sum, { size }) => sum + size, screenshot?.bytes.length ?? 0);
}
