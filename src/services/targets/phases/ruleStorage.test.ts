/*
 * Saves, loads and copies phase rules and step rules against a test database, and reads the queue
 * to see what would be sent. Both kinds share the table kvt_phasechangecriteria, so saving one
 * kind must leave the other alone. Much of it is about saving again: unchanged rules queue
 * nothing, duplicates from another device disappear, and invalid rules leave no partial write.
 * Each test starts from a reset database with the feature flags on.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { TA_STEP_MOVE_BACK_CONCEPT_ID } from '../../../config/taskAnalysis';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { loadStepRule, loadStepRules, saveStepRules } from '../steps/stepRuleStorage';
import { defaultStepRule, describeStepRule, describeStepRuleShort } from '../steps/stepRules';
import {
  copyPhaseChangeCriteria,
  getMasteryRuleBasis,
  loadPhaseProgressionConfig,
  PHASE_CRITERIA_PHASE_IDS,
  savePhaseProgressionConfig,
} from './phaseRuleStorage';
import { defaultPhaseProgressionConfig, disabledPhaseProgressionConfig } from './phaseRules';

const clinical = setUpClinicalDb();
const owner = () => ({ kind: 'target', targetId: clinical.id('mia-chain') }) as const;
/**
 * Sorts a copy by id, so that a comparison doesn't depend on the order in which stored rules are
 * read.
 */
const byId = <Item extends { id: string }>(items: readonly Item[]) =>
  [...items].sort((first, second) => (first.id < second.id ? -1 : 1));

beforeEach(async () => {
  // Mocks are restored first because a test below switches the flag off, which would otherwise
  // reach the tests after it.
  vi.restoreAllMocks();
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  await clinical.reset();
});

it('sends a rule to colleagues as soon as it is stored', async () => {
  const pushAfterMutation = vi.fn();
  clinical.connectQueries({ pushAfterMutation });
  await savePhaseProgressionConfig(owner(), defaultPhaseProgressionConfig());
  // Five rules are stored here, yet the push comes once for the whole save, not once for each
  // rule.
  expect(pushAfterMutation).toHaveBeenCalledOnce();
  await saveStepRules(owner().targetId, { addStep: defaultStepRule('addStep'), moveBack: null });
  expect(pushAfterMutation).toHaveBeenCalledTimes(2);
});

describe('phase rules', () => {
  it('are written and queued only where they changed', async () => {
    const config = defaultPhaseProgressionConfig();
    await savePhaseProgressionConfig(owner(), config);
    expect(await clinical.queued()).toEqual(Array(5).fill('insert kvt_phasechangecriteria'));
    // The target id is given in upper case to show that rules are found whatever the case of the
    // id.
    const stored = await loadPhaseProgressionConfig({ ...owner(), targetId: owner().targetId.toUpperCase() });
    expect({ ...stored, rules: byId(stored.rules) }).toEqual({ ...config, rules: byId(config.rules) });

    await clinical.clearQueue();
    await savePhaseProgressionConfig(owner(), stored);
    expect(await clinical.queued()).toEqual([]);

    const [first, ...others] = stored.rules;
    if (!first) throw new Error('No rule was stored');
    // A rule of a phase that the target no longer passes through goes.
    const phases = stored.phases.filter((phase) => phase !== 'baseline');
    // All five rules change, but the two that lead from baseline lose their phase. That gives two
    // deletes and three updates, not five updates.
    const rules = [first, ...others].map((rule) => ({ ...rule, basis: 'days' as const }));
    await savePhaseProgressionConfig(owner(), { ...stored, phases, rules });
    expect((await clinical.queued()).sort()).toEqual([
      ...Array(2).fill('delete kvt_phasechangecriteria'),
      ...Array(3).fill('update kvt_phasechangecriteria'),
    ]);
    // The rule from maintenance to mastered is among the three that remain, so its new basis is
    // the one reported.
    expect(await getMasteryRuleBasis(owner())).toBe('days');
  });

  it('go when the progression is switched off, and leave the step rules', async () => {
    const addStep = defaultStepRule('addStep');
    await saveStepRules(owner().targetId, { addStep, moveBack: null });
    await savePhaseProgressionConfig(owner(), defaultPhaseProgressionConfig());
    // The config still carries its five rules; enabled being false is enough to remove them.
    await savePhaseProgressionConfig(owner(), { ...defaultPhaseProgressionConfig(), enabled: false });
    expect(await loadPhaseProgressionConfig(owner())).toEqual(disabledPhaseProgressionConfig());
    expect(await loadStepRules(owner().targetId)).toEqual({ addStep, moveBack: null });
  });

  it('are refused whole', async () => {
    const config = defaultPhaseProgressionConfig();
    const [first, ...others] = config.rules;
    if (!first) throw new Error('The default has rules');
    const save = (rules: typeof config.rules) => savePhaseProgressionConfig(owner(), { ...config, rules });
    // The invalid rule comes last, after four valid ones, so the empty queue below proves that all
    // rules are checked before the first is written.
    await expect(save([...others, { ...first, score: 101 }])).rejects.toThrow(
      'Phase progression rule is invalid: score outside 0–100',
    );
    // The copy has the same phase and the same range, 80 to 100, so one score would meet both. The
    // other baseline rule takes 0 to 79 and overlaps with neither.
    await expect(save([...config.rules, { ...first, id: 'again' }])).rejects.toThrow(
      'Phase progression rules overlap',
    );
    expect(await clinical.queued()).toEqual([]);
  });

  it('exist once when two devices switch the progression on', async () => {
    const { targetId } = owner();
    const [one, other] = [defaultPhaseProgressionConfig(targetId), defaultPhaseProgressionConfig(targetId)];
    expect(one).toEqual(other);
    // As devices stored them that gave each rule a random id.
    await savePhaseProgressionConfig(owner(), defaultPhaseProgressionConfig());
    // One stored row is put in again under a second id, as if another device had sent the same
    // rule. The table then holds six rows, loading gives five rules, and saving those removes the
    // surplus row.
    const [stored] = await clinical.rows(
      'SELECT * FROM kvt_phasechangecriteria WHERE kvt_target_id = ?',
      targetId,
    );
    await clinical.put('kvt_phasechangecriteria', { ...stored, id: '00-twice' });
    const { rules, ...config } = await loadPhaseProgressionConfig(owner());
    expect(rules).toHaveLength(5);
    await savePhaseProgressionConfig(owner(), { ...config, rules });
    expect(
      await clinical.rows('SELECT id FROM kvt_phasechangecriteria WHERE kvt_target_id = ?', targetId),
    ).toHaveLength(5);
  });

  it('are read in every stored form', async () => {
    // Comparison, score, count and providers are left out, so the expected rule shows what loading
    // fills in. A count of 0 is still read, although validatePhaseRule would refuse it.
    await clinical.put('kvt_phasechangecriteria', {
      id: 'old',
      kvt_target_id: owner().targetId,
      // The achievement status stands for maintenance too.
      kvt_phase_id: 'BB0BEF82-45E9-E911-A95D-000D3A36E933',
      kvt_changeto_id: PHASE_CRITERIA_PHASE_IDS.mastered,
      kvt_basis: 2,
      statecode: 'Active',
    });
    expect((await loadPhaseProgressionConfig(owner())).rules).toEqual([
      {
        id: 'old',
        phase: 'maintenance',
        changeTo: 'mastered',
        comparison: 'atOrAbove',
        basis: 'sessions',
        score: 0,
        count: 0,
        minimumProviders: null,
      },
    ]);
  });

  it('are copied with ids of their own, while the feature is on', async () => {
    const library = { kind: 'libraryTarget', planDefinitionGoalId: 'library' } as const;
    await clinical.put('msemr_plandefinitiongoal', { id: 'library' });
    await savePhaseProgressionConfig(library, defaultPhaseProgressionConfig());
    await copyPhaseChangeCriteria(library, owner());
    const ids = async (of: Parameters<typeof loadPhaseProgressionConfig>[0]) =>
      (await loadPhaseProgressionConfig(of)).rules.map(({ id }) => id);
    // The set drops repeated ids, so ten means that no copied rule shares an id with its source.
    expect(new Set([...(await ids(library)), ...(await ids(owner()))]).size).toBe(10);

    // Another device's copy may have come from the server before its target.
    await copyPhaseChangeCriteria(library, owner());
    // Copying to a target that already has its rules must not add five more.
    expect(await ids(owner())).toHaveLength(5);

    vi.mocked(featureFlagService.isEnabled).mockReturnValue(false);
    // The earlier copies are deleted first, so that an empty result can only mean that nothing was
    // copied.
    await clinical.rows('DELETE FROM kvt_phasechangecriteria WHERE kvt_target_id = ?', owner().targetId);
    await copyPhaseChangeCriteria(library, owner());
    expect(await ids(owner())).toEqual([]);
  });
});

describe('step rules', () => {
  it('replace a stored rule by another, and keep the comparison of their kind', async () => {
    const { targetId } = owner();
    await clinical.put('kvt_phasechangecriteria', {
      id: 'back',
      kvt_target_id: targetId,
      kvt_changeto_id: TA_STEP_MOVE_BACK_CONCEPT_ID,
      kvt_comparison: 862590000,
      kvt_score: 40,
      kvt_consecutivesessions: 1,
      statecode: 'Active',
    });
    // The kind decides the comparison, whatever the row has stored, and the id is matched in any
    // case.
    expect(await loadStepRule('BACK')).toMatchObject({ kind: 'moveBack', comparison: 'below', score: 40 });

    const rules = {
      addStep: { ...defaultStepRule('addStep'), promptReset: 'restart', scoreUsed: 'all' },
      moveBack: { ...defaultStepRule('moveBack'), promptReset: 'restart' },
    } as const;
    await saveStepRules(targetId, rules);
    const stored = await loadStepRules(targetId);
    // A moveBack rule doesn't keep a prompt reset of restart: it comes back as stay, while addStep
    // keeps it.
    expect(stored).toEqual({ ...rules, moveBack: { ...rules.moveBack, promptReset: 'stay' } });
    // The new moveBack rule has another id than the stored row, so that row is deleted and a new
    // one inserted instead of being updated.
    expect(await clinical.queued()).toEqual([
      'insert kvt_phasechangecriteria',
      'delete kvt_phasechangecriteria',
      'insert kvt_phasechangecriteria',
    ]);

    await clinical.clearQueue();
    // Saving what was loaded, with stay already in place, must count as unchanged.
    await saveStepRules(targetId, stored);
    expect(await clinical.queued()).toEqual([]);
    await expect(
      saveStepRules(targetId, { ...stored, addStep: { ...rules.addStep, count: 0 } }),
    ).rejects.toThrow('Step rule is invalid: count below 1');
  });

  it('of one kind go together', async () => {
    const { targetId } = owner();
    const [addStep, moveBack] = [defaultStepRule('addStep'), defaultStepRule('moveBack')];
    await saveStepRules(targetId, { addStep, moveBack });
    // Another device had stored one, too.
    const [stored] = await clinical.rows('SELECT * FROM kvt_phasechangecriteria WHERE id = ?', addStep.id);
    // A second addStep row with its own id and score. Passing null for addStep has to remove both
    // rows, or the leftover one would come back as the rule on the next load.
    await clinical.put('kvt_phasechangecriteria', { ...stored, id: 'second', kvt_score: 60 });
    await saveStepRules(targetId, { addStep: null, moveBack });
    expect(await loadStepRules(targetId)).toEqual({ addStep: null, moveBack });
  });

  it('read as sentences', () => {
    const addStep = defaultStepRule('addStep');
    // Changes the scores used, the basis and the count at once, to cover the other subject, the
    // unit day and the singular.
    const moveBack = { ...defaultStepRule('moveBack'), scoreUsed: 'all', basis: 'days', count: 1 } as const;
    expect([addStep, moveBack].map(describeStepRule)).toEqual([
      'Add the next step when the newest step scores 80% or more for 3 sessions in a row',
      'Move back a step when the steps being taught score below 50% for 1 day in a row',
    ]);
    expect([addStep, moveBack].map(describeStepRuleShort)).toEqual([
      'newest step ≥ 80% for 3 consecutive sessions',
      'steps being taught below 50% for 1 consecutive day',
    ]);
  });
});
