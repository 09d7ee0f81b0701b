// Asks the server for its present verdict on a session that is about to be signed. What it says is stored first, so that
// the screen behind the alert agrees with it.

import { logger } from '../../../../ground/logger/logger';
import { errorReporter } from '../../../../ground/reporting/errorReporter';
import type { Session } from '../../../../services/sessions/list/Session';
import { validationBlockMessage } from '../../../../services/sessions/status/sessionStatusTexts';
import { mayRearmValidation } from '../../../../services/sessions/status/validationRearms';
import { pushSessionQueue } from '../../../../services/sessions/submit/pushSessionQueue';
import type { ValidationOutcome } from '../../../../services/sessions/validation/getValidationOutcome';
import { onlineValidationStatusService } from '../../../../services/sessions/validation/OnlineValidationStatusService';
import type { ServerStatus } from '../../../../services/sessions/validation/SessionComparison';
import { isValidationPassed, parseValidationStatus } from '../../../../shared/text/optionLabels';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { Gate2NoAnswerError } from './Gate2NoAnswerError';
import { hasPendingUpload } from './pendingUpload';

/**
 * Labels logs and breadcrumbs only; the verdict is reached in the same way for both.
 */
export type CheckAttempt = 'tap' | 'retry';

/** Null when the session passed. */
export type ValidationBlock = { readonly message: string; readonly canRetry: boolean } | null;

const log = logger.child('SessionDetailsScreen');

/** Rejects when the server's verdict isn't known, with `Gate2NoAnswerError` when it did not answer. */
export async function checkLiveValidation(
  session: Session,
  isOwner: boolean,
  attempt: CheckAttempt,
): Promise<ValidationBlock> {
  const { id } = session;
  let outcome = await onlineValidationStatusService.getOnlineValidationOutcome(id);
  // Only a difference caused by local changes that are still queued can be cured by a push. Other
  // outcomes, an 'unequal' without queued changes included, go straight to `judge`.
  if (outcome.kind === 'skipped' && outcome.reason === 'unequal' && outcome.pendingLocal) {
    // The server judged an older state of the session. Once the newer one has arrived, its word counts.
    const isPushed = await pushSessionQueue(id);
    // Reported before the second question, so the trail holds both outcomes; the later one carries
    // no `queue`.
    reportOutcome(outcome, attempt, isPushed ? 'pushed' : 'still-queued');
    // The newer state has not arrived, so asking again would bring the same answer. The block then
    // says that data are uploading and offers a retry.
    if (!isPushed) return judge(outcome, session, isOwner);
    // The second outcome is final for this check: if it is unequal again, nothing is pushed a
    // second time.
    outcome = await onlineValidationStatusService.getOnlineValidationOutcome(id);
  }
  reportOutcome(outcome, attempt);
  return judge(outcome, session, isOwner);
}

/**
 * Turns an outcome into a block, or null for a pass. A failed check is no verdict, so it throws
 * and leaves wording and retry to the caller.
 */
async function judge(
  outcome: ValidationOutcome,
  session: Session,
  isOwner: boolean,
): Promise<ValidationBlock> {
  switch (outcome.kind) {
    case 'status':
      return judgeStatus(outcome.status, session, isOwner);
    case 'skipped': {
      // There is no status to store in this case, but the screen's copy is still brought up to
      // date before the alert shows.
      await useSessionsStore.getState().refreshSessionStatus(session.id);
      // With no local session to compare, another try would end the same way.
      if (outcome.reason === 'missing-local')
        return { message: validationBlockMessage(null), canRetry: false };
      // An unequal outcome already says whether changes are queued; only for the other reasons is
      // the queue read.
      const isUploading =
        outcome.reason === 'unequal' ? outcome.pendingLocal : await isStillUploading(session.id);
      return { message: validationBlockMessage(null, isUploading), canRetry: true };
    }
    // No verdict is not a refusal: the server may have one later, hence the retry.
    case 'absent':
    case 'not-attempted':
      return {
        message: validationBlockMessage(null, await isStillUploading(session.id)),
        canRetry: true,
      };
    case 'failed':
      throw outcome.noAnswer ? new Gate2NoAnswerError() : new Error('Gate 2: live validation check failed');
  }
}

async function judgeStatus(
  status: ServerStatus,
  { id, assignmentStatus }: Session,
  isOwner: boolean,
): Promise<ValidationBlock> {
  const { validationStatus } = status;
  // Asked before the new verdict is stored, so the answer describes the session as it stood until
  // now.
  const mayRearm = mayRearmValidation(id, assignmentStatus, isOwner);
  // Store first, then refresh: the other way round the screen would show the old status. Both
  // happen for a pass too, before null is returned.
  await onlineValidationStatusService.updateLocalStatus([status]);
  await useSessionsStore.getState().refreshSessionStatus(id);
  if (isValidationPassed(validationStatus)) return null;
  // 'Failed' is the server's final word, so there is no retry and no look at the queue.
  // 'Validating' may still change: it gets a retry, and a text that depends on whether data are
  // uploading.
  const isRefused = parseValidationStatus(validationStatus) === 'Failed';
  const isUploading = !isRefused && (await isStillUploading(id));
  return {
    message: validationBlockMessage(validationStatus, isUploading, mayRearm),
    canRetry: !isRefused,
  };
}

async function isStillUploading(sessionId: string): Promise<boolean> {
  // The answer only shapes the message. If the queue can't be read, the verdict must still reach
  // the user, so the error ends here and counts as not uploading.
  try {
    return await hasPendingUpload(sessionId);
  } catch (error) {
    log.warn('SessionDetailsScreen: uploading-check failed', error);
    return false;
  }
}

function reportOutcome(
  outcome: ValidationOutcome,
  attempt: CheckAttempt,
  queue?: 'pushed' | 'still-queued',
): void {
  const isSkipped = outcome.kind === 'skipped';
  const isUnequal = isSkipped && outcome.reason === 'unequal';
  // Spreading `false` adds no key, so each breadcrumb holds only what fits its outcome. A pass on
  // the first press gives `attempt: 'tap'`, `kind: 'status'` and `validationStatus: 'Passed'`,
  // nothing more.
  errorReporter.addLogBreadcrumb('SessionDetailsScreen: Gate 2 outcome', {
    attempt,
    kind: outcome.kind,
    ...(outcome.kind === 'status' && { validationStatus: outcome.status.validationStatus }),
    ...(isSkipped && { reason: outcome.reason }),
    ...(isUnequal && { fields: outcome.fields.join(','), pendingLocal: outcome.pendingLocal }),
    ...(queue && { queue }),
  });
}
