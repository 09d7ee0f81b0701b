// What the database needs of services that are built on top of it. `startup/connectParts.ts` hands it over, before the
// first open.
import { unconnected } from '../../shared/calls/unconnected';
import type { OwedRepulls } from './owedRepulls';

export interface DatabaseParts {
  /** Keeper of the key that opens the account's encrypted file. */
  readonly databaseKeys: {
    getOpenKeyOrThrow(): Promise<string>;
    /** Forgets the key held in memory. */
    clearMemory(): void;
  };
  /** Without them no migration that owes a re-pull is recorded. */
  readonly owedRepulls: OwedRepulls;
  /** Runs the action after the sign-ins, switches and wipes that were queued before it. */
  withAccountLifecycle<T>(action: () => Promise<T>): Promise<T>;
  /** Unsent changes in the file of an account that isn't open; null when it can't tell. */
  countUnsyncedWorkInFile(accountKey: string): Promise<number | null>;
}

export let databaseParts = unconnected<DatabaseParts>('The database');

export function connectDatabase(parts: DatabaseParts): void {
  databaseParts = parts;
}
