/*
 * Draws a round gradient button that is positioned absolutely, so its distances count from the
 * edges of the parent it is placed in. One size value gives the width, the height and the corner
 * radius, and the gradient is laid behind the glyph. The default glyph is an inline drawing, while
 * other names go through Icon. The caller's style comes last and can override the position as
 * well.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { lightTheme } from '../../ground/theme/themeTokens';
import { LinearGradient } from '../display/LinearGradient';
import { Icon } from '../icons/Icon';
import { Touchable } from './Touchable';

export interface FloatingAddButtonProps {
  readonly onPress: () => void;
  readonly icon?: string;
  readonly iconSize?: number;
  readonly size?: number;
  readonly bottom?: number;
  readonly right?: number;
  readonly style?: StyleProp<ViewStyle>;
  readonly accessibilityLabel?: string;
}

/**
 * Also part of the default bottom distance, 32 + 56 = 88. Passing another size leaves that
 * distance at 88.
 */
const DEFAULT_SIZE = 56;
const TOP_LEFT = { x: 0, y: 0 };
const BOTTOM_RIGHT = { x: 1, y: 1 };

/** The round button that floats over the bottom right corner of a list. */
export function FloatingAddButton({
  onPress,
  icon = 'add',
  iconSize = 24,
  size = DEFAULT_SIZE,
  bottom = 32 + DEFAULT_SIZE,
  right = 24,
  style,
  accessibilityLabel = 'Add',
}: FloatingAddButtonProps) {
  // Half the size as radius makes the circle: 56 gives 28. The gradient repeats the radius because
  // the button doesn't clip its children.
  const circle = { width: size, height: size, borderRadius: size / 2 };
  return (
    <Touchable
      activeOpacity={0.85}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      onPress={onPress}
      style={[styles.button, circle, { bottom, right }, style]}
    >
      <LinearGradient
        colors={[lightTheme.brandGradientStart, lightTheme.brandGradientEnd]}
        start={TOP_LEFT}
        end={BOTTOM_RIGHT}
        style={[StyleSheet.absoluteFill, { borderRadius: size / 2 }]}
      />
      {icon === 'add' ? <PlusSign size={iconSize} /> : <Icon name={icon} size={iconSize} color="#FFFFFF" />}
    </Touchable>
  );
}

/**
 * Hidden from assistive technology because the button around it already has a label. The drawing
 * is 20 units wide, so at size 24 its 2 unit bars come out 2.4 wide.
 */
function PlusSign({ size }: { readonly size: number }) {
  return (
    <View>
      <svg aria-hidden width={size} height={size} viewBox="0 0 20 20" fill="#FFFFFF">
        <path d="M9 3h2v14H9zM3 9h14v2H3z" />
      </svg>
    </View>
  );
}

const styles = StyleSheet.create({
  button: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0px 4px 8px rgba(80, 80, 80, 0.4)',
  },
});
