/*
 * Draws a dashed line in either direction as a single view whose background is a repeating
 * gradient.
 */
import { View, type ViewStyle } from 'react-native';

export interface DashedLineProps {
  readonly direction?: 'horizontal' | 'vertical';
  readonly length: number;
  readonly thickness?: number;
  readonly color: string;
  readonly dashLength?: number;
  readonly gapLength?: number;
  readonly opacity?: number;
}

/** One element, whatever its length: a chart has many of these. */
export function DashedLine({
  direction = 'horizontal',
  length,
  thickness = 1.5,
  color,
  dashLength = 4,
  gapLength = 3,
  opacity = 1,
}: DashedLineProps) {
  const isVertical = direction === 'vertical';
  // Dash and gap together are one period: with 4 and 3 the colour runs from 0 to 4px, nothing from
  // 4 to 7px, and then it starts over.
  const stops = `${color} 0 ${dashLength}px, transparent ${dashLength}px ${dashLength + gapLength}px`;
  const style: ViewStyle = {
    width: isVertical ? thickness : length,
    height: isVertical ? length : thickness,
    opacity,
    backgroundImage: `repeating-linear-gradient(to ${isVertical ? 'bottom' : 'right'}, ${stops})`,
  };
  return <View style={style} />;
}
