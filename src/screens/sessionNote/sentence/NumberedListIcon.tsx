// The icon font has a bulleted list only.

const LINES = 'M6 2.5h9v1.5H6zM6 7.25h9v1.5H6zM6 12h9v1.5H6z';
const DIGITS =
  'M1.2 2.2 2.4 1.5v4M1 7.2q1.4-1.2 1.9 0 .1.8-1.9 2.7h2.2M1 11.4h1.9l-1.2 1.4q1.7 0 1.3 1.4-.6.9-2 .2';

/**
 * Both paths share a 16-unit box that scales to `size`; one is filled, the other only stroked. It
 * is hidden from assistive technology, so the control around it needs a label.
 */
export function NumberedListIcon({ size, color }: { readonly size: number; readonly color: string }) {
  return (
    <svg aria-hidden width={size} height={size} viewBox="0 0 16 16">
      <path d={LINES} fill={color} />
      <path d={DIGITS} fill="none" stroke={color} strokeWidth={0.9} strokeLinecap="round" />
    </svg>
  );
}
