// Forms stay open while colleagues work on the same record. Two people change half of the fields each, both over what was
// stored before: afterwards every field has its new value.
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { featureFlagService } from '../ground/flags/featureFlagService';
import { loadPromptingWorkflow, savePromptingWorkflow } from '../queries/targets/promptingWorkflow';
import { loadTargetConfigurationForm } from '../queries/targets/targetConfigurationForm';
import { listTargetProviderIds } from '../queries/targets/targetProviders';
import { getBehaviorGoalDetail } from '../services/behaviors/behaviorObjectives';
import { getBehaviorPlan, updateBehaviorPlan } from '../services/behaviors/behaviorPlans';
import { editEncounterService } from '../services/sessions/editing/editEncounterService';
import { loadPhaseProgressionConfig } from '../services/targets/phases/phaseRuleStorage';
import { loadStepRules } from '../services/targets/steps/stepRuleStorage';
import {
  PROMPT_FADING_WITHIN_TRIALS_ID,
  PROMPT_STRATEGY_LEAST_TO_MOST_ID,
} from '../shared/targets/promptLevels';
import { editsOf, saveObjectiveConfiguration } from './behaviors/configuration/objectiveConfiguration';
import { readStoredForm } from './sessions/scheduling/form/readStoredForm';
import { loadLibraryTarget, saveLibraryTarget } from './targets/config/library/libraryTarget';
import { saveTargetConfigurationForm } from './targets/config/target/saveTargetConfigurationForm';

/**
 * Runs two checks over a table of forms against a clinical database that is reset before every
 * test. Each entry opens its form from the database and gives back the fields read along with a
 * save function, which holds on to the state read at opening where the saving code asks for it.
 * The first check opens a form twice, lets both copies save alternate halves of the changes and
 * opens it a third time to compare. The second deletes the row under an open form and expects the
 * save to reject. A form joins both checks by its entry alone.
 */
const clinical = setUpClinicalDb();
beforeEach(async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  await clinical.reset();
});

type Fields = Readonly<Record<string, unknown>>;

interface OpenForm {
  readonly fields: Fields;
  readonly save: (changes: Fields) => Promise<unknown>;
}

interface FormCase {
  /**
   * The row is a readable name that clinical.id turns into the real id; the table is needed only
   * by the deletion check.
   */
  readonly record: readonly [table: string, row: string];
  /**
   * Has to read from the database on every call, because the checks use it both for two stale
   * copies and for the final look at what was stored.
   */
  readonly open: (id: string) => Promise<OpenForm>;
  /** Another value for each field. */
  readonly changes: () => Fields;
}

/**
 * Stops at opening with a clear message and narrows the type for the code after it. Only null and
 * undefined throw: 0, false and an empty string pass as values.
 */
function there<T>(value: T | null | undefined): T {
  if (value == null) throw new Error('The synthetic data lack the record of a form');
  return value;
}

const FORMS: Readonly<Record<string, FormCase>> = {
  'the configuration of a target': {
    record: ['msemr_goal', 'mia-trials'],
    async open(targetId) {
      const form = there(await loadTargetConfigurationForm(targetId));
      const progression = await loadPhaseProgressionConfig({ kind: 'target', targetId });
      // Read once at opening and handed to each save as the state this person started from.
      // Reading it again inside save would hide the colleague's change from the test.
      const saved = { form, progression, stepRules: await loadStepRules(targetId) };
      return {
        fields: { ...form },
        // Only the form's values are changed here, so null goes in the places of progression and
        // step rules.
        save: (values) => saveTargetConfigurationForm(saved, { values, progression: null, stepRules: null }),
      };
    },
    changes: () => ({
      name: 'Names tools',
      sdInstructions: 'What is it?',
      instructions: 'Point first',
      requiredMaterial: 'Tools',
      minimumTrials: 2,
      expectedTrials: 7,
      highPriority: false,
      targetMasteryDate: '2030-01-01',
      masteryThreshold: 70,
      consecutiveSessions: 5,
      interventionTechniqueIds: [clinical.id('Modeling')],
      providerIds: [clinical.id('supervisor')],
      lifecycleStatus: 'OnHold',
    }),
  },
  'a prompting workflow': {
    record: ['msemr_goal', 'mia-trials'],
    open: async (targetId) => ({
      fields: { ...(await loadPromptingWorkflow(targetId)) },
      // Nothing of the opening state goes along: the changed fields alone tell what to write.
      save: (changes) => savePromptingWorkflow(targetId, { changes }),
    }),
    changes: () => ({
      fadingId: PROMPT_FADING_WITHIN_TRIALS_ID,
      strategyId: PROMPT_STRATEGY_LEAST_TO_MOST_ID,
      delaySeconds: 4,
      minimumScore: 75,
      consecutiveSessions: 4,
      autoFade: true,
    }),
  },
  'a target of the library': {
    record: ['msemr_plandefinitiongoal', 'definition-furniture'],
    async open(definitionId) {
      const shown = there(await loadLibraryTarget(definitionId));
      return {
        fields: { ...shown.values },
        save: (changes) =>
          saveLibraryTarget(definitionId, { changes, progression: null, stepNames: null }, shown),
      };
    },
    changes: () => ({
      name: 'Names tools',
      instructions: 'Point first',
      minimumTrials: 2,
      expectedTrials: 7,
      consecutiveSessions: 5,
      interventionTechniqueIds: [clinical.id('Modeling')],
    }),
  },
  'a behavior': {
    record: ['msemr_careplan', 'mia-throwing'],
    async open(carePlanId) {
      const shown = there(await getBehaviorPlan(carePlanId));
      return { fields: { ...shown }, save: (changes) => updateBehaviorPlan(carePlanId, changes) };
    },
    changes: () => ({
      name: 'Throws toys',
      topography: 'Further than a meter',
      antecedentIntervention: 'Offer a ball',
      consequentialIntervention: 'Pick up together',
    }),
  },
  'an objective of a behavior': {
    record: ['msemr_goal', 'mia-throwing-frequency'],
    async open(objectiveId) {
      // The literals after the spread win over fields of the same name in the loaded detail. The
      // provider ids are read from the database because the changes touch them: a fixed list would
      // make the final comparison fail.
      const saved = {
        ...there(await getBehaviorGoalDetail(objectiveId)),
        lifecycleStatus: 'Active',
        achievementStatusId: null,
        assignedProviderIds: await listTargetProviderIds(objectiveId),
        assignedProviderNames: [],
        hasData: true,
        hasActiveData: true,
      };
      const fields = editsOf(saved);
      return {
        fields: { ...fields },
        // Sends a full set of edits, in which untouched fields still have their values from
        // opening. The colleague's half survives only if those are told apart from real changes by
        // comparing with the saved state.
        save: (changes) => saveObjectiveConfiguration(objectiveId, { ...fields, ...changes }, saved),
      };
    },
    changes: () => ({
      highPriority: true,
      instructions: 'Block the door',
      consecutiveWeeks: 6,
      maximumCount: 4,
      assignedProviderIds: [clinical.id('supervisor')],
    }),
  },
  'a session': {
    record: ['kvt_encounterassignment', 'session-next-week'],
    async open(sessionId) {
      const { shown } = there(await readStoredForm(sessionId, clinical.id('clinician')));
      const { startTimeLocal, endTimeLocal } = shown;
      // The form may hold no times, while the edit needs both, so a session without them stops
      // here.
      const fields = { ...shown, startTimeLocal: there(startTimeLocal), endTimeLocal: there(endTimeLocal) };
      const encounterId = clinical.id('session-next-week-encounter');
      return {
        fields,
        save: (changes) =>
          editEncounterService.edit({ ...fields, ...changes, sessionId, encounterId, shown }),
      };
    },
    changes: () => ({ isBCBASupervisionViaTelecare: true, locationId: clinical.id('clinic') }),
  },
};

describe.each(Object.entries(FORMS))('%s', (_name, { record: [table, row], open, changes }) => {
  // With 0 the colleague saves the even places first and the person the odd ones; with 1 the
  // halves are swapped. So each half is once the earlier and once the later write.
  it.each([0, 1])('keeps what both have changed, whoever saves first (%i)', async (first) => {
    const id = clinical.id(row);
    // Both copies must be open before either saves. Opened after the first save, the second would
    // already know the new values and nothing stale would be tested.
    const [colleague, person] = [await open(id), await open(id)];
    // Splits by position: of the four fields of a behavior, place 0 takes name and
    // antecedentIntervention, place 1 topography and consequentialIntervention. The halves never
    // overlap and together cover all changes. An entry needs two fields or more, or one side saves
    // nothing.
    const half = (place: number): Fields =>
      Object.fromEntries(Object.entries(changes()).filter((_change, index) => index % 2 === place));
    // A new value equal to the stored one would let a lost change go unnoticed, so each must
    // differ from what was opened.
    for (const [field, value] of Object.entries(changes())) expect(person.fields[field]).not.toEqual(value);
    await colleague.save(half(first));
    await person.save(half(1 - first));
    expect((await open(id)).fields).toMatchObject(changes());
  });

  it('is not brought back by a form that was open when it was deleted', async () => {
    const form = await open(clinical.id(row));
    // A table name can't be bound as a parameter, so it is put into the text from the entry above;
    // the id is bound.
    await clinical.rows(`DELETE FROM ${table} WHERE id = ?`, clinical.id(row));
    await expect(form.save(changes())).rejects.toThrow();
    // The whole queue is compared, so a rejected save may not leave even a part of its work there.
    expect(await clinical.queued()).toEqual([]);
  });
});
