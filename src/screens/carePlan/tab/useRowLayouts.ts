// Tells the care plan list where its rows stand before they were drawn, so that it can scroll to any goal at once.
// Heights are estimated from the texts until a row was measured.
import { useMemo, useRef } from 'react';
import type { LayoutChangeEvent } from 'react-native';
import type { ShownCarePlanRow } from './shownCarePlanRows';

interface RowLayout {
  readonly length: number;
  readonly offset: number;
  readonly index: number;
}

export interface RowLayouts {
  readonly getItemLayout: (rows: unknown, index: number) => RowLayout;
  readonly onRowLayout: (rowId: string, event: LayoutChangeEvent) => void;
}

const UNKNOWN_ROW_HEIGHT = 58;
const GROUP_HEIGHT = 68;
const SUBTITLE_HEIGHT = 14;
const SPACE_BELOW_GOAL = 16;

export function useRowLayouts(rows: readonly ShownCarePlanRow[], headerHeight: number): RowLayouts {
  // Keyed by row id, so measured heights outlive folding, searching and reloading.
  const measured = useRef(new Map<string, number>()).current;
  return useMemo(() => {
    // Computed at the first question and dropped after each measurement, so several measurements
    // in a row cost one new layout.
    let layouts: readonly RowLayout[] | null = null;
    return {
      getItemLayout(_rows, index) {
        layouts ??= layOut(rows, headerHeight, measured);
        const end = layouts.at(-1);
        // An index beyond the rows is placed right after the last one, or below the header when
        // there are none.
        const offset = end ? end.offset + end.length : headerHeight;
        return layouts[index] ?? { length: UNKNOWN_ROW_HEIGHT, offset, index };
      },
      onRowLayout(rowId, event) {
        measured.set(rowId, event.nativeEvent.layout.height);
        layouts = null;
      },
    };
  }, [rows, headerHeight, measured]);
}

function layOut(
  rows: readonly ShownCarePlanRow[],
  headerHeight: number,
  measured: ReadonlyMap<string, number>,
): readonly RowLayout[] {
  // Each offset sums all heights before it: with a header of 100 and an unmeasured group of 68,
  // the next row starts at 168.
  let offset = headerHeight;
  return rows.map((shown, index) => {
    const layout = { length: measured.get(shown.row.id) ?? estimateRowHeight(shown), offset, index };
    offset += layout.length;
    return layout;
  });
}

/**
 * Labels count as one or two lines. A last target with 30 characters gets 26 + 48 + 16 = 90, while
 * a goal of that length still fits one line.
 */
function estimateRowHeight({ row, isLast, hasTargets }: ShownCarePlanRow): number {
  const labelHeight = (charactersPerLine: number) => (row.label.length > charactersPerLine ? 48 : 24);
  switch (row.type) {
    case 'groupHeader':
      return GROUP_HEIGHT;
    case 'target':
      return 26 + labelHeight(28) + (isLast ? SPACE_BELOW_GOAL : 0);
    case 'goalHeader':
      return (
        18 + labelHeight(32) + (row.subtitle ? SUBTITLE_HEIGHT : 0) + (hasTargets ? 0 : SPACE_BELOW_GOAL)
      );
  }
}
