// Places the labels of a task analysis chart's markers as pills: each under its marker's line, in the first row with room.
import { type ChangeMarker, markerText } from './changeMarkers';

export interface MarkerPill {
  readonly marker: ChangeMarker;
  readonly text: string;
  readonly left: number;
  readonly width: number;
  readonly y: number;
}

const CHARACTER_WIDTH = 5.5;
const SIDE_PADDING = 12;
const PILL_GAP = 2;
const FIRST_ROW_Y = 1;
const ROW_HEIGHT = 16;

/** One for each marker, also for one without a label. */
export function layoutMarkerPills(markers: readonly ChangeMarker[], canvasWidth: number): MarkerPill[] {
  const rows: { left: number; width: number }[][] = [];
  return markers
    .toSorted((first, second) => first.cx - second.cx)
    .map((marker) => {
      const text = markerText(marker);
      const width = Math.ceil(CHARACTER_WIDTH * text.length) + SIDE_PADDING;
      const left = Math.max(0, Math.min(marker.cx - width / 2, canvasWidth - width));
      const hasRoom = (row: { left: number; width: number }[]) =>
        row.every(
          (other) => left >= other.left + other.width + PILL_GAP || left + width + PILL_GAP <= other.left,
        );
      let index = rows.findIndex(hasRoom);
      if (index < 0) index = rows.push([]) - 1;
      rows[index]?.push({ left, width });
      return { marker, text, left, width, y: FIRST_ROW_Y + ROW_HEIGHT * index };
    });
}
