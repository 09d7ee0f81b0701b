// The mark of a target that carries comments: an icon for those on its data points, a pill for one of the BCBA.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { TargetCommentState } from './targetCommentIndicatorState';

export interface TargetCommentIndicatorProps {
  readonly state: TargetCommentState;
  readonly targetName: string;
  readonly testID?: string;
}

/**
 * Each label ends in "on" because the target's name is put behind it, as in "Comments on Names
 * colors".
 */
const LABELS: Readonly<Record<TargetCommentState, string>> = {
  comment: 'Comments on',
  bcbaNoteUnread: 'Unread comment from your BCBA on',
  bcbaNoteOwn: 'Your BCBA comment on',
};

/**
 * Data point comments get a bare icon and the two BCBA states share the pill, so a new state would
 * fall through to the pill.
 */
export function TargetCommentIndicator({ state, targetName, testID }: TargetCommentIndicatorProps) {
  const palette = usePalette();
  // Both shapes take these props, so a screen reader meets one image with the full label instead
  // of the short caption. `as const` keeps the role a literal type.
  const described = {
    accessible: true,
    role: 'img',
    accessibilityLabel: `${LABELS[state]} ${targetName}`,
    testID,
  } as const;
  if (state === 'comment') {
    return (
      <View {...described} style={styles.comment}>
        <Icon name="chatbubble-outline" size={20} color={palette.textTertiary} />
      </View>
    );
  }
  // The unread state differs by its dot as well as by colour, so it can be told without seeing
  // colours.
  const isUnread = state === 'bcbaNoteUnread';
  const backgroundColor = isUnread ? palette.accentBackgroundSoft : palette.controlFill;
  const color = isUnread ? palette.accentTextStrong : palette.textSecondary;
  return (
    <View {...described} style={[styles.pill, { backgroundColor }]}>
      {isUnread ? <View style={[styles.dot, { backgroundColor: color }]} /> : null}
      <Text style={[styles.caption, { color }]}>BCBA comment</Text>
    </View>
  );
}

/**
 * The 28 box leaves 4 on each side of the 20 icon. The dot's radius is half its width, which makes
 * it round.
 */
const styles = StyleSheet.create({
  comment: { width: 28, height: 28, alignItems: 'center', justifyContent: 'center' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: spacing.xs,
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: borderRadius.round,
  },
  dot: { width: 6, height: 6, borderRadius: 3 },
  caption: { ...typography.caption2, fontWeight: '700' },
});
