// One glyph of the icon font, drawn as text. A glyph is decoration unless the caller gives it a label.
import glyphMap from '@react-native-vector-icons/ionicons/glyphmaps/Ionicons.json';
import type { Ref } from 'react';
import { type StyleProp, Text, type TextProps, type TextStyle } from 'react-native';
import { ICON_FONT_FAMILY } from './iconFont';

export interface IconProps extends Omit<TextProps, 'children'> {
  readonly name: string;
  readonly size?: number;
  readonly color?: string;
  readonly style?: StyleProp<TextStyle>;
  readonly ref?: Ref<Text>;
}

/**
 * Widened to a plain record so that a name known only at run time can be looked up.
 */
const glyphs: Readonly<Record<string, number>> = glyphMap;

export function Icon({ name, size = 12, color = 'black', style, ...props }: IconProps) {
  // A misspelt name gives undefined here and is drawn as "?"; String.fromCodePoint would throw on
  // undefined.
  const codePoint = glyphs[name];
  // Either spelling of the label makes the glyph an image instead of hidden decoration. The
  // caller's props are spread after these defaults and can still override them.
  const label = props.accessibilityLabel ?? props['aria-label'];
  return (
    <Text
      allowFontScaling={false}
      aria-hidden={label === undefined}
      role={label === undefined ? undefined : 'img'}
      {...props}
      style={[{ fontSize: size, color }, style, GLYPH_STYLE]}
    >
      {codePoint === undefined ? '?' : String.fromCodePoint(codePoint)}
    </Text>
  );
}

/**
 * Stands last in the style array, so a caller can change size and colour but not the font family
 * that the code points belong to.
 */
const GLYPH_STYLE: TextStyle = {
  fontFamily: ICON_FONT_FAMILY,
  fontWeight: 'normal',
  fontStyle: 'normal',
  lineHeight: undefined,
  userSelect: 'none',
};
