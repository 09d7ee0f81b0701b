import { StyleSheet, Text, View } from 'react-native';
import { goalStatusDisplayFromLifecycle } from '../../../../components/icons/goalStatusDisplay';
import { borderRadius, spacing, typography, withAlpha } from '../../../../ground/theme/themeTokens';

export interface TargetStatusBadgeProps {
  /** A status, or the raw lifecycle status as stored. */
  readonly status: string | null | undefined;
  readonly achievementStatusId?: string | null;
}

const FILL_ALPHA = 0.12;

/** The phase of a target as a pill. */
export function TargetStatusBadge({ status, achievementStatusId }: TargetStatusBadgeProps) {
  const display = goalStatusDisplayFromLifecycle(status, achievementStatusId);
  if (!display) return null;
  const { label, color, Icon } = display;
  return (
    <View
      role="img"
      accessibilityLabel={`Target status: ${label}`}
      style={[styles.pill, { backgroundColor: withAlpha(color, FILL_ALPHA) }]}
    >
      <Icon size={14} color={color} />
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {label}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 6,
    minHeight: 24,
    paddingHorizontal: spacing.sm,
    borderRadius: borderRadius.round,
  },
  label: { ...typography.caption1, fontWeight: '600' },
});
