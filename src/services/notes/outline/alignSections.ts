// Pairs two ordered lists so that no two pairs cross and the sum of the gains is as great as it can be.
import { compareScores, type ScoreVector } from './scoreSectionPairs';

/** Undefined for a pair that may not be made. */
export type PairGain = (row: number, column: number) => ScoreVector | undefined;

/** The column of each paired row. */
export function alignSections(
  rowCount: number,
  columnCount: number,
  gain: PairGain,
  zero: ScoreVector,
): ReadonlyMap<number, number> {
  /** The greatest sum over the rows and the columns from here on. */
  const best: ScoreVector[][] = [];
  const bestFrom = (row: number, column: number): ScoreVector => best[row]?.[column] ?? zero;
  const sumWithPair = (row: number, column: number): ScoreVector | undefined => {
    const rest = bestFrom(row + 1, column + 1);
    return gain(row, column)?.map((component, index) => component + (rest[index] ?? 0));
  };

  for (let row = rowCount - 1; row >= 0; row -= 1) {
    const bestOfRow = Array<ScoreVector>(columnCount + 1).fill(zero);
    best[row] = bestOfRow;
    for (let column = columnCount - 1; column >= 0; column -= 1) {
      const sums = [bestFrom(row + 1, column), bestFrom(row, column + 1), sumWithPair(row, column) ?? zero];
      bestOfRow[column] = sums.reduce((kept, sum) => (compareScores(sum, kept) > 0 ? sum : kept));
    }
  }

  const isBestPair = (row: number, column: number, wanted: ScoreVector): boolean => {
    const sum = sumWithPair(row, column);
    return sum !== undefined && compareScores(sum, wanted) === 0;
  };
  const pairs = new Map<number, number>();
  let column = 0;
  for (let row = 0; row < rowCount; row += 1) {
    const wanted = bestFrom(row, column);
    for (let candidate = column; candidate < columnCount; candidate += 1) {
      if (compareScores(bestFrom(row, candidate), wanted) !== 0) break;
      if (!isBestPair(row, candidate, wanted)) continue;
      pairs.set(row, candidate);
      column = candidate + 1;
      break;
    }
  }
  return pairs;
}
