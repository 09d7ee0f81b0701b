// A feedback report carries its screenshot only with the user's consent, and never during a support session.
import type { EventHint, getClient } from '@sentry/browser';
import { errorReporter } from './errorReporter';

export const FEEDBACK_SCREENSHOT_NAME = 'feedback-screenshot.png';
export const FEEDBACK_CONSENT_TAG = 'feedback_screenshot_consent';
export const FEEDBACK_CONSENT_GRANTED = 'granted';

type FeedbackClient = Pick<NonNullable<ReturnType<typeof getClient>>, 'on'>;

export function installFeedbackScreenshotGuard(client: FeedbackClient): void {
  client.on('beforeSendFeedback', (feedback, options) => {
    // The client hands over, and then sends, the very record that holds the attachments.
    const hint = options as EventHint | undefined;
    if (!hint?.attachments) return;
    const isConsented = feedback.tags?.[FEEDBACK_CONSENT_TAG] === FEEDBACK_CONSENT_GRANTED;
    if (isConsented && !errorReporter.hasSupportSession()) return;
    hint.attachments = hint.attachments.filter(({ filename }) => filename !== FEEDBACK_SCREENSHOT_NAME);
  });
}
