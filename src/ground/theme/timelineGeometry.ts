// The day timeline of the sessions calendar: one point per minute, and the room a session block needs for its texts.

/** Points per hour: a time m minutes after local midnight lies m points below the top of the grid. */
export const TIMELINE_HOUR_HEIGHT = 60;

const BLOCK_PADDING = 4;
const TIME_LINE_HEIGHT = 14;
const NAME_GAP = 1;
const COMPACT_NAME_LINE_HEIGHT = 13;
const NAME_LINE_HEIGHT = 16;

/** A compact block has no time line. */
export function sessionBlockHeaderHeight(compact: boolean, fontScale: number): number {
  return compact ? BLOCK_PADDING : BLOCK_PADDING + TIME_LINE_HEIGHT * fontScale + NAME_GAP;
}

export function sessionBlockNameLineHeight(compact: boolean, fontScale: number): number {
  return (compact ? COMPACT_NAME_LINE_HEIGHT : NAME_LINE_HEIGHT) * fontScale;
}
