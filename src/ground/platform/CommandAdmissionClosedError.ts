// The expected outcome of a write that arrives while the open account is closing or frozen, or in a support session.

export const ACCOUNT_CLOSING_MESSAGE = 'The account is closing; this change was not saved.';

export class CommandAdmissionClosedError extends Error {
  override readonly name = 'CommandAdmissionClosedError';

  constructor(message: string = ACCOUNT_CLOSING_MESSAGE) {
    super(message);
  }
}

/** What the user should read of it; undefined for any other failure. */
export const refusedWriteMessage = (error: unknown): string | undefined =>
  error instanceof CommandAdmissionClosedError ? error.message : undefined;
