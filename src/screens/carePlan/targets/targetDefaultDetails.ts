/*
 * Builds the label and value pairs that describe a target's defaults. Texts set on the row win
 * over those of the configuration, and the measures come from the configuration alone. The entries
 * stand in a fixed order, and those without a value are dropped at the end, so a missing
 * configuration needs no case of its own.
 */
import type { TargetConfig } from '../../../queries/targets/targetConfig';
import type { PhaseRule } from '../../../services/targets/phases/phaseRules';
import { formOfMeasureLabel } from '../../../shared/targets/measureRules';
import { durationTypeLabel, formatDuration } from '../../../shared/time/durations';
import { consecutiveBasisLabel } from '../../observations/rules/phaseProgressionRules';
import type { GoalTargetItem } from './targetListItems';

export interface TargetDetail {
  readonly label: string;
  readonly value: string;
}

/** The parts of a target's default configuration that are set. */
export function targetDefaultDetails(
  row: Pick<GoalTargetItem, 'formOfMeasure' | 'sdInstructions' | 'instructions' | 'requiredMaterial'>,
  config: TargetConfig | null,
  basis: PhaseRule['basis'] | null,
): TargetDetail[] {
  // An empty code on the row counts as unset, which is why this is || and not ??.
  const formOfMeasure = row.formOfMeasure || config?.formOfMeasure;
  const details: readonly (readonly [label: string, value: string | number | null | undefined])[] = [
    ['Form of measure', formOfMeasure && formOfMeasureLabel(formOfMeasure)],
    ['Duration type', durationTypeLabel(config?.durationTypeCode)],
    ['Minimum trials', config?.minimumTrials],
    ['Expected trials', config?.expectedTrials],
    ['SD', row.sdInstructions || config?.sdInstructions],
    ['Required material', row.requiredMaterial || config?.requiredMaterial],
    ['Instructions', row.instructions || config?.instructions],
    ['Intervention technique', config?.interventionTechniques.join(', ')],
    ['Mastery Criteria', config && masteryLines(config, basis).join('\n')],
  ];
  // Only null, undefined and the empty string are dropped. A number 0 stays and is shown as "0",
  // which a plain truthiness test would lose.
  return details.flatMap(([label, value]) =>
    value === null || value === undefined || value === '' ? [] : { label, value: String(value) },
  );
}

/**
 * One line for each criterion that isn't null, so a minimum of 0 is listed too. With minimumCount
 * 5, percentCorrect 80 and the rest null, the lines are "Minimum count: 5" and "80% correct". With
 * no criterion the array is empty, joins to an empty string, and the caller drops the entry.
 */
function masteryLines(config: TargetConfig, basis: PhaseRule['basis'] | null): string[] {
  const { minimumDuration, minimumCount, minimumRate, consecutiveSessions, percentCorrect } = config;
  return [
    minimumDuration !== null && `Minimum duration: ${formatDuration(minimumDuration)}`,
    minimumCount !== null && `Minimum count: ${minimumCount}`,
    minimumRate !== null && `Minimum rate: ${minimumRate}`,
    consecutiveSessions !== null && `${consecutiveBasisLabel(basis)}: ${consecutiveSessions}`,
    percentCorrect !== null && `${percentCorrect}% correct`,
  ].filter((line) => line !== false);
}
