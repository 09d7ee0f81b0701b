// A feedback report carries its screenshot only with the user's consent, and never during a support session.
import type * as Sentry from '@sentry/browser';
import { supportSessionId } from '../accounts/supportSessionState';

export const FEEDBACK_SCREENSHOT_NAME = 'feedback-screenshot.png';
export const FEEDBACK_CONSENT_TAG = 'feedback_screenshot_consent';
export const FEEDBACK_CONSENT_GRANTED = 'granted';

type FeedbackClient = Pick<NonNullable<ReturnType<typeof Sentry.getClient>>, 'on'>;

export function installFeedbackScreenshotGuard(client: FeedbackClient): void {
  client.on('beforeSendFeedback', (feedback, hint?: Sentry.EventHint) => {
    if (!hint?.attachments) return;
    const isConsented = feedback.tags?.[FEEDBACK_CONSENT_TAG] === FEEDBACK_CONSENT_GRANTED;
    if (isConsented && supportSessionId() === null) return;
    // The client sends the report with this very record of attachments.
    hint.attachments = hint.attachments.filter(({ filename }) => filename !== FEEDBACK_SCREENSHOT_NAME);
  });
}
