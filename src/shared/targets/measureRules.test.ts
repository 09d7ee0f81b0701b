/*
 * Checks which fields a target shows for its form of measure, which of them still have to be
 * filled in, and the small rules for step lists, limits and editing. The cases are mostly tables,
 * with a code or a changed input beside its expected result. Lists of fields are compared as one
 * text joined by blanks, so a missing, extra or reordered field fails alike. The functions are
 * called directly, without mocks or state shared between tests.
 */
import { describe, expect, test } from 'vitest';
import {
  isBehaviorObjectiveConfigured,
  isSessionTargetConfigured,
  isSkillTargetConfigured,
  missingPromptFadingFields,
  missingTargetConfigFields,
  type SkillTargetConfig,
} from './configurationCompleteness';
import { fieldVisibilityForMeasureType, fieldVisibilityOrDefault } from './measureFields';
import {
  baseFormOfMeasure,
  canEditOwnObservation,
  formOfMeasureLabel,
  minimumTrialsApply,
  normalizeStepList,
  notGreaterThan,
} from './measureRules';

/**
 * Names the fields switched on, without their 'show', in the order in which the visibility object
 * holds them: { showSteps: true, showTrials: false } gives 'Steps'. Reordering the properties
 * therefore breaks the expected texts.
 */
const shownFields = (visibility: object): string =>
  Object.entries(visibility)
    .filter(([, isShown]) => isShown)
    .map(([field]) => field.replace('show', ''))
    .join(' ');

test.each([
  [
    'DTT',
    'SD RequiredMaterials Instructions PromptingWorkflow InterventionTechniques Trials ConsecutiveSessions PercentCorrect',
  ],
  [
    'TaskAnalysis',
    'SD RequiredMaterials Instructions InterventionTechniques Steps Trials ConsecutiveSessions PercentCorrect',
  ],
  ['SkillAcquisitionCount', 'Instructions InterventionTechniques ConsecutiveSessions MinimumCount'],
  [
    'Duration',
    'DurationType SD RequiredMaterials Instructions InterventionTechniques Trials ConsecutiveSessions MinimumDuration',
  ],
  ['Rate', 'SD RequiredMaterials Instructions Trials ConsecutiveSessions MinimumRate RatePeriod'],
  ['Prompt', 'ConsecutiveSessions'],
  ['dtt', ''],
])('a target measured by %s shows %s', (code, fields) => {
  // Case matters for the code here: 'dtt' is unknown and shows nothing, unlike 'DTT'.
  expect(shownFields(fieldVisibilityForMeasureType(code))).toBe(fields);
});

test('a form that is not loaded yet shows the usual fields', () => {
  expect(shownFields(fieldVisibilityOrDefault(null))).toBe(
    'SD RequiredMaterials Instructions InterventionTechniques Trials ConsecutiveSessions',
  );
});

describe('completeness of a skill target', () => {
  // Nothing is missing here, so a row of the table below needs to name only what it changes.
  const complete: SkillTargetConfig = {
    fomCode: 'DTT',
    fomDetailInt: 80,
    minimumTrials: 10,
    consecutiveSessions: 3,
    durationType: null,
    stepCount: 0,
    hasInterventionTech: true,
    providerCount: 1,
  };
  // Zero trials count as missing just like null, as the row that applies this to 'DTT' expects.
  const empty = {
    fomDetailInt: null,
    minimumTrials: 0,
    consecutiveSessions: null,
    hasInterventionTech: false,
  };

  // Without a form of measure only that is reported, although the providers are missing too. The
  // duration type decides about trials: with 0 their missing minimum is reported, with 1 it isn't.
  test.each<[Partial<SkillTargetConfig>, string]>([
    [{}, ''],
    [{ providerCount: 0 }, 'providers'],
    [{ fomCode: null, providerCount: 0 }, 'formOfMeasure'],
    [empty, 'minimumTrials interventionTechniques percentCorrect consecutiveSessions'],
    [{ fomCode: 'TaskAnalysis', stepCount: 1 }, 'steps'],
    [{ fomCode: 'Count', ...empty }, 'interventionTechniques minimumCount consecutiveSessions'],
    [{ fomCode: 'Duration', ...empty, providerCount: 0 }, 'durationType providers'],
    [{ fomCode: 'Duration', durationType: 0, minimumTrials: null }, 'minimumTrials'],
    [{ fomCode: 'Duration', durationType: 1, minimumTrials: null }, ''],
    [{ fomCode: 'Rate', ...empty }, ''],
    [
      { fomCode: 'Rate', observationTime: { observationPeriod: 0, isSessionDuration: false } },
      'observationPeriod',
    ],
    [{ fomCode: 'Rate', observationTime: { observationPeriod: null, isSessionDuration: true } }, ''],
  ])('%o misses "%s"', (change, missing) => {
    const config = { ...complete, ...change };
    expect(
      missingTargetConfigFields(config)
        .map(({ key }) => key)
        .join(' '),
    ).toBe(missing);
    // The yes-or-no answer takes the same values one by one, and must be true exactly when the
    // list of missing fields is empty.
    expect(
      isSkillTargetConfigured(
        config.fomCode,
        config.fomDetailInt,
        config.minimumTrials,
        config.consecutiveSessions,
        config.durationType,
        config.stepCount,
        config.hasInterventionTech,
        config.providerCount,
        config.observationTime,
      ),
    ).toBe(missing === '');
  });

  test('a session asks for less', () => {
    // One step is enough in a session, while the same count leaves a target with 'steps' missing.
    expect(isSessionTargetConfigured('TaskAnalysis', null, 1)).toBe(true);
    expect(isSessionTargetConfigured('SkillAcquisitionDuration', null, 0)).toBe(false);
    expect(isSessionTargetConfigured('DTT', null, 0)).toBe(true);
    expect(isSessionTargetConfigured('', null, 0)).toBe(false);
  });
});

test('zero is a set value of a behaviour objective', () => {
  // Fills the six arguments between count and providers with null, so 'Rate' with 1 and 1 still
  // lacks what it needs.
  const configured = (code: string, weeks: number | null, count: number | null, providers = 1) =>
    isBehaviorObjectiveConfigured(code, weeks, count, null, null, null, null, null, null, providers);
  expect(configured('ABC', null, null)).toBe(true);
  expect(configured('abc', null, null, 0)).toBe(false);
  expect(configured('Count', 0, 0)).toBe(true);
  expect(configured('count', null, 0)).toBe(false);
  expect(configured('Rate', 1, 1)).toBe(false);
  expect(isBehaviorObjectiveConfigured('Rate', 1, null, null, null, 2, 0, null, true, 1)).toBe(true);
  // In no time nothing can be counted.
  expect(isBehaviorObjectiveConfigured('Rate', 1, null, null, null, 2, 0, 0, false, 1)).toBe(false);
});

test('prompt fading needs its rules only when it runs by itself', () => {
  const input = { isAcrossSessions: true, isAutoFade: true, minimumScore: null, consecutiveSessions: null };
  expect(missingPromptFadingFields(input).map(({ label }) => label)).toEqual([
    'Minimum score',
    'Consecutive sessions',
  ]);
  expect(missingPromptFadingFields({ ...input, isAutoFade: false })).toEqual([]);
});

test('names of forms of measure', () => {
  expect(['SkillAcquisitionRate', 'DTT', 'Abc', 'skillacquisitionOther'].map(formOfMeasureLabel)).toEqual([
    'Rate',
    'Percent Correct',
    'ABC Observation',
    'skillacquisitionOther',
  ]);
  expect(baseFormOfMeasure('skillAcquisitionCount')).toBe('Count');
});

// The line break in the second row makes its comma part of an item: 'first, then' stays whole, and
// the blank line is dropped.
test.each([
  ['modeling, , shaping ', 'modeling\nshaping'],
  ['first, then\r\n\r\n second', 'first, then\nsecond'],
  [' , ,', undefined],
  [null, undefined],
])('the step list %o', (text, list) => {
  expect(normalizeStepList(text)).toBe(list);
});

test('a missing number breaks no limit', () => {
  expect([notGreaterThan(5, 5), notGreaterThan(6, 5), notGreaterThan(6, null)]).toEqual([true, false, true]);
});

test('behaviours and counts have no minimum of trials', () => {
  expect(minimumTrialsApply('dtt', 'skill')).toBe(true);
  expect(minimumTrialsApply('dtt', 'behavior')).toBe(false);
  expect(minimumTrialsApply('count', 'skill')).toBe(false);
});

test('only the own manual data point may be edited in place', () => {
  const input = {
    isCreateMode: false,
    isEditMode: false,
    canEditCarePlan: true,
    currentUserId: 'A1',
    observation: { performerId: 'a1', isManualEntry: true },
  };
  // 'A1' and 'a1' are the same user: ids are compared without regard to case.
  expect(canEditOwnObservation(input)).toBe(true);
  // Each change spoils the input that was just accepted. In the last one both ids are empty:
  // equal, yet nobody's own.
  for (const change of [
    { isEditMode: true },
    { canEditCarePlan: false },
    { currentUserId: 'b2' },
    { observation: null },
    { observation: { performerId: 'a1', isManualEntry: false } },
    { currentUserId: '', observation: { performerId: '', isManualEntry: true } },
  ]) {
    expect(canEditOwnObservation({ ...input, ...change })).toBe(false);
  }
});
