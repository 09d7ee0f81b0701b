/*
 * Checks functions that need no device or server: they get plain values and their whole result is
 * compared. The cases cover the order and merging of prompt levels, the activity warning, the
 * shown service name, the signature's SVG text and the password rules. Most are tables in which
 * the last entry of a row is the expected result. The ordering cases share one list of levels, so
 * they also rely on no case changing it.
 */
import { expect, test } from 'vitest';
import {
  PROMPT_STRATEGY_LEAST_TO_MOST_ID as LEAST_TO_MOST,
  PROMPT_STRATEGY_MOST_TO_LEAST_ID as MOST_TO_LEAST,
  mergeActivePromptLevel,
  orderPromptLevels,
} from '../targets/promptLevels';
import { PASSWORD_RULES } from '../text/passwordRules';
import { DEFAULT_SESSION_ACTIVITY_THRESHOLD, sessionActivityWarning } from './sessionActivityWarning';
import { sessionServiceName } from './sessionServiceName';
import { signatureSvgFromPaths } from './signatureSvgFromPaths';

/**
 * The stored numbers have gaps, a tie (Partial and INDEPENDENT, both 5) and a deleted level with a
 * very high number, so that the order can't come from sortOrder alone.
 */
const LEVELS = [
  { id: 'f', name: 'Full', sortOrder: 9 },
  { id: 'n', name: 'No', sortOrder: 1 },
  { id: 'p', name: 'Partial', sortOrder: 5 },
  { id: 'x', name: 'Old', sortOrder: 1010101, isDeleted: true },
  { id: 'i', name: 'INDEPENDENT', sortOrder: 5 },
];

// A missing strategy gives the same order as least to most. In the other direction the deleted
// level comes first, and INDEPENDENT stands second when fading across sessions but fourth when
// not. The upper-case id shows that letter case in ids doesn't matter.
test.each([
  [LEAST_TO_MOST, true, 'INDEPENDENT Partial Full No Old'],
  [undefined, false, 'INDEPENDENT Partial Full No Old'],
  [MOST_TO_LEAST, true, 'Old INDEPENDENT Full Partial No'],
  [MOST_TO_LEAST.toUpperCase(), false, 'Old Full Partial INDEPENDENT No'],
])('prompt levels by strategy %s, fading across sessions %s', (strategy, isFading, order) => {
  const ordered = orderPromptLevels(LEVELS, strategy, isFading);
  expect(ordered.map(({ name }) => name).join(' ')).toBe(order);
  // Full is stored with 9 and comes back with 4, its rank among the four levels that are not
  // deleted. The deleted level keeps its stored number. Both hold for either strategy.
  expect(ordered.find(({ id }) => id === 'f')?.sortOrder).toBe(4);
  expect(ordered.find(({ id }) => id === 'x')?.sortOrder).toBe(1010101);
});

test('of the own levels of a target only the active one stays', () => {
  const [shared, own] = [[{ id: 's' }], [{ id: 'a' }, { id: 'b' }]];
  const merged = (activeId: string) =>
    mergeActivePromptLevel(shared, own, activeId)
      .map(({ id }) => id)
      .join('');
  // With "b" active, "a" goes. With a shared level active, both own levels go. An id that matches
  // nothing removes nothing, so all three stay.
  expect([merged('b'), merged('s'), merged('?')]).toEqual(['sb', 's', 'sab']);
});

test('a session warns once it has run long enough below a minimum', () => {
  const threshold = { ...DEFAULT_SESSION_ACTIVITY_THRESHOLD, enabled: true };
  const activity = {
    elapsedMinutes: 75,
    programsAddressed: 2,
    skillAcquisitionTargetsAddressed: 0,
    behaviorReductionObjectivesAddressed: 0,
  };
  // 75 minutes is past the 60 of the default. Goals (2 of 1) are met but still listed, skill
  // targets (0 of 1) cause the warning, and behavior objectives are left out because their minimum
  // is 0.
  expect(sessionActivityWarning(threshold, activity)).toBe(
    "Session activity is below your organization's threshold: Goals 2/1 • Skill targets 0/1.",
  );
  expect(sessionActivityWarning(threshold, { ...activity, elapsedMinutes: 59 })).toBeNull();
  expect(sessionActivityWarning(threshold, { ...activity, skillAcquisitionTargetsAddressed: 1 })).toBeNull();
  expect(sessionActivityWarning(DEFAULT_SESSION_ACTIVITY_THRESHOLD, activity)).toBeNull();
});

// An empty name is still a name and wins over the gap, null falls through to the class label, and
// a class without a label is shown as it stands.
test.each([
  [{ serviceName: '', serviceChainGap: true, class: 'supervision' }, ''],
  [{ serviceChainGap: true, class: 'supervision' }, 'Service unavailable — sync needed'],
  [{ serviceName: null, class: 'supervision' }, 'Supervision'],
  [{ class: 'other' }, 'other'],
])('the service of %o is "%s"', (session, name) => {
  expect(sessionServiceName(session)).toBe(name);
});

// Halves round up, so 10.5 becomes 11 and -2.5 becomes -2. -0.4 must give "0" and not "-0", and
// exponents are resolved: 1e1 is 10, 3.2E-1 is 0.
test('a signature is drawn in whole points', () => {
  expect(
    signatureSvgFromPaths({
      paths: ['M10.5,-2.5 L-0.4 1e1 3.2E-1Z'],
      canvasWidth: 320.6,
      canvasHeight: 119.5,
    }),
  ).toBe(
    '<svg viewBox="0 0 321 120" width="100%" height="120" xmlns="http://www.w3.org/2000/svg" class="signatureSvg">' +
      '<path d="M11,-2 L0 10 0Z" stroke="#0098DC" stroke-width="2.5" fill="none" stroke-linecap="round" ' +
      'stroke-linejoin="round" /></svg>',
  );
});

// The flags follow the order of PASSWORD_RULES, so reordering the rules breaks these rows. Four
// emoji pass the first rule because each takes two UTF-16 units, making 8. Spaces add to the
// length but don't meet the fourth rule.
test.each([
  ['abcdEFG1', [true, true, true, true]],
  ['abcdefgh', [true, false, true, false]],
  ['ABCDEF 1', [true, true, false, true]],
  ['Ωж       ', [true, true, true, false]],
  ['²½Ⅷ', [false, false, false, false]],
  ['👍👍👍👍', [true, false, false, true]],
  ['٣', [false, false, false, true]],
])('the password "%s" meets %j', (password, results) => {
  expect(PASSWORD_RULES.map(({ test: passes }) => passes(password))).toEqual(results);
});
