/*
 * Checks how a target's phase is derived from its stored status, achievement and configuration,
 * which changes of phase are allowed, and how phases are shown and filed. Stored values first
 * become a phase; the transition rules, the menu, the badge and the observation category then work
 * from that phase. Unknown texts are tried along the way, since stored rows may hold them.
 */
import { describe, expect, test } from 'vitest';
import {
  ACHIEVEMENT_STATUS_ACHIEVED_ID,
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  FUTURE_DTT_OBSERVATION_CATEGORY_ID,
} from '../../config/clinicalIds';
import {
  dttObservationCategoryForStatus,
  effectiveGoalStatus,
  GOAL_STATUS_OPTIONS,
  GOAL_STATUS_VALUES,
  goalStatusFromLifecycle,
  goalStatusGroup,
  isGoalStatusTransitionAllowed,
} from './goalStatus';
import { goalStatusBadge, goalStatusColor, goalStatusMenuOptions } from './goalStatusBadge';

/**
 * Words stand in for colours, so that an expectation shows which palette entry was picked.
 */
const PALETTE = {
  statusIncomplete: 'incomplete',
  statusInProgress: 'in progress',
  statusScheduled: 'scheduled',
  statusReadyToSubmit: 'ready',
  statusCanceled: 'canceled',
  textSecondary: 'secondary',
};

// Completed needs an achievement id to count as a phase, and an id that is not recognised means
// mastered. Only an explicit false makes Proposed unconfigured; undefined does not. Active ignores
// the flag here. "On Hold" in this spelling is no raw status, so it comes back unchanged, as does
// a phase that is already derived.
test.each([
  ['Completed', null, undefined, 'future-unconfigured'],
  ['Completed', ACHIEVEMENT_STATUS_ACHIEVED_ID, undefined, 'mastered'],
  ['Completed', 'another id', undefined, 'mastered'],
  ['Completed', ACHIEVEMENT_STATUS_SUSTAINING_ID, undefined, 'maintenance'],
  ['Completed', ACHIEVEMENT_STATUS_GENERALIZING_ID, undefined, 'generalization'],
  // Some rows hold their ids in upper case.
  ['Completed', ACHIEVEMENT_STATUS_GENERALIZING_ID.toUpperCase(), undefined, 'generalization'],
  ['Proposed', null, false, 'future-unconfigured'],
  ['Proposed', null, true, 'future'],
  ['Proposed', null, undefined, 'future'],
  ['Rejected', null, true, 'future-unconfigured'],
  ['Active', null, false, 'in-progress'],
  ['On Hold', null, undefined, 'On Hold'],
  ['future-unconfigured', null, undefined, 'future-unconfigured'],
])('stored %s with achievement %s, configured %s, is %s', (raw, achievement, isConfigured, status) => {
  expect(goalStatusFromLifecycle(raw, achievement, isConfigured)).toBe(status);
});

// Mastered, maintenance and generalization all store Completed, so only the achievement id tells
// them apart when read back. A new option that repeats an existing pair would fail here.
test('every option reads back as the status that was chosen', () => {
  for (const { value, dbValue, achievementStatusId } of GOAL_STATUS_OPTIONS) {
    expect(goalStatusFromLifecycle(dbValue, achievementStatusId)).toBe(value);
  }
});

// The same input gives "in-progress" from goalStatusFromLifecycle; only effectiveGoalStatus lets
// the missing configuration win.
test('an unconfigured objective is never in another phase', () => {
  expect(effectiveGoalStatus('Active', null, false)).toBe('future-unconfigured');
  expect(effectiveGoalStatus('Active', null, true)).toBe('in-progress');
});

describe('changes of phase', () => {
  // Goes through GOAL_STATUS_VALUES, so the expected texts follow the order of the options and not
  // the order in which the rules list their phases.
  const reachable = (current: string | null, hasData: boolean, hasActiveData: boolean): string =>
    GOAL_STATUS_VALUES.filter((value) =>
      isGoalStatusTransitionAllowed(value, current, hasData, hasActiveData),
    ).join(' ');

  // Having data matters only from future and baseline, and active data only from in-progress,
  // where it takes away the way back to those two. Generalization is the one chosen phase that
  // does not list itself, and on-hold can't lead to it. An unconfigured or missing phase reaches
  // nothing.
  test.each([
    ['future', false, false, 'future baseline'],
    ['future', true, false, 'future baseline in-progress'],
    ['baseline', false, false, 'future baseline'],
    ['baseline', true, true, 'future baseline in-progress mastered'],
    [
      'in-progress',
      true,
      false,
      'future baseline in-progress on-hold mastered maintenance generalization deactivated',
    ],
    ['in-progress', true, true, 'in-progress on-hold mastered maintenance generalization deactivated'],
    ['on-hold', true, true, 'in-progress on-hold mastered maintenance deactivated'],
    ['mastered', true, true, 'in-progress mastered maintenance generalization'],
    ['maintenance', true, true, 'in-progress mastered maintenance generalization'],
    ['generalization', true, true, 'in-progress mastered maintenance'],
    ['deactivated', true, true, 'in-progress mastered maintenance deactivated'],
    ['future-unconfigured', true, true, ''],
    [null, true, true, ''],
  ])('from %s with data %s and active data %s', (current, hasData, hasActiveData, expected) => {
    expect(reachable(current, hasData, hasActiveData)).toBe(expected);
  });

  test('the menu disables what is out of reach', () => {
    // Brackets mark disabled entries. The current phase is itself disabled here, because
    // generalization is not among its own reachable phases. The sequence is the one of skill
    // targets, with generalization before mastered.
    const menu = goalStatusMenuOptions('generalization', true, true, PALETTE);
    expect(menu.map(({ value, disabled }) => (disabled ? `(${value})` : value)).join(' ')).toBe(
      '(future) (baseline) in-progress (on-hold) (generalization) mastered maintenance (deactivated)',
    );
    expect(menu[2]).toEqual({
      label: 'Active',
      value: 'in-progress',
      disabled: false,
      icon: 'ellipse',
      iconColor: 'in progress',
    });
  });
});

test('an unknown status keeps its own text', () => {
  expect(goalStatusBadge('Paused?', PALETTE)).toEqual({
    color: 'canceled',
    icon: 'ellipse-outline',
    label: 'Paused?',
  });
  expect(goalStatusBadge('', PALETTE).label).toBe('Unknown');
  // "constructor" is a property that plain objects inherit, so a bare lookup by status would find
  // a function instead of falling back.
  expect(goalStatusColor('constructor', PALETTE)).toBe('secondary');
  expect(goalStatusGroup('constructor')).toBe('past');
});

test('a data point is filed under the phase of its target', () => {
  expect(dttObservationCategoryForStatus('future')).toBe(FUTURE_DTT_OBSERVATION_CATEGORY_ID);
  // "active" and "generalizing" are accepted beside the phase names "in-progress" and
  // "generalization".
  expect(dttObservationCategoryForStatus('active')).toBe(ACTIVE_DTT_OBSERVATION_CATEGORY_ID);
  expect(dttObservationCategoryForStatus('generalizing')).toBe(ACHIEVEMENT_STATUS_GENERALIZING_ID);
  // These phases have no category, so the result is null and not a default id.
  expect(['mastered', 'on-hold', 'deactivated'].map(dttObservationCategoryForStatus)).toEqual([
    null,
    null,
    null,
  ]);
});
