// Turns whatever failed while an account's database was prepared or opened into what the user reads, and into the help
// that the screens offer: sign in again, or finish the account's setup.

import {
  DATABASE_STORAGE,
  DATABASE_UNREADABLE,
  isDatabaseGoneError,
  isStorageFullError,
} from '../../../database/base/openFailures';
import { describeUnsyncedWorkKept, isUnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import {
  ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE,
  DB_UNOPENABLE_KEPT_MESSAGE,
  RESET_INCOMPLETE_MESSAGE,
} from '../../../database/custody/custodyMessages';
import { DEVICE_FULL_MESSAGE } from '../../../database/custody/deviceFullNotice';
import {
  Auth0ReauthRequiredError,
  Auth0TransientError,
  SlotIdentityMismatchError,
  TargetSessionRejectedError,
} from '../../auth/identity/identityErrors';
import {
  ownerEmailOutsideSupport,
  sessionRenewalMessage,
  slotHeldByAnotherMessage,
} from '../../auth/identity/slotMessages';
import { DatabaseKeyNotProvisionedError } from '../../auth/keys/fetchServerDatabaseKey';
import { type OpenKeyFailureCause, openKeyCauseOf } from '../../auth/keys/openKeyFailure';
import { clientInitialSyncStageOf } from '../../sync/initial/clientInitialSyncStage';
import {
  InitialSyncAuthError,
  InitialSyncOrchestrationError,
  StaleBlobError,
} from '../../sync/initial/initialSyncErrors';
import { ACCOUNT_NOT_SET_UP_MESSAGE, DB_SLOTS_UNREADABLE_MESSAGE } from '../opening/accountMessages';
import { openFailureOf } from '../opening/openFailureOf';
import { isHttpError } from './signInFailures';

export interface KeptDatabaseOutcome {
  /** For the user. */
  message: string;
  /**
   * Tells apart outcomes that share one user message, such as unsynced work and an unsent support
   * copy.
   */
  log: string;
}

export interface InitialSyncFailure {
  /** The error's own message. */
  raw: string;
  message: string;
  isDbOpenFailed: boolean;
  isDbOpenTimeout: boolean;
  /**
   * Undefined for errors that are not HTTP errors and also for requests that got no response;
   * judgeRequest separates the two.
   */
  httpStatus: number | undefined;
  /**
   * Never true together with needsAccountSetup, because both come from the single help value of
   * one verdict.
   */
  needsReauth: boolean;
  needsAccountSetup: boolean;
  openKeyCause: OpenKeyFailureCause | null;
  /** The key state of this device is broken rather than missing. */
  isDatabaseKeyDefect: boolean;
}

/**
 * Read off the error before any judging and passed on unchanged, whichever verdict wins.
 */
type Facts = Pick<
  InitialSyncFailure,
  'raw' | 'isDbOpenFailed' | 'isDbOpenTimeout' | 'httpStatus' | 'openKeyCause'
>;

interface Verdict {
  message: string;
  /**
   * Left out when the message is all there is to offer; both help flags are then false.
   */
  help?: 'reauth' | 'account-setup';
}

const SESSION_EXPIRED = 'Your session has expired. Please sign in again.';

/** The failures after which the database stays on the device untouched. */
export function keptDatabaseOutcome(error: unknown): KeptDatabaseOutcome | null {
  // The fallback object lets null and undefined through without a throw. The markers are plain
  // properties set on errors of any class, so they are looked up by name and not by type.
  const markers = (error ?? {}) as Record<string, unknown>;
  if (markers.brevanAnotherAccountKept) {
    return {
      message: ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE,
      log: "another account's kept database holds this browser's shared slot — kept",
    };
  }
  if (markers.brevanResetIncomplete) {
    return {
      message: RESET_INCOMPLETE_MESSAGE,
      log: 'a delete stopped part-way — the database is kept',
    };
  }
  if (isUnsyncedWorkKeptError(error)) {
    return { message: DB_UNOPENABLE_KEPT_MESSAGE, log: describeUnsyncedWorkKept(error) };
  }
  if (markers.brevanSupportCopyUnsent) {
    return {
      message: DB_UNOPENABLE_KEPT_MESSAGE,
      log: 'the support copy could not be sent — the database is kept',
    };
  }
  return null;
}

/**
 * Collects the facts, then takes the first verdict that a judge gives. A 403 answer, for example,
 * normally passes the first three judges and gets "reauth" from judgeRequest, so needsReauth is
 * true and httpStatus is 403.
 */
export function classifyInitialSyncFailure(error: unknown, fallback: string): InitialSyncFailure {
  // Anything thrown that is no Error, even a string, is replaced by the caller's fallback.
  const raw = error instanceof Error ? error.message : fallback;
  // These flags can be true although an earlier judge chose the message. A StaleBlobError counts
  // as a failed open whatever its text says.
  const facts: Facts = {
    raw,
    isDbOpenFailed:
      raw.includes('DATABASE_OPEN_FAILED') ||
      raw.includes('DATABASE_KEY_CORRUPT') ||
      error instanceof StaleBlobError,
    isDbOpenTimeout: raw.includes('DATABASE_OPEN_TIMEOUT'),
    httpStatus: isHttpError(error) ? error.response?.status : undefined,
    openKeyCause: openKeyCauseOf(error),
  };
  // The order is the priority: a full device or kept data comes before identity, identity before
  // the database, and the request last. judgeRequest never gives null, so there is always a
  // message.
  const { message, help } =
    judgeStorage(error) ?? judgeIdentity(error) ?? judgeDatabase(error, facts) ?? judgeRequest(error, facts);
  const needsAccountSetup = help === 'account-setup';
  // A key that was never provisioned or stored is merely missing. Other causes, such as
  // splitNoPin, count as a defect, and so does a null cause when only the error text told of the
  // key.
  return {
    ...facts,
    message,
    needsReauth: help === 'reauth',
    needsAccountSetup,
    isDatabaseKeyDefect:
      needsAccountSetup &&
      !(error instanceof DatabaseKeyNotProvisionedError) &&
      facts.openKeyCause !== 'noKeyStored',
  };
}

/** First of all: nobody has to sign in again because a device is full or a server is slow. */
function judgeStorage(error: unknown): Verdict | null {
  // Comes before the identity checks because a marker may sit on an Auth0ReauthRequiredError,
  // which would otherwise ask for a useless sign-in.
  const kept = keptDatabaseOutcome(error);
  if (kept) return { message: kept.message };
  if (openFailureOf(error) === DATABASE_STORAGE || isStorageFullError(error)) {
    return { message: DEVICE_FULL_MESSAGE };
  }
  if (error instanceof Auth0TransientError) {
    return { message: "Couldn't reach the server. Please try again." };
  }
  return null;
}

/**
 * Every verdict from here offers signing in again; null hands the error to the next judge.
 */
function judgeIdentity(error: unknown): Verdict | null {
  const reauth = (message: string): Verdict => ({ message, help: 'reauth' });
  if (error instanceof SlotIdentityMismatchError) {
    return reauth(slotHeldByAnotherMessage(error.slotIdentity, error.targetIdentity));
  }
  if (error instanceof TargetSessionRejectedError) {
    return reauth(sessionRenewalMessage(ownerEmailOutsideSupport(error.targetIdentity)));
  }
  if (error instanceof Auth0ReauthRequiredError) {
    return reauth('Your session needs to be renewed. Please sign in again.');
  }
  return error instanceof InitialSyncAuthError ? reauth(SESSION_EXPIRED) : null;
}

function judgeDatabase(error: unknown, facts: Facts): Verdict | null {
  // Checked ahead of the open-failed flag, whose message suggests downloading the data again.
  if (openFailureOf(error) === DATABASE_UNREADABLE || isDatabaseGoneError(error)) {
    return { message: DB_SLOTS_UNREADABLE_MESSAGE };
  }
  if (facts.isDbOpenFailed) {
    return { message: 'Could not open the local database. Please try again or re-download your data.' };
  }
  if (facts.isDbOpenTimeout) {
    return { message: 'Could not open the database (connection timed out). Please try again.' };
  }
  if (error instanceof InitialSyncOrchestrationError) {
    return {
      message:
        'The server could not finish preparing your data. Please try again — if it keeps happening, contact support.',
    };
  }
  // The text is the last resort for an error that has neither the class nor a recorded cause.
  const lacksKey =
    error instanceof DatabaseKeyNotProvisionedError ||
    facts.openKeyCause !== null ||
    facts.raw.includes('DATABASE_KEY_UNAVAILABLE');
  if (lacksKey) {
    return {
      message: 'This account needs to finish setup. Select it to continue.',
      help: 'account-setup',
    };
  }
  switch (clientInitialSyncStageOf(error)) {
    case 'buildFailed':
      return {
        message:
          "We couldn't finish setting up this environment. Please try again — if it keeps happening, contact support.",
      };
    case 'noCareTeamData':
      return { message: ACCOUNT_NOT_SET_UP_MESSAGE };
    // No known stage, so the error is left to judgeRequest.
    default:
      return null;
  }
}

function judgeRequest(error: unknown, { raw, httpStatus }: Facts): Verdict {
  if (!isHttpError(error)) return { message: raw };
  // An HTTP error without a status never got an answer, which points to the connection and not to
  // the account.
  if (httpStatus === undefined) {
    return { message: 'Unable to reach the server. Please check your internet connection and try again.' };
  }
  // Gives the message alone: neither a new sign-in nor the setup step is offered for an unknown
  // account.
  if (httpStatus === 404) return { message: ACCOUNT_NOT_SET_UP_MESSAGE };
  if (httpStatus === 401 || httpStatus === 403) return { message: SESSION_EXPIRED, help: 'reauth' };
  if (httpStatus >= 500) {
    return { message: 'This server is temporarily unavailable. Please try again in a few minutes.' };
  }
  // What remains are statuses below 500 without a rule of their own; 429 reads "(error 429)".
  return {
    message: `Something went wrong preparing this environment (error ${httpStatus}). Please try again — if it keeps happening, contact support.`,
  };
}
