// The intervention plan of a behaviour: what to do before and after it, what it looks like, and when it is mastered.
import type { ReactNode } from 'react';
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { measureOf } from '../../../shared/measures/MEASURES';
import { formatDuration } from '../../../shared/time/durations';
import { InstructionCard, type KeyValue, KeyValueRow } from './InstructionCard';
import { MISSING, rateWithUnit } from './measureTexts';
import { TextBlock } from './TextBlock';

interface TargetProps {
  readonly target: TargetListItem;
}

/**
 * Runs as a plain function inside the panel, so parts that need the palette are components of
 * their own. The interventions keep their whitespace, so line breaks and indents appear as they
 * were entered. The mastery heading is an ordinary child of its card and gets a dividing line
 * below it.
 */
export function behaviorInstructionSections(target: TargetListItem): ReactNode {
  return (
    <>
      <InstructionCard muted>
        <TextBlock
          label="Antecedent Intervention"
          value={target.antecedentIntervention}
          fallback="Undefined"
          keepWhitespace
        />
        <TextBlock
          label="Consequential Intervention"
          value={target.consequentialIntervention}
          fallback="Undefined"
          keepWhitespace
        />
      </InstructionCard>
      <Description target={target} />
      <InstructionCard>
        <MasteryHeading />
        {masteryRows(target).map(([label, value]) => (
          <KeyValueRow key={label} label={label} value={String(value)} />
        ))}
      </InstructionCard>
    </>
  );
}

/**
 * The unit of the measure decides the wording. A count leaves out empty instructions, keeps
 * whitespace and calls a missing topography "Undefined"; other units show the instructions in any
 * case, trimmed, and say "None". The last row exists just for rates and durations.
 */
function Description({ target }: TargetProps) {
  const { unit } = measureOf(target);
  const isCount = unit === 'count';
  return (
    <InstructionCard>
      {isCount && !target.instructions ? null : (
        <TextBlock label="Instructions" value={target.instructions} keepWhitespace={isCount} />
      )}
      <TextBlock
        label="Topography"
        value={target.topography}
        fallback={isCount ? 'Undefined' : 'None'}
        keepWhitespace={isCount}
      />
      {unit === 'rate' ? <TextBlock label="Observation period" value={periodText(target)} /> : null}
      {unit === 'duration' ? <TextBlock label="Duration type" value={durationTypeText(target)} /> : null}
    </InstructionCard>
  );
}

/**
 * The session counts as the period if the measure says so, even when seconds are stored, and also
 * if the seconds are missing or 0.
 */
function periodText({ formOfMeasureDetail, observationPeriodSeconds: seconds }: TargetListItem): string {
  return formOfMeasureDetail === 'rate_session_duration' || !seconds
    ? 'Session duration'
    : formatDuration(seconds);
}

function durationTypeText({ durationType }: TargetListItem): string {
  // The empty text makes TextBlock show its fallback, "None".
  if (!durationType) return '';
  // Whatever is set and isn't 'TotalDuration' reads as an average.
  return durationType === 'TotalDuration' ? 'Total duration' : 'Average duration';
}

/**
 * A component because it uses a hook, which behaviorInstructionSections can't do itself.
 */
function MasteryHeading() {
  const { text } = usePalette();
  return (
    <Text accessibilityRole="header" style={[styles.heading, { color: text }]}>
      Mastery Criteria
    </Text>
  );
}

/**
 * The maximum comes first if the unit has one; the row of weeks is there in any case, with a dash
 * for a missing number. The field is called consecutiveSessions, but for behaviours its number is
 * worded as weeks.
 */
function masteryRows(target: TargetListItem): KeyValue[] {
  const maximum = maximumRow(target);
  return [...(maximum ? [maximum] : []), ['Consecutive weeks', target.consecutiveSessions ?? MISSING]];
}

/**
 * Null means that the unit has no maximum row, while a dash means that the row applies but its
 * value is missing. There is no default case, so under strict null checks a new unit without a
 * case fails to compile.
 */
function maximumRow(target: TargetListItem): KeyValue | null {
  const { maxCount, maxDuration, maxRatePerSession, ratePeriod } = target;
  switch (measureOf(target).unit) {
    case 'count':
      return ['Maximum count per week', maxCount ?? MISSING];
    case 'duration':
      // Compared with null, so a maximum of 0 is formatted as a duration and not taken for a
      // missing one.
      return ['Maximum duration', maxDuration == null ? MISSING : formatDuration(maxDuration)];
    case 'rate': {
      // Null just when no rate is stored. A stored rate without a period already comes back as the
      // dash.
      const rate = maxRatePerSession == null ? null : rateWithUnit(maxRatePerSession, ratePeriod);
      // The plain count steps in when no rate is stored: a maxCount of 4 shows as "4", without a
      // unit. A rate that lacks its period keeps its dash, since that is a text and not null.
      return ['Maximum rate', rate ?? maxCount ?? MISSING];
    }
    case 'percent':
    case null:
      return null;
  }
}

const styles = StyleSheet.create({
  heading: { ...typography.headline, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
});
