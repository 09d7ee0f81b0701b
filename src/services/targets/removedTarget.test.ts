/*
 * Calls the functions that save something for a target or behavior with an id that has no row, as
 * when a colleague's removal has already arrived while a form is still open. Each must reject with
 * a message that somebody can understand and leave nothing in the queue for the server. The first
 * two tables lack the target or behavior itself; the third lacks the row that is being corrected.
 */
import { beforeAll, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { TA_CHAINING_FORWARD } from '../../config/taskAnalysis';
import { generateId } from '../../ground/ids/ids';
import { insertConditionChange, updateConditionChange } from '../../queries/targets/insertConditionChange';
import { addPromptLevels, savePromptingWorkflow } from '../../queries/targets/promptingWorkflow';
import { insertTargetComment, updateTargetComment } from '../../queries/targets/saveTargetComment';
import { saveTargetSettings } from '../../queries/targets/saveTargetSettings';
import { saveTaskAnalysisSteps } from '../../queries/targets/saveTaskAnalysisSteps';
import { changeTargetPhase, moveTargetToPhase } from '../../queries/targets/targetPhases';
import { updateTargetAssignedProviders } from '../../queries/targets/targetProviders';
import { saveAbcObservationWithObjective } from '../behaviors/abcObjectives';
import { ensureBehaviorObjective } from '../behaviors/behaviorObjectives';
import { setBehaviorCategory } from '../behaviors/behaviorPlans';
import { resolveCapturedObjective } from '../behaviors/resolveCapturedObjective';
import { loadRecordableTarget } from '../observations/manualEntries/loadRecordableTarget';
import { saveManualDataPoint } from '../observations/manualEntries/saveManualDataPoint';
import { savePhaseProgressionConfig } from './phases/phaseRuleStorage';
import { defaultPhaseProgressionConfig } from './phases/phaseRules';
import { saveStepRules } from './steps/stepRuleStorage';
import { defaultStepRule } from './steps/stepRules';

const clinical = setUpClinicalDb();
beforeAll(() => clinical.signIn('supervisor'));

/**
 * No row has this id. The same value stands for a missing target in the first table and for a
 * missing behavior in the second.
 */
const targetId = 'removed meanwhile';
/**
 * Builds an entry around a target that does exist, so that it is complete in every other respect.
 * The callers then swap a single id, which leaves the missing row as the reason for the refusal.
 */
async function enteredByHand() {
  const known = await loadRecordableTarget(clinical.id('mia-count'), 'count', null);
  if (!known) throw new Error('The synthetic data lack the target');
  const values = { entries: [], trials: [], total: 4, note: 'At school', categoryId: null };
  return { ...values, target: known.target, date: new Date() };
}

/**
 * The state without steps and chaining. The two cases that use it pass it as the last argument and
 * differ from it in one part each, so that there is something to save.
 */
const noSteps = { steps: [], chaining: { chaining: 0, stepsTaught: null } };

// Each case wraps its call in a function, so that the call runs within its own test and its
// rejection is caught there.
it.each([
  [
    'a mastery criterion',
    () => saveTargetSettings({ kind: 'target', id: targetId }, { masteryThreshold: 90 }, ''),
  ],
  ['a phase', () => changeTargetPhase(targetId, 'Active')],
  [
    'a chosen phase',
    () => moveTargetToPhase(targetId, { lifecycleStatus: 'Active', achievementStatusId: null }),
  ],
  ['people', () => updateTargetAssignedProviders(targetId, [])],
  ['prompts', () => addPromptLevels(targetId, [{ name: 'Tap', description: null, scoreAsCorrect: false }])],
  ['a prompting workflow', () => savePromptingWorkflow(targetId, { changes: { delaySeconds: 3 } })],
  [
    'steps',
    () => saveTaskAnalysisSteps(targetId, { ...noSteps, steps: [{ id: null, text: 'Rinse' }] }, noSteps),
  ],
  [
    'chaining',
    () =>
      saveTaskAnalysisSteps(
        targetId,
        { ...noSteps, chaining: { chaining: TA_CHAINING_FORWARD, stepsTaught: 1 } },
        noSteps,
      ),
  ],
  [
    'phase rules',
    () => savePhaseProgressionConfig({ kind: 'target', targetId }, defaultPhaseProgressionConfig()),
  ],
  ['step rules', () => saveStepRules(targetId, { addStep: defaultStepRule('addStep'), moveBack: null })],
  [
    'a condition',
    () => insertConditionChange({ targetId, patientId: null, label: 'New room', dateIso: '2030-01-01' }),
  ],
  [
    'data entered by hand',
    async () => {
      // Only the id of the target is replaced. The null id makes this a new data point, unlike the
      // correction in the last table.
      const { target, ...dataPoint } = await enteredByHand();
      return saveManualDataPoint({ ...dataPoint, id: null, target: { ...target, id: targetId } });
    },
  ],
  ['a comment', () => insertTargetComment(targetId, 'Never use the red cards.')],
])(
  '%s of a target that a colleague has removed counts as refused, and nothing is stored',
  async (_what, save) => {
    // The message alone would not show whether something was written before the refusal; the empty
    // queue shows that no change waits to be sent.
    await expect(save()).rejects.toThrow('This target was removed in the meantime.');
    expect(await clinical.queued()).toEqual([]);
  },
);

// Behaviors have a message of their own. The cases reach the missing behavior in different ways:
// three pass its id directly, while the ABC observation is complete and names it only in the
// objective to be found for it.
it.each([
  ['an objective', () => ensureBehaviorObjective(targetId, 'Reduce Rate', true, generateId)],
  ['a category', () => setBehaviorCategory(targetId, clinical.id('Safety'), generateId)],
  ['captured observations', () => resolveCapturedObjective(clinical.id('mia-throwing-abc'), targetId)],
  [
    'an ABC observation',
    () =>
      saveAbcObservationWithObjective(
        {
          observationId: generateId(),
          encounterServiceId: null,
          patientId: clinical.id('mia'),
          performerId: clinical.id('supervisor'),
          effectiveAtIso: '2030-06-01T10:00:00Z',
          comment: 'Threw a cup',
          selections: [],
          finished: true,
          generateIdFn: generateId,
        },
        { behaviorId: targetId },
      ),
  ],
])('gives %s to no behavior that a colleague has removed', async (_what, save) => {
  // The observation must not be queued either: without its behavior it would have no objective to
  // belong to.
  await expect(save()).rejects.toThrow('This behavior was removed in the meantime.');
  expect(await clinical.queued()).toEqual([]);
});

// Here the data point, comment or condition change itself is gone. For the data point the target
// still exists, so the refusal has to come from looking up the row by its id.
it.each([
  ['data point', async () => saveManualDataPoint({ ...(await enteredByHand()), id: 'removed' })],
  ['comment', () => updateTargetComment('removed', 'Sit beside her', 'Sit opposite')],
  [
    'condition change',
    () =>
      updateConditionChange(
        'removed',
        { label: 'New room', dateIso: '2030-01-01' },
        { label: 'New chair', dateIso: '2030-01-01' },
      ),
  ],
])('says that a %s was removed while somebody corrected it', async (what, save) => {
  // The label of the case is also part of the expected message, so the two have to be changed
  // together.
  await expect(save()).rejects.toThrow(`This ${what} was removed in the meantime.`);
  expect(await clinical.queued()).toEqual([]);
});
