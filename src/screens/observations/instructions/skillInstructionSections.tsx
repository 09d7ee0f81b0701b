// What there is to know about running a skill target, arranged by how it is measured.
import type { ReactNode } from 'react';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { measureOf } from '../../../shared/measures/MEASURES';
import { normalizeStepList } from '../../../shared/targets/measureRules';
import { formatDuration } from '../../../shared/time/durations';
import { InstructionCard, type KeyValue, KeyValueCard } from './InstructionCard';
import { MasteryCountRow } from './MasteryCountRow';
import { MISSING, rateWithUnit } from './measureTexts';
import { PromptingDetailsCard } from './PromptingDetailsCard';
import { TextBlock } from './TextBlock';

/**
 * Expects a score that is already in percent: 80 becomes "80%".
 */
const asPercent = (score: number): string => `${score}%`;

/**
 * Picks the cards by the detailed form of measure, usually measure first, then texts, then the
 * criteria for mastery. A value without a case leaves the switch as undefined, which React renders
 * as nothing.
 */
export function skillInstructionSections(target: TargetListItem): ReactNode {
  switch (target.formOfMeasureDetail) {
    case 'count':
      return (
        <>
          <KeyValueCard muted rows={[['Measure', 'Count']]} />
          <InstructionCard>
            <TextBlock label="Instructions" value={target.instructions} />
            <Techniques target={target} />
          </InstructionCard>
          <MinimumCriteriaCard target={target} label="Minimum count" />
        </>
      );
    // Average and total differ just in what durationRows returns for them.
    case 'duration_average':
    case 'duration_total':
      return (
        <>
          <KeyValueCard muted rows={durationRows(target)} />
          <InstructionTextGroup target={target} />
          <MinimumCriteriaCard target={target} label="Minimum duration" format={formatDuration} />
        </>
      );
    // Both show percent correct and the same texts. With prompting, the prompting card comes
    // before the texts and the card of minimum criteria is left out. The trial labels are passed
    // in because the default ones are capitalised differently.
    case 'dtt':
    case 'dtt_prompting':
      return (
        <>
          <KeyValueCard
            muted
            rows={[
              ['Form of Measure', 'Percent correct'],
              ...trialRows(target, 'Minimum trials', 'Expected trials'),
            ]}
          />
          {target.formOfMeasureDetail === 'dtt_prompting' ? <PromptingDetailsCard target={target} /> : null}
          <InstructionTextGroup target={target} />
          {target.formOfMeasureDetail === 'dtt' ? (
            <MinimumCriteriaCard target={target} label="Minimum score" format={asPercent} />
          ) : null}
        </>
      );
    // The definition is checked before its card is built; otherwise TextBlock would fill the card
    // with "None". The steps go in as afterSd, right below the SD.
    case 'task_analysis':
      return (
        <>
          {target.targetDefinition ? (
            <InstructionCard>
              <TextBlock value={target.targetDefinition} />
            </InstructionCard>
          ) : null}
          <KeyValueCard muted rows={[['Measure', 'Task Analysis'], ...trialRows(target)]} />
          <InstructionTextGroup
            target={target}
            afterSd={<TextBlock label="Steps" value={stepLines(target)} />}
          />
          <MinimumCriteriaCard target={target} label="Minimum score" format={asPercent} />
        </>
      );
    // The period row depends on the stored seconds, not on which of the two rates it is. The
    // minimum is formatted through a closure, because the card passes on the number alone and the
    // unit comes from the target's rate period; without a period a dash is shown.
    case 'rate_observation_period':
    case 'rate_session_duration':
      return (
        <>
          <KeyValueCard muted rows={[['Measure', 'Rate'], periodRow(target), ...trialRows(target)]} />
          <InstructionCard>
            <TextBlock label="Instructions" value={target.instructions} />
            <TextBlock label="Required material" value={target.requiredMaterial} />
          </InstructionCard>
          <MinimumCriteriaCard
            target={target}
            label="Minimum rate"
            format={(rate) => rateWithUnit(rate, target.ratePeriod)}
          />
        </>
      );
    case 'abc_observation':
      return <OtherMeasure target={target} />;
  }
}

interface TargetProps {
  readonly target: TargetListItem;
}

/**
 * Gathers trials, minimum score and the mastery count in one card, where the other forms put the
 * trials into the muted card at the top. The measure's name comes from the shared measures instead
 * of being written out here.
 */
function OtherMeasure({ target }: TargetProps) {
  return (
    <>
      <KeyValueCard muted rows={[['Measure', measureOf(target).label]]} />
      <InstructionCard>
        <TextBlock label="SD" value={target.sdInstructions} />
        <TextBlock label="Instructions" value={target.instructions} />
        <Techniques target={target} />
        <TextBlock label="Required material" value={target.requiredMaterial} />
      </InstructionCard>
      <KeyValueCard rows={[...trialRows(target), minimumRow(target, 'Minimum score', asPercent)]}>
        <MasteryCountRow target={target} />
      </KeyValueCard>
    </>
  );
}

interface MinimumCriteriaCardProps extends TargetProps {
  readonly label: string;
  /**
   * Gets a minimum that exists, since a missing one becomes a dash before any formatting. Without
   * a format the bare number is shown.
   */
  readonly format?: (minimum: number) => string;
}

/**
 * Has two rows in any case: the minimum, if need be with a dash, and the consecutive count. It
 * therefore never vanishes as an empty card would.
 */
function MinimumCriteriaCard({ target, label, format = String }: MinimumCriteriaCardProps) {
  return (
    <KeyValueCard rows={[minimumRow(target, label, format)]}>
      <MasteryCountRow target={target} />
    </KeyValueCard>
  );
}

/**
 * The caller's afterSd becomes a row between SD and material; left out, it is undefined, which
 * InstructionCard drops together with its dividing line.
 */
function InstructionTextGroup({ target, afterSd }: TargetProps & { readonly afterSd?: ReactNode }) {
  return (
    <InstructionCard>
      <TextBlock label="SD" value={target.sdInstructions} />
      {afterSd}
      <TextBlock label="Required material" value={target.requiredMaterial} />
      <TextBlock label="Instructions" value={target.instructions} />
      <Techniques target={target} />
    </InstructionCard>
  );
}

/**
 * Shared by the cards so that the list is worded alike everywhere. If the normalised text is
 * empty, TextBlock puts "None" in its place.
 */
function Techniques({ target }: TargetProps) {
  return (
    <TextBlock label="Intervention Techniques" value={normalizeStepList(target.interventionTechniques)} />
  );
}

// --- Rows -----------------------------------------------------------------------------------------

const minimumRow = (
  { minimumScore }: TargetListItem,
  label: string,
  format: (minimum: number) => string,
): KeyValue => [label, minimumScore == null ? MISSING : format(minimumScore)];

/**
 * A missing count gives null, which the card leaves out, while a count of 0 is a value and gets
 * its row. With minTrials 5 and no expectedTrials the result is one row, "Minimum Trials" 5, and a
 * null.
 */
function trialRows(
  { minTrials, expectedTrials }: TargetListItem,
  minimumLabel = 'Minimum Trials',
  expectedLabel = 'Expected Trials',
): (KeyValue | null)[] {
  return [
    minTrials == null ? null : [minimumLabel, minTrials],
    expectedTrials == null ? null : [expectedLabel, expectedTrials],
  ];
}

/**
 * Here 0 is treated like a missing period and gives no row, unlike the trial counts above.
 */
const periodRow = ({ observationPeriodSeconds: seconds }: TargetListItem): KeyValue | null =>
  seconds ? ['Observation Period', formatDuration(seconds)] : null;

/**
 * Unlike trialRows, an average names both trial counts even when they are missing, as "None" and
 * "Undefined".
 */
function durationRows({ formOfMeasureDetail, minTrials, expectedTrials }: TargetListItem): KeyValue[] {
  const measure: KeyValue = ['Measure', 'Duration'];
  // A total returns early and mentions no trials, even if the target has some stored.
  if (formOfMeasureDetail === 'duration_total') return [measure, ['Duration Type', 'Total duration']];
  return [
    measure,
    ['Duration Type', 'Average duration'],
    ['Minimum Trials', minTrials ?? 'None'],
    ['Expected Trials', expectedTrials ?? 'Undefined'],
  ];
}

/** All steps, also those that aren't taught yet. */
function stepLines({ taskAnalysisSteps: taught = [], taAllSteps: steps = taught }: TargetListItem): string {
  // Without taught steps the text stays empty, and TextBlock shows "None", even if taAllSteps
  // holds some. If taAllSteps is undefined, the taught steps stand in for it; that default works
  // because `taught` is bound before it in the same pattern.
  if (taught.length === 0) return '';
  // Sorts a copy and keeps the steps' own numbers instead of counting anew: steps 3 and 1 become a
  // line "1. …" followed by a line "3. …".
  return steps
    .toSorted((first, second) => first.stepNumber - second.stepNumber)
    .map(({ stepNumber, description }) => `${stepNumber}. ${description}`)
    .join('\n');
}
