/*
 * Draws a forward chevron tinted with the caller's `color` if there is one, which wins even when
 * disabled, and otherwise with the palette's tertiary text colour or chevron colour.
 */
import type { StyleProp, TextStyle } from 'react-native';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';

export interface ListChevronProps {
  readonly style?: StyleProp<TextStyle>;
  readonly disabled?: boolean;
  readonly color?: string;
  readonly size?: number;
}

/** Marks a row or a link that leads somewhere. */
export function ListChevron({ style, disabled, color, size = 18 }: ListChevronProps) {
  const palette = usePalette();
  const tint = color ?? (disabled ? palette.textTertiary : palette.listChevron);
  return <Icon name="chevron-forward" size={size} color={tint} style={style} />;
}
