// A large button that records something with one press. It answers at once; nothing is waited for.
import type { Ref } from 'react';
import { StyleSheet, Text, type View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../services/observations/TargetListItem';

/**
 * Draws the large button of the entry cards and supplies the colours that tell behaviours and
 * skills apart. The caller chooses the colour, usually through accentColor, and the button derives
 * its background and label colour from it. A secondary button uses the same colour as a faint
 * tint.
 */
export interface EntryButtonProps {
  readonly label: string;
  /**
   * Read out in place of the visible label, which can be as short as Count.
   */
  readonly accessibilityLabel: string;
  readonly color: string;
  readonly icon?: string;
  /** For the buttons beside the main one. */
  readonly isSecondary?: boolean;
  /**
   * Blocks the press, is reported to assistive technology and dims the button.
   */
  readonly disabled?: boolean;
  readonly onPress: () => void;
  readonly ref?: Ref<View>;
}

/**
 * The share of the colour that is left in a secondary background.
 */
const SECONDARY_ALPHA = 0.2;

export function EntryButton(props: EntryButtonProps) {
  const { label, color, icon, isSecondary = false, disabled = false } = props;
  const palette = usePalette();
  // White is meant for the full colour. On the faint tint the normal text colour is used, which
  // follows the theme.
  const labelColor = isSecondary ? palette.text : '#FFFFFF';
  return (
    <Touchable
      ref={props.ref}
      activeOpacity={0.7}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={props.onPress}
      style={[
        styles.button,
        { backgroundColor: isSecondary ? withAlpha(color, SECONDARY_ALPHA) : color },
        disabled && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={24} color={labelColor} /> : null}
      <Text style={[styles.label, { color: labelColor }]}>{label}</Text>
    </Touchable>
  );
}

/** Behaviours are violet, skills blue. */
export function accentColor({ type }: Pick<TargetListItem, 'type'>, palette: ThemePalette): string {
  // Any type other than behavior gets the skill colour, here and in accentTextColor.
  return type === 'behavior' ? palette.statusScheduled : palette.statusInProgress;
}

/** The same accent for small texts, which need more contrast. */
export function accentTextColor({ type }: Pick<TargetListItem, 'type'>, palette: ThemePalette): string {
  return type === 'behavior' ? palette.accentTextStrong : palette.primaryTextStrong;
}

/**
 * With flex 1, buttons side by side share the row equally. The height is a minimum, so larger text
 * can still make a button grow.
 */
const styles = StyleSheet.create({
  button: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs,
    minHeight: 64,
    paddingHorizontal: spacing.smd,
    borderRadius: 16,
  },
  disabled: { opacity: 0.45 },
  label: { ...typography.title3, fontSize: 20, fontWeight: '700' },
});
