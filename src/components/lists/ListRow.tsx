// The row of the grouped lists. Pressable when it has a press or long-press handler; a long press is also a right
// click, and both usually lead to the copy menu.
import type { ComponentType, ReactNode } from 'react';
import {
  type AccessibilityRole,
  type AccessibilityState,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from 'react-native';
import { lightTheme, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';
import { rightClickProps } from '../page/rightClickProps';
import { ListChevron } from './ListChevron';

/** What a long press and a right click both tell; a call by assistive technology tells nothing. */
export interface RowPressEvent {
  /**
   * Page coordinates. For a right click the row builds this object itself from the pointer's x and
   * y.
   */
  readonly nativeEvent: { readonly pageX: number; readonly pageY: number };
}

export interface ListRowProps {
  readonly label: string;
  readonly sublabel?: string;
  readonly sublabelNumberOfLines?: number;
  readonly icon?: string;
  /**
   * Wins over `icon` when both are given. It is drawn at size 16 inside the same coloured tile.
   */
  readonly iconComponent?: ComponentType<{ size?: number; color?: string }>;
  readonly iconBackground?: string;
  readonly iconColor?: string;
  readonly value?: string;
  /**
   * Takes the place of `value` unless it is null or undefined. A `false` passed here therefore
   * draws nothing and still hides the value, which goes on being part of the spoken description.
   */
  readonly trailing?: ReactNode;
  readonly onPress?: () => void;
  /**
   * The event is undefined when assistive technology triggers the action, so a handler that places
   * a menu needs a position of its own for that case.
   */
  readonly onLongPress?: (event?: RowPressEvent) => void;
  /**
   * Matters only together with `onPress`: a row that has nothing but a long press shows no chevron
   * in any case.
   */
  readonly hideChevron?: boolean;
  readonly destructive?: boolean;
  /**
   * Without handlers this only pales the row; with them it also goes to `Touchable` and into the
   * accessibility state.
   */
  readonly disabled?: boolean;
  /**
   * Replaces the label of a pressable row. On a row without handlers it turns the whole row into
   * one accessible group, and without it the texts there are left to be read separately.
   */
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
  readonly accessibilityRole?: AccessibilityRole;
  readonly accessibilityState?: AccessibilityState;
  readonly testID?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly theme: ThemePalette;
}

export function ListRow(props: ListRowProps) {
  const { theme, disabled = false, onPress, onLongPress, testID, accessibilityLabel } = props;
  // Later entries win, so the caller's `style` can override the surface colour and the disabled
  // opacity.
  const style = [styles.row, { backgroundColor: theme.surface }, disabled && styles.disabled, props.style];
  // A row that does nothing must not be announced as a button. The hint, role and state props have
  // no effect in this branch.
  if (!onPress && !onLongPress) {
    return (
      <View
        testID={testID}
        style={style}
        {...(accessibilityLabel ? { accessible: true, role: 'group' as const, accessibilityLabel } : {})}
      >
        <RowContent {...props} />
      </View>
    );
  }
  // Turns two coordinates into the shape of a long-press event: a right click at 120, 340 gives
  // pageX 120 and pageY 340. Stays undefined without a long-press handler, so that
  // `rightClickProps` gets nothing to call.
  const openAtPointer =
    onLongPress && ((pageX: number, pageY: number) => onLongPress({ nativeEvent: { pageX, pageY } }));
  return (
    <Touchable
      activeOpacity={0.6}
      testID={testID}
      disabled={disabled}
      onPress={onPress}
      onLongPress={onLongPress}
      accessibilityLabel={accessibilityLabel ?? props.label}
      // The label stands in for the row's texts; what else the row says follows as its description.
      accessibilityHint={props.accessibilityHint ?? [props.sublabel, props.value].filter(Boolean).join(', ')}
      accessibilityRole={props.accessibilityRole ?? 'button'}
      accessibilityState={{ ...props.accessibilityState, disabled }}
      {...(onLongPress && {
        accessibilityActions: [{ name: 'longpress', label: 'Copy' }],
        // The action's name is not checked because `longpress` is the only one declared.
        onAccessibilityAction: () => onLongPress(),
      })}
      {...rightClickProps(openAtPointer)}
      style={style}
    >
      <RowContent {...props} />
    </Touchable>
  );
}

function RowContent(props: ListRowProps) {
  const { theme, disabled, destructive, sublabel, value, trailing } = props;
  // Disabled comes before destructive: a disabled delete row gets the pale tertiary colour, not
  // the error colour, and the row's opacity of 0.4 on top.
  const labelColor = disabled ? theme.textTertiary : destructive ? theme.error : theme.textSecondary;
  return (
    <>
      <LeadingIcon {...props} />
      <View style={styles.texts}>
        <Text style={[typography.body, { color: labelColor }]}>{props.label}</Text>
        {sublabel ? (
          <Text
            numberOfLines={props.sublabelNumberOfLines ?? 1}
            style={[typography.caption1, { color: theme.textSecondary }]}
          >
            {sublabel}
          </Text>
        ) : null}
      </View>
      {trailing ??
        (value ? (
          <Text numberOfLines={1} style={[styles.value, { color: theme.textTertiaryStronger }]}>
            {value}
          </Text>
        ) : null)}
      {props.onPress && !props.hideChevron ? <ListChevron disabled={disabled} /> : null}
    </>
  );
}

function LeadingIcon({ icon, iconComponent: IconComponent, theme, ...props }: ListRowProps) {
  if (!icon && !IconComponent) return null;
  // Taken from the light palette in both schemes, so the glyph on the coloured tile does not turn
  // dark with the surface.
  const color = props.iconColor ?? lightTheme.surface;
  return (
    <View style={[styles.iconTile, { backgroundColor: props.iconBackground ?? theme.primary }]}>
      {IconComponent ? (
        <IconComponent size={16} color={color} />
      ) : (
        <Icon name={icon ?? ''} size={16} color={color} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 50,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  disabled: { opacity: 0.4 },
  iconTile: { width: 28, height: 28, borderRadius: 7, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0 },
  value: { ...typography.body, flexShrink: 1, maxWidth: '60%' },
});
