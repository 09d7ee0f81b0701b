// Writes of care plans, of behaviours with their ABC observations, and of the libraries that targets are made from.
import { generateId } from '../../../src/ground/ids/ids';
import {
  createGoalIfNotExists,
  deleteCarePlanItem,
  renameCarePlanItem,
} from '../../../src/queries/carePlan/carePlanGoals';
import { createUserGoal, deleteUserGoal, renameUserGoal } from '../../../src/queries/carePlan/goalBank';
import { writeObjectiveSettings } from '../../../src/queries/carePlan/objectiveSettings';
import { changeAndSend } from '../../../src/queries/queuedWrites';
import { getRecordById } from '../../../src/queries/records';
import { insertPromptDefinition } from '../../../src/queries/targets/promptingWorkflow';
import { saveTargetSettings } from '../../../src/queries/targets/saveTargetSettings';
import { writeLibrarySteps } from '../../../src/queries/targets/saveTaskAnalysisSteps';
import {
  copySystemTargetDefinition,
  deleteLibraryTarget,
  insertLibraryTargetDefinition,
  renameLibraryTarget,
} from '../../../src/queries/targets/targetDefinitions';
import { saveAbcObservationWithObjective } from '../../../src/services/behaviors/abcObjectives';
import { getAbcObservation } from '../../../src/services/behaviors/abcObservations';
import { loadAbcTemplate } from '../../../src/services/behaviors/abcTemplate';
import {
  createCustomBehavior,
  deleteCustomBehavior,
  listBehaviorCategories,
  renameCustomBehavior,
} from '../../../src/services/behaviors/behaviorLibrary';
import { ensureBehaviorObjective } from '../../../src/services/behaviors/behaviorObjectives';
import {
  addBehaviorToCarePlan,
  deleteBehaviorPlan,
  setBehaviorCategory,
  updateBehaviorPlan,
  updateTypedBehavior,
} from '../../../src/services/behaviors/behaviorPlans';
import { resolveCapturedObjective } from '../../../src/services/behaviors/resolveCapturedObjective';
import {
  deleteAbcObservation,
  discardUnfinishedObservation,
  saveAbcObservation,
} from '../../../src/services/behaviors/saveAbcObservation';
import { savePhaseProgressionConfig } from '../../../src/services/targets/phases/phaseRuleStorage';
import {
  defaultPhaseProgressionConfig,
  disabledPhaseProgressionConfig,
} from '../../../src/services/targets/phases/phaseRules';
import type { Scene, WriterCalls } from './Scene';
import { someSettings } from './targetCalls';

/**
 * Builds real arguments for the functions that write care plans, behaviours, ABC observations and
 * libraries, and calls one such function per entry. Where a writer needs existing rows, an entry
 * first draws them through the scene, which throws NothingFitsError when its query gives none, so
 * the writer is then not reached. New texts, flags and ids are made up around those rows. The
 * helpers at the end are constants declared after the table; that works because the entries run
 * them only when called, after the module has loaded.
 */
const now = () => new Date().toISOString();
/**
 * Refers to the care plan by the alias `cp`, so a query that takes this condition has to use that
 * alias. A plan with even one linked target is left out.
 */
const HAS_NO_TARGETS =
  'NOT EXISTS (SELECT 1 FROM msemr_careplangoal link WHERE link.msemr_careplan_id = cp.id)';
/**
 * Gives two ids per row: `scene.id` reads only `id`, while `scene.row` also hands out `goalId`. It
 * ends in its own ORDER BY, so no further condition can be appended. The fixed order matters
 * because a random pick goes by position, and without it the same draw could land on another row.
 */
const ABC_OBSERVATIONS = `SELECT o.id, o.kvt_target_id AS goalId FROM msemr_observation o
  JOIN msemr_codeableconcept code ON code.id = o.msemr_code_id AND code.msemr_code = 'Obs-AbcObservation' ORDER BY o.id`;

/**
 * A key with added words, such as "of a library target", stands for one kind of argument of a
 * function that takes several kinds. An entry awaits or returns its write, so a failing write
 * rejects the entry's promise too.
 */
export const CARE_PLAN_CALLS: WriterCalls = {
  async createGoalIfNotExists(scene) {
    const { learnerId: carePlanId } = await scene.target();
    const goalDefinitionId = await scene.id(
      "SELECT id FROM msemr_codeableconcept WHERE msemr_code LIKE 'goal-%' ORDER BY id",
    );
    const goal = { goalDefinitionId, goalName: scene.text(), generateIdFn: generateId };
    await createGoalIfNotExists({ ...goal, carePlanId });
  },
  // The care plan is reached through one of its targets, so a plan without targets is never
  // renamed here, nor is the plan of a categorized behaviour.
  async renameCarePlanItem(scene) {
    await renameCarePlanItem((await scene.target()).carePlanId, scene.text());
  },
  async deleteCarePlanItem(scene) {
    // Only items with the intent 'Plan' and no linked target are drawn. When every such plan has a
    // target, the entry ends in NothingFitsError and nothing is deleted.
    const ownGoals = `cp.msemr_planintent = 'Plan' AND ${HAS_NO_TARGETS}`;
    await deleteCarePlanItem(
      await scene.id(`SELECT id FROM msemr_careplan cp WHERE ${ownGoals} ORDER BY id`),
    );
  },

  // --- Behaviours ---------------------------------------------------------------------------------------

  async createCustomBehavior(scene) {
    // Takes the first category, not a random one. If there are none, `category` is undefined and
    // undefined is passed on as the id.
    const [category] = await listBehaviorCategories();
    await createCustomBehavior(scene.text(), category?.id, generateId);
  },
  async renameCustomBehavior(scene) {
    // Limited to behaviours from the library of the signed-in person, since `ownConcept` matches
    // the user id at the end of the library's url.
    await renameCustomBehavior(await ownConcept(scene, 'ABA/Behaviors'), scene.text());
  },
  deleteCustomBehavior: async (scene) => deleteCustomBehavior(await ownConcept(scene, 'ABA/Behaviors')),
  async addBehaviorToCarePlan(scene) {
    const category = scene.random.pick(await listBehaviorCategories());
    // The learner is taken from an existing behaviour, so learners who have none are never drawn.
    // The id of that behaviour itself is not used.
    const { learnerId } = await scene.behavior();
    await addBehaviorToCarePlan(learnerId, category.id, scene.text(), generateId, category.id);
  },
  async updateBehaviorPlan(scene) {
    const { id } = await scene.behavior();
    // The name always has text, while the other two may come out empty, as when a person clears a
    // field.
    const texts = {
      name: scene.text(),
      topography: scene.textOrNone(),
      antecedentIntervention: scene.textOrNone(),
    };
    await updateBehaviorPlan(id, texts);
  },
  async setBehaviorCategory(scene) {
    // This writer takes the category's `codeableConceptId`, whereas `addBehaviorToCarePlan` is
    // given its `id`. Both are read from the same list, so they are easy to mix up.
    const { codeableConceptId } = scene.random.pick(await listBehaviorCategories());
    await setBehaviorCategory((await scene.behavior()).id, codeableConceptId, generateId);
  },
  // The condition can be passed straight in because the query of `scene.behavior` also calls the
  // care plan `cp`.
  deleteBehaviorPlan: async (scene) => deleteBehaviorPlan((await scene.behavior(HAS_NO_TARGETS)).id),
  async ensureBehaviorObjective(scene) {
    // With only three names to draw from, repeated calls will ask for the same objective of the
    // same behaviour again.
    const name = scene.random.pick(['Reduce Frequency', 'Reduce Duration', 'Reduce Rate']);
    await ensureBehaviorObjective((await scene.behavior()).id, name, true, generateId);
  },
  async writeObjectiveSettings(scene) {
    // The objective must be measured as 'Rate', because the settings below are written as those of
    // a rate. `scene.measuredTarget` would not do here: it leaves out categorized behaviours. A
    // goal with two matching detail rows appears twice and is drawn more often.
    const objectiveId = await scene.id(
      `SELECT g.id FROM msemr_goal g
       JOIN kvtemr_goaltarget detail ON detail.kvtemr_goalid_id = g.id
       JOIN msemr_codeableconcept measure ON measure.id = detail.kvtemr_measure_id AND measure.msemr_code = 'Rate'
       ORDER BY g.id`,
    );
    // Numbers lie between 1 and 90 or are null, so zero is never tried. `ratePeriod` is 0 or 1.
    const settings = {
      highPriority: scene.flag(),
      instructions: scene.textOrNone(),
      consecutiveWeeks: scene.numberOrNone(),
      maximumRate: scene.numberOrNone(),
      ratePeriod: scene.random.below(2),
      observationPeriod: scene.numberOrNone(),
      isSessionDuration: scene.flag(),
    };
    // The writer needs the transaction that `changeAndSend` hands to its callback, so it can only
    // be called from inside it.
    await changeAndSend((tx) => writeObjectiveSettings(tx, objectiveId, 'rate', settings));
  },

  // --- ABC observations ---------------------------------------------------------------------------------

  async saveAbcObservationWithObjective(scene) {
    const { id: encounterServiceId, learnerId: patientId } = await scene.session();
    // Two shapes are possible: the id of a stored behaviour, or the full description of a new one,
    // whose id is generated here and whose patient is the learner of the drawn session.
    const behavior = scene.flag()
      ? { behaviorId: (await scene.behavior()).id }
      : {
          newBehavior: generateId(),
          patientId,
          name: scene.text(),
          description: scene.text(),
          episodeOfCareId: null,
        };
    const observation = {
      observationId: generateId(),
      encounterServiceId,
      patientId,
      performerId: scene.userId,
    };
    // `finished` varies here, so both finished and unfinished observations are saved; the edit in
    // `saveAbcObservation` always passes true.
    const content = { ...(await abcContent(scene)), effectiveAtIso: now(), finished: scene.flag() };
    await saveAbcObservationWithObjective({ ...observation, ...content, generateIdFn: generateId }, behavior);
  },
  async saveAbcObservation(scene) {
    const { id: observationId, goalId } = await scene.row<{ id: string; goalId: string }>(ABC_OBSERVATIONS);
    // Read before the save, so `shown` holds the observation as it stood before this edit.
    const shown = await getAbcObservation(observationId);
    // Session and patient are null because this call changes a stored observation, which is named
    // by its own id.
    const context = {
      encounterServiceId: null,
      patientId: null,
      performerId: scene.userId,
      effectiveAtIso: now(),
    };
    const content = { ...(await abcContent(scene)), finished: true, shown };
    await saveAbcObservation({ observationId, goalId, ...context, ...content, generateIdFn: generateId });
  },
  deleteAbcObservation: async (scene) => deleteAbcObservation(await scene.id(ABC_OBSERVATIONS)),
  async discardUnfinishedObservation(scene) {
    await discardUnfinishedObservation(await scene.id(ABC_OBSERVATIONS));
  },
  async updateTypedBehavior(scene) {
    // The writer is given the goal of the observation, not the observation's id. A goal with
    // several observations is drawn more often.
    const { goalId } = await scene.row<{ goalId: string }>(ABC_OBSERVATIONS);
    await updateTypedBehavior(goalId, { name: scene.text(), description: scene.textOrNone() });
  },
  async resolveCapturedObjective(scene) {
    const { goalId } = await scene.row<{ goalId: string }>(ABC_OBSERVATIONS);
    await resolveCapturedObjective(goalId, (await scene.behavior()).id);
  },

  // --- Libraries ----------------------------------------------------------------------------------------

  async createUserGoal(scene) {
    const subDomainId = await scene.id(
      "SELECT id FROM kvtemr_codesystemconcept WHERE kvtemr_name = 'Labeling' ORDER BY id",
    );
    const goal = { subDomainId, userId: scene.userId, goalName: scene.text(), generateIdFn: generateId };
    await createUserGoal(goal);
  },
  async renameUserGoal(scene) {
    // The writer needs two ids: that of the library entry and that of the codeable concept it
    // points to, which may be null.
    const id = await ownConcept(scene, 'ABA/CarePlanGoals');
    await renameUserGoal(id, await codeableConceptOf(id), scene.text());
  },
  async deleteUserGoal(scene) {
    // The second id is looked up while the arguments are evaluated, before the delete starts, when
    // the entry can still be read.
    const id = await ownConcept(scene, 'ABA/CarePlanGoals');
    await deleteUserGoal(id, await codeableConceptOf(id));
  },
  async insertLibraryTargetDefinition(scene) {
    const goalConceptId = await scene.id(
      "SELECT id FROM msemr_codeableconcept WHERE msemr_code LIKE 'goal-%' ORDER BY id",
    );
    await insertLibraryTargetDefinition(goalConceptId, scene.text(), scene.userId, generateId);
  },
  async copySystemTargetDefinition(scene) {
    const systemDefinitionId = await scene.id('SELECT id FROM msemr_plandefinitiongoal ORDER BY id');
    // The id of the copy is made here and passed as a value; `insertLibraryTargetDefinition` gets
    // the generator instead.
    const copy = { newDefinitionId: generateId(), authorId: scene.userId, nowIso: now() };
    await copySystemTargetDefinition({ ...copy, systemDefinitionId });
  },
  renameLibraryTarget: async (scene) => renameLibraryTarget(await ownDefinition(scene), scene.text()),
  deleteLibraryTarget: async (scene) => deleteLibraryTarget(await ownDefinition(scene)),
  async 'saveTargetSettings of a library target'(scene) {
    const id = await ownDefinition(scene);
    await saveTargetSettings({ kind: 'libraryTarget', id }, someSettings(scene), now());
  },
  async writeLibrarySteps(scene) {
    const id = await ownDefinition(scene);
    // Gives one to four names: a draw of 2 makes three. `scene.text` can be passed without a
    // wrapper because it is an arrow function in a field and so keeps its `this`; a normal method
    // would lose it.
    const names = Array.from({ length: 1 + scene.random.below(4) }, scene.text);
    await changeAndSend((tx) => writeLibrarySteps(tx, id, names));
  },
  async 'savePhaseProgressionConfig of a library target'(scene) {
    const planDefinitionGoalId = await ownDefinition(scene);
    // Only the default configuration is built from the id of the definition; the disabled one
    // takes no arguments.
    const config = scene.flag()
      ? disabledPhaseProgressionConfig()
      : defaultPhaseProgressionConfig(planDefinitionGoalId);
    await savePhaseProgressionConfig({ kind: 'libraryTarget', planDefinitionGoalId }, config);
  },
  async insertPromptDefinition(scene) {
    // `|| null` turns an emptied description into null, so an empty string never reaches the
    // writer.
    const content = {
      id: generateId(),
      name: scene.text(),
      description: scene.textOrNone() || null,
      scoreAsCorrect: scene.flag(),
    };
    await insertPromptDefinition(content, scene.userId);
  },
};

/** One that the signed-in person has added to a library. */
const ownConcept = (scene: Scene, library: string): Promise<string> =>
  scene.id(
    `SELECT concept.id FROM kvtemr_codesystemconcept concept JOIN kvtemr_codesystem system
     ON system.id = concept.kvtemr_codesystem_id AND system.kvtemr_url LIKE ? ORDER BY concept.id`,
    `%${library}/${scene.userId}`,
  );

/**
 * Gives null both when the entry is not found and when it has no codeable concept, so callers need
 * to handle one case only.
 */
async function codeableConceptOf(conceptId: string): Promise<string | null> {
  const concept = await getRecordById('kvtemr_codesystemconcept', conceptId);
  return (concept?.kvt_codeableconcept_id as string | undefined) ?? null;
}

const ownDefinition = (scene: Scene): Promise<string> =>
  scene.id('SELECT id FROM msemr_plandefinitiongoal WHERE kvt_author_id = ? ORDER BY id', scene.userId);

/**
 * Keeps each section of the template with an even chance and picks one option in each kept
 * section. Sections without options give nothing, which also avoids picking from an empty list. If
 * three sections with 4, 0 and 2 options are all kept, two selections result; if none is kept, the
 * list is empty.
 */
async function abcContent(scene: Scene) {
  const sections = (await loadAbcTemplate()).filter(() => scene.flag());
  const selections = sections.flatMap(({ id, options }) =>
    options.length > 0
      ? [
          {
            optionId: scene.random.pick(options).id,
            detail: scene.textOrNone() || null,
            section: { id, place: 1 },
          },
        ]
      : [],
  );
  return { comment: scene.textOrNone() || null, selections };
}
