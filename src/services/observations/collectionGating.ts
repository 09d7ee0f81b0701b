// Whether a target takes data now, and what its screen offers instead: the session's status and day decide, and whether
// anything was collected.
import { presentTime } from '../../ground/platform/serverClock';
import { type DateText, localDayStartMs } from '../../shared/time/dates';

export type PostSessionMode = 'post_session_data' | 'post_session_no_data' | 'post_session_zero' | 'default';

export type LiveCollectionDisabledReason =
  'session_submitted' | 'session_future' | 'session_ended' | 'session_not_started';

type Status = string | null | undefined;

/**
 * Holds statuses in the form that normalizeStatusKey returns, so a raw status has to go through it
 * before any lookup here or in the sets below.
 */
export const ENDED_SESSION_STATUSES: ReadonlySet<string> = new Set([
  'incomplete',
  'ready_to_submit',
  'submitted',
  'pending_validation',
  'validating',
  'accepted',
  'declined',
  'canceled',
  'draft',
]);

/**
 * A subset of the ended statuses. For a day that is not in the future,
 * liveCollectionDisabledReason returns null for these, so being ended does not by itself turn data
 * collection off.
 */
export const EDITABLE_ENDED_STATUSES: ReadonlySet<string> = new Set([
  'incomplete',
  'ready_to_submit',
  'pending_validation',
  'validating',
  'declined',
]);

export const LOCKED_SESSION_STATUSES: ReadonlySet<string> = new Set(['submitted', 'accepted', 'canceled']);

export const NO_POST_EDIT_STATUSES: ReadonlySet<string> = new Set(['in_progress', 'submitted', 'accepted']);

const NOT_STARTED_MESSAGES: Partial<Record<LiveCollectionDisabledReason, string>> = {
  session_not_started: 'Start your session to enable data collection.',
  session_future: 'Data collection is disabled until the day of the session.',
};

export const SESSION_SUBMITTED_TEXT = 'This session has been submitted. Its data can no longer be changed.';

const CLOSED_MESSAGES: Partial<Record<LiveCollectionDisabledReason, string>> = {
  session_submitted: SESSION_SUBMITTED_TEXT,
  session_ended: 'This session is closed. Its data can no longer be changed.',
};

const ENDED_MESSAGE = 'This session has ended, so live data collection is turned off.';
const EDIT_HINT = 'Use Edit to enter data for this target.';

/** The form of a status that the sets above hold, however it is written. */
export function normalizeStatusKey(status: Status): string {
  // Each space or hyphen becomes one underscore: "Pending Validation" gives "pending_validation".
  // Null and undefined give an empty key, which is in none of the sets.
  return (status ?? '').toLowerCase().replace(/[ -]/g, '_');
}

export function isBeforeToday(date: DateText): boolean {
  // An empty date gives false here and in isTodayOrLater alike, so neither can stand in for the
  // negation of the other.
  return Boolean(date) && localDayStartMs(date) < startOfToday();
}

export function isTodayOrLater(date: DateText): boolean {
  return Boolean(date) && localDayStartMs(date) >= startOfToday();
}

export function postSessionMode(input: {
  sessionStatus: Status;
  isBehavior: boolean;
  hasObservations: boolean;
  isZeroConfirmed: boolean;
  isSkillCountTarget: boolean;
  isSessionOwner?: boolean;
  isStartDatePast?: boolean;
}): PostSessionMode {
  // A caller that leaves the owner out is treated as the owner, and a start date of unknown age as
  // not past.
  const { isSessionOwner = true, isStartDatePast = false } = input;
  const status = normalizeStatusKey(input.sessionStatus);
  // A past day ends a session whatever its status, except one in progress: yesterday's "scheduled"
  // session is over, yesterday's "in_progress" one still gets the default mode.
  const isOver = ENDED_SESSION_STATUSES.has(status) || (isStartDatePast && status !== 'in_progress');
  if (!isOver) return 'default';
  // Comes before the checks on draft and owner, so existing data is shown to everybody and in each
  // ended status.
  if (input.hasObservations || input.isZeroConfirmed) return 'post_session_data';
  if (status === 'draft' || !isSessionOwner) return 'post_session_no_data';
  // A behavior can take a zero even in a locked status, a skill count cannot: in a canceled
  // session the first gives post_session_zero, the second post_session_no_data.
  const takesZero = input.isBehavior || (input.isSkillCountTarget && !LOCKED_SESSION_STATUSES.has(status));
  return takesZero ? 'post_session_zero' : 'post_session_no_data';
}

export function isObservationEditOffered(input: {
  sessionStatus: Status;
  isSessionOwner: boolean;
  isObservationTabActive: boolean;
  isEditMode: boolean;
  isStartDateTodayOrFuture: boolean;
  /** Some target of the session has data or a confirmed zero. */
  encounterServiceHasData: boolean;
  isStartDateFuture?: boolean;
}): boolean {
  if (input.isEditMode || !input.isObservationTabActive || !canEditPostSessionData(input)) return false;
  // A past day or some data is enough. What is left is a session of today or later without data,
  // which needs an editable ended status: "incomplete" today gets the edit, "scheduled" today does
  // not.
  if (!input.isStartDateTodayOrFuture || input.encounterServiceHasData) return true;
  return EDITABLE_ENDED_STATUSES.has(normalizeStatusKey(input.sessionStatus)) && !input.isStartDateFuture;
}

export function canEditPostSessionData(input: { sessionStatus: Status; isSessionOwner: boolean }): boolean {
  const status = normalizeStatusKey(input.sessionStatus);
  return input.isSessionOwner && !NO_POST_EDIT_STATUSES.has(status) && status !== 'draft';
}

export function isUnstartedWithoutData(input: {
  sessionStatus: Status;
  hasObservations: boolean;
  isZeroConfirmed: boolean;
}): boolean {
  return (
    normalizeStatusKey(input.sessionStatus) === 'scheduled' &&
    !input.hasObservations &&
    !input.isZeroConfirmed
  );
}

/** Null while live data can be collected. */
export function liveCollectionDisabledReason(input: {
  sessionStatus: Status;
  startDate: DateText;
}): LiveCollectionDisabledReason | null {
  const status = normalizeStatusKey(input.sessionStatus);
  // Tested before the day, so a submitted session dated tomorrow reports that it was submitted and
  // not that it lies in the future.
  if (status === 'submitted' || status === 'accepted') return 'session_submitted';
  if (status !== 'in_progress' && isAfterToday(input.startDate)) return 'session_future';
  // With submitted and accepted returned above, this catches canceled and draft.
  if (ENDED_SESSION_STATUSES.has(status) && !EDITABLE_ENDED_STATUSES.has(status)) return 'session_ended';
  // A scheduled session of a past day gives null. One without a date gives session_not_started,
  // because isBeforeToday is false for an empty date.
  return status === 'scheduled' && !isBeforeToday(input.startDate) ? 'session_not_started' : null;
}

/** The banner's text; null for no banner. */
export function liveCollectionDisabledMessage(input: {
  reason: LiveCollectionDisabledReason | null;
  isLiveMode: boolean;
  isEditMode?: boolean;
  isSessionOwner?: boolean;
  isStartDatePast?: boolean;
  encounterServiceHasData?: boolean;
  isEditOffered?: boolean;
}): string | null {
  const { reason, isSessionOwner = true } = input;
  if (input.isLiveMode || input.isEditMode || !isSessionOwner || input.isStartDatePast) return null;
  // Messages about a session that has not begun are chosen before the check for data, those about
  // a closed one after it: data silences only the second kind.
  const notStarted = reason && NOT_STARTED_MESSAGES[reason];
  if (notStarted) return notStarted;
  if (input.encounterServiceHasData) return null;
  const closed = reason && CLOSED_MESSAGES[reason];
  if (closed) return closed;
  // Also reached with a null reason, so a caller that passes null outside live and edit mode gets
  // this text unless an earlier check returned.
  return input.isEditOffered ? `${ENDED_MESSAGE} ${EDIT_HINT}` : ENDED_MESSAGE;
}

const startOfToday = (): number => presentTime().setHours(0, 0, 0, 0);

/**
 * The first condition keeps an empty date away from localDayStartMs.
 */
const isAfterToday = (date: DateText): boolean =>
  isTodayOrLater(date) && localDayStartMs(date) > startOfToday();
