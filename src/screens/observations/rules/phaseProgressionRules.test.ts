/*
 * Pins down when a phase progression applies, what blocks saving it, which mastery criteria follow
 * from it and what its signature covers. The configurations are built from one default rule, and
 * each test overrides just the fields it is about.
 */
import { expect, test } from 'vitest';
import type { PhaseProgressionConfig, PhaseRule } from '../../../services/targets/phases/phaseRules';
import {
  isEarlierPhase,
  masteryCriteriaDiffers,
  masteryCriteriaFromProgression,
  phaseProgressionProblem,
  phaseProgressionSignature,
  supportsPhaseProgression,
} from './phaseProgressionRules';

/**
 * Unchanged, this rule leads from maintenance to mastered at 80 or more, three sessions in a row.
 * The fields are spread last, so they win over the defaults.
 */
const rule = (fields: Partial<PhaseRule>): PhaseRule => ({
  id: 'r',
  phase: 'maintenance',
  changeTo: 'mastered',
  comparison: 'atOrAbove',
  score: 80,
  count: 3,
  basis: 'sessions',
  minimumProviders: null,
  ...fields,
});
const config = (rules: PhaseRule[], enabled = true): PhaseProgressionConfig => ({
  enabled,
  phases: ['baseline', 'in-progress', 'maintenance', 'mastered'],
  rules,
});
/**
 * Both rules leave maintenance, one below 80 and the other from 79 up, so a score of 79 meets
 * both.
 */
const overlapping = [
  rule({ id: 'a', changeTo: 'in-progress', comparison: 'below' }),
  rule({ id: 'b', changeTo: 'baseline', score: 79 }),
];

test('going back is a change to an earlier phase', () => {
  expect(isEarlierPhase('maintenance', 'in-progress')).toBe(true);
  expect(isEarlierPhase('baseline', 'maintenance')).toBe(false);
  expect(isEarlierPhase('baseline', 'baseline')).toBe(false);
});

test.each([
  [true, 'DTT', true],
  [true, 'skillacquisitionTaskAnalysis', true],
  [true, 'SkillAcquisitionDTT', false],
  [true, 'SkillAcquisitionCount', false],
  [false, 'DTT', false],
])('switched on %s, the form %s has phases: %s', (isOn, form, expected) => {
  expect(supportsPhaseProgression(isOn, form)).toBe(expected);
});

test('rules that overlap, or that never lead to mastery, can not be saved', () => {
  // Neither rule leads to mastered, so this configuration has both problems; the overlap is the
  // one reported.
  expect(phaseProgressionProblem(config(overlapping))).toMatch(/^Some rules overlap/);
  expect(phaseProgressionProblem(config(overlapping.slice(0, 1)))).toMatch(/^Add a rule that moves/);
  // Below 80 and from 80 up share no score, and the second rule leads to mastered.
  expect(phaseProgressionProblem(config([...overlapping.slice(0, 1), rule({})]))).toBeNull();
  expect(phaseProgressionProblem(config(overlapping, false))).toBeNull();
});

test('the rule into mastery sets the criteria while the progression is enabled', () => {
  // Both rules lead to mastered, but the expected criteria are those of the one that starts in
  // maintenance: 80 and days, not 60.
  const enabled = config([rule({ phase: 'in-progress', score: 60 }), rule({ basis: 'days' })]);
  expect(masteryCriteriaFromProgression(enabled)).toEqual({ score: 80, count: 3, basis: 'days' });
  expect(masteryCriteriaFromProgression({ ...enabled, enabled: false })).toBeNull();
  expect(masteryCriteriaDiffers(enabled, { percentCorrect: 80, consecutiveSessions: 3 })).toBe(false);
  expect(masteryCriteriaDiffers(enabled, { percentCorrect: 80, consecutiveSessions: null })).toBe(true);
  // Without rules there are no criteria to compare, so nothing differs, even with a stored count
  // of null.
  expect(masteryCriteriaDiffers(config([]), { percentCorrect: 80, consecutiveSessions: null })).toBe(false);
});

test('the signature follows everything that is saved, and not the order of the rules', () => {
  // Passed in reverse below, to show that the ids decide the order in the signature.
  const [first, second] = [rule({ id: 'a' }), rule({ id: 'b', minimumProviders: 2 })];
  const signature = phaseProgressionSignature(config([second, first]));
  expect(signature).toBe(
    '1|baseline,in-progress,maintenance,mastered|a:maintenance:mastered:atOrAbove:80:3:sessions:' +
      '|b:maintenance:mastered:atOrAbove:80:3:sessions:2',
  );
  expect(phaseProgressionSignature(config([first, second]))).toBe(signature);
  // ruleSignature doesn't name this field; it gets in through the remaining values, at the end of
  // the rule's part.
  const withNewCriterion = { ...first, minimumTrials: 5 };
  expect(phaseProgressionSignature(config([withNewCriterion, second]))).not.toBe(signature);
});
