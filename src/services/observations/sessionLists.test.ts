/*
 * Checks the rules behind a session's target list: the order of rows and headers, why a target is
 * hidden and which notice says so, which category a phase gives, and when data may be collected or
 * edited. Most checks are tables whose rows spread a few fields over a common base, so a row names
 * just what departs from it. The list for the two ordering tests is built once and shared, and
 * neither test changes it. The tests about taking data run under a fake clock, because their dates
 * are fixed strings compared with today.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { targetInclusion } from '../../../tests/support/targetInclusion';
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
} from '../../config/clinicalIds';
import { buildListItems, pruneEmptyGroupHeaders } from './buildListItems';
import {
  canEditPostSessionData,
  isObservationEditOffered,
  liveCollectionDisabledMessage,
  liveCollectionDisabledReason,
  postSessionMode,
} from './collectionGating';
import { submittedSessionTargetsNotice, unconfiguredTargetsNotice } from './hiddenTargetNotices';
import { type TargetInclusion, targetHiddenReason } from './TargetInclusion';
import { isTarget, type TargetListItem } from './TargetListItem';
import { observationCategoryForPhase } from './targetRules';

describe('the order of a list', () => {
  // The name doubles as id, and the overrides are spread last so that they win over the defaults.
  const target = (name: string, fields: Partial<TargetListItem> = {}): TargetListItem => ({
    id: name,
    name,
    type: 'skill',
    formOfMeasure: 'count',
    formOfMeasureDetail: 'count',
    status: 'Active',
    sortOrder: 0,
    totalTrials: 0,
    correctTrials: 0,
    score: null,
    hasObservations: false,
    isMinimumTrialsMet: false,
    ...fields,
  });
  const high = { _priorityCode: 'high-priority' };
  // Sort orders are equal and the input is deliberately out of order (b before Á, Naming before
  // Asking), so the expected order can't come from the input. Both targets in the second list keep
  // the type 'skill'; it is their place in that list that puts them under Problem Behaviors.
  const items = buildListItems(
    [
      target('b', { domainName: 'Communication', goalName: 'Naming' }),
      target('Á', { domainName: 'Communication', goalName: 'Naming' }),
      target('c', { domainName: 'Communication', goalName: 'Asking' }),
      target('d', { domainName: '🎨x', subDomainName: 'Art' }),
      target('e', high),
    ],
    [target('biting'), target('hitting', high)],
  );

  it('puts what has priority first, and names each group once', () => {
    // A header becomes title/subtitle, with nothing before the slash when its title is hidden.
    // '/Naming' is thus a second group under COMMUNICATION, whose title already stands above
    // Asking.
    const shown = items.map((item) =>
      isTarget(item) ? item.name : `${item.hideTitle ? '' : item.title}/${item.subtitle ?? ''}`,
    );
    // The emoji and the x after it give way to the subdomain, so d stands under ART. Á comes
    // before b, which a comparison by character code would reverse. Targets with priority aren't
    // repeated in their ordinary group further down.
    expect(shown).toEqual([
      'HIGH PRIORITY/',
      'e',
      '/Problem Behaviors',
      'hitting',
      'ART/',
      'd',
      'COMMUNICATION/Asking',
      'c',
      '/Naming',
      'Á',
      'b',
      'PROBLEM BEHAVIORS/',
      'biting',
    ]);
  });

  it('drops the headers of empty groups, and shows the title that they had shown', () => {
    // Every header is kept but b is the sole target left. Asking had carried the COMMUNICATION
    // title, so once it goes, Naming must show it. Matching an array also checks its length, so no
    // other header may remain.
    const left = pruneEmptyGroupHeaders(items.filter((item) => !isTarget(item) || item.name === 'b'));
    expect(left).toMatchObject([
      { title: 'COMMUNICATION', subtitle: 'Naming', hideTitle: false },
      { name: 'b' },
    ]);
  });
});

describe('a target is hidden', () => {
  const base = {
    status: 'Active',
    achievementStatusId: null,
    isAssignedToProvider: true,
    hasDataCollected: false,
    isSubmittedSession: false,
    isConfigured: true,
    createdAfterSession: false,
  };
  // The rows fix which reason wins when several apply. In a submitted session collected data
  // decide: with them even an unconfigured target on hold is shown. In an open session data
  // outweigh assignment and status, but not missing configuration. Without data, created-after
  // comes before status, status before unassigned, and unassigned before unconfigured.
  it.each([
    [{}, null],
    [{ isSubmittedSession: true }, 'no-data'],
    [{ isSubmittedSession: true, hasDataCollected: true, isConfigured: false, status: 'OnHold' }, null],
    [{ hasDataCollected: true, isAssignedToProvider: false, status: 'OnHold' }, null],
    [{ hasDataCollected: true, isConfigured: false }, 'unconfigured'],
    [{ createdAfterSession: true, status: 'OnHold' }, 'created-after'],
    [{ status: 'OnHold', isAssignedToProvider: false }, 'status'],
    [{ status: 'Completed' }, 'status'],
    [{ status: 'Completed', achievementStatusId: ACHIEVEMENT_STATUS_GENERALIZING_ID }, null],
    [{ isAssignedToProvider: false, isConfigured: false }, 'unassigned'],
  ] as const)('%j: %s', (fields, reason) => {
    expect(targetHiddenReason({ ...base, ...fields })).toBe(reason);
  });

  const inclusion = (fields: Partial<TargetInclusion>) => targetInclusion({ loaded: 5, shown: 3, ...fields });
  // A single reason is folded into 'The other 2', while two reasons are counted separately: 6
  // loaded less 3 shown leaves 2 and 1. When nothing is shown the sentence changes, and without a
  // counted reason there is no notice.
  it.each([
    [
      { hiddenByAssignment: 2 },
      'Showing 3 of 5 targets. The other 2 are not assigned to this session’s provider. Contact your BCBA if a target is missing.',
    ],
    [
      { loaded: 6, hiddenByAssignment: 2, hiddenByStatus: 1 },
      'Showing 3 of 6 targets. 2 are not assigned to this session’s provider; 1 is not in an active phase. Contact your BCBA if a target is missing.',
    ],
    [
      { loaded: 1, shown: 0, hiddenByCreatedAfter: 1 },
      'None of this care plan’s 1 target is shown here — it is dated after this session’s end time. Please contact your BCBA for assistance.',
    ],
    [
      { shown: 0, hiddenByNoData: 5 },
      'This submitted session collected no data, so none of the care plan’s 5 targets are listed.',
    ],
    [{}, null],
  ])('and the clinician told: %j', (fields, notice) => {
    expect(submittedSessionTargetsNotice(inclusion(fields))).toBe(notice);
  });

  // If all 5 are hidden for this reason, the notice gives it for the whole list. If it accounts
  // for 1 of the 5, just that one is explained, and the 4 hidden by status go unmentioned.
  it.each([
    [
      { shown: 0, hiddenByUnconfigured: 5 },
      'None of this care plan’s 5 targets are shown here — they are not finished being set up in the care plan. Please contact your BCBA for assistance.',
    ],
    [
      { shown: 0, hiddenByUnconfigured: 1, hiddenByStatus: 4 },
      'None of this care plan’s 5 targets are shown here. 1 of them is not finished being set up in the care plan. Please contact your BCBA for assistance.',
    ],
    [
      { hiddenByUnconfigured: 1 },
      '1 target is not finished being set up in the care plan. Contact your BCBA if a target is missing.',
    ],
    [{ hiddenByStatus: 2 }, null],
  ])('because it is not set up: %j', (fields, notice) => {
    expect(unconfiguredTargetsNotice(inclusion(fields))).toBe(notice);
  });
});

it('records data of a target in maintenance as such, however its phase is stored', () => {
  // This result is the yardstick for the numeric form below, so the test demands agreement between
  // the two and doesn't name the category.
  const maintenance = observationCategoryForPhase('Completed', ACHIEVEMENT_STATUS_SUSTAINING_ID);
  expect(observationCategoryForPhase(119650005, ACHIEVEMENT_STATUS_SUSTAINING_ID)).toBe(maintenance);
  expect(observationCategoryForPhase('Completed', ACHIEVEMENT_STATUS_GENERALIZING_ID)).toBeNull();
});

describe('whether a session takes data', () => {
  // Months count from 0, so this is 10 March 2026 at 15:00 local time. The void keeps the hook
  // from returning a value, as Vitest would run a returned function as cleanup.
  beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 10, 15) }));
  afterEach(() => void vi.useRealTimers());
  const [yesterday, today, tomorrow] = ['2026-03-09', '2026-03-10', '2026-03-11'];

  // The date matters for a scheduled session: past is open, today is not started, tomorrow is
  // future. A session in progress takes data even with tomorrow's date, and a submitted one is
  // refused for being submitted, not for its date.
  it.each([
    ['In-Progress', tomorrow, null],
    ['scheduled', yesterday, null],
    ['scheduled', today, 'session_not_started'],
    ['scheduled', tomorrow, 'session_future'],
    ['ready to submit', today, null],
    ['submitted', tomorrow, 'session_submitted'],
    ['canceled', today, 'session_ended'],
  ])('%s on %s: %s', (sessionStatus, startDate, reason) => {
    expect(liveCollectionDisabledReason({ sessionStatus, startDate })).toBe(reason);
  });

  it.each([
    ['canceled', { isBehavior: true }, 'post_session_zero'],
    ['canceled', { isSkillCountTarget: true }, 'post_session_no_data'],
    ['incomplete', { isSkillCountTarget: true }, 'post_session_zero'],
    ['incomplete', { isBehavior: true, isSessionOwner: false }, 'post_session_no_data'],
    ['draft', { isBehavior: true }, 'post_session_no_data'],
    ['submitted', { isZeroConfirmed: true }, 'post_session_data'],
    ['scheduled', { isBehavior: true, isStartDatePast: true }, 'post_session_zero'],
    ['in-progress', { hasObservations: true, isStartDatePast: true }, 'default'],
  ])('a target of a session that is %s, %j: %s', (sessionStatus, fields, mode) => {
    // Ownership is not among these defaults, so it stays undefined except in the row that sets it
    // to false.
    const none = {
      isBehavior: false,
      hasObservations: false,
      isZeroConfirmed: false,
      isSkillCountTarget: false,
    };
    expect(postSessionMode({ sessionStatus, ...none, ...fields })).toBe(mode);
  });

  // Data on the encounter service open a scheduled session to editing, but not an accepted one. A
  // declined session is open without data, unless it lies in the future or belongs to someone
  // else.
  it.each([
    ['declined', {}, true],
    ['scheduled', {}, false],
    ['scheduled', { encounterServiceHasData: true }, true],
    ['declined', { isStartDateFuture: true }, false],
    ['canceled', { isStartDateTodayOrFuture: false }, true],
    ['accepted', { encounterServiceHasData: true }, false],
    ['declined', { isSessionOwner: false }, false],
  ])('offers to edit the data of a session that is %s, %j: %s', (sessionStatus, fields, isOffered) => {
    const today = {
      isSessionOwner: true,
      isObservationTabActive: true,
      isEditMode: false,
      isStartDateTodayOrFuture: true,
      encounterServiceHasData: false,
    };
    expect(isObservationEditOffered({ sessionStatus, ...today, ...fields })).toBe(isOffered);
  });

  it('tells its owner why not', () => {
    const banner = (fields: Partial<Parameters<typeof liveCollectionDisabledMessage>[0]>) =>
      liveCollectionDisabledMessage({ reason: null, isLiveMode: false, ...fields });
    expect(banner({ isEditOffered: true })).toBe(
      'This session has ended, so live data collection is turned off. Use Edit to enter data for this target.',
    );
    expect(banner({ reason: 'session_ended' })).toBe(
      'This session is closed. Its data can no longer be changed.',
    );
    // Existing data silence the message about a closed session, but not the one about a future
    // session.
    expect(banner({ reason: 'session_ended', encounterServiceHasData: true })).toBeNull();
    expect(banner({ reason: 'session_future', encounterServiceHasData: true })).toMatch(/until the day/);
    expect(banner({ reason: 'session_future', isSessionOwner: false })).toBeNull();
    expect(canEditPostSessionData({ sessionStatus: 'canceled', isSessionOwner: true })).toBe(true);
  });
});
