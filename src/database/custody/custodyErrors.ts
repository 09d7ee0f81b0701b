// The refusals of the custody rules: a database that holds unsynced work, or may hold some, stays on the device.
// Each error carries the markers by which the account layer picks what to tell the user.
import { DB_UNOPENABLE_KEPT_MESSAGE, RESET_INCOMPLETE_MESSAGE } from './custodyMessages';

export const DATABASE_UNSYNCED_WORK = 'DATABASE_UNSYNCED_WORK';

export class UnsyncedWorkKeptError extends Error {
  override readonly name = 'UnsyncedWorkKeptError';
  readonly brevanOpenFailure = DATABASE_UNSYNCED_WORK;
  readonly brevanDataPreserved = true;
  readonly reason: 'work' | 'uncounted';
  readonly detail?: string;
  readonly brevanResetIncomplete?: boolean;
  readonly brevanSharedSlotUnproven?: boolean;

  constructor(
    /** The operation that refused. */
    readonly site: string,
    options: {
      reason?: 'work' | 'uncounted';
      detail?: string;
      resetIncomplete?: boolean;
      sharedSlotUnproven?: boolean;
    } = {},
  ) {
    super(options.resetIncomplete ? RESET_INCOMPLETE_MESSAGE : DB_UNOPENABLE_KEPT_MESSAGE);
    this.reason = options.reason ?? 'uncounted';
    if (options.detail !== undefined) this.detail = options.detail;
    if (options.resetIncomplete) this.brevanResetIncomplete = true;
    if (options.sharedSlotUnproven) this.brevanSharedSlotUnproven = true;
  }
}

/** A reset or delete that left part of the data. */
export function resetIncompleteError(site: string, detail: string): UnsyncedWorkKeptError {
  return new UnsyncedWorkKeptError(site, { detail, resetIncomplete: true });
}

/** The owners record of a shared slot cannot say whose bytes it holds. */
export function sharedSlotUnprovenError(site: string): UnsyncedWorkKeptError {
  return new UnsyncedWorkKeptError(site, { sharedSlotUnproven: true });
}

/** Raised by the account layer after a sign-out or an account deletion kept data. */
export function accountDataKeptError(message: string): Error {
  return Object.assign(new Error(message), { brevanDataPreserved: true, brevanAccountDataKept: true });
}

export function isUnsyncedWorkKeptError(error: unknown): error is UnsyncedWorkKeptError {
  return (
    (error as { brevanOpenFailure?: unknown } | null | undefined)?.brevanOpenFailure ===
    DATABASE_UNSYNCED_WORK
  );
}

/** For logs, never for the user. */
export function describeUnsyncedWorkKept(error: UnsyncedWorkKeptError): string {
  return error.reason === 'work'
    ? 'the database holds unsynced work, so it was kept'
    : 'the database could not be proved free of unsynced work, so it was kept';
}
