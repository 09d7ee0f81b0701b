// The server holds another version of the row than the one that a change was made from.

export interface VersionConflictAnswer {
  /** The row as the server holds it, when the answer carried it. */
  serverItem?: Record<string, unknown> | null;
  /** The answer as text, and parsed. */
  rawResult?: string | null;
  responseBody?: unknown;
}

export class VersionConflictError extends Error {
  override readonly name = 'VersionConflictError';
  readonly serverItem: Record<string, unknown> | null;
  readonly rawResult: string | null;
  readonly responseBody: unknown;

  constructor({ serverItem = null, rawResult = null, responseBody }: VersionConflictAnswer = {}) {
    super('Version conflict (412 Precondition Failed)');
    this.serverItem = serverItem;
    this.rawResult = rawResult;
    this.responseBody = responseBody;
  }
}
