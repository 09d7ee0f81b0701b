// How migrations and repairs ask the sync engine, which keeps the owed set, for a full re-pull of a table.

/** A table owed a full re-pull, and the column that the re-pull exists to fetch, if any. */
export interface OwedRepull {
  table: string;
  awaitedColumn: string | null;
  /**
   * The re-pull shows which configuration never reached the server. Entries of earlier versions don't say whether theirs has
   * to.
   */
  repairsConfig?: boolean;
}

export interface OwedRepulls {
  /** Replaces an entry of the same table and clears its back-off. */
  oweFullRepull(entries: OwedRepull[]): Promise<void>;
  /** Leaves the tables that are owed already as they are. */
  oweFullRepullIfNotOwed(entries: OwedRepull[]): Promise<void>;
  /** The stored set, or null when storage cannot be read. */
  readOwedFullRepulls(): Promise<OwedRepull[] | null>;
}
