// A sync run was cancelled, or a database connection was closed under its caller. Callers treat it
// as a cancellation, not as a failure to report.

export class SyncCancelledError extends Error {
  override readonly name = 'SyncCancelledError';

  constructor() {
    super('Sync cancelled');
  }
}
