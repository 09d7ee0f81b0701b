// The behaviours from which to choose, with the button that puts the ticked ones into the care plan.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import {
  ACTION_BUTTON_MIN_HEIGHT,
  PrimaryActionButton,
} from '../../../components/buttons/PrimaryActionButton';
import { useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { LibraryBehavior } from '../../../services/behaviors/behaviorLibrary';
import { BehaviorRow } from './BehaviorRow';
import type { BehaviorChoice } from './useBehaviorChoice';

export const ADD_BEHAVIOR_ROW = {
  label: 'Add Behavior',
  placeholder: 'Behavior name',
  hideLeadingIcon: true,
  offersCommitCircle: true,
} as const;

interface BehaviorPickerProps {
  readonly behaviors: readonly LibraryBehavior[];
  readonly choice: BehaviorChoice;
  readonly categoryName: string | undefined;
}

export function BehaviorPicker({ behaviors, choice, categoryName }: BehaviorPickerProps) {
  const palette = usePalette();
  const limit = useCharacterLimit('behavior');
  const { growth, onLayout } = useFooterGrowth();
  const toggle = useEventCallback(choice.toggle);
  return (
    <>
      <ScrollView
        testID="behaviors-scroll"
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingBottom: 2 * spacing.md + ACTION_BUTTON_MIN_HEIGHT + growth }}
      >
        {categoryName ? <SectionHeader title={categoryName} /> : null}
        <GroupedList>
          <InlineAddRow {...ADD_BEHAVIOR_ROW} {...choice.addRow} maxLength={limit} hideDivider />
        </GroupedList>
        <Text
          accessibilityRole="header"
          aria-level={2}
          style={[styles.caption, { color: palette.textSecondary }]}
        >
          Your Behaviors
        </Text>
        {behaviors.length === 0 ? (
          <NoBehaviors />
        ) : (
          <GroupedList separatorInset={spacing.md}>
            {behaviors.map((behavior) => (
              <BehaviorRow
                key={behavior.id}
                behavior={behavior}
                isChosen={choice.isChosen(behavior.id)}
                onToggle={toggle}
              />
            ))}
          </GroupedList>
        )}
      </ScrollView>
      <View style={styles.footer}>
        <PrimaryActionButton
          label="Add"
          disabled={!choice.hasChosen || choice.addRow.isActive}
          onPress={choice.add}
          onLayout={onLayout}
        />
      </View>
    </>
  );
}

export function NoBehaviors() {
  const palette = usePalette();
  return <Text style={[styles.empty, { color: palette.textSecondary }]}>No behaviors in this category.</Text>;
}

const styles = StyleSheet.create({
  caption: { ...typography.footnote, paddingHorizontal: spacing.md, paddingTop: spacing.md },
  empty: { ...typography.body, padding: spacing.md },
  footer: { position: 'absolute', left: spacing.md, right: spacing.md, bottom: spacing.md },
});
