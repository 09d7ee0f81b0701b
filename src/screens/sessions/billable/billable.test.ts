/*
 * Checks the billable sums step by step: how one session is classified, how minutes become hours,
 * how a period is cut into weeks and named, and how far back its data goes. NOW is the shared
 * current time, handed in as an argument, while the label cases bring dates of their own. The
 * history cases also set the system date to NOW and write to the preferences storage, which is
 * emptied before each of them, so that none depends on what another stored.
 */
import { addMinutes } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { listedSession } from '../../../../tests/support/screens/listedSession';
import { NON_BILLABLE_CONTACT_ID } from '../../../config/clinicalIds';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { envKey } from '../../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { Session } from '../../../services/sessions/list/Session';
import { backdatedSyncCheckpointKey } from '../../../services/sync/backfill/backfillCheckpoint';
import { missingHistoryNote, readHistoryBounds } from '../../../services/sync/backfill/historyBounds';
import {
  billableMinutes,
  classifyBillableSession,
  roundHoursLargestRemainder,
  summarizeBillable,
} from './billableSummary';
import { billableWeeks } from './billableWeeks';
import {
  formatPeriodRange,
  periodAvailability,
  periodOfDays,
  reportPeriodForPreset,
  reportPeriodLabel,
} from './reportPeriods';

/**
 * Months count from 0, so this is noon on Wednesday, March 11, 2026, in local time.
 */
const NOW = new Date(2026, 2, 11, 12);
/**
 * Built from local hours before it becomes an ISO string, so that "before noon" and "after noon"
 * hold in whatever time zone the tests run.
 */
const at = (day: number, hour = 9) => new Date(2026, 2, day, hour).toISOString();
/**
 * Unless a case says otherwise, the session is planned from 9 to 10 on the day of NOW and so lies
 * behind it.
 */
const session = (fields: Partial<Session>) =>
  listedSession({ startDate: at(11), endDate: at(11, 10), ...fields });

// The first two rows show that a non-billable class or contact outweighs even the status
// "submitted". An actual start at 11 makes the session planned for 13:00 count as begun, and
// "declined" stands for the statuses that fall through to the default.
test.each<[string | null, Partial<Session>]>([
  [null, { status: 'submitted', class: 'nonBillable' }],
  [null, { status: 'submitted', patientId: NON_BILLABLE_CONTACT_ID }],
  [null, { status: 'canceled' }],
  ['submitted', { status: 'pending-validation', submittedOn: at(11) }],
  ['toSubmit', { status: 'pending-validation' }],
  ['toSubmit', { status: 'scheduled' }],
  ['upcoming', { status: 'scheduled', startDate: at(11, 13) }],
  ['toSubmit', { status: 'scheduled', startDate: at(11, 13), actualStartTime: at(11, 11) }],
  ['toSubmit', { status: 'declined' }],
])('counts as %s: %j', (part, fields) => {
  expect(classifyBillableSession(session(fields), NOW)).toBe(part);
});

// Twenty minutes are 33.33 hundredths of an hour. Three of them make 100, but rounded down only
// 99, so the first gets the one left over. With 10 and 50 minutes it goes to the 10, as 16.67 has
// the larger fraction. In the last row two are left over, for the first two parts.
test.each([
  [[20, 20, 20], 1, [0.34, 0.33, 0.33]],
  [[10, 50, 0], 1, [0.17, 0.83, 0]],
  [[50, 50, 50], 2.5, [0.84, 0.83, 0.83]],
  [[1, 1, 1], 0.05, [0.02, 0.02, 0.01]],
])('%j minutes are %s hours, and the parts add up to them', (minutes, total, each) => {
  expect(roundHoursLargestRemainder(minutes)).toEqual({ total, each });
});

it('counts the time worked, else the time planned', () => {
  const worked = { actualStartTime: at(11, 9), actualEndTime: addMinutes(at(11, 9), 50).toISOString() };
  expect(billableMinutes(session(worked))).toBe(50);
  // An end before the start gives -60 minutes, which is no time worked, so the planned hour
  // counts.
  expect(billableMinutes(session({ ...worked, actualEndTime: at(11, 8) }))).toBe(60);
  // Midnight after the session's day: the time worked counts in full, however far it exceeds the
  // plan.
  expect(billableMinutes(session({ ...worked, actualEndTime: at(12, 0) }))).toBe(15 * 60);
  expect(billableMinutes(session({ endDate: undefined }))).toBe(0);
});

it('lists the weeks of periods longer than a week, cut at both ends', () => {
  const sessions = [
    session({ startDate: at(10), endDate: at(10, 10) }),
    session({ startDate: at(16), endDate: at(16, 11) }),
  ];
  // March 10 is a Tuesday and weeks start on Monday here, so both the first and the last week are
  // cut. The day list has day - 9 entries, which takes it up to and including the given day.
  const weeksTo = (day: number) => {
    const period = periodOfDays(new Date(2026, 2, 10), new Date(2026, 2, day));
    const days = Array.from({ length: day - 9 }, (_, index) => new Date(2026, 2, 10 + index));
    return billableWeeks(period, summarizeBillable(sessions, days, NOW), 1);
  };
  // March 10 to 16 are seven days, which still count as one week; the eighth day brings the list.
  expect(weeksTo(16)).toEqual([]);
  expect(weeksTo(17).map((week) => [formatPeriodRange(week, NOW), week.hours, week.sessions])).toEqual([
    ['Mar 10 – 15', 1, 1],
    ['Mar 16 – 17', 2, 1],
  ]);
});

describe('report periods', () => {
  // On January 31 the year to date and the whole month cover the same days, and the month stands
  // earlier among the presets. The second period matches no preset in June, so its days are shown,
  // with years because it spans two.
  it('are named by the first preset that they are', () => {
    const january = new Date(2026, 0, 31);
    expect(reportPeriodLabel(reportPeriodForPreset('yearToDate', january, 1), january, 1)).toBe('This month');
    const week = reportPeriodForPreset('thisWeek', new Date(2025, 0, 1), 1);
    expect(reportPeriodLabel(week, new Date(2025, 5, 1), 1)).toBe('Dec 30, 2024 – Jan 5, 2025');
  });

  describe('reach back', () => {
    beforeEach(async () => {
      page.reset();
      await preferencesStorage.init();
      preferencesStorage.clearAll();
      // Only Date is faked: real timers keep running for whatever awaits them, while code that
      // isn't handed NOW still sees that day.
      vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
    });
    afterEach(() => void vi.useRealTimers());
    // Reads the bounds anew at each call, so it follows what a case has stored just before.
    const availability = (preset: 'lastMonth' | 'yearToDate') =>
      periodAvailability(reportPeriodForPreset(preset, NOW, 1), readHistoryBounds(NOW));

    it('over six months, or as far as history is there while the rest is downloaded', () => {
      expect(readHistoryBounds(NOW)).toEqual({ from: new Date(2025, 9, 1), downloading: false });
      expect(availability('yearToDate')).toBe('available');
      expect(missingHistoryNote(new Date(2025, 9, 1), null)).toBeNull();
      // One day short of October 1 is enough for the note, and so is having no first day at all.
      for (const firstDay of [new Date(2025, 8, 30), null]) {
        expect(missingHistoryNote(firstDay, null)).toBe('Data from before October 2025 may be missing.');
      }
      const backfill = { fromDateIso: '2025', tableCounts: {}, monthsUpTo: 1 };
      // Somebody may have asked for the last month alone before the rest had come.
      const lastMonthOnly = { fromDateIso: '2026-02', tableCounts: {}, owedBefore: backfill };
      // Both checkpoints must give the same bounds: the narrower request carries the older one in
      // owedBefore, which must not be lost. February starts before the March 1 that is there, so
      // last month stays hidden.
      for (const checkpoint of [backfill, lastMonthOnly]) {
        preferencesStorage.setString(backdatedSyncCheckpointKey(), JSON.stringify(checkpoint));
        expect(readHistoryBounds(NOW)).toEqual({ from: new Date(2026, 2, 1), downloading: true });
        expect(availability('lastMonth')).toBe('hidden');
      }
    });

    // With a stored history start of April 2025, a learner's start in July moves the month back
    // from October to July, one in January 2026 leaves October, and one in March goes no further
    // back than April.
    it.each([
      ['October 2025', 'where nobody knows since when the learner is here', null],
      ['October 2025', 'for a learner who was taken over lately', new Date(2026, 0, 20)],
      ['July 2025', 'for one who was taken over before', new Date(2025, 6, 20)],
      ['April 2025', 'for one who was here from the start', new Date(2025, 2, 20)],
    ])('to %s %s', (month, _case, start) => {
      preferencesStorage.setString(envKey(STORAGE_KEYS.HISTORY_START), '2025-04');
      expect(missingHistoryNote(null, start)).toBe(`Data from before ${month} may be missing.`);
    });
  });
});
