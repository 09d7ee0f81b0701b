// One to-do of each kind as a row: what it is about, and what is to be done.
import { differenceInCalendarDays, format, isValid, parseISO } from 'date-fns';
import { formatTime } from '../../../ground/dates/formatDates';
import type { AbcReviewQueueItem } from '../../../services/behaviors/abcReviewItems';
import { formatObservationCount } from '../../../services/observations/abcMeasureRules';
import type { Session } from '../../../services/sessions/list/Session';
import {
  type IncompleteReason,
  NO_NARRATIVE_REASON,
  NO_SESSION_DATA_REASON,
  SHORT_NARRATIVE_REASON,
} from '../../../services/sessions/status/noteCompleteness';
import { refusedSignatureTitle } from '../../../services/signing/signatureRefusals';
import { sessionServiceName } from '../../../shared/sessions/sessionServiceName';
import { shortProviderName } from '../../../shared/text/personNames';
import { toIsoUtc } from '../../../shared/time/dates';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import type { HomeTodoRow, SessionTab } from './HomeTodoGroup';

/**
 * Makes one row for each kind of to-do and later adapts rows to the list they stand in. Session
 * rows share sessionTodoRow, while signature and review rows are put together on their own; in
 * each, open carries what is needed to go to the right screen. Subtitles pass through joinFacts
 * and most dates through formatIso, which answers null for what it cannot read, so a missing fact
 * drops out of the text. The helpers further down give changed copies and leave the rows they were
 * given as they are.
 */
const CALENDAR_DAY = /^\d{4}-\d{2}-\d{2}$/;
/**
 * The title of a signature row whose patientName is null or undefined. An empty name is not
 * replaced.
 */
const UNKNOWN_CLIENT = 'Client not on this device';
/** What is to be done about a session that lacks something, and on which tab. */
const REMEDIES: Readonly<Record<IncompleteReason, readonly [action: string, tab: SessionTab]>> = {
  [NO_SESSION_DATA_REASON]: ['Add data', 'observations'],
  [NO_NARRATIVE_REASON]: ['Start note', 'session-note'],
  [SHORT_NARRATIVE_REASON]: ['Finish note', 'session-note'],
};

/** "1 patient", "3 patients". */
export const countLabel = (count: number, word: string): string =>
  `${count} ${word}${count === 1 ? '' : 's'}`;

/**
 * Leaves out null, undefined and empty texts, so no separator stands alone: a service, null and
 * "May 3" become the service, a dot and "May 3".
 */
const joinFacts = (facts: readonly (string | null | undefined)[]): string =>
  facts.filter(Boolean).join(' · ');

/**
 * The common base of session rows. Action and tab say what the button reads and where the session
 * opens.
 */
export function sessionTodoRow(
  session: Session,
  action: string,
  tab: SessionTab,
  overrides: Partial<HomeTodoRow> = {},
): HomeTodoRow {
  const service = sessionServiceName(session);
  // Without an end date the time is the start alone, with no dash after it.
  const end = session.endDate ? ` – ${formatTime(session.endDate)}` : '';
  const when = `${formatTime(session.startDate)}${end}`;
  return {
    key: session.id,
    open: { kind: 'session', id: session.id, tab },
    date: session.startDate,
    title: session.patientName,
    subtitle: joinFacts([service, when]),
    service,
    when,
    action,
    ...overrides,
  };
}

export function incompleteSessionTodoRow(session: Session, isOverdue: boolean): HomeTodoRow {
  // Spread into the row: when the session is not overdue the alert key is absent, not false.
  const alert = isOverdue ? { alert: true } : {};
  // A session without a reason is treated as one without a narrative: it reads "Start note" and
  // opens on the session-note tab.
  const [action, tab] = REMEDIES[session.incompleteReason ?? NO_NARRATIVE_REASON];
  return sessionTodoRow(session, action, tab, alert);
}

export function supervisorSignatureTodoRow(row: SignatureQueueRow): HomeTodoRow {
  const { submittedOn, refusalCode } = row;
  // Calendar days, not spans of 24 hours: a note submitted late yesterday is 1 day pending this
  // morning. A missing date gives 0, and so does one that is a day ahead of this device's clock,
  // where the difference would be -1.
  const days = submittedOn ? Math.max(0, differenceInCalendarDays(new Date(), parseISO(submittedOn))) : 0;
  // The key holds the note's version, so another version of the same note is another row. Without
  // a refusalCode the last fact is dropped by joinFacts.
  return {
    key: `${row.encounterServiceId}|${row.noteVersion}`,
    open: { kind: 'supervisorSignature', row },
    date: row.sessionStart ?? undefined,
    title: row.patientName ?? UNKNOWN_CLIENT,
    subtitle: joinFacts([
      row.serviceName,
      `${countLabel(days, 'day')} pending`,
      refusalCode && refusedSignatureTitle('Your last signature', refusalCode),
    ]),
    detail: `Submitted by ${row.providerName ?? 'a provider not on this device'}`,
    action: 'Review & co-sign',
    link: true,
  };
}

/**
 * The prefix in the key keeps this row apart from the co-sign row of the same session and version,
 * which may stand in the same list.
 */
export function caregiverSignatureTodoRow(row: SignatureQueueRow): HomeTodoRow {
  const { sessionStart, refusalCode } = row;
  return {
    key: `caregiver|${row.encounterServiceId}|${row.noteVersion}`,
    open: { kind: 'caregiverSignature', row },
    date: sessionStart ?? undefined,
    title: row.patientName ?? UNKNOWN_CLIENT,
    subtitle: joinFacts([
      row.serviceName,
      formatIso(sessionStart, 'MMM d'),
      refusalCode && refusedSignatureTitle('The last caregiver signature', refusalCode),
    ]),
    action: 'Caregiver signature',
    link: true,
  };
}

/**
 * Sets neither service nor when, so the subtitle stays as it is when provider names are added.
 */
export function abcReviewTodoRow(item: AbcReviewQueueItem): HomeTodoRow {
  return {
    key: `abc|${item.behaviorId}`,
    open: { kind: 'abcReview', item },
    date: observedOn(item.lastObservedAtIso),
    title: item.behaviorName,
    tag: item.onCarePlan ? 'ON CARE PLAN' : 'NEW',
    subtitle: joinFacts([
      item.lastPerformerName,
      item.patientName,
      formatObservationCount(item.observationCount),
    ]),
    action: 'Review',
    link: true,
  };
}

/** `names`: the other providers who work with the learner at the same time. */
export function todoRowSubtitleWithProviders(row: HomeTodoRow, names: readonly string[]): string | undefined {
  // Rows without a service have no place to put the names. For the others the subtitle is built
  // anew, as service, names and time; a time that was cleared is left out.
  if (names.length === 0 || !row.service) return row.subtitle;
  return joinFacts([row.service, `BT ${names.map(shortProviderName).join(', ')}`, row.when]);
}

/** Sessions of one learner on one day get their time in front, unless it is there already. */
export function withTimesOfLikeRows(rows: readonly HomeTodoRow[]): readonly HomeTodoRow[] {
  // Title and local day together stand for one learner's day. Reviews and rows without a date give
  // null and are never changed.
  const sessionOf = ({ open, title, date }: HomeTodoRow) =>
    open.kind !== 'abcReview' && date ? `${title} ${formatIso(date, 'yyyy-MM-dd')}` : null;
  // All rows have to be counted before the first is changed, since a row can't know of a later one
  // like it. Rows that show a time already are counted too.
  const counts = new Map<string | null, number>();
  for (const row of rows) counts.set(sessionOf(row), (counts.get(sessionOf(row)) ?? 0) + 1);
  // Two rows of one learner on the same day both get their time; a third on the next day does not.
  // Unchanged rows are returned as the same objects.
  return rows.map((row) => {
    const session = sessionOf(row);
    const isAlone = session === null || counts.get(session) === 1;
    return isAlone || row.when
      ? row
      : { ...row, subtitle: joinFacts([formatIso(row.date, 'h:mm a'), row.subtitle]) };
  });
}

export function todoRowAccessibilityLabel(row: HomeTodoRow): string {
  const { title, tag, service, action, date, subtitle, detail } = row;
  // The Set takes out equal texts, so that they are spoken once. On a declined row service and
  // subtitle are the same, and only the first is kept.
  const texts = [title, tag, service, action, formatIso(date, 'MMMM d'), subtitle, detail];
  return [...new Set(texts.filter(Boolean))].join(', ');
}

/** A day without a time is that day here, wherever here is. */
function observedOn(stored: string | null): string | undefined {
  // Full timestamps and null go to toIsoUtc. Only a bare day goes on from here.
  if (!stored || !CALENDAR_DAY.test(stored)) return toIsoUtc(stored);
  // parseISO reads a bare day as local midnight. Two hours east of UTC that is 22:00 UTC of the
  // day before, which formats back to the right day on this device.
  const midnight = parseISO(stored);
  // The pattern checks digits only, so a 31st of February gets this far. It has to be caught, as
  // toISOString throws on an invalid date.
  return isValid(midnight) ? midnight.toISOString() : undefined;
}

/**
 * Formats in the device's time zone. Null, undefined, an empty text and an unreadable date all
 * give null, where format itself would throw.
 */
export function formatIso(iso: string | null | undefined, pattern: string): string | null {
  const date = iso ? parseISO(iso) : null;
  return date && isValid(date) ? format(date, pattern) : null;
}
