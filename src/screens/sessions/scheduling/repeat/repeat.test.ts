/*
 * Follows one session, Wednesday, April 15, 2026, from 9:00 to 10:30, through the repeat settings,
 * their wording, the hiding rules and the scheduling of a series. The first tests call plain
 * functions and compare what they return. For scheduling, spies take the place of the server
 * calls, and a mocked Alert presses a button by its text, so scheduleSeries itself runs for real.
 * The spies are shared, and their recorded calls are cleared before each test there.
 */
import '../../../../../tests/support/installedBrowserGlobals';
import { Alert } from 'react-native';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { recurringScheduleService } from '../../../../services/sessions/series/recurringScheduleService';
import type { SeriesSaving } from '../../../../shared/sessions/seriesTexts';
import type { ServicePickerItem } from '../form/formItems';
import { type FormValues, initialFormValues } from '../form/formValues';
import { describeRepeat } from './describeRepeat';
import { findHidingRule, hiddenRepeatHelp, type RepeatHidingState } from './repeatHidingRules';
import {
  authorizationBound,
  buildRepeatRule,
  NO_REPEAT,
  type RepeatSettings,
  repeatEndDate,
  settingsOn,
  switchRepeat,
  toggleDay,
} from './repeatSettings';
import { SERIES_DECLINED, scheduleSeries } from './scheduleSeries';

/**
 * Months count from 0 in a Date, so 3 is April. Every time made here falls on the same day.
 */
const at = (hours: number, minutes = 0) => new Date(2026, 3, 15, hours, minutes);
/**
 * The two end dates differ in both form and day: the earlier one, May 31, has to win, and the time
 * after the day has to be cut off.
 */
const service: ServicePickerItem = {
  id: 'activity',
  name: 'ABA',
  authServiceId: 'authorized',
  endDate: '2026-06-30 04:00:00',
  authorizationEndDate: '2026-05-31T04:00:00Z',
};
const values: FormValues = {
  ...initialFormValues({}),
  date: at(0),
  service,
  startTime: at(9),
  endTime: at(10, 30),
};
const bound = '2026-05-31';

describe('the settings', () => {
  const switched = switchRepeat(NO_REPEAT, true, values);
  // The default for `to` applies only when it is left out. An explicit null gets through, which is
  // how a missing end date is tested.
  const ruleOf = (settings: Partial<RepeatSettings>, to: Date | null = new Date(2026, 4, 31)) =>
    buildRepeatRule({ ...switched, ...settings }, values, to);

  it('begin with the weekday of the session, until the authorization ends', () => {
    expect(switched).toMatchObject({ frequency: 'weekly', days: [3], monthlyDay: 15 });
    expect(authorizationBound(service)).toBe(bound);
    expect(repeatEndDate(switched, bound)).toEqual(new Date(2026, 4, 31));
    expect(switchRepeat(switched, false, values)).toMatchObject({ isOn: false, days: [3] });
  });

  it('follow the session to another day, but for the days that the user chose', () => {
    // April 17, 2026 is a Friday, day 5; the session was on day 3.
    const friday = new Date(2026, 3, 17);
    const daysOn = (days: number[], date = friday) => settingsOn({ ...switched, days }, date).days;
    // Friday takes the place of Wednesday in [3] and [1, 3]. [3, 5] has Friday already and stays,
    // and [1] has no Wednesday to replace.
    expect([daysOn([3]), daysOn([1, 3]), daysOn([3, 5]), daysOn([1])]).toEqual([[5], [1, 5], [3, 5], [1]]);
    expect(settingsOn(switched, friday).monthlyDay).toBe(17);
    // Day 1 differs from the session's 15, so it counts as the user's choice and does not move.
    expect(settingsOn({ ...switched, monthlyDay: 1 }, friday).monthlyDay).toBe(1);
    // Going to Friday and back gives 3, then 5, then 3, which works because settingsOn moves the
    // remembered date along with the days.
    expect(settingsOn(settingsOn(switched, friday), values.date).days).toEqual([3]);
  });

  it('come to the rule that the server gets', () => {
    // Starting from [3], this adds 5, adds 1 and removes 3, which leaves [5, 1]. The rule still
    // lists Mon before Fri, as buildRepeatRule goes through the week in order.
    const days = toggleDay(toggleDay(toggleDay(switched.days, 5), 1), 3);
    const times = { startTime: '09:00', endTime: '10:30' };
    expect(ruleOf({ days })).toEqual({
      pattern: 'weekly',
      startDate: '2026-04-15',
      endDate: bound,
      days: [
        { day: 'Mon', ...times },
        { day: 'Fri', ...times },
      ],
    });
    expect(ruleOf({ frequency: 'monthly' })).toMatchObject({ monthlyDay: 15, monthlyStartTime: '09:00' });
    expect([ruleOf({}, null), ruleOf({ isOn: false })]).toEqual([null, null]);
  });

  it.each<[Partial<RepeatSettings>, Date, string | undefined]>([
    [{ days: [1] }, at(10, 30), 'Every Monday, 9:00–10:30 AM'],
    [{ days: [1, 3, 5] }, at(13), 'Every Mon, Wed and Fri, 9:00 AM–1:00 PM'],
    [{ days: [2, 4], frequency: 'biweekly' }, at(10), 'Every other Tue and Thu, 9:00–10:00 AM'],
    [{ frequency: 'monthly' }, at(10), 'Day 15 of each month, 9:00–10:00 AM'],
    [{ days: [] }, at(10), undefined],
  ])('are put in words: %o', (settings, end, headline) => {
    // The rule keeps the times from `values`; the end in each row reaches only the headline.
    const rule = ruleOf(settings);
    // The narrow space before AM or PM becomes a plain one, so the expected texts can be typed
    // normally. A rule without days is described as null, which turns into undefined here.
    const words = rule && describeRepeat(rule, at(9), end)?.headline.replaceAll('\u202f', ' ');
    expect(words).toBe(headline);
  });
});

it('a hidden switch is explained by the first rule that holds', () => {
  // No rule hides the switch in this state, so a case needs to name only what it changes.
  const offered: RepeatHidingState = {
    recurringSessionsOn: true,
    isEditMode: false,
    isConnected: true,
    schedulingAccess: 'granted',
    hasStartAndEndTime: true,
    endsNextDay: false,
    serviceHasNoAuthorization: false,
    notAssignmentPrimaryProvider: false,
    isDriveTime: false,
  };
  expect(findHidingRule(offered)).toBeNull();
  // Three rules hold at once; editing stands before the other two in the list.
  const rule = findHidingRule({ ...offered, isEditMode: true, isConnected: false, isDriveTime: true });
  expect(rule?.id).toBe('editing');
  // One bullet for each hiding rule, so adding or removing a rule changes this number.
  expect(rule && hiddenRepeatHelp(rule).answer.match(/^• /gm)).toHaveLength(10);
});

describe('scheduling a series', () => {
  const check = vi.spyOn(recurringScheduleService, 'checkSeries');
  const create = vi.spyOn(recurringScheduleService, 'createSeriesVerified').mockResolvedValue(['series']);
  const baseline = vi.spyOn(recurringScheduleService, 'seriesBaseline').mockResolvedValue(new Set());
  const alert = vi.spyOn(Alert, 'alert');
  const answer = (button: string) =>
    alert.mockImplementation((_title, _message, buttons) =>
      buttons?.find(({ text }) => text === button)?.onPress?.(),
    );
  // Clearing empties the recorded calls but keeps the implementations, so the results set on the
  // spies above last for all these tests.
  beforeEach(() => void vi.clearAllMocks());

  // `changes` is spread last, so it can override any field, for example to take the provider away.
  const schedule = (changes: Partial<Parameters<typeof scheduleSeries>[0]> = {}) => {
    const rule = buildRepeatRule(switchRepeat(NO_REPEAT, true, values), values, new Date(2026, 4, 31));
    if (!rule) throw new Error('no rule');
    const progress: SeriesSaving[] = [];
    const series = { patientId: 'mia', practitionerId: 'ada', locationId: 'clinic', service, bound, rule };
    const times = { date: at(0), startTime: at(9), endTime: at(10, 30) };
    const run = scheduleSeries(
      { ...series, ...times, ...changes },
      { onProgress: (step) => progress.push(step), onAsking: () => {} },
    );
    return { run, progress };
  };
  const conflict = { patientBusy: true, providerBusy: false, date: '2026-04-22' };

  // The last two columns are the expected conflict permission and the number of baselines fetched.
  // A warning brings a second baseline but no permission; a conflict brings both.
  it.each<[string, { conflicts?: object[]; warnings?: string[] }, boolean, number]>([
    ['nothing', {}, false, 1],
    ['a warning', { warnings: ['Close to the limit.'] }, false, 2],
    ['a conflict', { conflicts: [conflict] }, true, 2],
  ])('books twice only when the user accepted a conflict: %s', async (_name, found, isAllowed, baselines) => {
    check.mockResolvedValue({ occurrenceCount: 7, conflicts: [], warnings: null, ...found } as never);
    answer('Schedule');
    const { run, progress } = schedule();
    expect(await run).toEqual({ seriesIds: ['series'], count: 7 });
    expect(create.mock.calls[0]?.[1]).toBe(isAllowed);
    expect(baseline).toHaveBeenCalledTimes(baselines);
    expect(progress).toEqual([
      { step: 0, count: null },
      { step: 0, count: 7 },
      { step: 1, count: 7 },
    ]);
  });

  it('creates nothing when the user declines, or when something is missing', async () => {
    check.mockResolvedValue({ occurrenceCount: 0, conflicts: [], warnings: null });
    answer('Cancel');
    // Compared by identity: a caller can tell a declined series from a failure by this one error
    // object.
    await expect(schedule().run).rejects.toBe(SERIES_DECLINED);
    await expect(schedule({ practitionerId: null }).run).rejects.toThrow('This session has no provider');
    await expect(schedule({ service: { id: 'activity', name: 'ABA' } }).run).rejects.toThrow(
      'no authorization',
    );
    // June 1 lies past the rule's end on May 31, so validation rejects it before the server is
    // asked.
    await expect(schedule({ date: new Date(2026, 5, 1) }).run).rejects.toThrow('on or after the start date');
    expect(create).not.toHaveBeenCalled();
  });
});
