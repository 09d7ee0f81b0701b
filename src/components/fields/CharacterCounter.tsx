/*
 * Shows how much of a length limit is used, for example "12/200". The colour turns to the error
 * tone when the limit is reached, not first beyond it, so "200/200" is already marked.
 */
import { type StyleProp, Text, type TextStyle } from 'react-native';
import { typography } from '../../ground/theme/themeTokens';
import { usePalette } from '../hooks/usePalette';

export interface CharacterCounterProps {
  readonly length: number;
  readonly maxLength: number;
  readonly style?: StyleProp<TextStyle>;
}

export function CharacterCounter({ length, maxLength, style }: CharacterCounterProps) {
  const { errorTextStrong, textTertiaryStronger } = usePalette();
  const color = length >= maxLength ? errorTextStrong : textTertiaryStronger;
  return <Text style={[typography.caption1, { color }, style]}>{`${length}/${maxLength}`}</Text>;
}
