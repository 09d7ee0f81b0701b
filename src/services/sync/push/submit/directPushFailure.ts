// Tells what the failure of a submit's direct push means, to the submit and to the log. Exactly one line is logged for each.

import { logger } from '../../../../ground/logger/logger';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { BrevanPushRowError } from '../../../http/brevanPushErrors';
import { odataDetailsOf, odataInnerErrorOf } from '../../../http/odataErrors';
import {
  isNoResponseError,
  isSignInNeededError,
  isTransientSyncError,
  isUnansweredPushError,
} from '../../../http/requestErrors';
import { pushVerdictOf } from '../refusals/pushVerdict';
import { LookupCheckUnavailable } from '../rows/LookupCheckUnavailable';
import { UploadHoldsTakenOverError } from './RowHolds';

/** How the direct push of a submitted session ended. */
export interface DirectPushOutcome {
  readonly ok: boolean;
  /** The session itself came back with a version. */
  readonly versionEchoed: boolean;
  /**
   * True only for `LookupCheckUnavailable`: the push was held back because nobody could tell which
   * references hold, which says nothing about the rows themselves.
   */
  readonly lookupCheckFailed: boolean;
  readonly refusedByServer: boolean;
  /**
   * Rests on the message of a `BrevanPushRowError` alone; a 412 status without that message
   * doesn't set it.
   */
  readonly versionConflict: boolean;
  readonly httpStatus?: number;
  readonly serverErrorCode?: string;
  /**
   * Given only for a refusal, and withheld when the error is about a missing line, so a caller
   * can't count on it whenever `ok` is false.
   */
  readonly serverErrorMessage?: string;
}

type Fields = Record<string, unknown>;

const MAX_SERVER_MESSAGE = 1000;
/**
 * Compared with the whole message of a `BrevanPushRowError`. If that wording changes on one side
 * only, conflicts are no longer reported as such.
 */
const CONFLICT = 'brevan push conflict';

const log = logger.child('SubmitEncounterService');

/**
 * Works for whatever was thrown, even null or a string: without a `response` the status and the
 * server's texts stay undefined. A 400 judged 'refused' with the body `{ error: { code: 'A',
 * message: 'M' } }` gives `refusedByServer` true, code 'A' and message 'M', unless the body's text
 * holds inner details, which come first.
 */
export function describePushFailure(error: unknown): DirectPushOutcome {
  const response = (error as { response?: { status?: number; data?: unknown } } | null)?.response;
  const httpStatus = response?.status;
  const verdict = pushVerdictOf(error);
  // For somebody who wants to submit now, a server that takes nothing from them has refused.
  const refusedByServer = verdict === 'refused' || verdict === 'gated';
  const { code, message } = serverErrorOf(response?.data);
  const isMissingLine = error instanceof BrevanPushRowError && error.brevanMissing !== undefined;
  return {
    ok: false,
    versionEchoed: false,
    lookupCheckFailed: error instanceof LookupCheckUnavailable,
    refusedByServer,
    versionConflict: error instanceof BrevanPushRowError && error.message === CONFLICT,
    httpStatus,
    serverErrorCode: code,
    serverErrorMessage: refusedByServer && !isMissingLine ? message?.slice(0, MAX_SERVER_MESSAGE) : undefined,
  };
}

/**
 * The first branch that matches wins, so the order carries meaning: errors raised on this device
 * come before any look at the status, and the named refusals before the general ones. `outcome`
 * must come from the same error, since both are consulted.
 */
export function logPushFailure(error: unknown, outcome: DirectPushOutcome): void {
  const { httpStatus: status, refusedByServer, serverErrorCode: code, serverErrorMessage } = outcome;

  if (isSignInNeededError(error) || error instanceof SlotIdentityMismatchError) {
    log.note('Ostrel direct push refused before sending, a sign-in is needed');
  } else if (error instanceof UploadHoldsTakenOverError) {
    if (error.afterSent) {
      const { table } = error;
      log.note('Ostrel direct push taken over between chunks after rows were sent', { table });
    } else {
      log.note('Ostrel direct push stopped, a sync push took over its rows');
    }
  } else if (error instanceof LookupCheckUnavailable) {
    const { table, keepsFailing, local } = error;
    log.note('Ostrel direct push held back, the lookup check failed:', { table, keepsFailing, local });
  } else if (refusedByServer && code !== undefined) {
    // A refusal without a code falls through. With status 403 it is logged by its line outcome if
    // it is a `BrevanPushRowError`, and otherwise as an unexpected failure.
    log.note('Ostrel direct push refused by the server:', { status, code, message: serverErrorMessage });
  } else if (error instanceof BrevanPushRowError && (status === 403 || status === 412)) {
    log.note('Ostrel direct push refused by the server:', { outcome: lineOutcome(error) });
  } else if (status !== undefined && status >= 500 && !isTransientSyncError(error)) {
    // A transient 5xx passes this branch by; unless it is a row error or a refusal, it ends in the
    // last one as a mere note.
    log.warn('Ostrel direct push failed with a server fault:', { type: odataInnerErrorOf(error).type });
  } else if (status === undefined && (isNoResponseError(error) || isUnansweredPushError(error))) {
    log.note('Ostrel direct push went unanswered:', { error: String(error) });
  } else if (error instanceof BrevanPushRowError) {
    const kind = lineKind(error);
    log.warn('Ostrel direct push refused for no recognisable reason (Brevan 3.0):', { kind });
  } else if (status === undefined || refusedByServer) {
    // Logs the whole error, because neither a code nor a recognised kind is there to sum it up.
    log.warn('Ostrel direct push failed unexpectedly:', error);
  } else {
    log.note('Ostrel direct push failed in passing:', { status });
  }
}

/**
 * 'brevan push conflict' becomes 'conflict'; a message without the prefix stays as it is.
 */
const lineOutcome = ({ message }: BrevanPushRowError): string => message.replace(/^brevan push /, '');

/**
 * Looks at the first word after the prefix only, and maps every unknown word to 'other', so free
 * text from the message doesn't get into this log line.
 */
function lineKind(error: BrevanPushRowError): 'missing' | 'error' | 'unrecognised' | 'other' {
  const [kind] = lineOutcome(error).split(' ');
  return kind === 'missing' || kind === 'error' || kind === 'unrecognised' ? kind : 'other';
}

/** The server answers in several forms; the innermost one says most. */
function serverErrorOf(body: unknown): { code?: string; message?: string } {
  const fields: Fields = typeof body === 'object' && body !== null ? (body as Fields) : {};
  // A body that is itself text wins over the fields of an object body.
  const text = textOf(body) ?? textOf(fields.Message) ?? textOf(fields.message);
  const details = odataDetailsOf(text);
  const error: Fields =
    typeof fields.error === 'object' && fields.error !== null ? (fields.error as Fields) : {};
  return {
    code: textOf(details?.code) ?? textOf(error.code) ?? textOf(fields.code),
    message: textOf(details?.message) ?? textOf(error.message) ?? textOf(fields.error) ?? text,
  };
}

/**
 * Turns a null, a number or an object into undefined, so that the `??` chains above move on to the
 * next candidate.
 */
const textOf = (value: unknown): string | undefined =>
  typeof value === 'string' && value !== '' ? value : undefined;
