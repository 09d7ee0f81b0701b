/*
 * Checks how the settings, steps, phases, care team and prompt levels of a target are written and
 * read back, against a clinical database that is reset before each test. The tests save through
 * the same functions that the program uses, then compare what the loaders return and which changes
 * stand in the queue. Rows that a test stores with `clinical.put` or `clinical.rows` play the part
 * of another device or of the office, and don't enter that queue. Many cases are about two
 * devices: duplicate rows for one setting, edits made from an outdated view, and clocks that
 * disagree.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import {
  DIR_BUSINESS_UNIT_ID,
  INDEPENDENT_PROMPT_LEVEL_ID,
  SYSTEM_CONTACT_ID,
} from '../../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import {
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
  INTERVENTION_MEASURE_CONCEPT_ID,
} from '../../config/measures';
import { TA_CHAINING_BACKWARD, TA_CHAINING_FORWARD, TA_CHAINING_TOTAL_TASK } from '../../config/taskAnalysis';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { combineGuidsStrict } from '../../ground/ids/ids';
import { readPhaseInForce } from '../../services/targets/phases/lifecycleActivities';
import { loadTaskAnalysisState } from '../../services/targets/steps/taskAnalysisState';
import { loadCarePlanTree } from '../carePlan/carePlanTree';
import { isBehaviorTargetConfigured } from '../carePlan/isBehaviorTargetConfigured';
import { fetchActivityReportGoals } from '../observations/activityReport';
import { insertPaperDataObservation } from '../observations/insertPaperDataObservation';
import { getRecordById } from '../records';
import { loadBehaviorTargetsForSession, loadSkillTargetsForSession } from '../sessions/sessionTargets';
import { loadTargetStatus } from './loadTargetStatus';
import { saveTargetSettings, type TargetSettingChanges } from './saveTargetSettings';
import { type EditedStep, saveTaskAnalysisSteps } from './saveTaskAnalysisSteps';
import { loadTargetConfig } from './targetConfig';
import { listInterventionTechniques, loadTargetConfigurationForm } from './targetConfigurationForm';
import {
  type DetailRowRequest,
  loadStepsForTargets,
  loadTaskAnalysisSettings,
  upsertDetailRow,
} from './targetDetails';
import { changeTargetPhase, insertProposedLifecycleActivity } from './targetPhases';
import { getNextPromptLevel, setActivePromptLevel } from './targetPrompts';
import {
  fetchEpisodeOfCareProvidersForTarget,
  listTargetProviderIds,
  updateTargetAssignedProviders,
} from './targetProviders';

/**
 * One database serves all tests below, and `clinical.id` turns a readable name into the id of a
 * stored record. The reset also leaves the queue empty, on which the checks of `clinical.queued()`
 * rely.
 */
const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

/**
 * A function, so that the id is looked up while a test runs and not when the module loads.
 */
const target = () => clinical.id('mia-count');

it('offers the techniques of its programme, and what is chosen from the other one', async () => {
  await clinical.put('kvtemr_codesystem', {
    id: 'dir',
    kvtemr_url: CODE_SYSTEM_URLS.DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES,
  });
  // The concept ids are the names in upper case, while the test below chooses `floortime` in lower
  // case, so the match has to ignore case.
  for (const name of ['Floortime', 'Sensory play']) {
    const concept = { kvtemr_codesystem_id: 'dir', kvt_codeableconcept_id: name.toUpperCase() };
    await clinical.put('kvtemr_codesystemconcept', { id: name, kvtemr_name: name, ...concept });
  }
  const offered = async (...chosen: string[]) =>
    (await listInterventionTechniques(chosen, target())).map(({ label }) => label);
  // Nothing is chosen, so the techniques of the learner's own programme are all there is.
  expect(await offered()).toEqual(['Modeling', 'Reinforcement']);
  // Choosing one technique of the other programme adds that one and not its neighbour: Sensory
  // play stays out.
  expect(await offered('floortime')).toEqual(['Floortime', 'Modeling', 'Reinforcement']);
  // A learner of the other programme may have goals that both know.
  await clinical.rows('UPDATE kvtemr_authorization SET owningbusinessunit_id = ?', DIR_BUSINESS_UNIT_ID);
  expect(await offered()).toEqual(['Floortime', 'Sensory play']);
  // It was the one that they followed earlier.
  await clinical.rows("UPDATE kvtemr_authorization SET kvtemr_periodenddate = '2001-01-01 05:00:00'");
  // All authorizations so far ended in 2001, and this one has no end, so it is the one that counts
  // today. Its unit isn't the DIR one, which brings back the first list.
  await clinical.put('kvtemr_authorization', {
    id: 'today',
    kvtemr_episodeofcare_id: clinical.id('mia-episode'),
    owningbusinessunit_id: 'another',
  });
  expect(await offered()).toEqual(['Modeling', 'Reinforcement']);
});

describe('the form of measure of a target', () => {
  const targetId = () => clinical.id('mia-future');
  // The time is fixed, so the saved rows don't depend on the clock.
  const save = (changes: TargetSettingChanges) =>
    saveTargetSettings({ kind: 'target', id: targetId() }, changes, '2026-03-01T10:00:00.000Z');

  it('keeps its threshold when only the form changes', async () => {
    await save({ formOfMeasure: 'DTT', masteryThreshold: 80 });
    // The threshold is left out of this change, which must mean untouched. Clearing a setting
    // takes an explicit null, as in the test of the duration type further down.
    await save({ formOfMeasure: 'TaskAnalysis' });
    // The `masteryThreshold` that was saved comes back under the name `percentCorrect`.
    expect(await loadTargetConfig(targetId())).toMatchObject({
      formOfMeasure: 'TaskAnalysis',
      percentCorrect: 80,
    });
  });

  it('is the same in the configuration, in a session and in the report when two devices chose one each', async () => {
    // The form that the target has already must go, so that the two rows below are the sole
    // candidates.
    await clinical.rows('DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ?', targetId());
    // `second` is stored before `first`, so a reader that goes by the order of storing and one
    // that goes by id would pick different forms.
    for (const [id, form] of Object.entries({ second: 'SkillAcquisitionCount', first: 'DTT' })) {
      const owner = { kvtemr_goalid_id: targetId(), kvtemr_measure_id: clinical.id(form) };
      await clinical.put('kvtemr_goaltarget', { id, ...owner });
    }
    const learner = { patientId: clinical.id('mia'), authorizationDate: null, statusDate: null };
    const offered = await loadSkillTargetsForSession({ ...learner, subDomainUri: null });
    const form = offered.find(({ goalId }) => goalId === targetId())?.fomCode;
    // The test doesn't name the winning form; it asks that the session, the configuration and the
    // report agree. The next test tells which one wins.
    expect(form).toBe((await loadTargetConfig(targetId()))?.formOfMeasure);
    const goals = await fetchActivityReportGoals({
      learnerId: clinical.id('mia'),
      startDate: null,
      endDate: null,
    });
    const reported = goals.flatMap(({ targets }) => targets).find((other) => other.targetId === targetId());
    expect(reported?.formOfMeasure).toBe(form);
  });

  it('decides alone what paper data are, and whether rules count steps, when two devices chose one each', async () => {
    await clinical.rows('DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ?', targetId());
    const owner = { kvtemr_goalid_id: targetId() };
    // By id, `first` makes the target DTT, although a row for TaskAnalysis and a step are stored
    // too.
    for (const [id, measure] of Object.entries({ step: 'STEP', second: 'TaskAnalysis', first: 'DTT' })) {
      await clinical.put('kvtemr_goaltarget', { id, ...owner, kvtemr_measure_id: clinical.id(measure) });
    }
    expect((await loadTargetConfig(targetId()))?.formOfMeasure).toBe('DTT');
    // The step row exists, but under DTT it must not count for the rules.
    expect((await loadTaskAnalysisState(targetId())).stepIds).toEqual([]);
    // The form is given in lower case, and the observation must still be stored with the code of
    // DTT.
    await insertPaperDataObservation({
      id: 'on paper',
      encounterAssignmentId: clinical.id('session-ready'),
      targetId: targetId(),
      formOfMeasure: 'dtt',
      value: '7',
      observedDateIso: '2030-01-10T10:00:00.000Z',
    });
    expect(await getRecordById('msemr_observation', 'on paper')).toMatchObject({
      msemr_code_id: clinical.id('DTT'),
    });
    // Without `first` the remaining form is TaskAnalysis, and the same step row now counts, though
    // nothing about it has changed.
    await clinical.rows("DELETE FROM kvtemr_goaltarget WHERE id = 'first'");
    expect((await loadTaskAnalysisState(targetId())).stepIds).toEqual(['step']);
  });
});

it('takes the techniques out with their row, so that they go on other devices too', async () => {
  const owner = { kind: 'target', id: target() } as const;
  await saveTargetSettings(owner, { interventionTechniqueIds: [clinical.id('Modeling')] }, '2026-03-01');
  // Clears what the first save queued, so that the check below sees the second save alone.
  await clinical.clearQueue();
  await saveTargetSettings(owner, { interventionTechniqueIds: [] }, '2026-03-01');
  expect((await loadTargetConfig(target()))?.interventionTechniqueIds).toEqual([]);
  // One delete, and no update to an empty value: the row itself has to disappear for the removal
  // to reach other devices.
  expect(await clinical.queued()).toEqual(['delete kvtemr_goaltarget']);
});

describe('the steps of a task analysis', () => {
  const TOTAL_TASK = { chaining: TA_CHAINING_TOTAL_TASK, stepsTaught: null };
  const taskId = () => clinical.id('mia-steps');
  // Gives the steps the shape that `saveTaskAnalysisSteps` takes, so a list that was read can be
  // passed back as the shown or the edited steps.
  const listed = async () =>
    (await loadStepsForTargets([taskId()])).map(({ stepId, detailText }) => ({
      id: stepId,
      text: detailText ?? '',
    }));

  it('keep what a colleague changed meanwhile', async () => {
    // This snapshot serves all three saves. For the last one it is outdated, and that is the case
    // under test.
    const shown = await listed();
    const renamed = (place: number, text: string) =>
      shown.map((step, index) => (index === place ? { ...step, text } : step));
    const chaining = { chaining: TA_CHAINING_FORWARD, stepsTaught: 1 };
    // The second argument is what the user wants, the third what the user saw. The steps are the
    // same in both, so this save changes the chaining alone, to forward with 1 step taught.
    await saveTaskAnalysisSteps(taskId(), { steps: shown, chaining }, { steps: shown, chaining: TOTAL_TASK });
    // The colleague's save: it renames the first step, adds a fourth and raises the steps taught
    // from 1 to 2.
    await saveTaskAnalysisSteps(
      taskId(),
      {
        steps: [...renamed(0, 'Wet'), { id: null, text: 'Fold' }],
        chaining: { ...chaining, stepsTaught: 2 },
      },
      { steps: shown, chaining },
    );
    // Saves from the outdated view: `shown` has neither `Wet` nor `Fold`, and the chaining seen
    // there still has 1 step taught.
    const save = (steps: typeof shown) =>
      saveTaskAnalysisSteps(
        taskId(),
        { steps, chaining: { ...chaining, chaining: TA_CHAINING_BACKWARD } },
        { steps: shown, chaining },
      );
    // Against its own view this save changes the third text and the kind of chaining. The
    // colleague's new name and the added step therefore have to survive it.
    await save(renamed(2, 'Rub dry'));
    const texts = (await listed()).map(({ text }) => text);
    expect(texts).toEqual(['Wet', shown[1]?.text, 'Rub dry', 'Fold']);
    // The parts of the chaining merge one by one: backward comes from this save, and the 2 steps
    // taught from the colleague, since this user left the 1 as it was.
    expect((await loadTaskAnalysisSettings([taskId()])).get(taskId())).toMatchObject({
      taChaining: TA_CHAINING_BACKWARD,
      taStepsTaught: 2,
    });
  });

  it('stand in the order of who saves last, behind them what others have added', async () => {
    const shown = await listed();
    const save = (steps: readonly EditedStep[]) =>
      saveTaskAnalysisSteps(
        taskId(),
        { steps, chaining: TOTAL_TASK },
        { steps: shown, chaining: TOTAL_TASK },
      );
    const step = (text: string) => ({ id: null, text });
    // With the steps A, B, C, the first save stores Open the tap, B, C, A. The second starts from
    // the old view A, B, C and adds Fold, so the result is A, B, C, Fold, with Open the tap behind
    // them as it was unknown to that user.
    const [first, ...others] = shown;
    await save([step('Open the tap'), ...others, ...(first ? [first] : [])]);
    await save([...shown, step('Fold')]);
    expect((await listed()).map(({ text }) => text)).toEqual([
      ...shown.map(({ text }) => text),
      'Fold',
      'Open the tap',
    ]);
  });

  it('stay once they have recorded answers', async () => {
    const [first, ...others] = await listed();
    // An answer that points to the first step is what forbids removing it.
    await clinical.put('kvt_goaltargetobservation', { id: 'answer', kvt_goaltarget_id: first?.id ?? '' });
    // Read again after the answer was stored, so that the view of the user is up to date and the
    // refusal can't come from an outdated list.
    const shown = await listed();
    const saving = saveTaskAnalysisSteps(
      taskId(),
      { steps: others, chaining: TOTAL_TASK },
      { steps: shown, chaining: TOTAL_TASK },
    );
    await expect(saving).rejects.toThrow('recorded answers');
    // The refused save must leave the steps exactly as they were, not partly changed.
    expect(await listed()).toEqual(shown);
  });
});

describe('a setting for which two devices made a row each', () => {
  const owner = () => ({ kind: 'target', id: target() }) as const;
  // Stores two rows for one setting. The second id spells the measure in upper case, so the pair
  // also differs in case, as ids from two devices may.
  const putTwice = async (measureId: string, fields: Record<string, SqlValue>) => {
    // The row that counts is stored last.
    for (const id of [`second-${measureId}`, `first-${measureId.toUpperCase()}`]) {
      // Cuts at the first dash, the one after `second` or `first`; dashes within the measure id
      // stay.
      const measure = id.slice(id.indexOf('-') + 1);
      await clinical.put('kvtemr_goaltarget', {
        id,
        kvtemr_goalid_id: target(),
        kvtemr_measure_id: measure,
        ...fields,
      });
    }
  };

  it('reads everywhere as it was saved last', async () => {
    // Both rows start at 0, so a loader that returned the row which the save had not touched would
    // show 0 instead of 1.
    await putTwice(GOALTARGET_MEASURE_RATE_PERIOD, { kvtemr_detailinteger: 0 });
    await putTwice(GOALTARGET_MEASURE_DURATION_TYPE, { kvtemr_detailinteger: 0 });
    await saveTargetSettings(owner(), { durationType: 1, ratePeriod: 1 }, '2026-03-01');
    expect(await loadTargetConfig(target())).toMatchObject({ durationTypeCode: 1 });
    expect(await loadTargetConfigurationForm(target())).toMatchObject({ ratePeriod: 1 });
    // After clearing, the config must read null and not fall back to a 0 that the other row still
    // holds.
    await saveTargetSettings(owner(), { durationType: null }, '2026-03-01');
    expect(await loadTargetConfig(target())).toMatchObject({ durationTypeCode: null });
  });

  it('is the one that comes first, also where the office has numbered its own', async () => {
    const measure = { kvtemr_goalid_id: target(), kvtemr_measure_id: clinical.id('Consecutive-Sessions') };
    // Takes away what the target has for this measure, so that `a` and `b` are the two rows in
    // question.
    await clinical.rows(
      'DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ? AND kvtemr_measure_id = ?',
      target(),
      measure.kvtemr_measure_id,
    );
    // `a` comes first by id but carries a sequence, while `b` has none, so the two ways of
    // ordering may disagree. Both hold 3: reading 5 after the save shows that the save wrote the
    // very row that the loader picks.
    await clinical.put('kvtemr_goaltarget', {
      id: 'a',
      kvt_sequence: 2,
      kvtemr_detailinteger: 3,
      ...measure,
    });
    await clinical.put('kvtemr_goaltarget', { id: 'b', kvtemr_detailinteger: 3, ...measure });
    await saveTargetSettings(owner(), { consecutiveSessions: 5 }, '2026-03-01');
    expect(await loadTargetConfig(target())).toMatchObject({ consecutiveSessions: 5 });
  });

  it('is taken out with both', async () => {
    // Both rows name the same technique, so if one were left behind, the list below would still
    // contain it.
    await putTwice(INTERVENTION_MEASURE_CONCEPT_ID, { kvtemr_detailtext: clinical.id('Modeling') });
    await saveTargetSettings(owner(), { interventionTechniqueIds: [] }, '2026-03-01');
    expect((await loadTargetConfig(target()))?.interventionTechniqueIds).toEqual([]);
  });
});

describe('a setting of a target', () => {
  // The defaults describe a whole-number setting that a null clears, and `more` replaces single
  // parts of the request. The id for an insert is derived from the target and the measure, so it
  // comes out the same on every device.
  const save = (measureId: string, value: DetailRowRequest['value'], more: Partial<DetailRowRequest> = {}) =>
    upsertDetailRow({
      table: 'kvtemr_goaltarget',
      parentColumn: 'kvtemr_goalid_id',
      parentId: target(),
      measureId,
      insertId: combineGuidsStrict(target(), measureId),
      valueColumn: 'kvtemr_detailinteger',
      value,
      nullBehavior: 'update-to-null',
      insertExtras: { kvtemr_detailtype: 'WholeNumber' },
      updatedAt: '2026-03-01T10:00:00.000Z',
      ...more,
    });
  // Compares the measure id exactly, so a second row that was written with another spelling would
  // not show up here as the expected one.
  const stored = (measureId: string) =>
    clinical.rows(
      `SELECT id, kvtemr_detailinteger AS value, kvtemr_detailtype AS type FROM kvtemr_goaltarget
       WHERE kvtemr_goalid_id = ? AND kvtemr_measure_id = ?`,
      target(),
      measureId,
    );

  it('has one row, which is written, cleared and written again', async () => {
    const measure = GOALTARGET_MEASURE_MAXIMUM_COUNT;
    const id = combineGuidsStrict(target(), measure);
    // There is no row yet, and clearing a setting that doesn't exist must neither create a row nor
    // queue a change.
    await save(measure, null);
    expect(await clinical.queued()).toEqual([]);
    // Zero is a value and not an empty setting, so it does create the row.
    await save(measure, 0);
    expect(await stored(measure)).toEqual([{ id, value: 0, type: 'WholeNumber' }]);
    await clinical.clearQueue();
    // With `skip` a null leaves the stored 0 alone; with the default of `save`, two lines on, it
    // clears the value.
    await save(measure, null, { nullBehavior: 'skip' });
    expect(await stored(measure)).toMatchObject([{ value: 0 }]);
    await save(measure, null);
    // The measure is in upper case this time, and the row written before must be found again
    // instead of a second one being made.
    await save(measure.toUpperCase(), 7);
    expect(await stored(measure)).toEqual([{ id, value: 7, type: 'WholeNumber' }]);
    // Clearing and writing 7 are joined in the queue into one update, which lists the value and
    // the time as changed. The skipped save adds nothing.
    expect(await clinical.queuedChanges()).toMatchObject([
      { operation: 'update', dirtyFields: '["kvtemr_detailinteger","UpdatedAt"]' },
    ]);
  });

  it('takes over a row that has its id and another owner, and stores yes and no as numbers', async () => {
    const id = combineGuidsStrict(target(), GOALTARGET_MEASURE_DURATION_TYPE);
    // An insert would clash with this row, as it has the very id that the save derives. The save
    // therefore has to update it and make the target its owner.
    await clinical.put('kvtemr_goaltarget', { id, kvtemr_goalid_id: 'elsewhere' });
    await save(GOALTARGET_MEASURE_DURATION_TYPE, 1);
    expect(await stored(GOALTARGET_MEASURE_DURATION_TYPE)).toMatchObject([{ id, value: 1 }]);
    expect(await clinical.queued()).toEqual(['update kvtemr_goaltarget']);

    const yesNo = combineGuidsStrict(target(), GOALTARGET_MEASURE_SESSION_DURATION);
    // SQLite has no boolean type of its own, so false has to arrive as 0, which the check below
    // reads back from the record.
    await save(GOALTARGET_MEASURE_SESSION_DURATION, false, {
      valueColumn: 'kvtemr_detailboolean',
      exactCase: true,
    });
    expect(await getRecordById('kvtemr_goaltarget', yesNo)).toMatchObject({
      kvtemr_detailboolean: 0,
    });
  });
});

describe('a change of phase', () => {
  // Times are stored both with `T` and with a space, and `T` sorts after a space in plain text.
  // Without the REPLACE, `2099-01-01T10:00:00.700Z` would rank above `2099-01-01 10:00:01`.
  const newest = async () => {
    const [row] = await clinical.rows(
      `SELECT kvt_lifecyclestatus AS status, kvt_changedon AS changedOn, kvt_changedby_id AS changedBy
       FROM kvt_goallifecycleactivity WHERE kvt_goal_id = ? ORDER BY REPLACE(kvt_changedon, 'T', ' ') DESC LIMIT 1`,
      target(),
    );
    return row;
  };

  it('becomes the newest also when another device was ahead of time', async () => {
    await clinical.put('kvt_goallifecycleactivity', {
      id: 'ahead',
      kvt_goal_id: target(),
      kvt_changedon: '2099-01-01T10:00:00.700Z',
      kvt_lifecyclestatus: 'OnHold',
    });
    // `Baseline` is a choice of the user that is stored as `Accepted`, in the activity as well as
    // on the target.
    await changeTargetPhase(target(), 'Baseline');
    // The newest change stands at 10:00:00.700 in 2099, far ahead of the clock here. The new one
    // takes the next full second after it, 10:00:01, and not the current time.
    expect(await newest()).toEqual({
      status: 'Accepted',
      changedOn: '2099-01-01 10:00:01',
      changedBy: clinical.id('clinician'),
    });
    expect(await clinical.queued()).toEqual(['update msemr_goal', 'insert kvt_goallifecycleactivity']);
    expect(await getRecordById('msemr_goal', target())).toMatchObject({
      kvtemr_lifecyclestatus: 'Accepted',
      kvtemr_achievementstatus_id: null,
    });
  });

  it('is not made without a user, nor for a target that is gone', async () => {
    // This case has to run while somebody is signed in: `writePhase` asks for the user before it
    // looks for the target, so otherwise the error would be about the user.
    await expect(changeTargetPhase('gone', 'Active')).rejects.toThrow('removed in the meantime');
    clinical.signIn(null);
    await expect(changeTargetPhase(target(), 'Active')).rejects.toThrow('no logged-in user');
    expect(await clinical.queued()).toEqual([]);
  });

  it('is not undone by a change of steps from a device that had not heard of it', async () => {
    await changeTargetPhase(target(), 'OnHold');
    // An activity with a number of steps taught records a change of steps. Its `Active` is what
    // the other device believed, and its later time must not make that the phase.
    await clinical.put('kvt_goallifecycleactivity', {
      id: 'step-added',
      kvt_goal_id: target(),
      kvt_lifecyclestatus: 'Active',
      kvt_changedon: '2099-01-01 10:00:00',
      kvt_stepstaught: 2,
    });
    // The status, the tree of the care plan and the phase in force are read by different
    // functions, and all three have to stay on hold.
    expect(await loadTargetStatus(target(), false)).toBe('on-hold');
    const tree = await loadCarePlanTree(clinical.id('mia'), 'future', false);
    expect(tree.find(({ id }) => id === `target-${target()}`)).toMatchObject({ status: 'on-hold' });
    expect(await readPhaseInForce(target())).toMatchObject({ status: 'OnHold' });
  });

  it('is proposed once', async () => {
    for (let round = 0; round < 2; round += 1) {
      const changedOn = '2026-01-01 10:00:00';
      // Both rounds pass the id `first`. The second finds the row in place and does nothing, so
      // one insert is queued.
      await insertProposedLifecycleActivity(databaseService, target(), changedOn, 'someone', 'first');
    }
    expect(await clinical.queued()).toEqual(['insert kvt_goallifecycleactivity']);
  });
});

it('makes the care team hold exactly the given people, and creates it where there is none', async () => {
  const [clinician, supervisor] = [clinical.id('clinician'), clinical.id('supervisor')];
  // Takes the care team off the target, so that the first update has to create one.
  await clinical.rows('UPDATE msemr_goal SET kvt_careteam_id = NULL WHERE id = ?', target());
  await updateTargetAssignedProviders(target(), [clinician]);
  expect(await listTargetProviderIds(target())).toEqual([clinician]);
  // The order matters as well: the team is there before the target points to it, and both before
  // the first member joins.
  expect(await clinical.queued()).toEqual([
    'insert msemr_careteam',
    'update msemr_goal',
    'insert msemr_careteamparticipant',
  ]);
  // The clinician in upper case is the same member, so that row is kept and the supervisor is
  // added. The next call leaves the clinician out, which removes that member.
  await updateTargetAssignedProviders(target(), [clinician.toUpperCase(), supervisor]);
  await updateTargetAssignedProviders(target(), [supervisor]);
  expect(await listTargetProviderIds(target())).toEqual([supervisor]);

  await clinical.put('contact', { id: 'guest', fullname: 'Ann Guest' });
  // The guest is not among the people whom the test set up for the episode. She is offered below
  // because she is on the target's own team, and the list is sorted by full name.
  await updateTargetAssignedProviders(target(), ['guest']);
  expect((await fetchEpisodeOfCareProvidersForTarget(target())).map(({ fullName }) => fullName)).toEqual([
    'Ada Moss',
    'Ann Guest',
    'Dana Fox',
    'Kit Doyle',
    'Nia Cole',
    'Sam Reyes',
  ]);
});

it('leaves on the care team whom only a role names that this device lacks', async () => {
  const clinician = clinical.id('clinician');
  // Without the direct reference, a member can be identified through a role alone. The next
  // statement deletes all roles but those of the clinician, so the other members remain on the
  // team without a known person.
  await clinical.rows('UPDATE msemr_careteamparticipant SET msemr_memberpractioner_id = NULL');
  await clinical.rows('DELETE FROM msemr_practitionerrole WHERE msemr_practitioner_id <> ?', clinician);
  expect(await listTargetProviderIds(target())).toEqual([clinician]);
  // The user saw the clinician and took them off. The members who can't be identified were not
  // shown, and must not be deleted along with them.
  await updateTargetAssignedProviders(target(), [], [clinician]);
  expect(await clinical.queued()).toEqual(['delete msemr_careteamparticipant']);
});

it('writes only what the user changed of a care team that changed meanwhile', async () => {
  const [clinician, supervisor] = [clinical.id('clinician'), clinical.id('supervisor')];
  // This is the team as it stands when the user saves: somebody has joined whom the user didn't
  // see, and `left-meanwhile` is no longer on it.
  await updateTargetAssignedProviders(target(), ['joined-meanwhile', clinician]);
  // Between the shown and the chosen ids, the user removed the clinician and added the supervisor.
  // `left-meanwhile` is in both lists, so it is no change of the user's and isn't brought back.
  await updateTargetAssignedProviders(
    target(),
    ['left-meanwhile', supervisor],
    ['left-meanwhile', clinician],
  );
  // Both sides are sorted, because the test is about who is on the team and not about the order.
  expect((await listTargetProviderIds(target())).sort()).toEqual(['joined-meanwhile', supervisor].sort());
});

it("goes through the target's own prompt levels and ends with Independent", async () => {
  const level = (id: string, name: string, sequence: number) =>
    clinical.put('kvt_promptlevel', { id, kvt_target_id: target(), kvt_name: name, kvt_sequence: sequence });
  const next = async (current?: string) => (await getNextPromptLevel(target(), current)).id;
  // The target has no levels of its own yet, so there is nothing before Independent.
  expect(await next()).toBe(INDEPENDENT_PROMPT_LEVEL_ID);
  await level('full', 'Full', 1);
  await level('partial', 'Partial', 2);
  await level('removed', 'Removed', 1010101);
  // The levels in use are full and partial. `FULL` is found at index 0 and leads to index 1;
  // partial leads to index 2, past the end, so Independent follows. A removed level isn't found:
  // -1 + 1 is 0, the length 2 takes its place, and the answer is Independent instead of starting
  // over at full.
  expect([await next(), await next('FULL'), await next('partial'), await next('removed')]).toEqual([
    'full',
    'partial',
    INDEPENDENT_PROMPT_LEVEL_ID,
    INDEPENDENT_PROMPT_LEVEL_ID,
  ]);

  // An automatic change is recorded under the system contact, even though a user is signed in.
  await setActivePromptLevel(target(), 'partial', true);
  expect(
    await clinical.rows('SELECT kvt_changedby_id AS changedBy FROM kvt_promptlifecycleactivity'),
  ).toEqual([{ changedBy: SYSTEM_CONTACT_ID }]);
  // The callback runs inside the transaction before the first write, so an error from it cancels
  // the change. The target below still has the partial level.
  const cancelled = setActivePromptLevel(target(), 'full', false, () => {
    throw new Error('closed');
  });
  await expect(cancelled).rejects.toThrow('closed');
  expect(await getRecordById('msemr_goal', target())).toMatchObject({
    kvt_activeprompt_id: 'partial',
  });

  // The newest change tells the level in force, also after one of the same second.
  await setActivePromptLevel(target(), 'full', false);
  // Grouping by time would fold two changes of the same second into one row. Two rows therefore
  // prove that the later change got a time of its own.
  const changes = await clinical.rows(
    'SELECT kvt_promptlevel_id AS level FROM kvt_promptlifecycleactivity GROUP BY kvt_changedon ORDER BY kvt_changedon',
  );
  expect(changes).toEqual([{ level: 'partial' }, { level: 'full' }]);
});

it('reads steps and chaining for many targets at once', async () => {
  const [steps, chain] = [clinical.id('mia-steps'), clinical.id('mia-chain')];
  // Expects six pairs, steps 1 to 3 for both targets, in whatever order they come.
  expect(
    (await loadStepsForTargets([steps, chain])).map(({ goalId, sequence }) => [goalId, sequence]),
  ).toEqual(
    expect.arrayContaining([1, 2, 3].flatMap((sequence) => [steps, chain].map((id) => [id, sequence]))),
  );
  // An id without settings still has its entry, with zeros and null, so a caller finds something
  // for each id that it asked for.
  expect(await loadTaskAnalysisSettings([chain, 'unknown'])).toEqual(
    new Map([
      [chain, { taChaining: 2, taBaselineProbe: 0, taStepsTaught: 1 }],
      ['unknown', { taChaining: 0, taBaselineProbe: 0, taStepsTaught: null }],
    ]),
  );
});

it('counts the objectives of a session as configured', async () => {
  const statusDate = new Date().toISOString();
  const objectives = await loadBehaviorTargetsForSession({ patientId: clinical.id('mia'), statusDate });
  expect(objectives.map(isBehaviorTargetConfigured)).toEqual([true, true, true, true]);
  const [first] = objectives;
  // With no providers, an objective that counted as configured no longer does. If the list were
  // empty, the expression would be undefined and not false, and the test would fail.
  expect(first && isBehaviorTargetConfigured({ ...first, providerCount: 0 })).toBe(false);
});
