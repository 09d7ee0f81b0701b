// The lines of the platform's push endpoint.

/** One line of a push request: the row as the server is to hold it, or its deletion. */
export type PushChange =
  | {
      t: string;
      op: 'upsert';
      id: string;
      /** The row version that the change was made from; null for a row that the server never acknowledged. */
      base: string | null;
      /** Without `id` and `version`. */
      row: Record<string, unknown>;
    }
  | { t: string; op: 'delete'; id: string };

/** One line of the answer. */
export interface PushResult {
  t?: string;
  id?: string;
  ok?: boolean;
  version?: string;
  /** The server holds these values already. */
  unchanged?: boolean;
  /** The base is not the server's version any more; `row` is what the server holds. */
  conflict?: boolean;
  row?: Record<string, unknown>;
  refused?: string;
  retry?: boolean;
  /** A row that the change needs and the server doesn't hold. */
  missing?: { t: string; id: string };
  error?: string;
  code?: string;
  reason?: string;
}
