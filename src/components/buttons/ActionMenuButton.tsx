/*
 * Draws a small outlined box with three dots that opens a menu of the caller's actions. The box is
 * passed as the child of ActionMenu, which handles the opening and reports the chosen id, so the
 * box has no press handler of its own. Box and glyph take their colours from the scheme of the
 * surrounding toolbar.
 */
import { StyleSheet, View } from 'react-native';
import { colors } from '../../ground/theme/themeTokens';
import { useToolbarScheme } from '../headers/toolbarContext';
import { Icon } from '../icons/Icon';
import { ActionMenu, type ActionMenuProps } from './ActionMenu';

export interface ActionMenuButtonProps extends Pick<ActionMenuProps, 'actions' | 'onSelect'> {
  readonly accessibilityLabel: string;
}

/** The more-options button of toolbars. */
export function ActionMenuButton({ actions, onSelect, accessibilityLabel }: ActionMenuButtonProps) {
  // One flag drives both the box and the glyph, so that the two can't end up in different schemes.
  const dark = useToolbarScheme() === 'dark';
  return (
    <ActionMenu actions={actions} onSelect={onSelect}>
      <View
        accessible
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        aria-haspopup="menu"
        style={[styles.box, dark && styles.darkBox]}
      >
        <Icon name="ellipsis-horizontal" size={16} color={colors[dark ? 'dark' : 'light'].textSecondary} />
      </View>
    </ActionMenu>
  );
}

/**
 * darkBox replaces colours alone; size, radius and border width still come from box, so box must
 * come first in the style array.
 */
const styles = StyleSheet.create({
  box: {
    width: 32,
    height: 32,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: 'rgba(60,60,67,0.22)',
    backgroundColor: '#FFFFFF',
    alignItems: 'center',
    justifyContent: 'center',
    cursor: 'pointer',
  },
  darkBox: { borderColor: colors.dark.border, backgroundColor: colors.dark.surface },
});
