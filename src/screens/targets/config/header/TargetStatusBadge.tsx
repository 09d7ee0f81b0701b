/*
 * Shows the phase of a target as an icon and a label on a tinted pill. The status and the
 * achievement status are first resolved to one display, which gives label, color and icon
 * together. To a screen reader the pill is a single image with the label in its description.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { goalStatusDisplayFromLifecycle } from '../../../../components/icons/goalStatusDisplay';
import { readableStatusColor } from '../../../../components/icons/sessionStatusDisplay';
import { borderRadius, spacing, typography, withAlpha } from '../../../../ground/theme/themeTokens';

export interface TargetStatusBadgeProps {
  /** A status, or the raw lifecycle status as stored. */
  readonly status: string | null | undefined;
  readonly achievementStatusId?: string | null;
}

/**
 * Share of the status color in the background, 12 percent, so that the text stands out from it.
 */
const FILL_ALPHA = 0.12;

/** The phase of a target as a pill. */
export function TargetStatusBadge({ status, achievementStatusId }: TargetStatusBadgeProps) {
  const palette = usePalette();
  const display = goalStatusDisplayFromLifecycle(status, achievementStatusId);
  // A status without a display draws nothing, not an empty pill.
  if (!display) return null;
  const { label, color, Icon } = display;
  // Text and icon take the adjusted color; the fill is made from the status color itself.
  const readableColor = readableStatusColor(color, palette);
  return (
    <View
      role="img"
      accessibilityLabel={`Target status: ${label}`}
      style={[styles.pill, { backgroundColor: withAlpha(color, FILL_ALPHA) }]}
    >
      <Icon size={14} color={readableColor} />
      <Text numberOfLines={1} style={[styles.label, { color: readableColor }]}>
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
