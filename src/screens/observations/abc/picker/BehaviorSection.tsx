/*
 * Draws one titled group of behaviors as a list of rows that can be pressed. The section gets
 * behaviors that are already filtered and hands onChoose unchanged to its rows; a press gives the
 * whole choice back to the parent, which decides where to go. It keeps no state, and it needs
 * behaviorId to be unique within a section, as that is the key of a row.
 */
import { memo } from 'react';
import { StyleSheet, Text } from 'react-native';
import { ABC_STATE_LABELS, AbcStateChip } from '../../../../components/display/AbcStateChip';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../../components/lists/GroupedList';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcBehaviorChoice } from '../../../../services/behaviors/abcBehaviorChoices';

export interface BehaviorSectionProps {
  readonly title: string;
  readonly behaviors: readonly AbcBehaviorChoice[];
  readonly onChoose: (behavior: AbcBehaviorChoice) => void;
}

/** Nothing without behaviours. */
export function BehaviorSection({ title, behaviors, onChoose }: BehaviorSectionProps) {
  const palette = usePalette();
  if (behaviors.length === 0) return null;
  return (
    <>
      <Text
        accessibilityRole="header"
        aria-level={2}
        style={[styles.title, { color: palette.textSecondary }]}
      >
        {title}
      </Text>
      <GroupedList separatorInset={spacing.md}>
        {behaviors.map((behavior) => (
          <BehaviorRow key={behavior.behaviorId} behavior={behavior} onChoose={onChoose} />
        ))}
      </GroupedList>
    </>
  );
}

interface BehaviorRowProps {
  readonly behavior: AbcBehaviorChoice;
  readonly onChoose: (behavior: AbcBehaviorChoice) => void;
}

/**
 * Skips rendering while behavior and onChoose are the same references, which holds during a search
 * only as long as the parent keeps onChoose stable.
 */
const BehaviorRow = memo(({ behavior, onChoose }: BehaviorRowProps) => {
  const { behaviorId, name, objectiveNames, state } = behavior;
  const objectives = objectiveNames.join(' · ');
  // The state 'none' has no spoken text. It becomes '', as do missing objectives, and the filter
  // below drops both, so the label has no stray commas: a behavior with neither is announced by
  // its name alone.
  const spokenState = state === 'none' ? '' : ABC_STATE_LABELS[state].spoken;
  return (
    <ThemedListRow
      label={name}
      sublabel={objectives}
      trailing={<AbcStateChip state={state} />}
      accessibilityLabel={[name, objectives, spokenState].filter(Boolean).join(', ')}
      accessibilityHint="Starts an ABC observation for this behavior"
      testID={`abc-behavior-${behaviorId}`}
      onPress={() => onChoose(behavior)}
    />
  );
});

const styles = StyleSheet.create({
  title: {
    ...typography.footnote,
    paddingHorizontal: spacing.xl,
    paddingTop: spacing.md,
    textTransform: 'uppercase',
  },
});
