// How many pulls this run has seen. Whoever loaded data before a pull sees from the counts that it may be out of date.

let landed = 0;
let completed = 0;
let writtenRows = 0;
let rowsWrittenAt = Number.NEGATIVE_INFINITY;
/** The server may take a while for the first rows of a table. */
const NEXT_ROWS_WITHIN_MS = 120_000;

/** A streamed pull starts. */
export function noteLandedPull(): void {
  landed += 1;
}

export const landedPullCount = (): number => landed;

/** A cycle's pull brought what it could. */
export function noteCompletedPull(): void {
  completed += 1;
}

/** Also of a pull that then breaks off or fetches history, and of a push that took the server's values over. */
export function noteWrittenRows(count: number): void {
  writtenRows += count;
  rowsWrittenAt = Date.now();
}

/** A download that gets on, however long it takes: cut off, its table would begin anew each time. */
export const areRowsComingIn = (): boolean => Date.now() - rowsWrittenAt < NEXT_ROWS_WITHIN_MS;

export const writtenRowCount = (): number => writtenRows;

export const completedPullCount = (): number => completed;
