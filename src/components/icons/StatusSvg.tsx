// The square drawing area of the app's own vector icons: a grid of 24 by 24 units scaled to the wanted size.
import type { ReactNode } from 'react';

export interface StatusIconProps {
  readonly size?: number;
  readonly color?: string;
}

export interface StatusSvgProps extends StatusIconProps {
  /** Without a label the icon is decoration. */
  readonly label?: string;
  /** Draws lines of this width instead of filled shapes. */
  readonly strokeWidth?: number;
  readonly testID?: string;
  readonly children: ReactNode;
}

const DEFAULT_ICON_SIZE = 24;
const DEFAULT_ICON_COLOR = '#000000';

export function StatusSvg(props: StatusSvgProps) {
  const {
    size = DEFAULT_ICON_SIZE,
    color = DEFAULT_ICON_COLOR,
    label,
    strokeWidth,
    testID,
    children,
  } = props;
  const paint =
    strokeWidth === undefined
      ? { fill: color }
      : ({
          fill: 'none',
          stroke: color,
          strokeWidth,
          strokeLinecap: 'round',
          strokeLinejoin: 'round',
        } as const);
  const accessibility = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true };
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: named by aria-label, or hidden as decoration
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      focusable="false"
      data-testid={testID}
      style={SVG_STYLE}
      {...paint}
      {...accessibility}
    >
      {children}
    </svg>
  );
}

/** Positioned like every view, so that it is drawn above what stands before it. */
const SVG_STYLE = { display: 'block', flexShrink: 0, position: 'relative' } as const;
