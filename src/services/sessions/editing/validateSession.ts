// What keeps the scheduling form from being saved, in the words that it shows.
import { format, isSameDay, isSameWeek, startOfDay } from 'date-fns';
import { LONG_DATE_FORMAT } from '../../../config/constants';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { localDayStartMs } from '../../../shared/time/dates';
import { sessionTimesProblem, wholeMinutesBetween } from './sessionTimes';

/** What is known of the session that is being edited. */
export interface SessionEditRules {
  readonly encounterHasData: boolean;
  readonly wasScheduledAgainstAuthorization: boolean;
  /** Minutes */
  readonly originalDuration?: number | null;
  readonly originalStartDate?: string | null;
  readonly originalLearnerId?: string | null;
  readonly authStartDate?: string | null;
  readonly authEndDate?: string | null;
}

interface Learner {
  readonly id: string;
  readonly name: string;
}

export interface SessionFormInput {
  readonly selectedLearner: Learner | null;
  readonly selectedService: object | null;
  readonly selectedLocation: object | null;
  readonly startTime: Date | null;
  readonly endTime: Date | null;
  readonly date: Date | null;
  readonly isEditMode: boolean;
  readonly editMetadata: SessionEditRules | null;
  readonly learners: readonly Pick<Learner, 'id'>[];
  readonly isLoadingPickers: boolean;
  readonly isLoadingServices: boolean;
  readonly isPrefillInProgress: boolean;
  /** Null when the organisation sets none; undefined while that isn't known. */
  readonly minimumSessionDuration: number | null | undefined;
}

export interface SessionValidation {
  readonly isValid: boolean;
  readonly errors: string[];
  /** The end time is what has to change. */
  readonly hasEndTimeError: boolean;
}

const MONDAY = 1;

const CONTACT_AGENCY = 'Please contact your agency to edit your session.';
const FUTURE_DATA_ERROR = 'A session that has data cannot be in the future';
const LONGER_ERROR = `Your session duration cannot be increased. ${CONTACT_AGENCY}`;
const OTHER_WEEK_ERROR = `Your session can only be rescheduled within the same week. ${CONTACT_AGENCY}`;
const OUTSIDE_AUTHORIZATION_ERROR = `Your session can only be rescheduled within the authorization period. ${CONTACT_AGENCY}`;

export function validateSession(input: SessionFormInput): SessionValidation {
  const { startTime, endTime, date, minimumSessionDuration } = input;
  const rules = input.isEditMode && date ? input.editMetadata : null;
  const times = startTime && endTime ? sessionTimesProblem(startTime, endTime, minimumSessionDuration) : null;
  const futureData = rules?.encounterHasData && date && isAfterToday(date) ? FUTURE_DATA_ERROR : null;
  const longer = isLongerThanBefore(rules, startTime, endTime) ? LONGER_ERROR : null;
  const errors = [
    times,
    futureData,
    longer,
    ...(date ? authorizedDayErrors(rules, date) : []),
    noAssignmentError(input, futureData !== null),
  ].filter((error) => error !== null);
  const isFilledIn =
    input.selectedLearner && input.selectedService && input.selectedLocation && startTime && endTime;
  return {
    isValid: Boolean(isFilledIn) && minimumSessionDuration !== undefined && errors.length === 0,
    errors,
    hasEndTimeError: times !== null || longer !== null,
  };
}

function isLongerThanBefore(rules: SessionEditRules | null, start: Date | null, end: Date | null): boolean {
  if (!rules?.wasScheduledAgainstAuthorization || rules.originalDuration == null || !start || !end)
    return false;
  return wholeMinutesBetween(start, end) > rules.originalDuration;
}

/** A session that was scheduled against an authorization stays in its week and in the authorization's period. */
function authorizedDayErrors(rules: SessionEditRules | null, date: Date): string[] {
  if (!rules?.wasScheduledAgainstAuthorization) return [];
  const { originalStartDate, authStartDate, authEndDate } = rules;
  const originalDay = originalStartDate ? localDayStartMs(originalStartDate) : null;
  const errors: string[] = [];
  if (originalDay !== null && !isSameWeek(date, originalDay, { weekStartsOn: MONDAY })) {
    errors.push(OTHER_WEEK_ERROR);
  }
  if (!authStartDate || !authEndDate) return errors;
  const day = formatDateKey(date);
  const lastDay = calendarDay(authEndDate);
  // No session is moved to the last day, but one that was planned on it can be edited.
  const isAfterPeriod = originalDay !== null && isSameDay(date, originalDay) ? day > lastDay : day >= lastDay;
  if (day < calendarDay(authStartDate) || isAfterPeriod) errors.push(OUTSIDE_AUTHORIZATION_ERROR);
  return errors;
}

function noAssignmentError(input: SessionFormInput, hasFutureDataError: boolean): string | null {
  const { date, learners, selectedLearner } = input;
  const isUndecided = input.isPrefillInProgress || input.isLoadingPickers || input.isLoadingServices;
  const isAuthorized = input.isEditMode && input.editMetadata?.wasScheduledAgainstAuthorization;
  if (!date || isUndecided || isAuthorized || isWhereItWas(input, date)) return null;
  const isOffered =
    learners.length === 0
      ? hasFutureDataError
      : !selectedLearner || learners.some(({ id }) => idsEqual(id, selectedLearner.id));
  if (isOffered) return null;
  const forLearner = selectedLearner ? ` for ${selectedLearner.name}` : '';
  return `You have no assignments${forLearner} on ${format(date, LONG_DATE_FORMAT)}.`;
}

/** Whoever has left the learner's care team since may still correct the times of a session that was held before. */
function isWhereItWas({ isEditMode, editMetadata, selectedLearner }: SessionFormInput, date: Date): boolean {
  const { originalStartDate, originalLearnerId } = editMetadata ?? {};
  if (!isEditMode || !originalStartDate || !selectedLearner) return false;
  return (
    idsEqual(selectedLearner.id, originalLearnerId) && isSameDay(date, localDayStartMs(originalStartDate))
  );
}

/** Its times can be corrected without an assignment. One that is still to come needs somebody who is assigned. */
export function isHeldWhereItWas(input: SessionFormInput): boolean {
  return input.date !== null && !isAfterToday(input.date) && isWhereItWas(input, input.date);
}

const isAfterToday = (date: Date) => startOfDay(date) > startOfDay(new Date());

/** Authorizations name days: the stored one counts, whatever the time zone. */
const calendarDay = (stored: string) => stored.slice(0, 10);
