// Where the kit meets the feedback sheet without knowing it: the host's context.
import { type ComponentType, createContext, useCallback, useContext, useState } from 'react';

export interface FeedbackHostApi {
  readonly openFeedback: () => void | Promise<void>;
  readonly sheetVisible: boolean;
  readonly closeSheet: () => void;
  readonly registerVisibleModal: (id: number) => void;
  readonly unregisterVisibleModal: (id: number) => void;
  /** The topmost visible modal. */
  readonly topModalId: number | null;
  readonly registerFeedbackHost: () => void;
  readonly unregisterFeedbackHost: () => void;
  /** True while some part of the window carries a feedback control of its own. */
  readonly hasFeedbackHost: boolean;
  /** What the topmost modal draws over its content. */
  readonly HostedSheet: ComponentType<{ readonly onClose: () => void }> | null;
}

const nothing = () => {};

export const FeedbackHostContext = createContext<FeedbackHostApi>({
  openFeedback: nothing,
  sheetVisible: false,
  closeSheet: nothing,
  registerVisibleModal: nothing,
  unregisterVisibleModal: nothing,
  topModalId: null,
  registerFeedbackHost: nothing,
  unregisterFeedbackHost: nothing,
  hasFeedbackHost: false,
  HostedSheet: null,
});

export function useFeedbackHost(): FeedbackHostApi {
  return useContext(FeedbackHostContext);
}

export const FEEDBACK_BUTTON_ICON = 'chatbubble-ellipses-outline';

export const SHARE_FEEDBACK_BUTTON_PROPS = {
  accessibilityLabel: 'Share feedback',
  accessibilityRole: 'button',
  accessibilityHint: 'Opens a form to share feedback about the current screen',
} as const;

/** Press handler of every feedback button; capturing lasts until the sheet has opened. */
export function useShareFeedbackButton(): {
  readonly onPress: () => Promise<void>;
  readonly isCapturing: boolean;
} {
  const { openFeedback } = useFeedbackHost();
  const [isCapturing, setIsCapturing] = useState(false);
  const onPress = useCallback(async () => {
    setIsCapturing(true);
    try {
      await openFeedback();
    } finally {
      setIsCapturing(false);
    }
  }, [openFeedback]);
  return { onPress, isCapturing };
}
