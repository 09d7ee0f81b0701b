// How a task analysis is scored, in one line, and the wording of lists of its steps.
import { isTaChained, TA_CHAINING_LABELS, TA_CHAINING_TOTAL_TASK } from '../../../config/taskAnalysis';

interface Run {
  readonly first: number;
  readonly last: number;
}

const SEPARATOR = ' · ';

/**
 * A baseline probe returns early, so chaining and the taught steps have no effect on its line.
 * stopsAtFirstIncorrect matters only there.
 */
export function taskAnalysisMethodLine(
  chaining: number | null | undefined,
  isBaseline: boolean,
  stopsAtFirstIncorrect: boolean,
  isPrompting: boolean,
  allStepIds: readonly string[],
  taughtStepIds: readonly string[],
): string {
  const answerMode = isPrompting ? 'Prompting workflow' : 'Yes / No';
  if (isBaseline) {
    const probe = stopsAtFirstIncorrect ? 'Stop at first incorrect' : 'Score all steps';
    return ['Baseline probe', probe, 'all steps scored', answerMode].join(SEPARATOR);
  }
  // A missing chaining counts as total task; a number without a label, such as 9, takes the label
  // at 0.
  const label = TA_CHAINING_LABELS[chaining ?? TA_CHAINING_TOTAL_TASK] ?? TA_CHAINING_LABELS[0];
  // Taught ids that match no step are dropped. If none is left, scored is null and the filter
  // removes it, so no stray separator appears.
  const taught = isTaChained(chaining) ? positionsOf(taughtStepIds, allStepIds) : [];
  const scored = taught.length > 0 ? `${formatStepList(taught)} scored` : null;
  return [label, scored, answerMode].filter(Boolean).join(SEPARATOR);
}

/** Counted from 1, in the order of all steps. */
function positionsOf(ids: readonly string[], allIds: readonly string[]): number[] {
  // Matching ignores case, and the Set absorbs repeated ids. Walking allIds gives ascending
  // positions: c, a, b against A to F yields 1, 2, 3.
  const wanted = new Set(ids.map((id) => id.toLowerCase()));
  return allIds.flatMap((id, index) => (wanted.has(id.toLowerCase()) ? [index + 1] : []));
}

export function formatStepRange(first: number, last: number): string {
  return first === last ? `Step ${first}` : `Steps ${first}–${last}`;
}

/** "Steps 1–3, 5", from numbers in ascending order. */
export function formatStepList(numbers: readonly number[]): string {
  const runs: Run[] = [];
  for (const number of numbers) {
    const run = runs.at(-1);
    // Only a number exactly one above the last extends its run, so 1, 2, 3, 5 becomes 1–3 and 5.
    if (run && number === run.last + 1) runs[runs.length - 1] = { ...run, last: number };
    else runs.push({ first: number, last: number });
  }
  const [only] = runs;
  // A single run may need the singular "Step". An empty list falls through to "Steps " with
  // nothing after it, so callers check the length first.
  if (only && runs.length === 1) return formatStepRange(only.first, only.last);
  return `Steps ${runs.map(({ first, last }) => (first === last ? first : `${first}–${last}`)).join(', ')}`;
}
