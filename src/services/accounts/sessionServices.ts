// What the account operations need of the session services, which are built on top of them.
import type { AccountKey } from '../../config/environmentKeys';

/** Gives those of the ids that are sessions in the account's database. */
export type SessionLookup = (sessionIds: readonly string[]) => Promise<string[]>;

interface UntaggedOptions {
  /** Also what carries no mark of any account. */
  includeUntagged?: boolean;
}

export interface SessionServices {
  onlineValidationStatusService: { stop(): void };
  sessionNotePersister: {
    clearAllDrafts(): Promise<unknown>;
    /** Of the open account. */
    clearSubmittedDrafts(): Promise<unknown>;
    clearDraftsForAccount(accountKey: AccountKey, options: UntaggedOptions): Promise<unknown>;
    /** Whether a draft of an older version may be the account's. */
    untaggedDraftsMayBelongTo(accountKey: AccountKey): boolean | Promise<boolean>;
    attributeUntaggedDrafts(accountKey: AccountKey, lookup: SessionLookup): Promise<unknown>;
  };
  /** Whether a stopwatch of an older version may be the account's. */
  needsStopwatchOwnerCheck(accountKey: AccountKey): boolean | Promise<boolean>;
  claimUntaggedStopwatches(accountKey: AccountKey, lookup: SessionLookup): Promise<unknown>;
  removeAccountStopwatches(accountKey: AccountKey, options: UntaggedOptions): Promise<unknown>;
  clearTimeEditOutcomes(): unknown;
  clearTrackedSeries(): unknown;
}
