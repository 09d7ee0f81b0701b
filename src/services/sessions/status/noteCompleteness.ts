// Whether a session holds what its service asks for: recorded data and a note, or a note of some length. Together with
// the session's day this gives the status of a session that its row doesn't decide.
import { isSameDay, startOfDay } from 'date-fns';
import { MINIMUM_SESSION_NOTES_CHARACTERS } from '../../../config/constants';
import { presentTime } from '../../../ground/platform/serverClock';
import type { SessionObservationData } from '../../../queries/sessions/sessionDataState';
import { parseDateMs } from '../../../shared/time/dates';
import { DIRECT_TREATMENT_KINDS } from './toServiceKind';

export const NO_SESSION_DATA_REASON =
  'because there is no session data. You can manually enter data on the observations tab.';
export const NO_NARRATIVE_REASON =
  'because there is no session note. You can complete it on the session note tab.';
export const SHORT_NARRATIVE_REASON =
  `because there are less than ${MINIMUM_SESSION_NOTES_CHARACTERS} characters of session notes.` as const;

/** What a session can lack. Each completes the sentence "This session is incomplete …". */
export type IncompleteReason =
  typeof NO_SESSION_DATA_REASON | typeof NO_NARRATIVE_REASON | typeof SHORT_NARRATIVE_REASON;

export interface Completeness {
  readonly hasNoData: boolean;
  readonly hasRequiredData: boolean;
  /** Empty where nothing is needed. */
  readonly incompleteReason: IncompleteReason | '';
}

export interface DataStatus {
  readonly status: 'scheduled' | 'ready-to-submit' | 'incomplete';
  readonly reason?: IncompleteReason;
}

export function noteCompleteness(
  kind: string,
  data: SessionObservationData | null | undefined,
): Completeness {
  if (kind === 'nonBillable') return { hasNoData: false, hasRequiredData: true, incompleteReason: '' };
  const noteLength = data?.narrativeLength ?? 0;
  if (!DIRECT_TREATMENT_KINDS.includes(kind)) {
    return {
      hasNoData: noteLength === 0,
      hasRequiredData: noteLength >= MINIMUM_SESSION_NOTES_CHARACTERS,
      incompleteReason: SHORT_NARRATIVE_REASON,
    };
  }
  const hasCompletedData = data?.hasCompletedComponent ?? false;
  return {
    hasNoData: !data?.hasAnyData,
    hasRequiredData: hasCompletedData && noteLength > 0,
    incompleteReason: hasCompletedData ? NO_NARRATIVE_REASON : NO_SESSION_DATA_REASON,
  };
}

/** Touched: somebody worked on the session already, so that it is not just scheduled. */
export function statusFromData(startDate: string, data: Completeness, isTouched: boolean): DataStatus {
  const start = parseDateMs(startDate);
  const now = presentTime();
  const isLater = startOfDay(start) > startOfDay(now);
  if (isLater || (isSameDay(start, now) && data.hasNoData && !isTouched)) return { status: 'scheduled' };
  return data.hasRequiredData
    ? { status: 'ready-to-submit' }
    : { status: 'incomplete', reason: data.incompleteReason || undefined };
}
