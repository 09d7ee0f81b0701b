/*
 * Draws the calendar outline glyph at size 18 in the palette's primary colour, unlabelled and so
 * decorative.
 */
import type { StyleProp, TextStyle } from 'react-native';
import { usePalette } from '../hooks/usePalette';
import { Icon } from './Icon';

export function CalendarIcon({ style }: { readonly style?: StyleProp<TextStyle> }) {
  return <Icon name="calendar-outline" size={18} color={usePalette().primary} style={style} />;
}
