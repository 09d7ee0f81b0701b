// A person's initials in a tinted circle, with an optional dot in the colour of a message channel.
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { typography, withAlpha } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';

export interface AvatarProps {
  readonly name?: string | null;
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

/** Of "Ada Moss, BCBA" too, whose last word is no name. */
function initialsOf(name: string | null | undefined): string {
  const words = (name ?? '').replace(/,.*/s, '').split(/\s+/).filter(Boolean);
  const [first, last] = [words[0], words.at(-1)];
  if (!first || !last) return '?';
  const letters = words.length === 1 ? [...first].slice(0, 2) : [[...first][0], [...last][0]];
  return letters.join('').toUpperCase();
}

const styles = StyleSheet.create({
  circle: { alignItems: 'center', justifyContent: 'center' },
  initials: { ...typography.headline, lineHeight: undefined, fontWeight: '700' },
  dot: { position: 'absolute', right: -1, bottom: -1, borderWidth: 2 },
});
