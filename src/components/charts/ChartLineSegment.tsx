import { memo } from 'react';
import { View } from 'react-native';

export interface ChartLineSegmentProps {
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
  readonly color: string;
  readonly thickness?: number;
}

/** A straight line between two points of the canvas. */
export const ChartLineSegment = memo(({ x1, y1, x2, y2, color, thickness = 2 }: ChartLineSegmentProps) => {
  const length = Math.hypot(x2 - x1, y2 - y1);
  const degrees = (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  return (
    <View
      style={{
        position: 'absolute',
        left: (x1 + x2 - length) / 2,
        top: (y1 + y2 - thickness) / 2,
        width: length,
        height: thickness,
        backgroundColor: color,
        // High contrast of the system's own takes grounds away and leaves edges.
        borderWidth: thickness / 2,
        borderColor: color,
        transform: [{ rotate: `${degrees}deg` }],
      }}
    />
  );
});
