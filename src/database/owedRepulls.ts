// How migrations and repairs ask the sync engine for a full re-pull of a table. The engine keeps the owed set
// and registers its operations as it loads.

/** A table owed a full re-pull, and the column that the re-pull exists to fetch, if any. */
export interface OwedRepull {
  table: string;
  awaitedColumn: string | null;
}

export interface OwedRepulls {
  /** Replaces an entry of the same table and clears its back-off. */
  oweFullRepull(entries: OwedRepull[]): Promise<void>;
  /** Leaves the tables that are owed already as they are. */
  oweFullRepullIfNotOwed(entries: OwedRepull[]): Promise<void>;
  /** The stored set, or null when storage cannot be read. */
  readOwedFullRepulls(): Promise<OwedRepull[] | null>;
}

let registered: OwedRepulls | null = null;

export function registerOwedRepulls(operations: OwedRepulls): void {
  registered = operations;
}

export function owedRepulls(): OwedRepulls {
  // A migration that could not owe its re-pull must stay unrecorded and run again.
  if (!registered) throw new Error('The sync engine has not registered its owed re-pulls');
  return registered;
}
