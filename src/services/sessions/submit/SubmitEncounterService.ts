// Hands an ended session to the organisation as submitted. The submit stands only when the server holds it or took every
// row of it; otherwise the session goes back to what it was, and the user reads why.

import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { makeConnectionGenerationGuard } from '../../../database/base/connectionGeneration';
import type { SqlRow } from '../../../database/base/types';
import { isNoSuchTableError } from '../../../database/connection/runSchemaMigrations';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { dataTrace } from '../../../ground/logger/dataTrace';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { changesBesideSubmit } from '../../../queries/pendingChangeReads';
import { inTransaction } from '../../../queries/queuedWrites';
import { getRecordById } from '../../../queries/records';
import {
  hasOtherProvider,
  rewriteSession,
  updateEncounterAssignmentLocalOnly,
} from '../../../queries/sessions/sessions';
import {
  deleteSessionSubmitConfirmation,
  isOwnSubmit,
  noteSentSubmit,
  recordSessionSubmitAttempt,
} from '../../../queries/sessions/submitLedger';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { sendNoteVersionsFor } from '../../sync/push/pushHeldWork';
import { hasWaitingDrive } from '../../sync/push/rows/heldBackColumns';
import { hasOwedSessionNoteVersion } from '../../sync/push/signatures/sessionNoteVersionQueue';
import {
  type DirectPushOutcome,
  describePushFailure,
  logPushFailure,
} from '../../sync/push/submit/directPushFailure';
import { SessionRefreshService } from '../pulled/SessionRefreshService';
import { runSessionWrite } from '../runSessionWrite';
import { PROVIDER_ONLY_TEXT } from '../status/sessionStatusTexts';
import { attempt } from './attempt';
import { keepSignedNote } from './keepSignedNote';
import { pushSessionQueue } from './pushSessionQueue';
import { pushSubmittedSession } from './pushSubmittedSession';
import { SubmitConfirmation, type SubmitVerdict } from './SubmitConfirmation';
import { trackSubmittedSession } from './trackSubmittedSession';

export interface SubmitRequest {
  readonly encounterServiceId: string;
  /** Whether the device is online: without a connection no session is submitted. */
  readonly isOnline: boolean;
}

/** Every refusal that the user reads begins so. */
export const SUBMIT_ERROR_PREFIX = 'Cannot submit session: ';

const NOT_SENT_REASON =
  'Your session could not be sent to your organization. Check your internet connection and try again.';
const NOT_CHECKED_REASON =
  'This session’s details could not be checked. Please try again, and contact support if it keeps happening.';
const GIVEN_AWAY_REASON = `Your organization has given this session to somebody else. ${PROVIDER_ONLY_TEXT}`;
/**
 * Applies to the push before the submit, which the refusal of left-over deletions depends on.
 * pushSessionQueue aborts 500 ms before its cap, so this push is cut off after 29.5 seconds,
 * against 2.5 seconds for the push at the start of run, which uses the default cap.
 */
const REST_PUSH_CAP_MS = 30_000;
const SESSIONS = 'kvt_encounterassignment';
/**
 * Keyed by status name; the value is the word put into the refusal, as in "This session was
 * deactivated by your organization". A status that isn't listed here finds nothing and passes on
 * to the other checks of readSubmittable.
 */
const TAKEN_BACK: Readonly<Record<string, string>> = {
  Canceled: 'canceled',
  Inactive: 'deactivated',
  PendingDelete: 'deactivated',
};

const log = logger.child('SubmitEncounterService');

export const SubmitEncounterService = {
  /** Resolves when the submit stands; rejects with the text for the user. */
  async submit(request: SubmitRequest): Promise<void> {
    // Read before runSessionWrite is called, so that a connection replaced before the work begins
    // is noticed by the first check in run.
    const generation = databaseService.connectionGeneration;
    if (!request.encounterServiceId) throw new Error('encounterServiceId is required');
    await runSessionWrite(() => new SessionSubmit(request, generation).run());
  },
};

const refusal = (reason: string): Error => new Error(`${SUBMIT_ERROR_PREFIX}${reason}`);

/** The session was submitted from another tab or device: a second submit would only move the time of the first. */
export class AlreadySubmittedError extends Error {
  override readonly name = 'AlreadySubmittedError';

  constructor() {
    super(`${SUBMIT_ERROR_PREFIX}This session has already been submitted.`);
  }
}

/**
 * One instance serves one submit. The guard is called again after waits, because the database
 * connection may have been replaced meanwhile and the rest of the run would then work on other
 * data.
 */
class SessionSubmit {
  private readonly id: string;
  private readonly isOnline: boolean;
  private readonly checkGeneration: () => void;

  constructor(
    { encounterServiceId, isOnline }: SubmitRequest,
    private readonly generation: number,
  ) {
    this.id = encounterServiceId;
    // With the flag off, the device counts as offline: a session that isn't submitted yet is
    // refused with the offline text, while an earlier submit of this device is still finished.
    this.isOnline = isOnline && featureFlagService.isEnabled('enableSubmitSessionOnline');
    this.checkGeneration = makeConnectionGenerationGuard(generation);
  }

  /**
   * Sends what is owed, judges the local row, marks it as submitted, pushes it and asks whether
   * the server holds it. Until rewriteSession the row keeps its status, so a refusal before that
   * needs no restore; after it, a submit that doesn't stand goes through restore first.
   */
  async run(): Promise<void> {
    const { id, checkGeneration } = this;
    checkGeneration();
    if (this.isOnline) {
      await this.sendOwedNoteVersion();
      await pushSessionQueue(id, this.generation);
      // pushSessionQueue turns even a cancellation into false, so a replaced connection has to be
      // noticed here.
      checkGeneration();
      // What the server has decided is not returned but read from the local row by
      // readSubmittable. If the question fails, the row is judged as it is.
      await attempt('could not ask whether a session is submitted or canceled already (non-fatal):', () =>
        SessionRefreshService.applyRemoteClosure(id),
      );
      checkGeneration();
    }
    // Kept until the end, for restore. The second reading below doesn't replace it.
    const previous = await this.readSubmittable();
    if (isSubmitted(previous)) {
      // An earlier submit of this device, whose answer was lost.
      await this.finish(String(previous.kvt_submittedon), true);
      return;
    }
    await this.sendRest();
    // The same time goes into the row, the ledger of sent submits and the signed note's snapshot.
    // Should the answer get lost, isOwnSubmit is asked about the row's time in a later run.
    const submittedOn = toSqlUtcDateTime(presentTime());
    const flip = { statuscode: 'Submitted', kvt_submittedon: submittedOn };
    // Stands before the row changes and before anything is sent, so that a submit which arrives
    // without an answer can be recognised as this device's own. It isn't wrapped in attempt: if
    // the note can't be written, the submit ends here with the session unchanged.
    await databaseService.transaction(async (tx) => {
      checkGeneration();
      await noteSentSubmit(id, submittedOn, tx);
    });
    // The fields come from a callback, so the session is judged once more right before it is
    // written. If readSubmittable throws there, the cancellation or the other submit stays as it
    // is and nothing is pushed.
    await rewriteSession(
      id,
      async () => {
        checkGeneration();
        // Others may have canceled or submitted the session while its data were sent.
        await this.readSubmittable();
        return { fields: flip };
      },
      inTransaction,
    );
    // Follows the rewrite, so a submit refused there leaves no attempt recorded here to be
    // confirmed. A failure is logged and the submit goes on.
    await attempt('Submit-confirmation ledger write failed (non-fatal):', () =>
      databaseService.transaction(async (tx) => {
        checkGeneration();
        await recordSessionSubmitAttempt(id, new Date().toISOString(), tx);
      }),
    );

    const outcome = await this.pushDirectly();
    // The last argument is true when the push failed without a refusal from the server, for
    // example when the connection broke after sending. The submit may have arrived in that case.
    const verdict = await SubmitConfirmation.verify(
      id,
      this.generation,
      !outcome.ok && !outcome.refusedByServer,
    );
    checkGeneration();
    // A failed push stands only with the verdict "submitted". A push that went through stands
    // unless the verdict is "notSubmitted", so a server that can't be asked just now doesn't undo
    // it.
    const stands = verdict === 'submitted' || (outcome.ok && verdict !== 'notSubmitted');
    if (!stands) {
      this.reportRefusal(outcome, verdict);
      await this.restore(previous);
      throw refusal(refusalReason(outcome));
    }
    // A submit that stands by its push alone is not confirmed yet; trackSubmittedSession is told
    // so.
    const isConfirmed = verdict === 'submitted';
    if (!isConfirmed) {
      const details = { record_id: id, table: SESSIONS, version_echoed: outcome.versionEchoed };
      dataTrace.lossEvent('submit_unconfirmed_at_push', details, 'info');
    }
    await this.finish(submittedOn, isConfirmed);
  }

  // --- Before the submit --------------------------------------------------------------------------

  /** The server keeps the signed version of an earlier note only while the session isn't submitted again. */
  private async sendOwedNoteVersion(): Promise<void> {
    if (!(await this.owesNoteVersion())) return;
    this.checkGeneration();
    await sendNoteVersionsFor([this.id], this.generation);
    this.checkGeneration();
    // Asked a second time because a finished call is no proof that the version has arrived.
    if (!(await this.owesNoteVersion())) return;
    throw refusal(
      'The signed version of this session’s earlier note has not reached your organization yet. ' +
        'Check your internet connection and try again.',
    );
  }

  private async owesNoteVersion(): Promise<boolean> {
    try {
      return await hasOwedSessionNoteVersion(this.id);
    } catch (error) {
      // Comes before the answer false, so that an error caused by a replaced connection ends the
      // run and isn't taken for "nothing owed".
      this.checkGeneration();
      log.warn('could not tell whether an earlier note version is owed (non-fatal):', error);
      return false;
    }
  }

  /** Gives the values that are restored should the submit be refused. */
  private async readSubmittable(): Promise<SqlRow> {
    const session = await getRecordById(SESSIONS, this.id);
    if (!session) throw new Error(`EncounterService not found for id "${this.id}"`);
    const takenBack = TAKEN_BACK[toAssignmentStatusName(session.statuscode as string) ?? ''];
    if (takenBack) {
      throw refusal(`This session was ${takenBack} by your organization. Please refresh the sessions list.`);
    }
    // Missing values become null, so that restore has a value to write for both columns.
    const marks = {
      statuscode: session.statuscode ?? null,
      kvt_submittedon: session.kvt_submittedon ?? null,
    };
    if (isSubmitted(session)) {
      // Decided before the connection is looked at: a session submitted elsewhere gives this error
      // offline too, and an own submit can be finished offline.
      if (!(await isOwnSubmit(this.id, session.kvt_submittedon))) throw new AlreadySubmittedError();
      return marks;
    }
    if (await hasOtherProvider(this.id)) throw refusal(GIVEN_AWAY_REASON);
    if (!this.isOnline) {
      throw refusal(
        'Your device is offline, so the session was not submitted. Check your internet connection and try again.',
      );
    }
    this.checkGeneration();
    return marks;
  }

  /**
   * The server takes no data of a submitted session: what the submit doesn't send itself should be there before. Without the
   * deletions nothing is submitted, as deleted entries would count. Answers may be held back by what no waiting helps.
   */
  private async sendRest(): Promise<void> {
    if (await hasWaitingDrive(this.id)) throw refusal(NOT_CHECKED_REASON);
    // With nothing else queued, the push and its wait of up to 30 seconds are skipped.
    if (isE2eSyncDisabled() || (await changesBesideSubmit(this.id)).size === 0) return;
    await pushSessionQueue(this.id, this.generation, { capMs: REST_PUSH_CAP_MS });
    this.checkGeneration();
    // What is still queued decides, not the result of the push. A set with "deletion" refuses the
    // submit; other kinds may stay, and the submit goes on.
    if ((await changesBesideSubmit(this.id)).has('deletion')) throw refusal(NOT_SENT_REASON);
  }

  // --- The submit ---------------------------------------------------------------------------------

  private async pushDirectly(): Promise<DirectPushOutcome> {
    try {
      return await pushSubmittedSession(this.id, this.generation);
    } catch (error) {
      // A cancellation says nothing about the session. As an outcome it would lead on to the
      // verification and a refusal text.
      if (error instanceof SyncCancelledError) throw error;
      const outcome = describePushFailure(error);
      logPushFailure(error, outcome);
      return outcome;
    }
  }

  private reportRefusal(outcome: DirectPushOutcome, verdict: SubmitVerdict): void {
    // An unclear verdict is not counted as a refusal by the server, since the connection may be
    // the cause.
    if (verdict !== 'notSubmitted') return;
    dataTrace.lossEvent(
      'submit_refused_by_server',
      {
        record_id: this.id,
        table: SESSIONS,
        http_status: outcome.httpStatus,
        server_error_code: outcome.serverErrorCode,
        server_error_message: outcome.serverErrorMessage,
      },
      'info',
    );
    if (outcome.ok)
      log.warn('the server accepted the rows of a submit but does not hold it', { id: this.id });
  }

  /** Nothing is queued: the change that the submit queued carries the restored values. */
  private async restore(previous: SqlRow): Promise<void> {
    // A failed restore is logged and doesn't replace the refusal that the user is about to read. A
    // cancellation does pass.
    await attempt('could not restore the session after a refused submit:', () =>
      databaseService.transaction(async (tx) => {
        this.checkGeneration();
        await updateEncounterAssignmentLocalOnly(this.id, previous, tx);
        try {
          await deleteSessionSubmitConfirmation(this.id, tx);
        } catch (error) {
          // Without the ledger table there is no entry to delete, and the restored values should
          // still be kept. Other errors leave the transaction.
          if (!isNoSuchTableError(error)) throw error;
        }
      }),
    );
  }

  // --- After the submit ---------------------------------------------------------------------------

  private async finish(submittedOn: string, isConfirmed: boolean): Promise<void> {
    // Both ways to a standing submit end here. Except for a cancellation, keepSignedNote doesn't
    // reject, so trouble with the note doesn't keep the session from being tracked.
    await keepSignedNote(this.id, submittedOn, this.checkGeneration);
    await trackSubmittedSession(this.id, { online: this.isOnline, confirmed: isConfirmed });
  }
}

const isSubmitted = ({ statuscode }: SqlRow): boolean =>
  toAssignmentStatusName(statuscode as string) === 'Submitted';

/**
 * Called only for a submit that doesn't stand, so ok means here that the rows were taken but the
 * submit isn't held. A version conflict gets the text that asks for another try, even when it came
 * as a refusal. What is left had no usable answer and is put down to the connection.
 */
function refusalReason({
  ok,
  lookupCheckFailed,
  refusedByServer,
  versionConflict,
}: DirectPushOutcome): string {
  if (lookupCheckFailed) return NOT_CHECKED_REASON;
  if (refusedByServer && !versionConflict) {
    return 'Your organization’s server did not accept this session. This is not a problem with your internet connection. Please contact support.';
  }
  if (ok || versionConflict) {
    return 'Your organization’s server did not accept this session. Please try again, and contact support if it keeps happening.';
  }
  return NOT_SENT_REASON;
}
