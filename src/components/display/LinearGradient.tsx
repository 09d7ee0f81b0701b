// A view filled with a linear gradient, top to bottom unless start and end say otherwise.
import type { Ref } from 'react';
import { type StyleProp, View, type ViewProps, type ViewStyle } from 'react-native';

interface Point {
  readonly x: number;
  readonly y: number;
}

export interface LinearGradientProps extends ViewProps {
  readonly colors?: readonly string[];
  readonly start?: Point;
  readonly end?: Point;
  /**
   * Fractions of the gradient's length, matched to the colours by index: 0.25 becomes 25%. A null
   * or absent entry leaves the place of that colour to the browser.
   */
  readonly locations?: readonly (number | null)[] | null;
  readonly style?: StyleProp<ViewStyle>;
  readonly ref?: Ref<View>;
}

const TOP: Point = { x: 0.5, y: 0 };
const BOTTOM: Point = { x: 0.5, y: 1 };

export function LinearGradient({
  colors = [],
  start = TOP,
  end = BOTTOM,
  locations,
  style,
  ...props
}: LinearGradientProps) {
  const backgroundImage = gradientImage(colors, start, end, locations);
  // The image comes after the caller's style and so wins over a backgroundImage in it; without
  // colours that style stands alone.
  return <View {...props} style={[style, backgroundImage ? { backgroundImage } : null]} />;
}

function gradientImage(
  colors: readonly string[],
  start: Point,
  end: Point,
  locations: LinearGradientProps['locations'],
): string | null {
  if (colors.length === 0) return null;
  const stops = colors.map((color, index) => {
    const location = locations?.[index];
    return location === undefined || location === null ? color : `${color} ${100 * location}%`;
  });
  return `linear-gradient(${gradientAngle(start, end)}deg, ${stops.join(', ')})`;
}

/**
 * CSS counts degrees clockwise from straight up, while y grows downwards here, hence the minus
 * before dy. Left to right (dx 1, dy 0) gives 90, top to bottom (dx 0, dy 1) gives 180. Only the
 * direction between the points counts, not their distance; two equal points have none and get 180.
 */
function gradientAngle(start: Point, end: Point): number {
  const dx = end.x - start.x;
  const dy = end.y - start.y;
  return dx === 0 && dy === 0 ? 180 : (180 * Math.atan2(dx, -dy)) / Math.PI;
}
