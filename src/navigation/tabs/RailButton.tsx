/*
 * Draws a button of the side rail in one of two shapes, chosen by whether there is text: a row
 * with icon and text, or a small square with the icon alone. Colours come from the palette that
 * the caller passes in. Being busy blocks presses, holds back the hover colour and is announced to
 * assistive technology; the spinner needs a second prop besides.
 */
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { Spinner } from '../../components/display/Spinner';
import { useHover } from '../../components/hooks/useHover';
import { Icon } from '../../components/icons/Icon';
import type { SideRailPalette } from './sideRailPalettes';

export interface RailButtonProps {
  readonly icon: string;
  /** Beside the icon; without it the button is a small square. */
  readonly text?: string;
  /**
   * Required even where there is text, since the square shape shows nothing that a screen reader
   * could read out.
   */
  readonly accessibilityLabel: string;
  readonly accessibilityHint?: string;
  /**
   * Left undefined by buttons that open nothing, so that no expanded or collapsed state is set for
   * them.
   */
  readonly expanded?: boolean;
  readonly busy?: boolean;
  /** Takes the icon's place while busy. */
  readonly showsSpinner?: boolean;
  readonly testID?: string;
  readonly palette: SideRailPalette;
  readonly onPress: () => void;
}

/**
 * An empty text counts as none and gives the square. The props that are not destructured stay in
 * the rest object and are passed on one by one.
 */
export function RailButton({
  icon,
  text,
  busy = false,
  showsSpinner = false,
  palette,
  ...props
}: RailButtonProps) {
  const { isHovered, hoverProps } = useHover();
  return (
    <Touchable
      {...hoverProps}
      testID={props.testID}
      accessibilityRole="button"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityHint={props.accessibilityHint}
      accessibilityState={{ disabled: busy, busy, expanded: props.expanded }}
      disabled={busy}
      onPress={props.onPress}
      hitSlop={text ? undefined : 8}
      style={[
        text ? styles.wide : styles.square,
        isHovered && !busy && { backgroundColor: palette.buttonHover },
      ]}
    >
      {busy && showsSpinner ? (
        <Spinner size="small" color={palette.icon} />
      ) : (
        <Icon name={icon} size={16} color={palette.icon} />
      )}
      {text ? (
        <Text numberOfLines={1} style={[styles.text, { color: palette.title }]}>
          {text}
        </Text>
      ) : null}
    </Touchable>
  );
}

/**
 * The square measures 26 by 26; the hitSlop of 8 on each side brings its touch area to 42 by 42.
 * The wide shape is at least 36 high and gets no such margin.
 */
const styles = StyleSheet.create({
  square: {
    width: 26,
    height: 26,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    alignSelf: 'center',
  },
  wide: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 36,
    paddingHorizontal: 10,
    borderRadius: 10,
  },
  text: { fontSize: 13, lineHeight: 18, fontWeight: '600', flexShrink: 1 },
});
