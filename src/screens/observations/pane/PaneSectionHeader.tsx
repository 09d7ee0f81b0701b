/*
 * Draws the pressable heading of one section, with its title and a chevron for the fold state. It
 * keeps no fold state itself: a press hands sectionId to onToggle, and the chevron and the spoken
 * label change once the parent passes a new isExpanded. While disabled, the heading takes no press
 * and shows no hover fill.
 */
import { memo } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useHover } from '../../../components/hooks/useHover';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface PaneSectionHeaderProps {
  readonly sectionId: string;
  readonly title: string;
  readonly isExpanded: boolean;
  readonly isDisabled: boolean;
  /**
   * Gets the id back, so that one function can serve all headers. An inline function made anew on
   * each render would defeat the memo below.
   */
  readonly onToggle: (sectionId: string) => void;
  /**
   * Changes the drawn text through the style alone; the spoken label keeps the title as it was
   * passed.
   */
  readonly inCapitals?: boolean;
}

/** Folds and unfolds a section of the pane. */
export const PaneSectionHeader = memo(function PaneSectionHeader(props: PaneSectionHeaderProps) {
  const { sectionId, title, isExpanded, isDisabled, onToggle, inCapitals = false } = props;
  const palette = usePalette();
  const { isHovered, hoverProps } = useHover();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`${title} section, ${isExpanded ? 'expanded' : 'collapsed'}`}
      accessibilityState={{ expanded: isExpanded, disabled: isDisabled }}
      disabled={isDisabled}
      onPress={() => onToggle(sectionId)}
      {...hoverProps}
      style={[styles.header, isHovered && !isDisabled && { backgroundColor: palette.controlFill }]}
    >
      <Text
        numberOfLines={1}
        style={[styles.title, inCapitals && styles.capitals, { color: palette.textSecondary }]}
      >
        {title}
      </Text>
      <Icon name={isExpanded ? 'chevron-down' : 'chevron-forward'} size={14} color={palette.textTertiary} />
    </Touchable>
  );
});

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 36,
    paddingHorizontal: spacing.smd,
  },
  title: { ...typography.caption1, flex: 1, fontWeight: '700' },
  capitals: { textTransform: 'uppercase' },
});
