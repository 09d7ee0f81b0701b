/*
 * Draws a padlock in the palette's tertiary text colour. It passes no label, so screen readers
 * skip it.
 */
import { usePalette } from '../hooks/usePalette';
import { StatusSvg } from './StatusSvg';

/** A padlock after a value that cannot be changed here. */
export function LockIcon({ size, testID }: { readonly size: number; readonly testID?: string }) {
  // The even-odd rule leaves the inner outlines of shackle and body empty; the circle and the bar
  // then form a keyhole in that opening.
  return (
    <StatusSvg size={size} color={usePalette().textTertiary} testID={testID}>
      <path
        fillRule="evenodd"
        d="M8 8V6a4 4 0 0 1 8 0v2h1a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V10a2 2 0 0 1 2-2zm2 0h4V6a2 2 0 1 0-4 0zm-3 2v10h10V10z"
      />
      <circle cx="12" cy="14" r="2" />
      <path d="M11.2 15h1.6v3.6h-1.6z" />
    </StatusSvg>
  );
}
