/*
 * Runs the goal, target and prompt queries against a test database and checks what they store,
 * what they read back and which changes they queue for the server. The database is reset before
 * each test, and `clinical.id` turns the name of a fixture into its id. Most tests write through
 * one query and read through another, so a change to either side can break them. The later tests
 * cover cloning and removal, where the care lies in what must not be copied or deleted.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  OBSERVATION_CODE_IDS,
  SYSTEM_CONTACT_ID,
} from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_RATE_PERIOD } from '../../config/measures';
import { databaseService } from '../../database/databaseService';
import { PUSH_TABLE_PRIORITY } from '../../database/tables/syncedTables';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { combineGuids, generateId } from '../../ground/ids/ids';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../shared/targets/promptLevels';
import {
  createGoalIfNotExists,
  deleteCarePlanItem,
  getCarePlanIdForDefinition,
  listGoalTargetsWithConfig,
  loadGoalHeader,
  renameCarePlanItem,
} from '../carePlan/carePlanGoals';
import {
  addPromptLevels,
  listPromptLevelsForTarget,
  loadPromptingWorkflow,
  savePromptingWorkflow,
} from './promptingWorkflow';
import { loadLibraryTargetConfig, loadTargetConfig } from './targetConfig';
import {
  copySystemTargetDefinition,
  fetchTargetsForGoal,
  insertLibraryTargetDefinition,
  listLibraryTargetDefinitions,
  listPatientTargetsForDefinition,
  listUserCopiesOfSystemDefinitions,
} from './targetDefinitions';
import { loadTargetDataState } from './targetHistory';
import { findPromptLevelInForce, setActivePromptLevel } from './targetPrompts';
import { cloneTarget, deleteTarget, deleteUntaughtTarget, insertTargetFromLibraryItem } from './targets';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());
// Puts the spied feature flag service back, which would otherwise stay switched on for the tests
// that follow.
afterEach(() => vi.restoreAllMocks());

/**
 * A fixed instant, so that stored times can be compared: as `CreatedAt` it is expected back as
 * '2026-03-01 10:00:00', without the T, the milliseconds and the Z.
 */
const nowIso = '2026-03-01T10:00:00.000Z';
const ids = (sql: string, ...params: string[]) => clinical.rows<{ id: string }>(sql, ...params);

/**
 * Resolves to the id of the new target, whatever the insert itself returns. The default id is
 * generated anew on each call; a test that must look for the row after a failure passes its own.
 */
const addTarget = (carePlanId: string, newGoalId = generateId()) =>
  insertTargetFromLibraryItem({
    newGoalId,
    careplanGoalId: generateId(),
    carePlanId,
    planDefGoalId: clinical.id('definition-furniture'),
    description: 'Names furniture',
    sdInstructions: 'What is this?',
    instructions: null,
    requiredMaterial: null,
    nowIso,
  }).then(() => newGoalId);

/**
 * `carePlanId` takes more than the id of a plan: the tests also pass a learner or a target, from
 * which the query must find the learner.
 */
const addGoal = (carePlanId: string, definition = 'goal-asking', episodeOfCareId?: string) =>
  createGoalIfNotExists({
    goalDefinitionId: clinical.id(definition),
    carePlanId,
    goalName: 'Asks for help',
    generateIdFn: generateId,
    episodeOfCareId,
  });

describe('a goal of the care plan', () => {
  it('is created once for a learner, in the sub-domain of its definition', async () => {
    const created = await addGoal(clinical.id('leo'));
    expect(created.patientId).toBe(clinical.id('leo'));
    // The new goal takes two rows, the plan and its link to a category. The later calls for the
    // same goal must add nothing to these two.
    expect(await clinical.queued()).toEqual(['insert msemr_careplan', 'insert msemr_careplancategory']);
    expect(
      await clinical.rows(
        `SELECT msemr_EpisodeOfCare_id AS episode, msemr_plancategoryidentifier_id AS category FROM msemr_careplan cp
         JOIN msemr_careplancategory c ON c.msemr_careplan_id = cp.id WHERE cp.id = ?`,
        created.carePlanId,
      ),
    ).toEqual([{ episode: clinical.id('leo-episode'), category: clinical.id('Requesting') }]);

    // By the plan itself, and by a target of the learner.
    expect(await addGoal(created.carePlanId)).toEqual(created);
    expect(await addGoal(clinical.id('leo-count'))).toEqual(created);
    // Mia already has a goal for this definition, so naming only her gives that one back.
    expect(await addGoal(clinical.id('mia'), 'goal-naming')).toMatchObject({
      carePlanId: clinical.id('mia-communication'),
    });
    expect(await clinical.queued()).toHaveLength(2);

    // Now two plans match the same learner and definition. The one whose id is passed must win,
    // not whichever the search meets first.
    await clinical.put('msemr_careplan', {
      id: 'twin',
      msemr_planintent: 'Plan',
      msemr_patientidentifier_id: clinical.id('mia'),
      kvt_goaldefinition_id: clinical.id('goal-naming'),
    });
    expect((await addGoal('twin', 'goal-naming')).carePlanId).toBe('twin');
    // The goal was created in `leo-episode`, so naming that episode finds it again, while
    // `later-episode` gets a goal of its own. Without an episode, as in the calls above, the
    // existing goal is enough.
    expect(await addGoal(clinical.id('leo'), 'goal-asking', clinical.id('leo-episode'))).toEqual(created);
    const later = await addGoal(clinical.id('leo'), 'goal-asking', 'later-episode');
    expect(later.carePlanId).not.toBe(created.carePlanId);
    await expect(addGoal('nobody')).rejects.toThrow(
      'createGoalIfNotExists: could not resolve patient ID from carePlanId=nobody',
    );
  });

  it('is found, renamed and removed by an id that may name several things', async () => {
    // The same loader has to try several tables: the first id is a goal of the plan, the second a
    // library definition and the third a target.
    const names = ['mia-communication', 'definition-clothes', 'mia-count', 'Labeling/entry'];
    expect(
      await Promise.all(names.map(async (name) => (await loadGoalHeader(clinical.id(name)))?.description)),
    ).toEqual(['Names and asks for things', 'Names clothes', 'Greets others', 'Labeling']);
    expect(await loadGoalHeader('nothing')).toBeNull();

    // Both renames go through one function, which picks the table by what the id names. The queued
    // change lists just the title column and `UpdatedAt`, so the other columns of the row aren't
    // marked as changed.
    await renameCarePlanItem(clinical.id('mia-communication'), 'Talks');
    await renameCarePlanItem(clinical.id('mia-count'), 'Greets');
    expect(await clinical.queuedChanges()).toMatchObject([
      { tableName: 'msemr_careplan', dirtyFields: '["msemr_title","UpdatedAt"]' },
      { tableName: 'msemr_goal', dirtyFields: '["msemr_name","UpdatedAt"]' },
    ]);
    await expect(renameCarePlanItem('nothing', 'x')).rejects.toThrow('renameCarePlanItem:');

    // The refusal protects the targets: a goal can be deleted only once it is empty, as the new
    // one below is.
    await expect(deleteCarePlanItem(clinical.id('mia-communication'))).rejects.toThrow('has targets');
    // Created and deleted with no push in between, so its inserts leave the queue and no delete
    // takes their place. What remains are the two updates from the renames.
    const empty = await addGoal(clinical.id('leo'));
    await deleteCarePlanItem(empty.carePlanId);
    expect(await loadGoalHeader(empty.carePlanId)).toBeNull();
    // The server takes no category of a goal that it never got.
    expect(await clinical.queued()).toEqual(['update msemr_careplan', 'update msemr_goal']);
  });

  it('lists its targets with their phase, all of them configured', async () => {
    const targets = await listGoalTargetsWithConfig(clinical.id('mia-communication'));
    // `toEqual` compares the arrays position by position, so this also fixes the order of the
    // list, alphabetical by description.
    expect(targets.map(({ description, status }) => `${description}: ${status}`)).toEqual([
      'Answers questions: Active',
      'Asks questions: Active',
      'Greets others: Active',
      'Names animals: Active',
      'Names colors: Active',
      'Names foods: Completed',
      'Names letters: OnHold',
      'Names numbers: Proposed',
      'Names shapes: Accepted',
      'Waves goodbye: Completed',
    ]);
    expect(targets.every(({ isConfigured }) => isConfigured)).toBe(true);
  });
});

describe('a target made from the library', () => {
  it('comes whole: people, settings, first phase, and a queue that the push can follow', async () => {
    // Stands in for the query that copies the phase rules, so that the test can see what the
    // target code passes to it without needing real rules.
    const copyRules = vi.fn(async () => undefined);
    clinical.connectQueries({ copyPhaseRules: copyRules });
    // Switches on every flag that is asked for through `isEnabled`, not a particular one.
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const id = await addTarget(clinical.id('mia-communication'));

    // The minimum of 3 trials isn't among the arguments of `addTarget`, so this shows that the row
    // holds more than what the caller passes.
    expect(await clinical.rows('SELECT * FROM msemr_goal WHERE id = ?', id)).toMatchObject([
      {
        msemr_name: 'Names furniture',
        kvt_discriminativestimulus: 'What is this?',
        kvt_minimumtrials: 3,
        kvtemr_lifecyclestatus: 'Proposed',
        kvt_Instantiatescanonical_id: clinical.id('definition-furniture'),
        statecode: 'Active',
        CreatedAt: '2026-03-01 10:00:00',
      },
    ]);
    // Another device creates the same row for the same setting.
    expect(await ids('SELECT id FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ?', id)).toEqual([
      { id: combineGuids(id, clinical.id('DTT')) },
    ]);
    // Read through the list of the goal rather than from the table, so that the phase and the form
    // of measure are those a user of the list gets.
    const target = (await listGoalTargetsWithConfig(clinical.id('mia-communication'))).find(
      (row) => row.id === id,
    );
    expect(target).toMatchObject({ status: 'Proposed', formOfMeasure: 'DTT' });
    expect(await loadTargetConfig(id)).toMatchObject({
      percentCorrect: 80,
      minimumTrials: 3,
      expectedTrials: 5,
    });
    // The third argument must be given, but the test leaves open what it is: `expect.anything()`
    // refuses just null and undefined.
    expect(copyRules).toHaveBeenCalledWith(
      { kind: 'libraryTarget', planDefinitionGoalId: clinical.id('definition-furniture') },
      { kind: 'target', targetId: id },
      expect.anything(),
    );

    const tables = (await clinical.queuedChanges()).map(({ tableName }) => tableName);
    // A table without an entry counts as priority 0, so it must be queued ahead of those with a
    // higher number.
    const priorities = tables.map((table) => PUSH_TABLE_PRIORITY[table] ?? 0);
    // The sort works on a copy, since sorting in place would make the comparison pass for any
    // order. Priorities 1, 2, 2 pass and 2, 1 fails, so a parent row queued after its dependants
    // would show up here.
    expect(priorities).toEqual([...priorities].sort((first, second) => first - second));
    expect(tables.filter((table) => table === 'msemr_careteamparticipant')).toHaveLength(5);
  });

  it('leaves nothing behind when a part of it fails', async () => {
    clinical.connectQueries({
      // The error comes from a connected query, not from the insert's own statements, and must
      // still undo the rows that were already written.
      copyPhaseRules: async () => {
        throw new Error('the rules are invalid');
      },
    });
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    // The count is compared with itself before the attempt, so the test doesn't depend on how many
    // teams the fixtures hold.
    const before = await clinical.rows('SELECT count(*) FROM msemr_careteam');
    await expect(addTarget(clinical.id('mia-communication'), 'new')).rejects.toThrow('the rules are invalid');
    expect(await clinical.rows('SELECT count(*) FROM msemr_careteam')).toEqual(before);
    expect(await ids('SELECT id FROM msemr_goal WHERE id = ?', 'new')).toEqual([]);
    // Queue entries must be rolled back together with the rows. Otherwise the push would send a
    // target that this device doesn't have.
    expect(await clinical.queued()).toEqual([]);
  });

  it('needs a care plan and a user', async () => {
    await expect(addTarget('nobody')).rejects.toThrow(
      'insertTargetFromLibraryItem: could not resolve msemr_careplan.id from carePlanId="nobody"',
    );
    // The id passed next is that of a real learner, so the rejection can come only from the
    // missing user.
    clinical.signIn(null);
    await expect(addTarget(clinical.id('mia'))).rejects.toThrow(
      'Cannot write goal lifecycle activity: no logged-in user',
    );
  });

  it("goes to the goal of its definition when only the learner is named, and never to another learner's", async () => {
    // Passes the learner where a plan is expected. The row in `msemr_careplangoal` then shows
    // which plan was chosen.
    const id = await addTarget(clinical.id('mia'));
    expect(
      await ids('SELECT msemr_careplan_id AS id FROM msemr_careplangoal WHERE kvtemr_goal_id = ?', id),
    ).toEqual([{ id: clinical.id('mia-communication') }]);
    // Asks for the same definition for two learners. Leo has no goal for it, and the answer must
    // then be null rather than the plan of Mia.
    const planOf = (learner: string) =>
      getCarePlanIdForDefinition(clinical.id('definition-furniture'), clinical.id(learner));
    expect(await planOf('mia')).toBe(clinical.id('mia-communication'));
    expect(await planOf('leo')).toBeNull();
    // `toMatchObject` also compares the length of an array, so the target just made must be the
    // only one listed.
    expect(
      await listPatientTargetsForDefinition(clinical.id('mia'), clinical.id('goal-naming'), 'none'),
    ).toMatchObject([{ goalId: id, planDefGoalId: clinical.id('definition-furniture') }]);
  });
});

describe('library targets', () => {
  it("are copied into the clinician's list with their configuration, and tell whether they are in use", async () => {
    const author = clinical.id('clinician');
    const copy = (newDefinitionId: string) =>
      copySystemTargetDefinition({
        systemDefinitionId: clinical.id('definition-furniture'),
        newDefinitionId,
        authorId: author,
        nowIso,
      });
    expect(await copy('copy')).toBe('copy');
    // Two rows, the definition and one row of configuration. Both must be queued, or the server
    // would get a library target without its settings.
    expect(await clinical.queued()).toEqual([
      'insert msemr_plandefinitiongoal',
      'insert msemr_plandefinitiongoaltarget',
    ]);
    // Compares what the loader makes of both, so the rows may differ in their ids as long as the
    // settings read the same.
    expect(await loadLibraryTargetConfig('copy')).toEqual(
      await loadLibraryTargetConfig(clinical.id('definition-furniture')),
    );
    // The id of the author is passed in capitals, and the copy must still be found: ids are
    // compared without regard to case.
    const copies = () => listUserCopiesOfSystemDefinitions(clinical.id('goal-naming'), author.toUpperCase());
    expect(await copies()).toEqual([
      {
        systemDefinitionId: clinical.id('definition-furniture'),
        definitionId: 'copy',
        isInstantiated: false,
      },
    ]);
    // Links a target of Leo to the copy. A single target that refers to the definition is enough
    // to turn `isInstantiated` from false to true.
    await clinical.rows(
      'UPDATE msemr_goal SET kvt_Instantiatescanonical_id = ? WHERE id = ?',
      'copy',
      clinical.id('leo-count'),
    );
    expect(await copies()).toMatchObject([{ isInstantiated: true }]);
    await expect(
      copySystemTargetDefinition({
        systemDefinitionId: 'none',
        newDefinitionId: 'x',
        authorId: author,
        nowIso,
      }),
    ).rejects.toThrow('copySystemTargetDefinition: no msemr_plandefinitiongoal none');
  });

  it('have the same rate period whether it was stored as a code or in seconds', async () => {
    const definition = clinical.id('definition-furniture');
    // Stores the period in seconds, as 3600. The loader must give it back as code 1, so that
    // readers of the configuration have one form to deal with.
    await clinical.rows(
      `INSERT INTO msemr_plandefinitiongoaltarget (id, kvtemr_goalid_id, msemr_goalmeasure_id, kvtemr_detailinteger)
       VALUES ('period', ?, ?, 3600)`,
      definition,
      GOALTARGET_MEASURE_RATE_PERIOD,
    );
    expect(await loadLibraryTargetConfig(definition)).toMatchObject({ ratePeriod: 1 });
  });

  it('are listed with the form of measure that they open with when two devices chose one each', async () => {
    const definition = clinical.id('definition-furniture');
    // Removes the configuration of the fixture first, so that just the two rows inserted below
    // compete.
    await clinical.rows('DELETE FROM msemr_plandefinitiongoaltarget WHERE kvtemr_goalid_id = ?', definition);
    // The row inserted first has the higher sequence, so insertion order and `kvt_sequence` point
    // to different forms. A list that took the first row it met could then disagree with the
    // loader.
    for (const [id, form, sequence] of [
      ['a', 'TaskAnalysis', 2],
      ['b', 'DTT', 1],
    ] as const) {
      const owner = { kvtemr_goalid_id: definition, msemr_goalmeasure_id: clinical.id(form) };
      await clinical.put('msemr_plandefinitiongoaltarget', { id, ...owner, kvt_sequence: sequence });
    }
    const listed = await listLibraryTargetDefinitions(clinical.id('goal-naming'), SYSTEM_CONTACT_ID);
    // Demands no particular form, only that the list and the configuration choose the same one. If
    // the rule for choosing changes, it must change in both.
    expect(listed.find(({ id }) => id === definition)?.formOfMeasure).toBe(
      (await loadLibraryTargetConfig(definition))?.formOfMeasure,
    );
  });

  it('are listed by author, without those that their author deleted', async () => {
    const goal = clinical.id('goal-naming');
    // A definition inserted this way has no configuration yet, which the list shows as an empty
    // form of measure, not as null.
    const own = await insertLibraryTargetDefinition(goal, 'Names toys', clinical.id('clinician'), generateId);
    const mine = () => fetchTargetsForGoal(goal, clinical.id('clinician').toUpperCase());
    expect(await mine()).toMatchObject([
      { id: own, description: 'Names toys', formOfMeasure: '', status: 'Active' },
    ]);
    // With the system contact as author, the same goal lists two other definitions, and the one
    // just inserted must not be among them.
    expect(await listLibraryTargetDefinitions(goal, SYSTEM_CONTACT_ID)).toMatchObject([
      { description: 'Names clothes', formOfMeasure: 'DTT' },
      { description: 'Names furniture' },
    ]);
    // Deletion by the author is a status here: the row stays in the table, so the list has to
    // filter it out.
    await clinical.rows("UPDATE msemr_plandefinitiongoal SET statuscode = 'DeletedByUser' WHERE id = ?", own);
    expect(await mine()).toEqual([]);
  });
});

it('clones a target with its steps, people and prompts, but without its phase', async () => {
  const source = clinical.id('mia-chain');
  // The source gets a prompt level without a response, to see what the clone makes of it.
  await clinical.put('kvt_promptlevel', {
    id: 'hint',
    kvt_target_id: source,
    kvt_name: 'Hint',
    kvt_sequence: 1,
  });
  const clone = { sourceTargetId: source, newGoalId: generateId(), careplanGoalId: generateId(), nowIso };
  await cloneTarget({ ...clone, name: 'Puts on a coat' });
  expect(await loadTargetConfig(clone.newGoalId)).toEqual(await loadTargetConfig(source));
  const targets = await listGoalTargetsWithConfig(clinical.id('mia-living'));
  // The phase is a history of its own and isn't copied, so the clone starts at 'Proposed' although
  // its settings are complete.
  expect(targets.find(({ id }) => id === clone.newGoalId)).toMatchObject({
    description: 'Puts on a coat',
    status: 'Proposed',
    isConfigured: true,
  });
  // The inner join returns a level only together with its response.
  const [level] = await clinical.rows<{ id: string; response: string }>(
    `SELECT level.id, response.id AS response FROM kvt_promptlevel level
     JOIN kvt_observationresponse response ON response.id = level.kvt_response_id WHERE kvt_target_id = ?`,
    clone.newGoalId,
  );
  // The level and its response share one id in the clone, and that id is new. Reusing `hint` would
  // tie the clone to the row of its source.
  expect(level?.response).toBe(level?.id);
  expect(level?.id).not.toBe('hint');
});

it('clones a target whose prompts fade from session to session with the level from which they began', async () => {
  const source = clinical.id('mia-trials');
  await addPromptLevels(
    source,
    ['Full', 'Partial'].map((name) => ({ name, description: null, scoreAsCorrect: true })),
  );
  // The list also holds shared levels, which don't belong to this target. The steps below need
  // just the two added above.
  const own = (await listPromptLevelsForTarget(source)).filter(({ isShared }) => !isShared);
  // Spreads the loaded workflow and replaces one field, so the save changes the fading and leaves
  // the other settings as they were.
  const workflow = { ...(await loadPromptingWorkflow(source)), fadingId: PROMPT_FADING_ACROSS_SESSIONS_ID };
  await savePromptingWorkflow(source, { changes: workflow });
  // Clears the earlier prompt history, so that the activations in the loop are the only ones the
  // clone can go by.
  await clinical.rows('DELETE FROM kvt_promptlifecycleactivity WHERE kvt_target_id = ?', source);
  // The loop awaits each activation in turn. Running them in parallel would leave their order
  // open, and the test rests on which level came first.
  for (const { id } of own) await setActivePromptLevel(source, id, true);

  const clone = { sourceTargetId: source, newGoalId: generateId(), careplanGoalId: generateId(), nowIso };
  await cloneTarget({ ...clone, name: 'Names shapes' });
  const copies = await listPromptLevelsForTarget(clone.newGoalId);
  // A shared level could bear the same name, so the name alone doesn't settle which copy is meant.
  const full = copies.find(({ name, isShared }) => name === 'Full' && !isShared);
  // The source has moved on through its levels, but the clone must begin at Full, where the source
  // began, and by the id of its own copy.
  expect(await findPromptLevelInForce(clone.newGoalId)).toMatchObject({ levelId: full?.id });
});

it('removes a target with everything recorded on it, and nothing of other targets', async () => {
  const target = clinical.id('mia-steps');
  // Counts the observations of another target before and after, to catch a delete whose condition
  // reaches too far.
  const others = () =>
    clinical.rows(
      'SELECT count(*) AS n FROM msemr_observation WHERE kvt_target_id = ?',
      clinical.id('mia-chain'),
    );
  const before = await others();
  await deleteTarget(target);
  const queue = await clinical.queuedChanges();
  expect(queue.every(({ operation }) => operation === 'delete')).toBe(true);
  // The server takes the deletes up to the target's own as parts of it.
  expect(queue.at(-1)).toMatchObject({ tableName: 'msemr_goal', recordId: target });
  // Makes sure that the target had recorded answers to remove. Without them the search for orphans
  // at the end would prove little.
  expect(queue.find(({ tableName }) => tableName === 'kvt_goaltargetobservation')).toBeDefined();
  // Each queued delete must also have happened on the device, or the two sides would drift apart.
  for (const { tableName, recordId } of queue) {
    expect(await ids(`SELECT id FROM ${tableName} WHERE id = ?`, recordId)).toEqual([]);
  }
  const teamDeletes = () =>
    clinical.queued().then((queue) => queue.filter((change) => change === 'delete msemr_careteam'));
  expect(await teamDeletes()).toHaveLength(1);
  // Puts the next target on `mia-team` before deleting it. The queue adds up over both deletions,
  // so a count that is still 1 means that this second one left the team alone.
  await clinical.rows(
    'UPDATE msemr_goal SET kvt_careteam_id = ? WHERE id = ?',
    clinical.id('mia-team'),
    clinical.id('mia-future'),
  );
  await deleteTarget(clinical.id('mia-future'));
  expect(await teamDeletes()).toHaveLength(1);

  // Looks through the answers of all targets, not just the deleted ones. The left join gives null
  // where an answer has lost its component, so an empty result means no orphans.
  const left = await clinical.rows(
    `SELECT 1 FROM kvt_goaltargetobservation answer
     LEFT JOIN msemr_observationcomponent component ON component.id = answer.kvt_observationcomponent_id
     WHERE component.id IS NULL`,
  );
  expect(left).toEqual([]);
  expect(await others()).toEqual(before);
});

it('keeps a target on which data are being recorded while it is removed as untaught', async () => {
  const target = clinical.id('mia-future');
  // The insert is started but not awaited, so the removal is asked for while the recording is
  // still under way. A check for data that didn't wait its turn behind this transaction would find
  // none and delete the target.
  const recording = databaseService.transaction((tx) =>
    tx.executeSql(
      `INSERT INTO msemr_observation (id, kvt_target_id, msemr_code_id, kvt_category_id, statecode)
       VALUES ('taught', ?, ?, ?, 'Active')`,
      [target, OBSERVATION_CODE_IDS.DTTGoal, ACTIVE_DTT_OBSERVATION_CATEGORY_ID],
    ),
  );
  await expect(deleteUntaughtTarget(target)).rejects.toThrow('has data from being taught');
  // Awaited only now, so that an error of the insert itself fails the test instead of going
  // unnoticed.
  await recording;
  expect(await ids('SELECT id FROM msemr_goal WHERE id = ?', target)).toHaveLength(1);
});

it('keeps a target whose only data were recorded in generalization, which sessions store without a category', async () => {
  const target = clinical.id('mia-future');
  const recorded = {
    kvt_target_id: target,
    msemr_code_id: OBSERVATION_CODE_IDS.DTTGoal,
    statecode: 'Active',
  };
  // The row has no `kvt_category_id`. By itself it counts as data but not as active data, since
  // nothing yet says in which phase it was recorded.
  await clinical.put('msemr_observation', { id: 'generalized', kvt_encounterservice_id: 'any', ...recorded });
  expect(await loadTargetDataState(target)).toEqual({ hasData: true, hasActiveData: false });

  const phase = {
    kvt_lifecyclestatus: 'Completed',
    kvt_achievementstatus_id: ACHIEVEMENT_STATUS_GENERALIZING_ID,
  };
  // The same observation counts as active once the target is in generalization, which is stored as
  // 'Completed' plus an achievement status. Going by 'Completed' alone, or by the category alone,
  // would miss it.
  await clinical.put('kvt_goallifecycleactivity', { id: 'change', kvt_goal_id: target, ...phase });
  expect(await loadTargetDataState(target)).toEqual({ hasData: true, hasActiveData: true });
  await expect(deleteUntaughtTarget(target)).rejects.toThrow('has data from being taught');
});

it('takes a target for one with data that was taught before the data that this device has', async () => {
  const start = new Date('2026-02-01T00:00:00Z');
  // Tells the queries that this device holds data from 1 February on. Anything recorded earlier
  // may exist without being found here, so the phase history has to stand in for it.
  clinical.connectQueries({ recordedDataStart: () => start });
  const target = clinical.id('mia-future');
  const phase = (id: string, kvt_lifecyclestatus: string, kvt_changedon: string) =>
    clinical.put('kvt_goallifecycleactivity', {
      id,
      kvt_goal_id: target,
      kvt_lifecyclestatus,
      kvt_changedon,
      statecode: 'Active',
    });
  // Active from 3 February, after the start. Teaching since then would have left observations
  // here, and there are none, so the target counts as untaught.
  await phase('taught-lately', 'Active', '2026-02-03 10:00:00');
  expect(await loadTargetDataState(target)).toEqual({ hasData: false, hasActiveData: false });
  // 'Accepted' on 5 January lies before the start, so data may have been recorded then. That sets
  // `hasData`, but not `hasActiveData`, which takes an 'Active' phase before the start, like the
  // one of 12 January below.
  await phase('baseline', 'Accepted', '2026-01-05 10:00:00');
  expect(await loadTargetDataState(target)).toEqual({ hasData: true, hasActiveData: false });
  await phase('taught', 'Active', '2026-01-12 10:00:00');
  expect(await loadTargetDataState(target)).toEqual({ hasData: true, hasActiveData: true });
  // No observation was stored in this test. The refusal rests on the phase history alone, which
  // keeps the target from being deleted as untaught on a device with a short memory.
  await expect(deleteUntaughtTarget(target)).rejects.toThrow('has data from being taught');
});
