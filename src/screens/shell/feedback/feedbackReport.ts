// Sends one feedback report: an event that names where the user was and how the app stood, the user's own words, and the
// files that go with them.
import * as Sentry from '@sentry/browser';
import { differenceInDays } from 'date-fns';
import { Dimensions } from 'react-native';
import { APP_VERSION, BUILD_NUMBER, BUILD_TIME } from '../../../config/buildInfo';
import { abcReviewTags } from '../../../ground/analytics/abcReviewEntries';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { deviceTimeZone, utcOffsetString } from '../../../ground/dates/formatDates';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { FEATURE_FLAG_CATALOGUE } from '../../../ground/flags/featureFlagCatalogue';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { generateId } from '../../../ground/ids/ids';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRuntimePlatform } from '../../../ground/platform/getRuntimePlatform';
import { shellCollaborator } from '../../../ground/platform/shellCollaborators';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import {
  FEEDBACK_CONSENT_GRANTED,
  FEEDBACK_CONSENT_TAG,
  FEEDBACK_SCREENSHOT_NAME,
} from '../../../ground/reporting/installFeedbackScreenshotGuard';
import { supportSessionParties } from '../../../services/accounts/records/supportSession';
import { syncService } from '../../../services/sync/syncService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { isScreenCaptureSupported } from './captureScreen';
import type { FeedbackDraft } from './feedbackDraft';
import type { FeedbackType } from './feedbackTypes';
import { type FeedbackUpdateNotice, isReleaseBuild } from './feedbackUpdateNotice';
import { FEEDBACK_ATTACHMENT_CAP_BYTES } from './pickFeedbackAttachment';

/**
 * The longest that the sheet keeps the user waiting for the event queue to empty.
 */
const FLUSH_TIMEOUT_MS = 4_000;

const log = logger.child('FeedbackSheetPanel');

export interface FeedbackReporter {
  readonly name: string;
  readonly email: string | null;
}

/**
 * Tags can be searched and filtered by in Sentry; extras are just shown with the event. Both hold
 * text, so numbers and booleans are converted first.
 */
interface ReportContext {
  readonly tags: Readonly<Record<string, string>>;
  readonly extras: Readonly<Record<string, string>>;
}

interface ReportFile {
  readonly filename: string;
  readonly contentType: string;
  readonly data: Uint8Array;
}

/**
 * A support session goes first, so a report made during one names the engineer and not the account
 * being looked at. Otherwise the parts of the name that exist are joined: "Sam" and "Rivera" give
 * "Sam Rivera", "Sam" alone stays "Sam", and neither gives "Unknown User".
 */
export function feedbackReporter(): FeedbackReporter {
  const support = supportSessionParties();
  if (support) return { name: 'Support engineer', email: support.engineerEmail };
  const { userFirstName, userLastName, userEmail } = useAuthStore.getState();
  const name = [userFirstName, userLastName].filter(Boolean).join(' ');
  return { name: name || 'Unknown User', email: userEmail };
}

/** False in a deployment that names no service for reports: they would be lost. */
export const canSendFeedback = (): boolean => Sentry.getClient()?.getDsn() !== undefined;

/** Gives the names of the files that could not go with the report. */
export async function sendFeedbackReport(
  draft: FeedbackDraft,
  type: FeedbackType,
  notice: FeedbackUpdateNotice | null,
): Promise<readonly string[]> {
  // Read before the first await, so the report names the screen at the moment of sending even if
  // the user moves on while files are being read.
  const { screen, routePath } = analyticsService.getCurrentScreen();
  const context = buildFeedbackReportContext(screen ?? 'Unknown', notice);
  // The files must be in memory before the report is captured, because they are handed over
  // together with it.
  const { files, missing } = await collectFiles(draft);
  captureReport({ draft, type, context, files, place: routePath ?? screen ?? 'unknown' });
  await Sentry.flush(FLUSH_TIMEOUT_MS);
  analyticsService.track('feedback_submitted', {
    screenshot_count: files.length,
    screen: context.tags.feedback_screen,
    app_type: context.tags.app_type,
    online: context.tags.online ?? 'unknown',
    feedback_type: type.value,
  });
  return missing;
}

/** When something can't be read, the report goes with what can. */
export function buildFeedbackReportContext(
  screen: string,
  notice: FeedbackUpdateNotice | null,
): ReportContext {
  // Built outside the try below, so these tags survive when the rest can't be read. An update or
  // build age that doesn't apply leaves its tag out altogether. The age counts full days: a build
  // 36 hours old gives "1".
  const certain = {
    feedback_screen: screen,
    app_type: getRuntimePlatform(),
    device_tz: deviceTimeZone() ?? 'unknown',
    utc_offset: utcOffsetString(),
    ...(isReleaseBuild && { build_age_days: String(differenceInDays(Date.now(), new Date(BUILD_TIME))) }),
    ...(notice && { update_available: 'true' }),
    ...(notice?.latestVersion && { latest_version: notice.latestVersion }),
  };
  try {
    // Tags and extras succeed or fail together: if the extras throw, the app tags are dropped too
    // and the certain ones go alone. The online tag is then absent, which is why the tracking call
    // has a fallback for it.
    return { tags: { ...certain, ...appTags() }, extras: appExtras() };
  } catch (error) {
    log.warn('Report context degraded, submitting with what cannot fail', errorMessage(error));
    return { tags: certain, extras: {} };
  }
}

/**
 * Online needs both a connection and a reachable server, so "false" can mean that either is
 * lacking. The id of the last error is added when there is one and links the report to it.
 */
function appTags(): Record<string, string> {
  const lastError = errorReporter.getRecentErrorEventId();
  return {
    app_version: APP_VERSION,
    build_number: BUILD_NUMBER,
    api_env: getEnvironmentName(),
    online: String(syncService.getIsOnline() && syncService.getIsReachable()),
    sync_status: syncService.getStatus(),
    ...abcReviewTags(),
    ...(lastError && { last_error_event_id: lastError }),
  };
}

/**
 * The window size is read at the time of sending and rounded, so 1279.6 by 800 becomes "1280x800".
 * An empty flag list is written as "none", which tells it apart from a value that is absent.
 */
function appExtras(): Record<string, string> {
  const { width, height } = Dimensions.get('window');
  const flagsOn = FEATURE_FLAG_CATALOGUE.map(({ flag }) => flag).filter((flag) =>
    featureFlagService.isEnabled(flag),
  );
  const targets = shellCollaborator('dataCollection')?.describeTargets();
  return {
    window_size: `${Math.round(width)}x${Math.round(height)}`,
    last_sync_at: syncService.getLastSyncTimestamp() ?? 'never',
    beta_flags_on: flagsOn.join(', ') || 'none',
    ...(targets && { session_targets: targets }),
  };
}

/**
 * Applies the size limit once more at submit and reads the attachments one after another, in the
 * order they were added. Nothing here rejects because of a file: one that is too much or can't be
 * read ends up in missing, and the rest still go.
 */
async function collectFiles({
  screenshot,
  attachments,
}: FeedbackDraft): Promise<{ files: ReportFile[]; missing: string[] }> {
  const files: ReportFile[] = [];
  const missing: string[] = [];
  if (screenshot) {
    files.push({ filename: FEEDBACK_SCREENSHOT_NAME, contentType: 'image/png', data: screenshot.bytes });
  }
  // The picture counts first. With a limit of 20 MB, a picture of 2 and files of 15, 5 and 3, the
  // total goes to 17, the 5 would make 22 and is skipped, and the 3 fits because exactly 20 is
  // allowed.
  let total = screenshot?.bytes.length ?? 0;
  for (const { name, mimeType, size, readBytes } of attachments) {
    if (total + size > FEEDBACK_ATTACHMENT_CAP_BYTES) {
      log.warn('Attachment skipped at submit: envelope size cap', { type: mimeType, size, total });
      missing.push(name);
      continue;
    }
    try {
      files.push({ filename: name, contentType: mimeType, data: await readBytes() });
      // Counted after the read has succeeded, so a file that fails takes no room from those behind
      // it.
      total += size;
    } catch (error) {
      log.warn('Attachment read at submit failed, submitting without it', error);
      missing.push(name);
    }
  }
  return { files, missing };
}

interface Report {
  readonly draft: FeedbackDraft;
  readonly type: FeedbackType;
  readonly context: ReportContext;
  readonly files: ReportFile[];
  readonly place: string;
}

/**
 * Captures two linked items: a message event that carries the tags and extras, and a feedback item
 * with the user's words and the files. Both are captured inside the scope callback, because what
 * is set on that scope ends with it and must not reach later error events.
 */
function captureReport({ draft, type, context, files, place }: Report): void {
  const { name, email } = feedbackReporter();
  const support = supportSessionParties();
  const { feedback_screen: screen, app_type: appType } = context.tags;
  Sentry.withScope((scope) => {
    scope.setTags({
      type: 'user-feedback',
      feedbackReport: 'true',
      feedback_type: type.value,
      ...context.tags,
      screenshot_outcome: screenshotOutcome(draft, support !== null),
      support_session: String(support !== null),
    });
    scope.setExtras({ ...context.extras, ...(support && { support_target: support.targetEmail }) });
    // Every report is an issue of its own.
    scope.setFingerprint(['user-feedback-report', generateId()]);
    // Without an address the key is left out instead of being set to null.
    scope.setUser({ ...(email && { email }), username: name });
    // Gives, for example, "[Bug] Unknown (browser): The list is empty".
    const message = `[${type.title}] ${screen} (${appType}): ${draft.description}`;
    // Has to come before the feedback, which needs this id to point to the event.
    const associatedEventId = Sentry.captureMessage(message, 'info');
    Sentry.captureFeedback(
      {
        name,
        email: email ?? undefined,
        message: draft.description,
        source: 'widget',
        url: `app://brevan-vima/${place}`,
        associatedEventId,
        tags: {
          feedback_type: type.value,
          ...(draft.screenshot && { [FEEDBACK_CONSENT_TAG]: FEEDBACK_CONSENT_GRANTED }),
        },
      },
      files.length > 0 ? { attachments: files } : undefined,
    );
  });
}

/**
 * The order decides: a support session is named before the draft is looked at, and a picture
 * before the platform is asked. Without a picture, the platform's ability to capture tells
 * "failed" from "unsupported".
 */
function screenshotOutcome({ screenshot }: FeedbackDraft, isSupportSession: boolean): string {
  if (isSupportSession) return 'suppressed';
  if (screenshot) return 'attached';
  return isScreenCaptureSupported() ? 'failed' : 'unsupported';
}
