/*
 * Draws the filled information glyph in the palette's warning colour, without a label.
 */
import { usePalette } from '../hooks/usePalette';
import { Icon } from './Icon';

/** Leads a notification band. */
export function WarningInfoIcon() {
  return <Icon name="information-circle" size={18} color={usePalette().warning} />;
}
