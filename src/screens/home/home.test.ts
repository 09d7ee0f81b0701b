/*
 * Checks the rules behind the home screen without drawing it: how sessions, signatures and
 * behaviours become groups of to-dos, which session is shown for today, which notice stands in
 * place of the to-dos, and the wording of greetings and toasts. Small factories give valid records
 * whose fields a test overrides, and `groupsOf` passes them to the builder with the missing
 * sources filled in. The clock is held at a fixed local time, on which the expected days,
 * countdowns and overdue marks rest. Groups are picked by index, which works because empty groups
 * keep their place.
 */
import { addDays, addMinutes, set } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import '../../../tests/support/installedBrowserGlobals';
import type { TargetListItem } from '../../services/observations/TargetListItem';
import type { Session } from '../../services/sessions/list/Session';
import { BLANK_HOME_DASHBOARD, type SignatureQueueRow } from '../../stores/home/HomeDashboardState';
import { greetingFor } from './greetingFor';
import { chooseBanner, chooseMainState, type HomeSituation } from './notices/homeNotices';
import { collectionProgress } from './today/collectionProgress';
import { pickTodaySession } from './today/pickTodaySession';
import { formatCountdown, formatElapsed, scheduleMeta } from './today/todayTexts';
import { buildHomeTodoGroups, homeTodoTotal } from './todos/buildHomeTodoGroups';
import {
  todoRowAccessibilityLabel,
  todoRowSubtitleWithProviders,
  withTimesOfLikeRows,
} from './todos/homeTodoRows';
import { resultToast } from './useSeriesResults';

/**
 * Months count from 0, so this is March 11, 00:10 local time. So soon after midnight, something
 * from 40 minutes ago already belongs to the day before, which tells calendar days from spans of
 * 24 hours.
 */
const NOW = new Date(2026, 2, 11, 0, 10);
/**
 * A local time on the day of `NOW`, moved by whole days: `at(23, 30, -1)` is March 10, 23:30. The
 * result is an ISO string, as the records hold it.
 */
const at = (hours: number, minutes = 0, dayOffset = 0) =>
  addDays(set(NOW, { hours, minutes, seconds: 0, milliseconds: 0 }), dayOffset).toISOString();
/**
 * The overrides are spread last so that they win. The defaults give a scheduled session from 9 to
 * 10 today, and all sessions share one patient unless a test says otherwise.
 */
const session = (fields: Partial<Session>): Session => ({
  id: 'session',
  startDate: at(9),
  endDate: at(10),
  status: 'scheduled',
  baseStatus: 'scheduled',
  class: 'directTreatment',
  patientId: 'mia',
  patientName: 'Mia Stone',
  isTelecare: false,
  telehealthAllowed: false,
  startLatitude: null,
  ...fields,
});
/**
 * What may be unknown is null by default, so a bare `toSign()` is also the case of a note about
 * which this device knows nothing.
 */
const toSign = (fields: Partial<SignatureQueueRow> = {}): SignatureQueueRow => ({
  encounterServiceId: 'S1',
  providerId: '',
  sessionStart: null,
  submittedOn: null,
  noteVersion: '1',
  patientName: null,
  providerName: null,
  serviceName: null,
  refusalCode: null,
  ...fields,
});
/**
 * Only the id and the care plan flag vary. The last observation is a date without a time, which
 * matters for how it is read back below.
 */
const abcItem = (behaviorId: string, onCarePlan: boolean) => ({
  behaviorId,
  behaviorName: 'Hitting',
  abcGoalId: 'goal',
  observationCount: 2,
  lastObservedAtIso: '2026-03-10',
  lastPerformerName: 'Ada Moss',
  onCarePlan,
  patientId: 'mia',
  patientName: 'Mia Stone',
  episodeOfCareIds: [],
});

// Code that asks for the current time itself gets `NOW` as well, so it agrees with the records
// built from `at`.
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

/**
 * The sources a test doesn't name are null, or an empty list for sessions. The pieces of each
 * group's summary are joined into `facts`, so a test can compare them as one string.
 */
const groupsOf = (sources: Partial<Parameters<typeof buildHomeTodoGroups>[0]>) =>
  buildHomeTodoGroups({
    sessions: [],
    abcReview: null,
    supervisorSignatures: null,
    caregiverSignatures: null,
    ...sources,
  }).map((group) => ({ ...group, facts: group.summary.map(({ text }) => text).join(' · ') }));

describe('to-dos', () => {
  it('ask for the notes of incomplete sessions, those of earlier days first', () => {
    // The session of today is given first, so the expected order proves that overdue ones are
    // moved ahead. The late one began just 40 minutes before `NOW`, but on the day before. It also
    // carries a reason for being incomplete, and its action is "Finish note" where the other has
    // "Start note".
    const [notes] = groupsOf({
      sessions: [
        session({ id: 'today', status: 'incomplete', startDate: at(0, 5) }),
        session({
          id: 'late',
          status: 'incomplete',
          startDate: at(23, 30, -1),
          incompleteReason: 'because there are less than 100 characters of session notes.',
        }),
      ],
    });
    // Two sessions but "1 patient", as both have the default patient.
    expect(notes).toMatchObject({
      count: 2,
      facts: '1 patient · 1 overdue',
      heading: '2 sessions need a note',
      groups: [
        { key: 'overdue', rows: [{ key: 'late', action: 'Finish note', alert: true }] },
        { key: 'due-today', rows: [{ key: 'today', action: 'Start note' }] },
      ],
    });
  });

  it('list own signatures after those of others, and name what this device doesn’t know', () => {
    const own = ['a', 'b', 'c'].map((id) => session({ id, status: 'ready-to-submit' }));
    // Submitted at 23:00 the evening before, 70 minutes before `NOW`, and still expected as "1 day
    // pending": the days are counted by the calendar.
    const refused = toSign({ submittedOn: at(23, 0, -1), refusalCode: 'attestation_id_conflict' });
    const [, signatures] = groupsOf({ sessions: own, supervisorSignatures: [toSign(), refused] });
    // The heading adds up both kinds, 2 notes to co-sign and 3 own ones, while the summary names
    // the notes to co-sign and puts the rest into "3 more".
    expect(signatures).toMatchObject({
      facts: '2 BT notes to co-sign · 3 more',
      heading: '5 sessions waiting on a signature',
    });
    expect(signatures?.groups[1]?.rows).toMatchObject([
      {
        title: 'Client not on this device',
        subtitle: '0 days pending',
        detail: 'Submitted by a provider not on this device',
      },
      { subtitle: '1 day pending · Your last signature was revoked' },
    ]);
    // Without notes to co-sign, the own ones are named themselves instead of being "more".
    expect(groupsOf({ sessions: own })[1]?.facts).toBe('3 to sign');
  });

  it('list a complete session that nobody validates, and none that the server is deciding about', () => {
    // The first three sessions differ only in `validationStatus`, so that field alone decides
    // between them: an error or no status at all leaves the session with the user, while a pending
    // one is left out.
    const waiting = { status: 'pending-validation', assignmentStatus: 'ReadytoSubmit' } as const;
    const sessions = [
      session({ id: 'failed', ...waiting, validationStatus: 'Error' }),
      session({ id: 'never sent', ...waiting }),
      session({ id: 'pending', ...waiting, validationStatus: 'Pending' }),
      session({ id: 'validating', status: 'validating', validationStatus: 'Validating' }),
    ];
    const rows = groupsOf({ sessions })[1]?.groups[0]?.rows;
    expect(rows?.map(({ key }) => key)).toEqual(['failed', 'never sent']);
  });

  it('show a refused session with its reason, and with who else worked with the learner', () => {
    // The first two groups are skipped; the refused session is expected in the third, although its
    // `status` is still "validating".
    const [, , attention] = groupsOf({
      sessions: [session({ status: 'validating', validationStatus: 'Failed', declinedReason: 'Too long' })],
    });
    const row = attention?.groups[0]?.rows[0];
    expect(row).toMatchObject({
      action: 'Declined',
      subtitle: 'Direct Care',
      detail: 'Too long',
      alert: true,
    });
    // The name arrives with the surname first and is shown as first name and initial. `row &&`
    // satisfies the type checker, since an indexed row may be undefined.
    expect(row && todoRowSubtitleWithProviders(row, ['Reyes, Sam, BCBA'])).toBe('Direct Care · BT Sam R.');
    // The spoken label follows the order title, subtitle, action, date, detail. The date comes
    // from the session's start, which is today by default.
    expect(row && todoRowAccessibilityLabel(row)).toBe(
      'Mia Stone, Direct Care, Declined, March 11, Too long',
    );
  });

  it('tell the time of sessions that one learner had on one day', () => {
    const note = (id: string, start: string, patientName = 'Mia Stone') =>
      toSign({ encounterServiceId: id, sessionStart: start, patientName, serviceName: 'Direct Care' });
    // "a" and "b" have the same learner and day, so both get their time. "c" is another learner at
    // the same hour as "a", and "d" the same learner a day later, so neither needs one.
    const [, signatures] = groupsOf({
      supervisorSignatures: [
        note('a', at(9)),
        note('b', at(14)),
        note('c', at(9), 'Leo'),
        note('d', at(9, 0, 1)),
      ],
    });
    const rows = withTimesOfLikeRows(signatures?.groups[0]?.rows ?? []);
    expect(rows.map(({ subtitle }) => subtitle)).toEqual([
      '9:00 AM · Direct Care · 0 days pending',
      '2:00 PM · Direct Care · 0 days pending',
      'Direct Care · 0 days pending',
      'Direct Care · 0 days pending',
    ]);
  });

  it('count behaviours for review, and everything together', () => {
    const groups = groupsOf({
      abcReview: [abcItem('one', true), abcItem('two', false)],
      caregiverSignatures: [toSign()],
    });
    // Review is the fourth group, though the notes and the refused sessions before it are empty
    // here.
    expect(groups[3]).toMatchObject({
      facts: '1 new · 1 on care plan',
      heading: '2 behaviors recorded in session, awaiting review',
    });
    // A date without a time must stay March 10 in local time. `new Date('2026-03-10')` would mean
    // midnight in UTC, which is still March 9 west of it.
    expect(groups[3]?.groups[0]?.rows[0]).toMatchObject({
      tag: 'ON CARE PLAN',
      date: new Date(2026, 2, 10).toISOString(),
      subtitle: 'Ada Moss · Mia Stone · 2 observations',
    });
    // The total runs over all groups: 2 behaviours and 1 caregiver signature.
    expect(homeTodoTotal(groups)).toBe(3);
  });

  it('of thousands are only counted until a list shows them', () => {
    // The name is replaced by a getter that counts how often it is read, which shows whether a row
    // has been built from the record.
    const asked = vi.fn(() => 'Mia Stone');
    const unsigned = Object.defineProperty({ ...toSign() }, 'patientName', { get: asked });
    // `fill` puts the same object in all 3,000 places, so a read through any of them is counted by
    // the one mock.
    const groups = buildHomeTodoGroups({
      sessions: [],
      abcReview: null,
      supervisorSignatures: null,
      caregiverSignatures: Array(3_000).fill(unsigned),
    });
    // The list is evaluated from left to right, so the total is worked out before the reads are
    // counted. This has to stay ahead of the next line, which asks for the rows.
    expect([homeTodoTotal(groups), asked.mock.calls.length]).toEqual([3_000, 0]);
    expect(groups[1]?.groups[0]?.rows).toHaveLength(3_000);
  });
});

describe('today’s session', () => {
  // The time is handed over as an argument here, so each case can choose its own hour without
  // moving the fake clock. The result holds the id, the state and the text about the rest of the
  // day.
  const pick = (sessions: Session[], hours: number, minutes = 0) => {
    const picked = pickTodaySession(sessions, set(NOW, { hours, minutes }));
    return [picked.session?.id, picked.state, scheduleMeta(picked)];
  };
  // Three sessions that count and two that don't: the canceled and the withdrawn one must neither
  // be picked nor appear in the "more sessions" numbers.
  const day = [
    session({ id: 'nine' }),
    session({ id: 'nine-thirty', startDate: at(9, 30), endDate: at(10, 30) }),
    session({ id: 'noon', startDate: at(12), endDate: at(13) }),
    session({ id: 'canceled', status: 'canceled' }),
    session({ id: 'withdrawn', status: 'inactive' }),
  ];

  it('is the running one, even of yesterday', () => {
    // It began yesterday at 23:00 and still wins over the session due at 9, leaving all three of
    // today as "more".
    const running = session({ id: 'running', status: 'in-progress', startDate: at(23, 0, -1) });
    expect(pick([...day, running], 9)).toEqual(['running', 'in-progress', '3 more sessions']);
  });

  it('is else the latest that should have begun, or the next', () => {
    // At 8 nothing has begun, so the next one is picked. At 9:45 two should have begun and the
    // later wins. At 11 both are past their end, so it is noon's turn, and at 14 that one is over
    // too.
    expect(pick(day, 8)).toEqual(['nine', 'up-next', '2 more sessions']);
    expect(pick(day, 9, 45)).toEqual(['nine-thirty', 'up-next', '2 more sessions']);
    expect(pick(day, 11)).toEqual(['noon', 'up-next', '2 more sessions']);
    expect(pick(day, 14)).toEqual([undefined, null, '3 sessions']);
    expect(pick([], 14)).toEqual([undefined, null, 'No more sessions today']);
  });

  // Negative minutes lie in the past. Half a minute ahead already reads "in 1 min", while half a
  // minute late is still "now".
  test.each([
    [-0.5, 'now'],
    [0.5, 'in 1 min'],
    [65, 'in 1h 5m'],
    [-10, '10 min late'],
    [-90, '1h 30m late'],
  ])('that starts in %s minutes is "%s"', (minutes, text) => {
    expect(formatCountdown(new Date(NOW.getTime() + minutes * 60_000), NOW)).toBe(text);
  });

  it('tells how long it has run and how far its data have got', () => {
    expect(formatElapsed(addMinutes(NOW, -65), NOW)).toBe('1:05:00');
    // A target for which nothing was recorded; each item below adds its own kind of evidence to
    // it. The cast is needed because the items carry just the fields this test is about.
    const target = { formOfMeasure: 'dtt', type: 'skill', formOfMeasureDetail: 'dtt', totalTrials: 0 };
    const items = [
      { ...target, totalTrials: 1 },
      { ...target, formOfMeasureDetail: 'count', hasObservations: true },
      { ...target, type: 'behavior', formOfMeasureDetail: 'count', confirmedZero: true },
    ] as TargetListItem[];
    expect(collectionProgress(items)).toBe('2 of 3 targets run · 1 trial');
    expect(collectionProgress([])).toBeNull();
  });
});

describe('what stands in the place of the to-dos', () => {
  // Everything is read, empty and without trouble, which is the "caughtUp" case. The cases below
  // change a few fields each, so what they change is what decides.
  const read: HomeSituation = {
    ...BLANK_HOME_DASHBOARD,
    sessions: [],
    abcReview: [],
    supervisorSignatures: [],
    caregiverSignatures: [],
    hasSyncError: false,
    pullRefusal: null,
    pullRefusalEmail: null,
    pullRefusalLinkSent: true,
    resendShown: false,
    todoTotal: 0,
  };
  // Several cases set two troubles at once to fix which goes first: to-dos beat a failed sync, a
  // failed sync beats an unread review, and supervisor signatures still on their way beat
  // caregiver ones that couldn't be read.
  test.each<[string, Partial<HomeSituation>]>([
    ['pending', { sessions: null }],
    ['home-unreadable', { sessions: null, unreadable: true }],
    ['todos', { todoTotal: 1, hasSyncError: true, abcReview: null }],
    ['home-sync-failed', { hasSyncError: true, abcReview: null }],
    ['home-access-denied', { hasSyncError: true, pullRefusal: 'noAccess' }],
    ['home-wrong-identity', { hasSyncError: true, pullRefusal: 'wrongIdentity' }],
    ['home-review-unreadable', { abcReview: null }],
    ['pending', { supervisorSignatures: null, caregiverSignaturesUnreadable: true }],
    ['home-signatures-unreadable', { caregiverSignatures: null, caregiverSignaturesUnreadable: true }],
    // They were read before, and nobody knows what has come since.
    ['home-signatures-unreadable', { supervisorSignaturesUnreadable: true }],
    ['home-unreadable', { unreadable: true }],
    ['caughtUp', {}],
  ])('%s', (expected, change) => {
    const state = chooseMainState({ ...read, ...change });
    // The state is either a word or a notice, so a notice is reduced to its `testID` to compare
    // both as strings.
    expect(typeof state === 'string' ? state : state.testID).toBe(expected);
  });

  it('is a banner while there are to-dos, for what only the user can mend', () => {
    // Meets the conditions for a banner except for the kind of refusal, which each check adds. A
    // revoked access gives none, as it isn't one of the two kinds the user can mend, and without
    // to-dos the notice takes their place instead.
    const refused = { ...read, todoTotal: 1, hasSyncError: true, resendShown: true };
    expect(chooseBanner({ ...refused, pullRefusal: 'emailUnverified' })).toMatchObject({
      testID: 'home-email-unverified',
      label: 'Sync now',
      resend: { email: null },
    });
    expect(chooseBanner({ ...refused, pullRefusal: 'accessRevoked' })).toBeNull();
    expect(chooseBanner({ ...refused, pullRefusal: 'emailUnverified', todoTotal: 0 })).toBeNull();
  });
});

test('greets by the hour, and tells of repeating sessions', () => {
  // The hours lie on both sides of the two limits: 11 and 12 around noon, 17 and 18 around the
  // evening.
  const greetings = [11, 12, 17, 18].map((hours) => greetingFor(set(NOW, { hours }), null));
  expect(greetings).toEqual(['Good morning', 'Good afternoon', 'Good afternoon', 'Good evening']);
  // A null count means the number isn't known, so the text does without one; 1 and 4 cover
  // singular and plural.
  expect([null, 1, 4].map((count) => resultToast({ state: 'complete', count }).message)).toEqual([
    'Your repeating sessions are ready.',
    '1 session is ready.',
    '4 sessions are ready.',
  ]);
});
