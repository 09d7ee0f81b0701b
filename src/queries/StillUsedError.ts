/** What was to be removed has been used since somebody looked: nothing was removed. The message is meant for the user. */
export class StillUsedError extends Error {
  override readonly name = 'StillUsedError';
}

/** What the user is told when something could not be removed. Another attempt doesn't help with what is used. */
export const removalFailureText = (error: unknown, otherwise: string): string =>
  error instanceof StillUsedError ? error.message : otherwise;
