// A pull stream that broke off after some tables had completed is worth keeping. Marks on the error say why it broke:
// the machine slept, or a line could not be read.

interface CutMarks {
  cutBySuspension?: true;
  heldLine?: true;
}

/** Null once the promise is fulfilled; the failure itself when what completed may be kept; else it is thrown. */
export async function awaitUnlessCut(
  promise: Promise<unknown>,
  keepCompletedOnCut: boolean,
  signal: AbortSignal,
): Promise<Error | null> {
  try {
    await promise;
    return null;
  } catch (error) {
    const isCut = error instanceof Error && error.name !== 'AbortError';
    if (keepCompletedOnCut && isCut && !signal.aborted) return error;
    throw error;
  }
}

/** Gives the failure back as the cut of a pull that brought something. */
export function requireSomeCompleted(error: Error, completedTables: ReadonlySet<string>): Error {
  if (completedTables.size === 0) throw error;
  return error;
}

export function markCutBySuspension(error: unknown): void {
  if (error instanceof Error) (error as CutMarks).cutBySuspension = true;
}

export const isCutBySuspension = (error: unknown): boolean =>
  (error as CutMarks | null | undefined)?.cutBySuspension === true;

/** The unreadable line is then what counts, whatever broke the stream. */
export function markHeldLine(error: unknown): void {
  if (!(error instanceof Error)) return;
  const marks = error as Error & CutMarks;
  marks.heldLine = true;
  delete marks.cutBySuspension;
}

export const isHeldLine = (error: unknown): boolean =>
  (error as CutMarks | null | undefined)?.heldLine === true;
