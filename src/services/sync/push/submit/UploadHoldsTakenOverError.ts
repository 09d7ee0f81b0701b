// Another push took rows over while a direct push still worked on them: they stay queued for that one.

export class UploadHoldsTakenOverError extends Error {
  override readonly name = 'UploadHoldsTakenOverError';

  constructor(
    readonly table: string,
    lostCount: number,
    /** A part of the rows had already gone out. */
    readonly afterSent: boolean,
  ) {
    super(`the upload no longer holds ${lostCount} of its ${table} rows: another push took them`);
  }
}
