/*
 * Runs the goal bank and the library search against a clinical database that is reset before each
 * test. The goal tests write through createUserGoal, renameUserGoal and deleteUserGoal, then read
 * back by three ways: the list functions, the queue of outgoing writes, and plain SQL on the
 * tables. The search tests change names and states in the stored rows and check which entries
 * still come back, and in what order. Expected values name the seeded rows through clinical.id, so
 * the tests depend on the seed holding one goal under the labeling entry.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { generateId } from '../../ground/ids/ids';
import { listSubDomains } from '../codeSystems';
import {
  createUserGoal,
  deleteUserGoal,
  listGoalBankGoals,
  listUserGoalConceptIds,
  listUserGoals,
  renameUserGoal,
} from './goalBank';
import { searchCarePlanLibrary } from './searchCarePlanLibrary';

/**
 * One database handle serves the whole file, so a test may rely on the seed plus its own writes
 * but not on rows from an earlier test.
 */
const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

const labeling = () => clinical.id('Labeling/entry');
/**
 * Without the second argument createUserGoal makes a new codeable concept named after the goal.
 * With it, the new entry points at the given concept and no concept row is written.
 */
const addGoal = (goalName: string, existingCodeableConceptId?: string) =>
  createUserGoal({
    subDomainId: labeling(),
    userId: clinical.id('clinician'),
    goalName,
    generateIdFn: generateId,
    existingCodeableConceptId,
  });
const myGoals = () => listUserGoals(labeling(), clinical.id('clinician'), clinical.id('mia'));

describe("a clinician's own goals", () => {
  it('stand in one code system, and share the concept of the bank goal that they were taken from', async () => {
    const own = await addGoal('names Friends');
    const taken = await addGoal('Names things', clinical.id('goal-naming'));
    // The first goal queues three inserts: code system, codeable concept and entry. The second
    // finds the code system and shares the bank's concept, so it adds one entry, which makes four.
    expect(await clinical.queued()).toEqual([
      'insert kvtemr_codesystem',
      'insert msemr_codeableconcept',
      'insert kvtemr_codesystemconcept',
      'insert kvtemr_codesystemconcept',
    ]);
    // The order proves the case-blind sort: "names Friends" stands before "Names things" because f
    // precedes t. A binary sort would reverse them, since "N" sorts before "n".
    expect((await myGoals()).map(({ conceptId }) => conceptId)).toEqual([own.conceptId, taken.conceptId]);
    expect(await listUserGoalConceptIds(labeling(), clinical.id('clinician'))).toEqual(
      new Set([own.codeableConceptId, clinical.id('goal-naming')]),
    );
    // The bank is matched by its exact address, so the two goals added under the clinician's own
    // address do not show up here.
    expect(await listGoalBankGoals(labeling())).toHaveLength(1);
    // What counts as deleted leaves the device with the next version of the sync rules.
    expect(
      await clinical.rows(
        'SELECT statecode, Deleted FROM kvtemr_codesystemconcept WHERE id = ?',
        own.conceptId,
      ),
    ).toEqual([{ statecode: 'Active', Deleted: 0 }]);
  });

  it('stay theirs when a sign-in writes the id in other letters', async () => {
    const own = await addGoal('Names friends');
    const userId = clinical.id('clinician').toUpperCase();
    const listed = await listUserGoals(labeling(), userId, clinical.id('mia'));
    expect(listed).toMatchObject([{ conceptId: own.conceptId }]);
    expect(await listUserGoalConceptIds(labeling(), userId)).toEqual(new Set([own.codeableConceptId]));
    // Written under the upper-case id and read below under the original one. Both names in one
    // list show that either spelling reaches the same goals.
    await createUserGoal({
      subDomainId: labeling(),
      userId,
      goalName: 'Names pets',
      generateIdFn: generateId,
    });
    expect((await myGoals()).map(({ name }) => name)).toEqual(['Names friends', 'Names pets']);
  });

  it('name the library target that the learner has already', async () => {
    await addGoal('Names things', clinical.id('goal-naming'));
    // The property is absent rather than undefined or null, because listUserGoals leaves the key
    // out when the plan holds no target.
    expect((await myGoals())[0]).not.toHaveProperty('planGoalId');
    // Links a goal of the learner to a library target of the naming concept. The clinician's goal
    // shares that concept, so the target now counts for it too.
    await clinical.rows(
      'UPDATE msemr_goal SET kvt_Instantiatescanonical_id = ? WHERE id = ?',
      clinical.id('definition-clothes'),
      clinical.id('mia-count'),
    );
    expect((await myGoals())[0]?.planGoalId).toBe(clinical.id('definition-clothes'));
  });

  it('never rename or delete a concept that others use', async () => {
    const conceptExists = async (id: string) =>
      (await clinical.rows('SELECT 1 FROM msemr_codeableconcept WHERE id = ?', id)).length === 1;
    const taken = await addGoal('Names things', clinical.id('goal-naming'));
    const own = await addGoal('Names friends');
    const inPlan = await addGoal('Names pets');
    // A care plan that points at the concept is the second kind of use, beside the bank goal
    // shared by the first one.
    await clinical.put('msemr_careplan', { id: 'plan', kvt_goaldefinition_id: inPlan.codeableConceptId });
    // Empties the queue of the inserts above, so that the next expectation sees the renames alone.
    await clinical.clearQueue();

    await renameUserGoal(taken.conceptId, taken.codeableConceptId, 'Names toys');
    await renameUserGoal(own.conceptId, own.codeableConceptId, 'Names family');
    // The shared goal gives one update, of its entry. The goal with a concept of its own gives
    // two, since the concept takes the new name as well.
    expect(await clinical.queued()).toEqual([
      'update kvtemr_codesystemconcept',
      'update kvtemr_codesystemconcept',
      'update msemr_codeableconcept',
    ]);
    expect((await myGoals()).map(({ name }) => name)).toEqual(['Names family', 'Names pets', 'Names toys']);
    expect(
      await clinical.rows(
        'SELECT msemr_name AS name FROM msemr_codeableconcept WHERE id = ?',
        taken.codeableConceptId,
      ),
    ).toEqual([{ name: 'Names and asks for things' }]);

    for (const goal of [taken, own, inPlan]) await deleteUserGoal(goal.conceptId, goal.codeableConceptId);
    expect(await myGoals()).toEqual([]);
    // Deleting removes all three entries, but only the second concept goes: the bank still uses
    // the first and the care plan the third.
    expect(
      await Promise.all([taken, own, inPlan].map((goal) => conceptExists(goal.codeableConceptId))),
    ).toEqual([true, false, true]);
    // The entry is gone by now, so the rename must reject instead of passing silently.
    await expect(renameUserGoal(own.conceptId, null, 'Gone')).rejects.toThrow('renameCodeSystemConcept:');
  });
});

describe('the search of the care plan library', () => {
  const search = (term: string) =>
    searchCarePlanLibrary(term, CODE_SYSTEM_URLS.ABA_DOMAINS, CODE_SYSTEM_URLS.ABA_SUB_DOMAINS);

  it('finds every kind of entry with its place', async () => {
    const place = {
      subDomainName: 'Labeling',
      domainName: 'Communication',
      goalPdgId: clinical.id('goal-naming'),
    };
    // toMatchObject also compares the length of the array, so a fourth hit would fail. Upper case
    // in the term shows that case is ignored.
    expect(await search('NAMES')).toMatchObject([
      { resultType: 'goal', name: 'Names and asks for things', goalName: '', ...place },
      { resultType: 'target', name: 'Names clothes', goalName: 'Names and asks for things', ...place },
      { resultType: 'target', name: 'Names furniture', ...place },
    ]);
    const types = async (term: string) => (await search(term)).map(({ resultType }) => resultType);
    expect(await types('daily living')).toEqual(['domain']);
    // The underscore matches any one character, here the "a" of "self-care". The term is plain
    // ASCII without quotes, so SQL alone decides.
    expect(await types('self-c_re')).toEqual(['subdomain']);
    expect(await types('disruption')).toEqual(['behavior']);
    const furniture = clinical.id('definition-furniture');
    await clinical.rows(
      "UPDATE msemr_plandefinitiongoal SET msemr_name = 'El Árbol d’Or' WHERE id = ?",
      furniture,
    );
    // Each term becomes a pattern with "%" for the accented letter or the apostrophe: the first
    // two end up as "%rbol", the last as "d%or". The decomposed "A" plus accent is first joined
    // into one letter.
    for (const term of ['árbol', 'A\u0301RBOL', "d'or"]) expect(await types(term)).toEqual(['target']);
    // This term also becomes "%rbol" and so matches in SQL. The text comparison after the query is
    // what drops it.
    expect(await types('érbol')).toEqual([]);
  });

  it('shows copies of a goal once, and no deleted target', async () => {
    await addGoal('Names and asks for things', clinical.id('goal-naming'));
    await clinical.rows(
      'UPDATE msemr_plandefinitiongoal SET statuscode = 862590000 WHERE id = ?',
      clinical.id('definition-clothes'),
    );
    // The bank's entry stands for the copy: its sort key starts with 0, that of the clinician's
    // entry with 1, and the smallest key wins. With one row per concept, the target is listed once
    // too.
    expect((await search('names')).map(({ id }) => id)).toEqual([
      clinical.id('goal-naming/entry'),
      clinical.id('definition-furniture'),
    ]);
  });

  it('lists the sub-domains of a domain', async () => {
    expect((await listSubDomains(clinical.id('Communication/entry'))).map(({ display }) => display)).toEqual([
      'Labeling',
      'Requesting',
    ]);
  });
});
