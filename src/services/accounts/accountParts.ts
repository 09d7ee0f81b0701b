// What the account operations get from the stores and session services above them. `startup/connectParts.ts` hands it over.
import type { AccountKey } from '../../config/environmentKeys';
import { unconnected } from '../../shared/calls/unconnected';
import type {
  AuthActionsForAccounts,
  AuthFields,
  EnvPickerState,
  StorePort,
  SupportSessionFields,
} from './accountStores';

/** Gives those of the ids that are sessions in the account's database. */
export type SessionLookup = (sessionIds: readonly string[]) => Promise<string[]>;

interface UntaggedOptions {
  /** Also what carries no mark of any account. */
  includeUntagged?: boolean;
}

export interface AccountParts {
  readonly auth: StorePort<AuthFields & AuthActionsForAccounts>;
  readonly envPicker: StorePort<EnvPickerState>;
  readonly supportSession: StorePort<SupportSessionFields>;
  /** `isReplaced`: somebody else signs in, whose step of the account lifecycle this is. */
  endSupportSession(options?: { isReplaced?: boolean }): Promise<void>;

  onlineValidationStatusService: { stop(): void };
  sessionNotePersister: {
    countUnfinishedNotes(): Promise<number>;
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

  /** Forgets the appearance that somebody chose. */
  followSystemAppearance(): void;
  clearNavCallbacks(): void;
}

export let accountParts = unconnected<AccountParts>('An account operation');

export function connectAccounts(parts: AccountParts): void {
  accountParts = parts;
}
