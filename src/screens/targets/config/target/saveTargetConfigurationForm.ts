// Writes what was edited on a target: its phase, its settings, its people, and last its rules. All of it is stored, or
// nothing.
import { changeAndSend } from '../../../../queries/queuedWrites';
import { writeTargetSettings } from '../../../../queries/targets/saveTargetSettings';
import { writeMoveToPhase } from '../../../../queries/targets/targetPhases';
import { writeAssignedProviders } from '../../../../queries/targets/targetProviders';
import { writePhaseProgressionConfig } from '../../../../services/targets/phases/phaseRuleStorage';
import { writeStepRules } from '../../../../services/targets/steps/stepRuleStorage';
import { changesOf, type SavedTarget, shownValues, type TargetEdits } from './targetEdits';

/** Part of a care plan command. `edits` lie over `saved`. */
export function saveTargetConfigurationForm(saved: SavedTarget, edits: TargetEdits): Promise<void> {
  const { form } = saved;
  const shown = shownValues(form, edits.values, edits.progression ?? saved.progression);
  const { values, progression, stepRules } = changesOf({ ...edits, values: shown }, saved);
  const { lifecycleStatus, achievementStatusId, providerIds, ...settings } = values;
  return changeAndSend(async (tx) => {
    if (lifecycleStatus !== undefined || achievementStatusId !== undefined) {
      await writeMoveToPhase(tx, form.id, shown);
    }
    if (Object.keys(settings).length > 0) {
      const owner = { kind: 'target', id: form.id } as const;
      await writeTargetSettings(tx, owner, settings, new Date().toISOString(), form);
    }
    if (providerIds) await writeAssignedProviders(tx, form.id, providerIds, form.providerIds);
    if (progression) {
      const owner = { kind: 'target', targetId: form.id } as const;
      await writePhaseProgressionConfig(tx, owner, progression);
    }
    if (stepRules) await writeStepRules(tx, form.id, stepRules);
  });
}
