// Turns what the home dashboard has read into its four groups of to-dos. Always all four, in the same order; a pure function,
// so that an unchanged list redraws nothing.
import { differenceInCalendarDays, parseISO } from 'date-fns';
import type { Session } from '../../../services/sessions/list/Session';
import {
  isAwaitingValidation,
  resolveDisplayStatus,
} from '../../../services/sessions/status/sessionStatusRules';
import { sessionServiceName } from '../../../shared/sessions/sessionServiceName';
import type {
  AbcReviewQueue,
  HomeDashboardFields,
  SignatureQueue,
} from '../../../stores/home/HomeDashboardState';
import type { HomeTodoFact, HomeTodoGroup, HomeTodoRow, HomeTodoSubgroup } from './HomeTodoGroup';
import {
  abcReviewTodoRow,
  caregiverSignatureTodoRow,
  countLabel,
  incompleteSessionTodoRow,
  sessionTodoRow,
  supervisorSignatureTodoRow,
} from './homeTodoRows';

/**
 * Sorts the sessions by their display status and joins them with two signature queues and one
 * review queue, so that each kind of work comes out with a count, a heading and rows. The group
 * functions choose the texts and subgroups, subgroupOf puts off making rows until they are read,
 * and groupOf drops empty subgroups and adds up the rest. Nothing is kept between calls. Today's
 * date is read during the build, so whether a session is overdue is settled at that moment.
 */
export type HomeTodoSources = Pick<
  HomeDashboardFields,
  'abcReview' | 'supervisorSignatures' | 'caregiverSignatures'
> & { readonly sessions: readonly Session[] };

/**
 * A queue that is null or undefined counts as empty: its group still comes back, with count 0 and
 * no subgroups from that queue.
 */
export function buildHomeTodoGroups(sources: HomeTodoSources): HomeTodoGroup[] {
  const { sessions, abcReview, supervisorSignatures, caregiverSignatures } = sources;
  // Compares the resolved display status, not a stored field, so a session is sorted here by the
  // same rule that isReadyToSign uses.
  const withStatus = (status: string) =>
    sessions.filter((session) => resolveDisplayStatus(session) === status);
  // A session whose status fits none of these filters is in no group. That holds too for one in
  // pending-validation that is still being validated: it comes back once its status changes.
  return [
    sessionNotes(withStatus('incomplete')),
    signatures(sessions.filter(isReadyToSign), supervisorSignatures ?? [], caregiverSignatures ?? []),
    needsAttention(withStatus('declined')),
    behaviorReviews(abcReview ?? []),
  ];
}

/** Complete, and nobody can sign it before the server has decided. */
const isBeingValidated = (session: Session): boolean =>
  Boolean(session.validationStatus) &&
  isAwaitingValidation(resolveDisplayStatus(session), session.validationStatus);

/** Or complete without the server deciding about it, as after an error there: its screen has it validated. */
function isReadyToSign(session: Session): boolean {
  // A session in pending-validation without a validationStatus is not being validated, so it
  // counts as ready to sign. With a validationStatus that isAwaitingValidation accepts, it is left
  // out.
  const status = resolveDisplayStatus(session);
  return status === 'ready-to-submit' || (status === 'pending-validation' && !isBeingValidated(session));
}

/**
 * Reads the counts only, so no rows are made for it. Groups with 3, 2, 0 and 1 give 6; an empty
 * list gives 0.
 */
export const homeTodoTotal = (groups: readonly HomeTodoGroup[]): number =>
  groups.reduce((total, { count }) => total + count, 0);

/**
 * The fixed part of a group. Its numbers and the texts that depend on them are added by groupOf.
 */
type Look = Pick<HomeTodoGroup, 'key' | 'title' | 'icon' | 'tone'>;

/**
 * The total is worked out here and handed to describe, so that the heading and the count cannot
 * disagree. Describe is called for an empty group too and has to cope with 0.
 */
function groupOf(
  look: Look,
  subgroups: readonly HomeTodoSubgroup[],
  describe: (count: number) => Pick<HomeTodoGroup, 'summary' | 'heading'>,
): HomeTodoGroup {
  // Filtering reads count and leaves rows alone. The subgroup objects are passed on as they are,
  // because copying one with a spread would run its getter and make the rows at once.
  const groups = subgroups.filter((subgroup) => subgroup.count > 0);
  // With 2 overdue and 1 due today this is 3. When all subgroups are empty it is 0 and groups is
  // an empty list.
  const count = groups.reduce((total, subgroup) => total + subgroup.count, 0);
  return { ...look, ...describe(count), count, groups };
}

/**
 * Pairs items with the function that makes their rows. The count comes from the items, so it is
 * known before a single row exists.
 */
function subgroupOf<Item>(
  look: Pick<HomeTodoSubgroup, 'key' | 'title' | 'alert'>,
  items: readonly Item[],
  toRow: (item: Item) => HomeTodoRow,
): HomeTodoSubgroup {
  // Holds the rows after the first reading, so that later readings of the same subgroup get the
  // same array and not a new one.
  let rows: readonly HomeTodoRow[] | undefined;
  return {
    ...look,
    count: items.length,
    // Runs toRow for the whole list at the first reading. A subgroup that nobody opens costs no
    // date formatting.
    get rows() {
      rows ??= items.map(toRow);
      return rows;
    },
  };
}

/** Of an earlier day, however few hours ago. */
const isOverdueSession = ({ startDate }: Session): boolean =>
  differenceInCalendarDays(new Date(), parseISO(startDate)) > 0;

/**
 * Splits the incomplete sessions in two lists that together hold each session once, so the group's
 * count equals the number of sessions given.
 */
function sessionNotes(sessions: readonly Session[]): HomeTodoGroup {
  const overdue = sessions.filter(isOverdueSession);
  // The exact opposite of the line before. A start date that cannot be read is not greater than 0
  // days ago, so such a session lands here and is not lost.
  const dueToday = sessions.filter((session) => !isOverdueSession(session));
  // Counts learners, not sessions. The name stands in where the id is missing: two sessions with
  // id p1 and one without an id give 2 patients.
  const patients = new Set(sessions.map(({ patientId, patientName }) => patientId ?? patientName));
  // "0 overdue" is still written, but without the alert key. The verb follows the count: "1
  // session needs a note", "3 sessions need a note".
  return groupOf(
    { key: 'session-notes', title: 'Session Notes', icon: 'clipboard-outline', tone: 'blue' },
    [
      subgroupOf({ key: 'overdue', title: 'Overdue', alert: true }, overdue, (session) =>
        incompleteSessionTodoRow(session, true),
      ),
      subgroupOf({ key: 'due-today', title: 'Due today' }, dueToday, (session) =>
        incompleteSessionTodoRow(session, false),
      ),
    ],
    (count) => ({
      summary: [
        { text: countLabel(patients.size, 'patient') },
        { text: `${overdue.length} overdue`, ...(overdue.length > 0 && { alert: true }) },
      ],
      heading: `${countLabel(count, 'session')} ${count === 1 ? 'needs' : 'need'} a note`,
    }),
  );
}

/**
 * Three kinds of signature in one group. The summary puts the user's own sessions last, while the
 * subgroups put them first.
 */
function signatures(
  own: readonly Session[],
  toCosign: SignatureQueue,
  ofCaregivers: SignatureQueue,
): HomeTodoGroup {
  // Decides the wording of the last fact: "more" makes sense only after another fact. With 2 to
  // co-sign, 1 for a caregiver and 3 own, the facts end in "3 more"; with 3 own alone the text is
  // "3 to sign".
  const isOnlyOwn = toCosign.length + ofCaregivers.length === 0;
  const facts: HomeTodoFact[] = [];
  if (toCosign.length > 0) {
    facts.push({ text: `${toCosign.length} BT ${toCosign.length === 1 ? 'note' : 'notes'} to co-sign` });
  }
  if (ofCaregivers.length > 0) facts.push({ text: countLabel(ofCaregivers.length, 'caregiver signature') });
  if (own.length > 0) facts.push({ text: `${own.length} ${isOnlyOwn ? 'to sign' : 'more'}` });
  // The heading counts all three lists: 2, 1 and 3 give "6 sessions waiting on a signature". With
  // nothing to sign the summary is an empty list.
  return groupOf(
    { key: 'signatures', title: 'Signatures', icon: 'pulse-outline', tone: 'green' },
    [
      subgroupOf({ key: 'your-signature', title: 'Your signature' }, own, (session) =>
        sessionTodoRow(session, 'Sign & submit', 'general'),
      ),
      subgroupOf({ key: 'co-sign', title: 'BT notes to co-sign' }, toCosign, supervisorSignatureTodoRow),
      subgroupOf({ key: 'caregiver', title: 'Caregiver signature' }, ofCaregivers, caregiverSignatureTodoRow),
    ],
    (count) => ({ summary: facts, heading: `${countLabel(count, 'session')} waiting on a signature` }),
  );
}

function needsAttention(declined: readonly Session[]): HomeTodoGroup {
  // The overrides win over what sessionTodoRow sets, also where they are undefined. Clearing when
  // takes the time out of the row, which lets withTimesOfLikeRows put it in front if the learner
  // has another session that day.
  const toRow = (session: Session) =>
    sessionTodoRow(session, 'Declined', 'general', {
      subtitle: sessionServiceName(session),
      when: undefined,
      detail: session.declinedReason,
      alert: true,
    });
  return groupOf(
    { key: 'needs-attention', title: 'Sessions Needing Attention', icon: 'warning-outline', tone: 'red' },
    [subgroupOf({ key: 'declined', title: 'Declined', alert: true }, declined, toRow)],
    (count) => ({
      summary: [{ text: `${count} declined` }],
      heading: `${countLabel(count, 'session')} ${count === 1 ? 'was' : 'were'} declined`,
    }),
  );
}

function behaviorReviews(items: AbcReviewQueue): HomeTodoGroup {
  // The rest of the items count as new. Of 5 items with 2 on the care plan the summary says "3
  // new" and "2 on care plan"; a part that would be 0 is left out.
  const onCarePlan = items.filter((item) => item.onCarePlan).length;
  return groupOf(
    {
      key: 'behavior-reviews',
      title: 'New behaviors for review',
      icon: 'alert-circle-outline',
      tone: 'orange',
    },
    [subgroupOf({ key: 'awaiting-review', title: 'Awaiting review' }, items, abcReviewTodoRow)],
    (count) => ({
      summary: [
        ...(count > onCarePlan ? [{ text: `${count - onCarePlan} new` }] : []),
        ...(onCarePlan > 0 ? [{ text: `${onCarePlan} on care plan` }] : []),
      ],
      heading: `${countLabel(count, 'behavior')} recorded in session, awaiting review`,
    }),
  );
}
