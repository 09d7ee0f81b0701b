/*
 * Shows the length against its limit, such as 12/200, in the error colour from the moment the
 * limit is reached; `style` comes last and can override that.
 */
import type { StyleProp, TextStyle } from 'react-native';
import { Text } from 'react-native';
import { lightTheme, typography } from '../theme/themeTokens';

export interface CharacterCounterProps {
  readonly length: number;
  readonly maxLength: number;
  readonly style?: StyleProp<TextStyle>;
}

export function CharacterCounter({ length, maxLength, style }: CharacterCounterProps) {
  const color = length >= maxLength ? lightTheme.error : lightTheme.textTertiary;
  return <Text style={[typography.caption1, { color }, style]}>{`${length}/${maxLength}`}</Text>;
}
