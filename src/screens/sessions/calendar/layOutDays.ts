// Where each row of a day list lies, worked out from the heights of the rows: a list can scroll to any of them at once.
import { SECTION_HEADER_H } from '../../../config/constants';
import type { Session } from '../../../services/sessions/list/Session';
import { type DaySection, EMPTY_DAY } from './sessionCalendar';

export type SessionDay = DaySection<Session>;

export interface PlacedRow {
  /** Of the session; null for a day without any. */
  readonly sessionId: string | null;
  readonly offset: number;
  readonly height: number;
}

export interface PlacedDay {
  /** "yyyy-MM-dd" */
  readonly date: string;
  /** Of the day's heading. */
  readonly offset: number;
  readonly rows: readonly PlacedRow[];
}

/** Until a row has been measured. */
export const SESSION_ROW_HEIGHT = 74;
export const EMPTY_ROW_HEIGHT = 64;

export const rowKey = (date: string, row: Session | typeof EMPTY_DAY): string =>
  row === EMPTY_DAY ? `empty:${date}` : `card:${row.id}`;

export function layOutDays(
  sections: readonly SessionDay[],
  measuredHeights: ReadonlyMap<string, number>,
): PlacedDay[] {
  let offset = 0;
  return sections.map(({ date, data }) => {
    const dayOffset = offset;
    offset += SECTION_HEADER_H;
    const rows = data.map((row) => {
      const isEmpty = row === EMPTY_DAY;
      const height =
        measuredHeights.get(rowKey(date, row)) ?? (isEmpty ? EMPTY_ROW_HEIGHT : SESSION_ROW_HEIGHT);
      const placed = { sessionId: isEmpty ? null : row.id, offset, height };
      offset += height;
      return placed;
    });
    return { date, offset: dayOffset, rows };
  });
}
