// What the form holds, and how a choice clears the fields that depend on it. A choice of what is chosen already changes
// nothing.
import { addDays, addHours, isSameDay, parseISO, set } from 'date-fns';
import { sameClockTime } from '../../../../ground/dates/formatDates';
import type { SessionSchedulingParams } from '../../../../routes/routes';
import { floorToMinute } from '../../../../services/sessions/editing/sessionTimes';
import type { FormLearner, FormLocation, ServicePickerItem } from './formItems';

export interface FormValues {
  readonly date: Date | null;
  readonly learner: FormLearner | null;
  readonly service: ServicePickerItem | null;
  readonly location: FormLocation | null;
  /** On the session's day, the end maybe on the next. */
  readonly startTime: Date | null;
  readonly endTime: Date | null;
  /** The times are those of a slot of the calendar, and stay while the rest is chosen. */
  readonly keepsTimes: boolean;
  readonly isTelecare: boolean;
  /** The place of the stored session can't be chosen any more. */
  readonly isLocationUnavailable: boolean;
  /** The user changed something. */
  readonly isDirty: boolean;
}

/** What the user can't change. A locked service implies a locked learner. */
export interface FormLocks {
  readonly learner: boolean;
  readonly service: boolean;
}

export type ChoicePicker = 'date' | 'learner' | 'service' | 'location' | 'startTime' | 'endTime';

const NO_TIMES = { startTime: null, endTime: null };
const NO_SERVICE = { service: null, location: null, isTelecare: false };

/** The learner that the caller keeps the form to. */
export function lockedLearnerOf(params: SessionSchedulingParams): FormLearner | null {
  const { lockPatientId, lockPatientName = '', lockEpisodeOfCareId } = params;
  if (!lockPatientId || !lockEpisodeOfCareId) return null;
  return { id: lockPatientId, name: lockPatientName, episodeOfCareId: lockEpisodeOfCareId };
}

export function initialFormValues(params: SessionSchedulingParams): FormValues {
  const { date } = params;
  const startTime = params.startTime ? floorToMinute(parseISO(params.startTime)) : null;
  const endTime = params.endTime ? floorToMinute(parseISO(params.endTime)) : null;
  // The hour that clocks skip has no length: a slot in it becomes the one after it.
  const isSkipped = startTime && endTime && endTime <= startTime;
  return {
    ...NO_SERVICE,
    date: startTime ? (date ? parseISO(date) : new Date()) : null,
    learner: lockedLearnerOf(params),
    startTime,
    endTime: isSkipped ? addHours(endTime, 1) : endTime,
    keepsTimes: startTime !== null,
    isLocationUnavailable: false,
    isDirty: false,
  };
}

export function chooseDate(values: FormValues, date: Date, locks: FormLocks): FormValues {
  if (values.date && isSameDay(values.date, date)) return values;
  return {
    ...values,
    ...(locks.service ? { location: null } : NO_SERVICE),
    ...(locks.learner ? {} : { learner: null }),
    ...NO_TIMES,
    date,
    isDirty: true,
  };
}

export function chooseLearner(values: FormValues, learner: FormLearner): FormValues {
  const { learner: current } = values;
  // A learner stands in the list once for each episode of care.
  if (current?.id === learner.id && current.episodeOfCareId === learner.episodeOfCareId) return values;
  return { ...values, ...NO_SERVICE, ...clearedTimes(values), learner, isDirty: true };
}

export function chooseService(values: FormValues, service: ServicePickerItem): FormValues {
  if (values.service?.id === service.id) return values;
  return { ...values, ...NO_SERVICE, ...clearedTimes(values), service, isDirty: true };
}

export function chooseLocation(values: FormValues, location: FormLocation): FormValues {
  if (values.location?.id === location.id) return values;
  return { ...values, location, isLocationUnavailable: false, keepsTimes: false, isDirty: true };
}

export function chooseStartTime(values: FormValues, time: Date): FormValues {
  if (values.startTime && sameClockTime(values.startTime, time)) return values;
  return { ...values, startTime: floorToMinute(time), endTime: null, isDirty: true };
}

/** A time that isn't within a day after the start only names an hour and a minute. */
export function chooseEndTime(values: FormValues, time: Date): FormValues {
  const { startTime } = values;
  const isEnd = !startTime || (time > startTime && time < addDays(startTime, 1));
  const endTime = isEnd ? floorToMinute(time) : endAfter(startTime, time);
  if (values.endTime?.getTime() === endTime.getTime()) return values;
  return { ...values, endTime, isDirty: true };
}

/** The field to choose next. Judged by the values before the choice, so that nobody is led through what they had. */
export function pickerAfter(chosen: ChoicePicker, before: FormValues, locks: FormLocks): ChoicePicker | null {
  const { learner, service, location, startTime } = before;
  switch (chosen) {
    case 'date':
      if (!locks.learner && !learner && !service && !location) return 'learner';
      return locks.service || service || location ? null : 'service';
    case 'learner':
      return service || location ? null : 'service';
    case 'service':
      return location ? null : 'location';
    case 'location':
      return startTime ? null : 'startTime';
    default:
      return null;
  }
}

/** The first time from the start on at which clocks show the given one. */
export function endAfter(start: Date, time: Date): Date {
  const end = set(start, { hours: time.getHours(), minutes: time.getMinutes(), seconds: 0, milliseconds: 0 });
  if (end >= start) return end;
  // When clocks go back, an hour comes twice.
  const again = addHours(end, 1);
  return again >= start && sameClockTime(again, end) ? again : addDays(end, 1);
}

const clearedTimes = ({ keepsTimes }: FormValues) => (keepsTimes ? {} : NO_TIMES);
