// A person's initials in a tinted circle, with an optional dot in the colour of a message channel.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { typography, withAlpha } from '../../ground/theme/themeTokens';
import { splitDisplayName } from '../../shared/text/personNames';
import { usePalette } from '../hooks/usePalette';

export interface AvatarProps {
  readonly name?: string | null;
  /**
   * Shown as given, neither shortened nor upper-cased, in place of the letters taken from the
   * name.
   */
  readonly initials?: string;
  readonly size?: number;
  readonly color?: string;
  readonly channelColor?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly testID?: string;
}

export function Avatar({ name, initials, size = 40, color, channelColor, style, testID }: AvatarProps) {
  const palette = usePalette();
  const tint = color ?? palette.primary;
  // The dot is 28% of the circle but at least 8 wide, so that it stays visible on small avatars: a
  // size of 40 gives 11, while a size of 24 gives 7 and is raised to 8.
  const dotSize = Math.max(8, Math.round(0.28 * size));
  return (
    <View
      testID={testID}
      role="img"
      accessibilityLabel={name?.trim() ? `${name.trim()} avatar` : 'Avatar'}
      style={[
        styles.circle,
        { width: size, height: size, borderRadius: size / 2, backgroundColor: withAlpha(tint, 0.16) },
        style,
      ]}
    >
      <Text
        numberOfLines={1}
        allowFontScaling={false}
        style={[styles.initials, { fontSize: Math.round(0.4 * size), color: tint }]}
      >
        {initials ?? initialsOf(name)}
      </Text>
      {channelColor ? (
        <View
          style={[
            styles.dot,
            {
              width: dotSize,
              height: dotSize,
              borderRadius: dotSize / 2,
              backgroundColor: channelColor,
              borderColor: palette.surface,
            },
          ]}
        />
      ) : null}
    </View>
  );
}

/**
 * With a last name it takes one letter from each part; with a single name it takes that name's
 * first two, so "Mia" gives "MI". Spreading a string splits it by code point, which keeps a
 * character made of a surrogate pair whole. A part without letters adds nothing to the join, and
 * when nothing is left at all a question mark stands in.
 */
function initialsOf(name: string | null | undefined): string {
  const { first, last } = splitDisplayName(name);
  const letters = last ? [[...first][0], [...last][0]] : [...first].slice(0, 2);
  return letters.join('').toUpperCase() || '?';
}

const styles = StyleSheet.create({
  circle: { alignItems: 'center', justifyContent: 'center' },
  initials: { ...typography.headline, lineHeight: undefined, fontWeight: '700' },
  dot: { position: 'absolute', right: -1, bottom: -1, borderWidth: 2 },
});
