/*
 * Loads sessions through loadFromBundledDb from a seeded clinical database and checks which
 * targets, steps, prompt levels and care team results come back. A test changes rows first and
 * then loads again, since a loaded target does not follow later changes. Database rows, remembered
 * chain setups and spies are shared by the tests, so they are reset before each one.
 */
import { subHours } from 'date-fns';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { GOALTARGET_MEASURE_PROMPT_FADING, GOALTARGET_MEASURE_TA_CHAINING } from '../../../config/measures';
import { databaseService } from '../../../database/databaseService';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { isTarget } from '../TargetListItem';
import { loadFromBundledDb } from './loadFromBundledDb';
import { resetSessionChainSetups, SESSION_CHAIN_SETUPS_MAX, sessionChainSetup } from './sessionChainSetups';

const clinical = setUpClinicalDb();
// A leftover spy on executeSql or a remembered chain setup would change what the next test loads.
beforeEach(async () => {
  vi.restoreAllMocks();
  resetSessionChainSetups();
  await clinical.reset();
});

const load = (session = 'session-today-1300') => loadFromBundledDb(clinical.id(session));

/**
 * Throws when the target is missing, so a failure names it. Tests that expect an absent target
 * look through the items themselves.
 */
async function find(target: string, session?: string) {
  const { items } = await load(session);
  const found = items.filter(isTarget).find(({ id }) => id === clinical.id(target));
  if (!found) throw new Error(`The session has no target "${target}"`);
  return found;
}

describe('a target that was begun after the planned end', () => {
  // Moves the lifecycle changes of the target to this moment, which is a day after the end that
  // setSession gives the session.
  const begin = (target: string) =>
    clinical.rows(
      "UPDATE kvt_goallifecycleactivity SET kvt_lifecyclestatus = 'Accepted', kvt_changedon = ? WHERE kvt_goal_id = ?",
      new Date().toISOString(),
      clinical.id(target),
    );
  const isListed = async (target: string, session: string) =>
    (await load(session)).items.some(({ id }) => id === clinical.id(target));
  /** It ended yesterday and has data on every target. */
  const setSession = (status: string) =>
    clinical.rows(
      'UPDATE kvt_encounterassignment SET statuscode = ?, kvt_periodstart = ?, kvt_periodend = ? WHERE id = ?',
      status,
      subHours(new Date(), 25).toISOString(),
      subHours(new Date(), 24).toISOString(),
      clinical.id('session-ready'),
    );

  // The observations go first because data alone keeps a target in its session, as the next test
  // shows. After that only the status differs between the two checks: the same target is absent
  // from an incomplete session and present in a running one.
  it('is in the session while that still runs', async () => {
    await clinical.rows('DELETE FROM msemr_observation');
    await begin('mia-trials');
    await setSession('Incomplete');
    expect(await isListed('mia-trials', 'session-ready')).toBe(false);
    await setSession('InProgress');
    expect(await isListed('mia-trials', 'session-ready')).toBe(true);
  });

  it.each(['mia-trials', 'mia-throwing-frequency'])('stays there with its data: %s', async (target) => {
    await begin(target);
    await setSession('Incomplete');
    expect(await find(target, 'session-ready')).toMatchObject({ status: 'Accepted' });
    // The control: begin touched only the other target, so this one is still Active.
    expect(await find('mia-count', 'session-ready')).toMatchObject({ status: 'Active' });
  });
});

describe('a chained task', () => {
  const stepsOf = async (session?: string) =>
    (await find('mia-chain', session)).taskAnalysisSteps?.map(({ stepNumber }) => stepNumber);
  // Sets how many steps are taught, which is stored as the quantity of the chaining measure.
  const teach = (count: number) =>
    clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailquantity = ? WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ?',
      count,
      clinical.id('mia-chain'),
      GOALTARGET_MEASURE_TA_CHAINING,
    );

  // Until the session starts, the steps follow the settings: 1, then 2. The first load after the
  // start fixes them at 1, and teaching 2 afterwards no longer changes this session, while the one
  // at 15:00, which has not started, shows both.
  it('shows the steps taught when the session began, also after a restart', async () => {
    expect(await stepsOf()).toEqual([1]);
    expect((await find('mia-chain')).taAllSteps).toHaveLength(3);
    await teach(2);
    // Somebody has only looked at it.
    expect(await stepsOf()).toEqual([1, 2]);
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'InProgress' WHERE id = ?",
      clinical.id('session-today-1300'),
    );
    // Set back to 1 before the first load of the started session, so the later change to 2 can
    // show whether the setup was kept.
    await teach(1);
    expect(await stepsOf()).toEqual([1]);
    await teach(2);
    expect(await stepsOf()).toEqual([1]);
    expect(await stepsOf('session-today-1500')).toEqual([1, 2]);
    // The stored text is copied out before the reset and written back after it, which plays the
    // part of a restart: the setup has to be found again in the preferences.
    const stored = preferencesStorage.getString('taSessionChains') ?? '';
    resetSessionChainSetups();
    preferencesStorage.setString('taSessionChains', stored);
    expect(await stepsOf()).toEqual([1]);
  });

  it('shows the steps that completed trials of the session answer', async () => {
    // One step is taught in the seed, yet the trials of this session answer all three, and the
    // answers decide.
    expect(await stepsOf('session-ready')).toEqual([1, 2, 3]);
  });

  // Accepted puts the target in baseline. The number of taught steps is untouched, so the three
  // steps are due to the phase alone.
  it('shows all steps in baseline', async () => {
    await clinical.rows(
      "UPDATE kvt_goallifecycleactivity SET kvt_lifecyclestatus = 'Accepted' WHERE kvt_goal_id = ?",
      clinical.id('mia-chain'),
    );
    expect(await stepsOf()).toEqual([1, 2, 3]);
  });

  it('is forgotten with the oldest of many sessions', () => {
    const step = (id: string) => ({ chaining: 2, taughtSteps: [{ id }] });
    // Runs once more than the maximum, as the bound is included. Session 0 is the one too many,
    // which makes session 1 the oldest entry left.
    for (let index = 0; index <= SESSION_CHAIN_SETUPS_MAX; index++) {
      sessionChainSetup({ id: `session ${index}`, hasStarted: true }, 'target', step('First'));
    }
    const stored = preferencesStorage.getObject<[string, unknown][]>('taSessionChains');
    expect(stored).toHaveLength(SESSION_CHAIN_SETUPS_MAX);
    expect(stored?.[0]?.[0]).toBe('session 1|target');
  });
});

describe('prompt levels', () => {
  it('come in the order of the strategy, with how prompts fade', async () => {
    const target = await find('mia-prompted');
    expect(target).toMatchObject({
      formOfMeasureDetail: 'dtt_prompting',
      promptDelaySeconds: 3,
      isPromptAcrossSessions: false,
    });
    const names = target.promptLevels?.map(({ name }) => name);
    expect(names).toEqual(['Full Physical', 'Partial Physical', 'Gesture', 'Independent', 'No']);
    // Index 3 is "Independent" in the order checked above; its abbreviation is the first two
    // letters in upper case.
    expect(target.promptLevels?.[3]).toMatchObject({
      abbreviation: 'IN',
      isIndependent: true,
      backgroundColor: '#3863B9',
    });
  });

  it('that fade across sessions all count as a success but "No"', async () => {
    // The code id is read from the joined concept and not from the detail, so without this row the
    // fading would come back as null and not as across sessions.
    await clinical.put('msemr_codeableconcept', {
      id: PROMPT_FADING_ACROSS_SESSIONS_ID,
      msemr_text: 'Across Sessions',
    });
    await clinical.rows(
      'UPDATE kvtemr_goaltarget SET kvtemr_detailcode_id = ? WHERE lower(kvtemr_measure_id) = ?',
      PROMPT_FADING_ACROSS_SESSIONS_ID,
      GOALTARGET_MEASURE_PROMPT_FADING,
    );
    const own = { kvt_target_id: clinical.id('mia-prompted'), kvt_sequence: 20 };
    // Neither this level nor the next is given a scoring value, so a success can only come from
    // the rule for fading across sessions.
    await clinical.put('kvt_promptlevel', { id: 'own-active', kvt_name: 'Shadow', ...own });
    await clinical.put('kvt_promptlevel', { id: 'own-other', kvt_name: 'Tap', ...own });
    // Has no target and is therefore shared. The capitals check that "No" is recognized in any
    // case.
    await clinical.put('kvt_promptlevel', { id: 'shared-no', kvt_name: 'NO', kvt_sequence: 30 });
    // The far-off date makes this the newest change whatever the seed holds, and so "Shadow" the
    // level in force.
    await clinical.put('kvt_promptlifecycleactivity', {
      id: 'change',
      kvt_target_id: clinical.id('mia-prompted'),
      kvt_promptlevel_id: 'own-active',
      kvt_changedon: '2999-01-01 00:00:00',
    });
    const target = await find('mia-prompted');
    expect(target).toMatchObject({ isPromptAcrossSessions: true, activePromptLevelName: 'Shadow' });
    expect(target.definedPromptLevels?.map(({ name }) => name)).toEqual(
      expect.arrayContaining(['Shadow', 'Tap']),
    );
    const offered = new Map(target.promptLevels?.map(({ name, isIndependent }) => [name, isIndependent]));
    // "Shadow" is in force and counts as a success. "Tap" is defined for the target but not
    // offered, and "NO" is offered but stays a failure.
    expect([offered.get('Shadow'), offered.has('Tap'), offered.get('NO')]).toEqual([true, false, false]);
  });
});

describe('the provider of the session', () => {
  // Taken before any spy is set, so the mock below can pass other queries on to the real function.
  const { executeSql } = databaseService;

  it('has the targets on whose care team they are', async () => {
    const { items, careTeamPassedIds } = await load();
    expect(careTeamPassedIds?.size).toBe(items.filter(isTarget).length);
    await clinical.rows('DELETE FROM msemr_careteamparticipant');
    // An empty set and not null: the filter applies and lets no target through, unlike in the next
    // test.
    expect((await load()).careTeamPassedIds?.size).toBe(0);
  });

  it('filters nothing when there is none, or when the care teams can not be read', async () => {
    // The fragment singles out the care team query; the rest of the load runs as usual, and the
    // load still succeeds.
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('kvt_careteam_id AND lower') ? Promise.reject(new Error('busy')) : executeSql(sql, params),
    );
    expect(await load()).toMatchObject({ careTeamPassedIds: null, careTeamReadFailed: true });
    vi.restoreAllMocks();
    // Without a practitioner the ids are null as well. Only careTeamReadFailed tells this from a
    // failed read, and hideTargets reports the two differently.
    await clinical.rows('UPDATE kvt_encounterassignment SET kvt_encounterpractitioner_id = NULL');
    expect(await load()).toMatchObject({ careTeamPassedIds: null, careTeamReadFailed: false });
  });
});

it('needs the session and its learner', async () => {
  await expect(loadFromBundledDb('unknown')).rejects.toMatchObject({
    name: 'AssignmentNotFoundError',
    assignmentId: 'unknown',
  });
  // The session exists this time but names no learner, so the load gets past the first error and
  // fails at the second.
  await clinical.put('kvt_encounterassignment', { id: 'alone' });
  await expect(loadFromBundledDb('alone')).rejects.toThrow(
    'Could not resolve patientId for encounter: alone',
  );
});
