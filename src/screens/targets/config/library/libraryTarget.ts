// Reads and writes the default configuration of a library target.

import { generateId } from '../../../../ground/ids/ids';
import { changeAndSend } from '../../../../queries/queuedWrites';
import { writeTargetSettings } from '../../../../queries/targets/saveTargetSettings';
import { writeLibrarySteps } from '../../../../queries/targets/saveTaskAnalysisSteps';
import { loadLibraryTargetConfig } from '../../../../queries/targets/targetConfig';
import {
  configuredSettings,
  loadTargetConfigurationForm,
} from '../../../../queries/targets/targetConfigurationForm';
import { loadLibraryTargetName } from '../../../../queries/targets/targetDefinitions';
import {
  loadPhaseProgressionConfig,
  writePhaseProgressionConfig,
} from '../../../../services/targets/phases/phaseRuleStorage';
import type { PhaseProgressionConfig } from '../../../../services/targets/phases/phaseRules';
import type { SharedSettings } from '../target/targetEdits';

/**
 * What is stored and what is suggested stay apart: values, progression and stepNames come from the
 * library target itself, prefilled from a learner's target.
 */
export interface LibraryTarget {
  readonly values: SharedSettings;
  readonly progression: PhaseProgressionConfig;
  readonly stepNames: readonly string[];
  /** What a learner's target suggests, to be looked over before it is saved. */
  readonly prefilled: {
    readonly values: Partial<SharedSettings>;
    readonly progression: PhaseProgressionConfig | null;
  };
}

/**
 * Only what the user changed. Null for progression or stepNames leaves the stored ones alone,
 * while an empty list of steps is a change and is written.
 */
export interface LibraryTargetChanges {
  readonly changes: Partial<SharedSettings>;
  readonly progression: PhaseProgressionConfig | null;
  readonly stepNames: readonly string[] | null;
}

/** Null when there is no such library target. */
export async function loadLibraryTarget(
  definitionId: string,
  prefillFromTargetId?: string,
): Promise<LibraryTarget | null> {
  // The reads don't depend on each other and run together. With no target to prefill from, the
  // constant takes the place of the fourth read.
  const [config, name, progression, prefilled] = await Promise.all([
    loadLibraryTargetConfig(definitionId),
    loadLibraryTargetName(definitionId),
    loadPhaseProgressionConfig({ kind: 'libraryTarget', planDefinitionGoalId: definitionId }),
    prefillFromTargetId ? readPrefilled(prefillFromTargetId) : NOTHING_PREFILLED,
  ]);
  // The configuration alone decides whether the library target exists; a missing name just becomes
  // an empty one. In the values below, ratePeriod follows the spread, so it is the one from config
  // that counts.
  if (!config) return null;
  return {
    values: {
      name: name ?? '',
      ...configuredSettings(config),
      ratePeriod: config.ratePeriod,
    },
    progression,
    stepNames: config.steps.map(({ text }) => text),
    prefilled,
  };
}

/**
 * Stands for both cases without a suggestion: no target was given, or it has no configuration
 * form.
 */
const NOTHING_PREFILLED: LibraryTarget['prefilled'] = { values: {}, progression: null };

/** Its trials, mastery criteria and phase rules. The rules are copies: those of the target stay its own. */
async function readPrefilled(targetId: string): Promise<LibraryTarget['prefilled']> {
  const [form, progression] = await Promise.all([
    loadTargetConfigurationForm(targetId),
    loadPhaseProgressionConfig({ kind: 'target', targetId }),
  ]);
  if (!form) return NOTHING_PREFILLED;
  // Name, instructions and techniques are not among the suggestions, so they remain those of the
  // library target.
  const { minimumTrials, expectedTrials, formOfMeasure, masteryThreshold, consecutiveSessions } = form;
  // A rate or a duration says nothing without its kind.
  const { durationType, ratePeriod, observationPeriod, isSessionDuration } = form;
  const criteria = { formOfMeasure, masteryThreshold, consecutiveSessions, durationType, ratePeriod };
  // Each copied rule gets a new id, so that saving it here can't be taken for a change to the rule
  // of the learner's target. Phase rules that are switched off there are not suggested at all.
  return {
    values: { minimumTrials, expectedTrials, ...criteria, observationPeriod, isSessionDuration },
    progression: progression.enabled
      ? { ...progression, rules: progression.rules.map((rule) => ({ ...rule, id: generateId() })) }
      : null,
  };
}

/** Over what was shown. All of it is stored, or nothing. */
export function saveLibraryTarget(
  definitionId: string,
  { changes, progression, stepNames }: LibraryTargetChanges,
  shown: LibraryTarget,
): Promise<void> {
  const owner = { kind: 'libraryTarget', id: definitionId } as const;
  // The three writes share one tx, which is what keeps them together: a write made without it
  // would not be undone with the others.
  return changeAndSend(async (tx) => {
    const now = new Date().toISOString();
    // The values that were shown go along with the changes, so the writer knows what the user was
    // looking at when making them.
    await writeTargetSettings(tx, owner, changes, now, shown.values);
    if (stepNames) await writeLibrarySteps(tx, definitionId, stepNames);
    // Written as a whole configuration, not as single changed rules.
    if (progression) {
      const ruleOwner = { kind: 'libraryTarget', planDefinitionGoalId: definitionId } as const;
      await writePhaseProgressionConfig(tx, ruleOwner, progression);
    }
  });
}
