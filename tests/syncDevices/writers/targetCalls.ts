// Writes of learners' targets: settings, steps, prompting, phases, rules, people and comments.
import { databaseService } from '../../../src/database/databaseService';
import { generateId } from '../../../src/ground/ids/ids';
import {
  insertConditionChange,
  updateConditionChange,
} from '../../../src/queries/targets/insertConditionChange';
import {
  addPromptLevels,
  listPromptLevelsForTarget,
  promptLevelId,
  savePromptingWorkflow,
} from '../../../src/queries/targets/promptingWorkflow';
import { insertTargetComment, updateTargetComment } from '../../../src/queries/targets/saveTargetComment';
import { saveTargetSettings } from '../../../src/queries/targets/saveTargetSettings';
import { saveTaskAnalysisSteps } from '../../../src/queries/targets/saveTaskAnalysisSteps';
import { markCommentSeen } from '../../../src/queries/targets/targetComments';
import { loadStepsForTargets, loadTaskAnalysisSettings } from '../../../src/queries/targets/targetDetails';
import { changeTargetPhase, moveTargetToPhase } from '../../../src/queries/targets/targetPhases';
import { setActivePromptLevel } from '../../../src/queries/targets/targetPrompts';
import { updateTargetAssignedProviders } from '../../../src/queries/targets/targetProviders';
import {
  cloneTarget,
  deleteTarget,
  deleteUntaughtTarget,
  insertTargetFromLibraryItem,
  renameTarget,
} from '../../../src/queries/targets/targets';
import { updateLifecycleChangeDate } from '../../../src/queries/targets/updateLifecycleChangeDate';
import { savePhaseProgressionConfig } from '../../../src/services/targets/phases/phaseRuleStorage';
import {
  defaultPhaseProgressionConfig,
  disabledPhaseProgressionConfig,
} from '../../../src/services/targets/phases/phaseRules';
import { saveStepRules } from '../../../src/services/targets/steps/stepRuleStorage';
import { defaultStepRule } from '../../../src/services/targets/steps/stepRules';
import { observationNoteText } from '../../../src/shared/observations/observationNotes';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../src/shared/targets/promptLevels';
import type { Scene, WriterCalls } from './Scene';

/**
 * An entry draws its arguments from the scene, reads the ids it needs from rows already stored,
 * and hands both to the imported function of the same name, so that the write takes the path of
 * the program itself. The entries share no variables: what one write leaves in the database is
 * what a later one can find. Their own lookups are ordered, so that the same rows are offered in
 * the same order. Updates that compare old with new first read the stored values and pass them
 * along as what was shown.
 */
const now = () => new Date().toISOString();
/**
 * Refers to the alias g of the surrounding query, so it fits only where the goal table goes by
 * that name. EXISTS yields 0 or 1 and never NULL, which makes putting NOT before it reliable.
 */
const HAS_DATA = 'EXISTS (SELECT 1 FROM msemr_observation o WHERE o.kvt_target_id = g.id)';

export const TARGET_CALLS: WriterCalls = {
  async insertTargetFromLibraryItem(scene) {
    const { learnerId } = await scene.target();
    const planDefGoalId = await scene.id('SELECT id FROM msemr_plandefinitiongoal ORDER BY id');
    // The plan is looked up by the learner of the chosen target, so that the new goal lands with a
    // learner who already has one.
    const carePlanId = await scene.id(
      `SELECT id FROM msemr_careplan WHERE msemr_planintent = 'Plan' AND msemr_patientidentifier_id = ? ORDER BY id`,
      learnerId,
    );
    // The inner name is the import, not this method: a method in an object literal brings no name
    // into scope, so there is no recursion here or in the entries below.
    await insertTargetFromLibraryItem({
      newGoalId: generateId(),
      careplanGoalId: generateId(),
      carePlanId,
      planDefGoalId,
      description: scene.text(),
      sdInstructions: scene.textOrNone() || null,
      instructions: scene.text(),
      requiredMaterial: null,
      nowIso: now(),
    });
  },
  async cloneTarget(scene) {
    const { id } = await scene.target();
    // Both ids are made here and are new, one for the copied goal and one for its place in the
    // care plan; the source is named separately by sourceTargetId.
    const ids = { newGoalId: generateId(), careplanGoalId: generateId() };
    await cloneTarget({ ...ids, sourceTargetId: id, name: scene.text(), nowIso: now() });
  },
  async renameTarget(scene) {
    await renameTarget((await scene.target()).id, scene.text());
  },
  // Only a target without observations is offered, to this call and to the next.
  deleteUntaughtTarget: async (scene) => deleteUntaughtTarget((await scene.target(`NOT ${HAS_DATA}`)).id),
  deleteTarget: async (scene) => deleteTarget((await scene.target(`NOT ${HAS_DATA}`)).id),
  async saveTargetSettings(scene) {
    const { id } = await scene.target();
    const own = { highPriority: scene.flag(), targetMasteryDate: scene.flag() ? null : '2027-05-01' };
    // These three fields are the ones that someSettings lacks. No key occurs in both, so the order
    // of the two spreads does not matter.
    const settings = {
      ...someSettings(scene),
      ...scene.some({ ...own, baselineProbe: scene.random.below(2) }),
    };
    await saveTargetSettings({ kind: 'target', id }, settings, now());
  },
  async updateTargetAssignedProviders(scene) {
    const people = await databaseService.executeSql<{ id: string }>(
      'SELECT DISTINCT msemr_memberpractioner_id AS id FROM msemr_careteamparticipant WHERE id IS NOT NULL ORDER BY 1',
    );
    // An empty id is dropped before flag() is asked, so it uses up no draw. The list may come out
    // empty, which takes everybody off the target.
    const chosen = people.map(({ id }) => id).filter((id) => id && scene.flag());
    await updateTargetAssignedProviders((await scene.target()).id, chosen);
  },

  // --- Steps and rules ----------------------------------------------------------------------------------

  async saveTaskAnalysisSteps(scene) {
    const { id } = await scene.measuredTarget('TaskAnalysis');
    const stored = await loadStepsForTargets([id]);
    const settings = (await loadTaskAnalysisSettings([id])).get(id);
    // The state before the change, in the shape of the form: a missing text becomes '', missing
    // settings become chaining 0 with no steps taught.
    const shown = {
      steps: stored.map(({ stepId, detailText }) => ({ id: stepId, text: detailText ?? '' })),
      chaining: { chaining: settings?.taChaining ?? 0, stepsTaught: settings?.taStepsTaught ?? null },
    };
    // A renamed step is a new object that keeps its id, so shown still holds the old text for
    // comparison.
    const renamed = shown.steps.map((step) => (scene.flag() ? { ...step, text: scene.text() } : step));
    // From stored steps A and B this gives A, B, new or B, A, new. The id null marks the step that
    // is not stored yet. toReversed copies, whereas reverse would turn the list around in place.
    const steps = [...(scene.flag() ? renamed.toReversed() : renamed), { id: null, text: scene.text() }];
    const chaining = { chaining: scene.random.below(3), stepsTaught: scene.flag() ? null : 1 };
    await saveTaskAnalysisSteps(id, { steps, chaining }, shown);
  },
  async saveStepRules(scene) {
    const { id } = await scene.measuredTarget('TaskAnalysis');
    // The two kinds draw from separate ranges: a draw of 25 gives a score of 85 for addStep and of
    // 25 for moveBack. The bar for going on thus stays above the one for going back.
    const rule = (kind: 'addStep' | 'moveBack') => ({
      ...defaultStepRule(kind, id),
      score: kind === 'addStep' ? 60 + scene.random.below(40) : scene.random.below(40),
      minimumProviders: scene.flag() ? 2 : null,
    });
    // Null stands for a target that has no rule for moving back.
    const rules = { addStep: rule('addStep'), moveBack: scene.flag() ? rule('moveBack') : null };
    await saveStepRules(id, rules);
  },
  async savePhaseProgressionConfig(scene) {
    const { id: targetId } = await scene.target();
    const owner = { kind: 'target', targetId } as const;
    // Drawn before the choice below, so that both branches use up the same number of draws; the
    // disabled configuration ignores it.
    const score = 50 + scene.random.below(50);
    const config = scene.random.chance(0.2)
      ? disabledPhaseProgressionConfig()
      : defaultPhaseProgressionConfig(targetId, { score });
    await savePhaseProgressionConfig(owner, config);
  },

  // --- Prompting ----------------------------------------------------------------------------------------

  async savePromptingWorkflow(scene) {
    const { id } = await scene.measuredTarget('DTT');
    // Shared levels do not belong to this target alone and deleted ones are no longer listed, so
    // neither may be reordered here.
    const own = (await listPromptLevelsForTarget(id)).filter(
      ({ isShared, isDeleted }) => !isShared && !isDeleted,
    );
    // So few names make repeats likely, which brings up both cases below.
    const name = `Level ${scene.random.below(5)}`;
    const added = { id: promptLevelId(id, name), name, description: null, scoreAsCorrect: scene.flag() };
    // The id comes from target and name, so a repeated name is recognised by its id. With Level 1
    // and Level 3 stored under such ids, drawing 3 gives the order 3, 1, and drawing 2 gives 1, 3,
    // 2. A deleted level is missing from own, so its name counts as added again.
    const orderedLevels = own.some((level) => level.id === added.id) ? own.toReversed() : [...own, added];
    const workflow = {
      fadingId: PROMPT_FADING_ACROSS_SESSIONS_ID,
      strategyId: null,
      delaySeconds: scene.numberOrNone(),
      minimumScore: scene.number(),
      consecutiveSessions: scene.numberOrNone(),
      autoFade: scene.flag(),
    };
    const [level] = orderedLevels;
    // The list is never empty, because a target without levels of its own gets the added one; the
    // check is there for the type.
    const activeLevel = level && { id: level.id, isChosen: true, shownId: null };
    // Positions count in own, not in the new order: of four levels the third and fourth are named,
    // of two or fewer none.
    const removedIds = own.slice(2).map((removed) => removed.id);
    await savePromptingWorkflow(id, { changes: workflow, orderedLevels, removedIds, activeLevel });
  },
  async addPromptLevels(scene) {
    const { id } = await scene.measuredTarget('DTT');
    // No id is given here, unlike in savePromptingWorkflow. An empty description is passed as
    // null.
    const level = (name: string) => ({
      name,
      description: scene.textOrNone() || null,
      scoreAsCorrect: scene.flag(),
    });
    await addPromptLevels(id, [level(scene.text()), level(scene.text())]);
  },
  async setActivePromptLevel(scene) {
    // Level and target come from one row, so they belong together. The join leaves out levels
    // whose target is absent from the goal table.
    const level = await scene.row<{ id: string; targetId: string }>(
      `SELECT level.id, level.kvt_target_id AS targetId FROM kvt_promptlevel level
       JOIN msemr_goal g ON g.id = level.kvt_target_id ORDER BY level.id`,
    );
    await setActivePromptLevel(level.targetId, level.id, scene.flag());
  },

  // --- Phases and conditions ----------------------------------------------------------------------------

  async changeTargetPhase(scene) {
    // Completed is not among these: it needs an achievement status as well and goes through
    // moveTargetToPhase.
    await changeTargetPhase((await scene.target()).id, scene.random.pick(['Active', 'OnHold', 'Accepted']));
  },
  async moveTargetToPhase(scene) {
    const achievementStatusId = await scene.id(
      "SELECT id FROM msemr_codeableconcept WHERE msemr_code IN ('Achieved', 'Sustaining') ORDER BY id",
    );
    await moveTargetToPhase((await scene.target()).id, { lifecycleStatus: 'Completed', achievementStatusId });
  },
  async updateLifecycleChangeDate(scene) {
    const kind = scene.random.pick(['phase', 'prompt'] as const);
    // The id must come from the table that belongs to the kind. A table name cannot be bound as a
    // parameter, so it is put into the text, from two fixed names.
    const table = kind === 'phase' ? 'kvt_goallifecycleactivity' : 'kvt_promptlifecycleactivity';
    // A day has 86,400,000 milliseconds: a draw of 3 gives this same time of day three days ago in
    // UTC. The writer takes a Date here, not a text.
    const day = new Date(Date.now() - scene.number() * 86_400_000);
    await updateLifecycleChangeDate(kind, await scene.id(`SELECT id FROM ${table} ORDER BY id`), day);
  },
  async insertConditionChange(scene) {
    // Target and learner come from the same choice, so the change is recorded for the learner
    // whose target it is.
    const { id: targetId, learnerId: patientId } = await scene.target();
    await insertConditionChange({ targetId, patientId, label: scene.text(), dateIso: now() });
  },
  async updateConditionChange(scene) {
    const stored = await scene.row<{ id: string; label: string; date: string }>(
      `SELECT o.id, o.kvtemr_valuetext AS label, o.msemr_effectivetypedatetime AS date FROM msemr_observation o
       JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Condition-Change' ORDER BY o.id`,
    );
    // The stored label and date go along as the earlier state, next to the new ones.
    const shown = { label: stored.label, dateIso: stored.date };
    await updateConditionChange(stored.id, { label: scene.text(), dateIso: now() }, shown);
  },

  // --- Comments -----------------------------------------------------------------------------------------

  insertTargetComment: async (scene) => insertTargetComment((await scene.target()).id, scene.text()),
  async updateTargetComment(scene) {
    // The text is the readable note, not the raw column value, and serves as the earlier text in
    // the update.
    const { id, text } = await storedComment(scene);
    await updateTargetComment(id, scene.text(), text);
  },
  async markCommentSeen(scene) {
    // The note's text goes along with its id, so what is marked as seen is this wording of the
    // comment.
    const { id: observationId, text: noteText } = await storedComment(scene);
    await markCommentSeen({ userId: scene.userId, observationId, noteText });
  },
};

/**
 * Finds a comment made on a target itself: a narrative with a target but without an encounter
 * service. Both comment entries that need an existing one use it.
 */
async function storedComment(scene: Scene): Promise<{ id: string; text: string }> {
  const comment = await scene.row<{ id: string; text: string }>(
    `SELECT o.id, o.kvtemr_valuetext AS text FROM msemr_observation o
     JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Obs-SessionNarrative'
     WHERE o.kvt_encounterservice_id IS NULL AND o.kvt_target_id IS NOT NULL ORDER BY o.id`,
  );
  // The column may hold more than the bare words, so callers get the text that observationNoteText
  // takes from it.
  return { id: comment.id, text: observationNoteText(comment.text) };
}

/** What was changed of what the forms of a learner's target and of one in the library share. */
export const someSettings = (scene: Scene) => ({
  ...scene.some({
    name: scene.text(),
    sdInstructions: scene.textOrNone(),
    instructions: scene.textOrNone(),
    requiredMaterial: scene.textOrNone(),
    minimumTrials: scene.numberOrNone(),
    expectedTrials: scene.numberOrNone(),
    consecutiveSessions: scene.numberOrNone(),
    durationType: scene.random.below(2),
    observationPeriod: scene.numberOrNone(),
    isSessionDuration: scene.flag(),
    ratePeriod: scene.random.below(2),
    interventionTechniqueIds: [],
  }),
  ...(scene.flag() && {
    formOfMeasure: scene.random.pick([
      'DTT',
      'TaskAnalysis',
      'SkillAcquisitionCount',
      'SkillAcquisitionRate',
    ]),
    masteryThreshold: scene.numberOrNone(),
  }),
});
