/*
 * Draws one tab of the side rail from the same navigator options that a bar below would use, so
 * that both take title, icon, test ID and accessibility label from one place. The caller decides
 * about selection, disabling and collapsing; the item itself keeps just the hover state. Selection
 * sets a single colour that goes to both icon and label.
 */
import type { BottomTabNavigationOptions } from '@react-navigation/bottom-tabs';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { useHover } from '../../components/hooks/useHover';
import type { SideRailPalette } from './sideRailPalettes';

export interface RailItemProps {
  readonly name: string;
  readonly options: BottomTabNavigationOptions;
  readonly isSelected: boolean;
  /** Somebody edits: the user stays on the screen. */
  readonly isDisabled: boolean;
  readonly isCollapsed: boolean;
  /**
   * Null, like an empty string, leaves the hint out; a collapsed item doesn't show it either.
   */
  readonly shortcut: string | null;
  readonly palette: SideRailPalette;
  readonly onPress: () => void;
}

/**
 * In the style list a later entry wins: the accent of a selected item covers the hover colour, and
 * the collapsed style takes back the right padding, so that the icon sits in the middle.
 */
export function RailItem(props: RailItemProps) {
  const { name, options, isSelected, isDisabled, isCollapsed, shortcut, palette } = props;
  const { isHovered, hoverProps } = useHover();
  // The navigator also allows a function as tabBarLabel, which can't be shown as text here, so the
  // title comes next and the route name last. MainTabs sets no tabBarLabel, so StudentsTab reads
  // "Learners". With 3 unread messages the visible label stays "Messages", while the accessibility
  // label becomes "Messages, 3 unread messages".
  const label = typeof options.tabBarLabel === 'string' ? options.tabBarLabel : (options.title ?? name);
  const color = isSelected ? palette.selected : palette.unselected;
  return (
    <Touchable
      {...hoverProps}
      testID={options.tabBarButtonTestID}
      accessibilityRole="tab"
      accessibilityLabel={options.tabBarAccessibilityLabel ?? label}
      accessibilityState={{ selected: isSelected, disabled: isDisabled }}
      disabled={isDisabled}
      onPress={props.onPress}
      style={[
        styles.item,
        isCollapsed && styles.collapsed,
        isHovered && !isDisabled && { backgroundColor: palette.itemHover },
        isSelected && { backgroundColor: palette.accent },
        isDisabled && styles.disabled,
      ]}
    >
      {options.tabBarIcon?.({ focused: isSelected, color, size: 22 })}
      {isCollapsed ? null : (
        <>
          <Text numberOfLines={1} style={[styles.label, { color }]}>
            {label}
          </Text>
          {shortcut ? <Text style={[styles.shortcut, { color: palette.shortcut }]}>{shortcut}</Text> : null}
        </>
      )}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  item: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    height: 40,
    paddingRight: 10,
    borderRadius: 10,
  },
  collapsed: { justifyContent: 'center', paddingRight: 0 },
  disabled: { opacity: 0.45 },
  label: { flex: 1, fontSize: 14, lineHeight: 20, fontWeight: '600' },
  shortcut: { fontSize: 11, lineHeight: 14 },
});
