// Has the server make a repeating series: checks the schedule, asks the user, creates. Until the user agrees, nothing
// exists.
import { ask } from '../../../../ground/platform/ask';
import { recurringScheduleService } from '../../../../services/sessions/series/recurringScheduleService';
import {
  conflictMessages,
  formatLocalDate,
  formatLocalTime,
  type RepeatRule,
  retimeRepeatRule,
  validateRepeatRule,
} from '../../../../services/sessions/series/repeatRules';
import type { SeriesSaving } from '../../../../shared/sessions/seriesTexts';
import type { ServicePickerItem } from '../form/formItems';

export interface SeriesToSchedule {
  readonly patientId: string;
  /**
   * Null makes scheduling reject before the server is asked.
   */
  readonly practitionerId: string | null;
  readonly locationId: string;
  readonly service: ServicePickerItem;
  /**
   * The day and times stand beside the rule, and requestOf fits the rule to them before validating
   * it.
   */
  readonly date: Date;
  readonly startTime: Date;
  readonly endTime: Date;
  readonly rule: RepeatRule;
  /** The last day that the authorization covers. */
  readonly bound: string | null;
}

export interface SeriesScheduling {
  readonly onProgress: (progress: SeriesSaving) => void;
  /**
   * Called with true just before the question and with false after a yes; a refusal ends in
   * SERIES_DECLINED instead.
   */
  readonly onAsking: (isAsking: boolean) => void;
}

export interface ScheduledSeries {
  readonly seriesIds: readonly string[];
  /** How many sessions the server makes; null when it didn't say. */
  readonly count: number | null;
}

/** The user decided against the series. */
export const SERIES_DECLINED = new Error('series scheduling declined');

/** After this long, somebody else may have made a series for the learner. */
const BASELINE_VALID_MS = 10_000;
const LATER_NOTE = 'Please note: sessions show up a few minutes after saving.';

export async function scheduleSeries(
  series: SeriesToSchedule,
  { onProgress, onAsking }: SeriesScheduling,
): Promise<ScheduledSeries> {
  const { patientId, service } = series;
  // Comes first so that a missing provider, a missing authorization or an invalid rule rejects
  // before any progress is reported or any request is sent.
  const request = requestOf(series);
  onProgress({ step: 0, count: null });
  // Not awaited here, so it runs alongside the check; the result is needed only at creation.
  let baseline = recurringScheduleService.seriesBaseline(patientId);
  const { occurrenceCount, conflicts, warnings } = await recurringScheduleService.checkSeries(request);
  // A count of 0 is passed on as null, so it is never reported as a number of sessions.
  const count = occurrenceCount > 0 ? occurrenceCount : null;
  onProgress({ step: 0, count });

  const messages = [...conflictMessages(conflicts), ...(warnings ?? [])];
  // Taken after the check has answered, so only the time spent on the question counts.
  const askedAt = Date.now();
  onAsking(true);
  if (!(await confirmSeries(messages))) throw SERIES_DECLINED;
  onAsking(false);
  // Any message brings a fresh baseline, even when answered in 2 seconds. Without messages the
  // first one serves for up to 10 seconds, and a later answer fetches it again.
  if (messages.length > 0 || Date.now() - askedAt > BASELINE_VALID_MS) {
    baseline = recurringScheduleService.seriesBaseline(patientId);
  }
  onProgress({ step: 1, count });
  // The second argument is true only when there were conflicts, which the user has accepted by
  // now. Warnings alone leave it false.
  const seriesIds = await recurringScheduleService.createSeriesVerified(
    { ...request, serviceCode: service.name ?? '', assignmentId: service.id },
    conflicts.length > 0,
    await baseline,
  );
  return { seriesIds, count };
}

/**
 * Checks the provider, then the authorization, then the rule, and throws at the first that fails.
 */
function requestOf({ service, date, startTime, endTime, bound, ...series }: SeriesToSchedule) {
  const { patientId, practitionerId, locationId } = series;
  if (!practitionerId) throw new Error('This session has no provider, so it cannot repeat.');
  if (!service.authServiceId) throw new Error('This service has no authorization, so it cannot repeat.');
  const recurrence = retimeRepeatRule(series.rule, date, startTime, endTime);
  const problems = validateRepeatRule(recurrence, bound);
  // All problems of the rule go into one error, one on each line.
  if (problems.length > 0) throw new Error(problems.join('\n'));
  return {
    patientId,
    practitionerId,
    authorizationServiceId: service.authServiceId,
    locationId,
    date: formatLocalDate(date),
    startTime: formatLocalTime(startTime),
    endTime: formatLocalTime(endTime),
    recurrence,
  };
}

/**
 * The sentence about recording the decision appears only when there are messages; otherwise the
 * text is just the note about the delay.
 */
function confirmSeries(messages: readonly string[]): Promise<boolean> {
  const concerns = messages.map((message) => `• ${message}`).join('\n');
  const text = concerns
    ? `${concerns}\n\nScheduling anyway records your decision.\n\n${LATER_NOTE}`
    : LATER_NOTE;
  return ask('Before scheduling', text, [
    { text: 'Cancel', style: 'cancel', answer: false },
    { text: 'Schedule', answer: true },
  ]);
}
