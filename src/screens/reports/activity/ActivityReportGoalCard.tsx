/*
 * Draws one goal as a card, with a heading above whatever target rows the caller passes in. The
 * heading is built once and wrapped in a button only if there is a handler for it. The rows stay
 * outside that button, so that their own buttons and charts can be pressed and read separately.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { ReportedGoal } from './reportSections';

export interface ActivityReportGoalCardProps {
  readonly goal: ReportedGoal;
  readonly onViewGoal?: (goal: ReportedGoal) => void;
  /** Its targets. */
  readonly children: ReactNode;
}

export function ActivityReportGoalCard({ goal, onViewGoal, children }: ActivityReportGoalCardProps) {
  const palette = usePalette();
  // Empty and missing names drop out before joining: 'Communication' with '' gives "Communication"
  // without a slash. If both are missing, the result is '' and the line below the goal's name is
  // left out.
  const place = [goal.domainName, goal.subDomainName].filter(Boolean).join('/');
  const header = (
    <View style={[styles.header, { borderBottomColor: palette.separator }]}>
      <Text numberOfLines={2} style={[typography.headline, { color: palette.textSecondary }]}>
        {goal.goalName}
      </Text>
      {place ? (
        <Text numberOfLines={1} style={[typography.caption1, { color: palette.textTertiaryStrong }]}>
          {place}
        </Text>
      ) : null}
    </View>
  );
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      {onViewGoal ? (
        <Touchable
          activeOpacity={0.7}
          accessibilityRole="button"
          accessibilityLabel={goal.goalName}
          accessibilityHint="Opens goal details"
          onPress={() => onViewGoal(goal)}
        >
          {header}
        </Touchable>
      ) : (
        header
      )}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    marginHorizontal: spacing.md,
    marginBottom: spacing.smd,
    borderRadius: borderRadius.md,
    overflow: 'hidden',
  },
  header: {
    gap: 2,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
});
