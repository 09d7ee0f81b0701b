// Plans and creates series of repeating sessions. The platform makes their sessions; these reach the device with a sync. A
// series is never created twice because an answer was lost.
import axios, { type AxiosRequestConfig, type AxiosResponse } from 'axios';
import { getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { UNREACHABLE_MESSAGE } from '../../../ground/logger/requestErrorMessage';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { settleWithin, sleep } from '../../../shared/time/waiting';
import { assertNoSupportSession } from '../../accounts/records/supportSession';
import { bearerHeaders } from '../../auth/credentials/bearerHeaders';
import { getDeadSessionMode } from '../../auth/identity/deadSessionMode';
import { Auth0TransientError } from '../../auth/identity/identityErrors';
import { SignInNeededError } from '../../auth/identity/SignInNeededError';
import { auth0Service } from '../../auth/provider/auth0Service';
import { unansweredError } from '../../http/refuseForeignAnswers';
import { httpStatusOf, isNoResponseError } from '../../http/requestErrors';
import type { RepeatRule, SeriesConflict } from './repeatRules';
import { AssignmentUnavailableError, RecurringSchedulePermissionError } from './seriesErrors';

/** A planned series, to be checked for conflicts. */
export interface SeriesCheckRequest {
  readonly patientId: string;
  readonly practitionerId: string;
  readonly authorizationServiceId: string;
  readonly locationId: string;
  /** "yyyy-MM-dd" */
  readonly date: string;
  /** "HH:mm" */
  readonly startTime: string;
  readonly endTime: string;
  readonly recurrence: RepeatRule;
}

export interface SeriesRequest extends SeriesCheckRequest {
  /** The service's name; empty when it has none. */
  readonly serviceCode: string;
  /** The service assignment that the sessions use. */
  readonly assignmentId: string;
}

export interface SeriesCheck {
  /** How many sessions the rule makes. */
  readonly occurrenceCount: number;
  readonly conflicts: readonly SeriesConflict[];
  readonly warnings: readonly string[] | null;
}

/** As the server gives it. */
export interface RecurringSeries {
  readonly id: string;
  readonly practitionerId: string;
  readonly practitionerName?: string | null;
  readonly generationState: 'generating' | 'stalled' | 'complete';
  /** The sessions made so far. */
  readonly generatedOccurrences?: number | null;
  readonly scheduleType: 'RecurringEncounter' | 'SingleEncounter' | 'EncounterOccurrence';
  readonly isDraft: boolean;
  readonly recurrencePattern: string | null;
  readonly recurrenceDays: readonly string[] | null;
  readonly dayOfMonth: number | null;
  readonly startTime: string | null;
  readonly endTime: string | null;
  readonly startDate: string | null;
  readonly endDate: string | null;
  readonly upcomingSessions: number | null;
  readonly healthCareService: string | null;
}

interface SeriesCall {
  /** For the log. */
  readonly operation: 'series-checks' | 'create-series' | 'complete-generation' | 'recurring-series';
  /** What a refused user may not do. */
  readonly action: string;
  readonly request: AxiosRequestConfig;
  /** Whether it says what was asked for; absent where the server need not say anything. */
  readonly isAnswer?: (answer: AxiosResponse<unknown>) => boolean;
}

const REQUEST_TIMEOUT_MS = 90_000;
const BASELINE_TIMEOUT_MS = 5_000;
/** Before each look for a series whose creation went unanswered. */
const VERIFY_DELAYS_MS: readonly number[] = [0, 10_000, 30_000];

const MAKING_SESSIONS: ReadonlySet<SeriesCall['operation']> = new Set([
  'create-series',
  'complete-generation',
]);

const log = logger.child('recurringScheduleService');

export const recurringScheduleService = {
  async checkSeries(request: SeriesCheckRequest): Promise<SeriesCheck> {
    const answer = await send<
      Partial<Omit<SeriesCheck, 'warnings'>> & { warnings?: { messages?: string[] } }
    >({
      operation: 'series-checks',
      action: "check for scheduling conflicts, so this repeat can't be scheduled",
      request: { method: 'POST', url: '/api/v1/sessions/series-checks', data: request },
      isAnswer: ({ data }) => hasOneOf(data, ['occurrenceCount', 'conflicts', 'warnings']),
    });
    const { occurrenceCount = 0, warnings } = answer;
    const conflicts = Array.isArray(answer.conflicts) ? answer.conflicts : [];
    const check = { occurrenceCount, conflicts, warnings: warnings ? (warnings.messages ?? []) : null };
    log.info('series-checks', {
      occurrences: occurrenceCount,
      conflicts: conflicts.length,
      warnings: check.warnings?.length ?? 0,
    });
    return check;
  },

  /** Gives the ids of the new series. */
  async createSeries(request: SeriesRequest, allowDoubleBooking: boolean): Promise<string[]> {
    const { seriesIds, id } = await send<{ seriesIds?: string[]; id?: string }>({
      operation: 'create-series',
      action: 'schedule repeating sessions',
      request: {
        method: 'POST',
        url: '/api/v1/sessions',
        data: { ...request, serviceType: 'Assignment', allowDoubleBooking },
      },
      isAnswer: ({ data }) => hasOneOf(data, ['seriesIds', 'id']),
    });
    if (Array.isArray(seriesIds) && seriesIds.length > 0) return seriesIds;
    if (id) return [id];
    throw new Error('The series was created but the server did not identify it.');
  },

  /** As `createSeries`. When no answer comes, it looks for a series that the learner did not have before. */
  async createSeriesVerified(
    request: SeriesRequest,
    allowDoubleBooking: boolean,
    baseline?: ReadonlySet<string> | null,
  ): Promise<string[]> {
    const known = baseline ?? (await this.seriesBaseline(request.patientId));
    try {
      return await this.createSeries(request, allowDoubleBooking);
    } catch (error) {
      const isOutcomeUnknown = isNoResponseError(error) || (httpStatusOf(error) ?? 0) >= 500;
      if (!known || !isOutcomeUnknown) throw error;
      const created = await findNewSeries(request, known);
      if (created.length === 0) throw error;
      log.note('create-series outcome was unknown; the series exists');
      return created;
    }
  },

  /** The series that the learner has already; null when that can't be told soon. */
  async seriesBaseline(patientId: string): Promise<ReadonlySet<string> | null> {
    let baseline: ReadonlySet<string> | null = null;
    const read = this.listRecurringSeries(patientId).then((series) => {
      baseline = new Set(series.map(({ id }) => id));
    });
    await settleWithin(read, BASELINE_TIMEOUT_MS);
    return baseline;
  },

  /** The days limit the list to series that run between them. */
  async listRecurringSeries(patientId: string, from?: string, to?: string): Promise<RecurringSeries[]> {
    const series = await send<RecurringSeries[]>({
      operation: 'recurring-series',
      action: 'view repeating sessions',
      request: {
        method: 'GET',
        url: `/api/v1/encounters/patient/${encodeURIComponent(patientId)}/recurring`,
        params: { from: from || undefined, to: to || undefined },
      },
      isAnswer: ({ data, status }) => Array.isArray(data) || data === null || status === 204,
    });
    return Array.isArray(series) ? series : [];
  },

  /** Has the server make the sessions that a stalled series still lacks. */
  async completeGeneration(seriesId: string): Promise<void> {
    await send({
      operation: 'complete-generation',
      action: 'schedule repeating sessions',
      request: {
        method: 'POST',
        url: `/api/v1/sessions/series/${encodeURIComponent(seriesId)}/complete-generation`,
      },
    });
  },
};

async function findNewSeries(
  { patientId, practitionerId }: SeriesRequest,
  known: ReadonlySet<string>,
): Promise<string[]> {
  for (const delayMs of VERIFY_DELAYS_MS) {
    await sleep(delayMs);
    const series = await recurringScheduleService.listRecurringSeries(patientId).catch(() => []);
    const created = series.filter(
      (entry) => !known.has(entry.id) && idsEqual(entry.practitionerId, practitionerId),
    );
    if (created.length > 0) return created.map(({ id }) => id);
  }
  return [];
}

async function send<Answer>(call: SeriesCall): Promise<Answer> {
  if (MAKING_SESSIONS.has(call.operation)) assertNoSupportSession();
  if (getDeadSessionMode()) throw new SignInNeededError();
  const token = await readToken();
  const baseURL = getBrevanApiBaseUrl();
  if (!baseURL) throw new Error('Scheduling a repeat is not configured for this environment.');
  try {
    const answer = await axios.request<Answer>({
      ...call.request,
      baseURL,
      headers: bearerHeaders(token, { omitSupportSession: true }),
      timeout: REQUEST_TIMEOUT_MS,
    });
    if (call.isAnswer?.(answer) === false) throw unansweredError(answer, 'something else');
    return answer.data;
  } catch (error) {
    throw refusalOf(error, call) ?? error;
  }
}

const hasOneOf = (data: unknown, fields: readonly string[]): boolean =>
  fields.some((field) => field in Object(data));

/** A token that can't be renewed without a connection is no ended sign-in. */
async function readToken(): Promise<string> {
  const token = await auth0Service.getAccessToken({ throwIfTransient: true }).catch((error: unknown) => {
    if (!(error instanceof Auth0TransientError)) return null;
    throw new Error(UNREACHABLE_MESSAGE, { cause: error });
  });
  if (!token) throw new Error('Your sign-in has expired. Sign in again to schedule a repeat.');
  return token;
}

/** Null for a failure that says nothing to the user. */
function refusalOf(error: unknown, { operation, action }: SeriesCall): Error | null {
  const status = httpStatusOf(error);
  const { title, detail } = Object((error as { response?: { data?: unknown } }).response?.data);
  const isDomainError = title === 'Domain error' && typeof detail === 'string' && detail !== '';
  if (status === 403) {
    log.note(`${operation} refused (HTTP 403)`);
    return new RecurringSchedulePermissionError(action);
  }
  if (isDomainError && operation !== 'recurring-series') {
    log.note(`${operation} refused — Domain error ${status}`);
    return new Error(detail);
  }
  if (operation === 'create-series' && status === 404 && String(detail).startsWith("Assignment '")) {
    log.note('create-series refused (HTTP 404)');
    return new AssignmentUnavailableError();
  }
  return null;
}
