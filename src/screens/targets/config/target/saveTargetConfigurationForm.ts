// Writes what was edited on a target, one part after the other: its phase, its settings, its people, and last its rules.
import { saveTargetSettings } from '../../../../queries/targets/saveTargetSettings';
import { changeTargetPhase } from '../../../../queries/targets/targetPhases';
import { updateTargetAssignedProviders } from '../../../../queries/targets/targetProviders';
import { savePhaseProgressionConfig } from '../../../../services/targets/phases/phaseRuleStorage';
import { saveStepRules } from '../../../../services/targets/steps/stepRuleStorage';
import { changesOf, type SavedTarget, shownValues, type TargetEdits } from './targetEdits';

/** The rules were refused; the message says why. */
export class RulesRefusedError extends Error {
  override readonly name = 'RulesRefusedError';
}

/** Part of a care plan command. */
export async function saveTargetConfigurationForm(saved: SavedTarget, edits: TargetEdits): Promise<void> {
  const { form } = saved;
  const shown = shownValues(form, edits.values, edits.progression ?? saved.progression);
  const { values, progression, stepRules } = changesOf({ ...edits, values: shown }, saved);
  const { lifecycleStatus, achievementStatusId, providerIds, ...settings } = values;
  if (lifecycleStatus !== undefined || achievementStatusId !== undefined) {
    await changeTargetPhase(form.id, shown.lifecycleStatus, shown.achievementStatusId);
  }
  if (Object.keys(settings).length > 0) {
    const owner = { kind: 'target', id: form.id } as const;
    await saveTargetSettings(owner, settings, new Date().toISOString());
  }
  if (providerIds) await updateTargetAssignedProviders(form.id, providerIds, form.providerIds);
  if (progression) {
    const owner = { kind: 'target', targetId: form.id } as const;
    await withReason(savePhaseProgressionConfig(owner, progression));
  }
  if (stepRules) await withReason(saveStepRules(form.id, stepRules));
}

export async function withReason(saving: Promise<void>): Promise<void> {
  try {
    await saving;
  } catch (error) {
    throw new RulesRefusedError(error instanceof Error ? error.message : String(error), { cause: error });
  }
}
