/*
 * Runs the behaviour library, plans and objectives against a clinical test database that is reset
 * before each test. The tests follow a behaviour from the library onto a learner's care plan,
 * through its category and objectives, to its deletion. Besides reading results back, several look
 * at the queue of changes, which shows what was written and in which order. Fixture rows are found
 * by readable names through clinical.id.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { generateId } from '../../ground/ids/ids';
import { inTransaction } from '../../queries/queuedWrites';
import {
  createCustomBehavior,
  deleteCustomBehavior,
  fetchBehaviorsForCarePlan,
  listBehaviorCategories,
  renameCustomBehavior,
} from './behaviorLibrary';
import {
  ensureBehaviorObjective,
  getBehaviorGoalDetail,
  listBehaviorObjectiveNames,
} from './behaviorObjectives';
import {
  addBehaviorToCarePlan,
  deleteBehaviorPlan,
  getBehaviorPlan,
  getTypedBehaviorDescription,
  insertTypedBehaviorPlan,
  setBehaviorCategory,
  updateBehaviorPlan,
  updateTypedBehavior,
} from './behaviorPlans';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Goes first, because restoring afterwards would undo the flag spy that is set next.
  vi.restoreAllMocks();
  // Every feature flag reads as on, so no test depends on a flag's default.
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  await clinical.reset();
});

/**
 * Which category it is doesn't matter, so the first is taken. The error points to missing fixture
 * data, where the tests would otherwise fail further on. Its id is the concept, and
 * codeableConceptId is what a plan's category row stores.
 */
const category = async () => {
  const [first] = await listBehaviorCategories();
  if (!first) throw new Error('There are no categories');
  return first;
};
/**
 * Null asks for the behaviours of all categories.
 */
const library = () => fetchBehaviorsForCarePlan(clinical.id('mia'), null, clinical.id('clinician'));

describe('the library of a user', () => {
  it('grows in one code system, and names what it holds', async () => {
    const { id: categoryId } = await category();
    const bites = await createCustomBehavior('Bites', categoryId, generateId);
    // The same user with the id in capitals. The second behaviour must still go into the code
    // system that the first one created.
    const signedInUserId = () => clinical.id('clinician').toUpperCase();
    clinical.connectQueries({ signedInUserId });
    await createCustomBehavior('asks to leave', categoryId, generateId);
    await renameCustomBehavior(bites, 'Bites others');
    // Ordered by name without regard to case. By character codes 'Bites others' would come first,
    // as B is 66 and a is 97.
    expect((await library()).map(({ name }) => name)).toEqual(['asks to leave', 'Bites others']);
    const queued = await clinical.queued();
    // Two behaviours were created, but only one code system.
    expect(queued.filter((change) => change === 'insert kvtemr_codesystem')).toHaveLength(1);
    await deleteCustomBehavior(bites);
    expect(await library()).toHaveLength(1);
    await expect(createCustomBehavior('Bites', null, generateId)).rejects.toThrow(
      'Cannot create a custom behavior without a category',
    );
  });

  it('tells which behaviours the learner has, and in which phase', async () => {
    const { id: categoryId } = await category();
    const conceptId = await createCustomBehavior('Bites', categoryId, generateId);
    const patientId = clinical.id('mia');
    // An array given to toMatchObject must also match in length, so this proves that the library
    // holds exactly one behaviour.
    expect(await library()).toMatchObject([{ status: 'inactive', isAdded: false, carePlanId: null }]);

    const planId = await addBehaviorToCarePlan(patientId, conceptId, 'Bites', generateId, categoryId);
    // On the care plan but without an objective the behaviour is active.
    expect(await library()).toMatchObject([{ status: 'active', isAdded: true, carePlanId: planId }]);
    // From a list that was opened before.
    expect(await addBehaviorToCarePlan(patientId, conceptId, 'Bites', generateId, categoryId)).toBe(planId);
    // The first objective moves the behaviour from active to future.
    await ensureBehaviorObjective(planId, 'Reduce Rate', true, generateId);
    expect(await library()).toMatchObject([{ status: 'future' }]);
    // A category that no behaviour has gives an empty list, not an error.
    expect(await fetchBehaviorsForCarePlan(patientId, 'another category', clinical.id('clinician'))).toEqual(
      [],
    );
  });
});

describe('a behaviour plan', () => {
  it('is changed, put under a category and deleted with its category', async () => {
    const planId = clinical.id('mia-throwing');
    const texts = {
      name: 'Throws',
      topography: 'Throws things.',
      antecedentIntervention: '',
      consequentialIntervention: 'Praise',
    };
    // The empty antecedent intervention is stored as null and has to come back as an empty string
    // below.
    await updateBehaviorPlan(planId, texts);
    const { codeableConceptId, name } = await category();
    await setBehaviorCategory(planId, codeableConceptId, generateId);
    // An empty category is ignored: the one set before is still there afterwards, and the queue
    // gets no further entry.
    await setBehaviorCategory(planId, '', generateId);
    expect(await getBehaviorPlan(planId)).toMatchObject({
      ...texts,
      category: name,
      categoryCodeableConceptId: codeableConceptId,
    });
    // The fixture plan has a category row already, so it is updated; a plan without one would show
    // an insert.
    expect(await clinical.queued()).toEqual(['update msemr_careplan', 'update msemr_careplancategory']);
    // Its objectives and their data would be left without a learner.
    await expect(deleteBehaviorPlan(planId)).rejects.toThrow('has targets');
    // Takes the objectives off the plan directly, so that the deletion is allowed. The queue is
    // then emptied, to leave only what the deletion itself adds.
    await clinical.rows('DELETE FROM msemr_careplangoal WHERE msemr_careplan_id = ?', planId);
    await clinical.clearQueue();
    await deleteBehaviorPlan(planId);
    // The category refers to the plan and therefore goes before it.
    expect(await clinical.queued()).toEqual(['delete msemr_careplancategory', 'delete msemr_careplan']);
    expect(await getBehaviorPlan(planId)).toBeNull();
  });

  it('keeps the details of a typed behaviour open until it has a category', async () => {
    // insertTypedBehaviorPlan opens no transaction of its own, so the test provides one.
    const planId = await inTransaction((tx) =>
      insertTypedBehaviorPlan(clinical.id('mia'), 'Spits', generateId, null, tx),
    );
    // The functions for typed behaviours start from an objective, so the plan needs one before
    // they can find it.
    await ensureBehaviorObjective(planId, 'ABC Observation', true, generateId);
    const [objective] = await clinical.rows<{ id: string }>(
      'SELECT kvtemr_goal_id AS id FROM msemr_careplangoal WHERE msemr_careplan_id = ?',
      planId,
    );
    const goalId = objective?.id ?? '';
    // Empty rather than null: the behaviour is typed but nobody has described it.
    expect(await getTypedBehaviorDescription(goalId)).toBe('');
    await updateTypedBehavior(goalId, { description: 'At people' });
    expect(await getTypedBehaviorDescription(goalId)).toBe('At people');

    await setBehaviorCategory(planId, (await category()).codeableConceptId, generateId);
    // The category has put the behaviour on the care plan, so it no longer counts as typed.
    expect(await getTypedBehaviorDescription(goalId)).toBeNull();
    // Resolves without an error but changes nothing: the plan is still called 'Spits' below.
    await updateTypedBehavior(goalId, { name: 'Other' });
    expect(await getBehaviorPlan(planId)).toMatchObject({ name: 'Spits', topography: 'At people' });
  });
});

describe('an objective', () => {
  it('is created once, with its measure and the people who may record', async () => {
    const planId = clinical.id('mia-throwing');
    // The fixture has 'Reduce Rate' already. The other spelling must match it, which the empty
    // queue proves.
    await ensureBehaviorObjective(planId, 'reduce RATE', true, generateId);
    expect(await clinical.queued()).toEqual([]);
    await expect(ensureBehaviorObjective(planId, 'Reduce noise', true, generateId)).rejects.toThrow(
      'Unknown objective description: Reduce noise',
    );
    expect(await listBehaviorObjectiveNames(planId)).toContain('Reduce Rate');

    // The concept id is unknown, so the plan has neither definition nor category, and it starts
    // without objectives.
    const newPlan = await addBehaviorToCarePlan(clinical.id('mia'), 'no concept', 'Bites', generateId, null);
    const add = () => ensureBehaviorObjective(newPlan, 'Reduce Rate', true, generateId);
    // Both calls start before either has finished. The one that comes second has to find the
    // objective of the first inside its transaction.
    await Promise.all([add(), add()]);
    const queued = await clinical.queued();
    expect(queued.filter((change) => change === 'insert msemr_goal')).toHaveLength(1);
  });

  it('of ABC observations begins when it is added, however old its behaviour is', async () => {
    const planId = await addBehaviorToCarePlan(clinical.id('mia'), 'no concept', 'Bites', generateId, null);
    // Sets the plan's creation far back, so that a phase dated by the behaviour instead of the
    // objective would fail the comparison below.
    await clinical.rows("UPDATE msemr_careplan SET CreatedAt = '2020-01-01 10:00:00' WHERE id = ?", planId);
    const before = Date.now();
    await ensureBehaviorObjective(planId, 'ABC Observation', true, generateId);
    const [phase] = await clinical.rows<{ changedOn: string }>(
      `SELECT kvt_changedon AS changedOn FROM kvt_goallifecycleactivity
       JOIN msemr_careplangoal ON kvtemr_goal_id = kvt_goal_id WHERE msemr_careplan_id = ?`,
      planId,
    );
    // Equality is allowed, since both times can fall in the same millisecond. Without a phase row
    // the parsed date is NaN, which fails the comparison.
    expect(Date.parse(phase?.changedOn ?? '')).toBeGreaterThanOrEqual(before);
  });

  it('tells how it is measured', async () => {
    const goalId = clinical.id('mia-throwing-rate');
    // The period is stored in seconds here; 3600 has to be read as 1, per hour.
    await clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailinteger = 3600 WHERE id = ?',
      clinical.id('mia-throwing-rate-Rate-Period'),
    );
    // Without a priority id there is no code to go by, so the name decides, and its capitals must
    // not matter.
    await clinical.rows(
      "UPDATE msemr_goal SET msemr_goalpriority_id = NULL, msemr_goalpriority_name = 'HIGH' WHERE id = ?",
      goalId,
    );
    // Also the behavior of a learner without an episode of care names its learner.
    await clinical.rows('UPDATE msemr_careplan SET msemr_EpisodeOfCare_id = NULL');
    const detail = await getBehaviorGoalDetail(goalId);
    expect(detail).toMatchObject({
      goalName: 'Reduce Rate',
      behaviorName: 'Throwing things',
      lifecycleStatus: 'Active',
      highPriority: true,
      formOfMeasure: 'rate',
      maximumRate: 2,
      ratePeriod: 1,
      consecutiveWeeks: 2,
      isSessionDuration: true,
    });
    expect(detail?.patientName).toContain('Mia');
    expect(detail?.providerCount).toBeGreaterThan(0);
    expect((await getBehaviorGoalDetail(clinical.id('mia-count')))?.formOfMeasure).toBe('count');
  });
});
