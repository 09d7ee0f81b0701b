// The title of a section, with an optional subtitle and an optional link to more.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { commonStyles, spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { ListChevron } from './ListChevron';

export interface SectionHeaderProps {
  readonly title: string;
  readonly subtitle?: string;
  /**
   * The link appears only when this and `onActionPress` are both given; either one alone draws
   * nothing.
   */
  readonly actionLabel?: string;
  readonly onActionPress?: () => void;
  /**
   * Colours the title, the link's text and its chevron, but not the subtitle. Without it each of
   * them falls back to its own palette colour.
   */
  readonly accentColor?: string;
  /**
   * Goes on the outer row after the default paddings, so it can override them.
   */
  readonly style?: StyleProp<ViewStyle>;
  /** Lets the title wrap and take only the width it needs. */
  readonly fitContent?: boolean;
}

/**
 * The title is announced as a level 2 heading, whatever its size or colour. The link is a separate
 * button beside it, so pressing the title does nothing.
 */
export function SectionHeader(props: SectionHeaderProps) {
  const { title, subtitle, actionLabel, onActionPress, accentColor, style, fitContent = false } = props;
  const palette = usePalette();
  return (
    <View style={[styles.row, style]}>
      <View style={fitContent ? styles.fittedTitle : styles.titleBlock}>
        <Text
          accessibilityRole="header"
          aria-level={2}
          numberOfLines={fitContent ? undefined : 1}
          style={[commonStyles.sectionTitle, { color: accentColor ?? palette.text }]}
        >
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={1} style={[styles.subtitle, { color: palette.textSecondary }]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {actionLabel && onActionPress ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel={actionLabel}
          hitSlop={8}
          onPress={onActionPress}
          style={styles.action}
        >
          <Text style={[typography.body, { color: accentColor ?? palette.primaryTextStrong }]}>
            {actionLabel}
          </Text>
          <ListChevron color={accentColor} />
        </Touchable>
      ) : null}
    </View>
  );
}

/**
 * `titleBlock` fills the free width and so pushes the link to the right edge; its `minWidth` of 0
 * lets a long title be cut off instead of pushing the link out. `fittedTitle` does not grow, so
 * the link follows directly after a short title, and a long one shrinks and wraps.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingTop: spacing.md,
    paddingBottom: spacing.sm,
  },
  titleBlock: { flex: 1, minWidth: 0 },
  fittedTitle: { flexShrink: 1 },
  subtitle: { ...typography.subhead, marginTop: 2 },
  action: { flexDirection: 'row', alignItems: 'center' },
});
