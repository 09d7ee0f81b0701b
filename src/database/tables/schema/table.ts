// How a table of the server is described: its columns in their order, and what a pull, a push and a conflict do with
// them. What lists of tables and columns there are follows from the descriptions, and so do the names that compile.

import { type OptionSetCodes, STATE_CODES } from '../../../config/optionSets';
import type { FeatureFlag } from '../../../ground/flags/featureFlags';

/** `Named` are the tables that it refers to. */
export interface Column<Named extends string = string> extends ColumnRules {
  /** As SQL declares it. */
  type: string;
  /** A row stores the label, whatever the server sends. */
  options?: OptionSetCodes;
  /** How the server takes the reference, and where it leads. */
  reference?: { property: string; table: Named };
}

interface ColumnRules {
  /** What is lost with a value: the result of a trial, or something else that treatment goes by. */
  holds?: 'trialValue' | 'clinical';
  /** The name of the index over the column. */
  index?: string;
  /** The migration that gives it to databases of earlier versions. */
  since?: number;
  /** A device whose first load came without the column pulls the table again, until the server sends it. */
  awaited?: true;
  /**
   * Always, unless this says otherwise. Some columns only the platform takes; those held for it don't go out before it takes
   * the whole row, and follow the row if need be.
   */
  sent?: 'never' | 'onCreate' | 'toPlatform' | 'heldForPlatform';
  /** The server takes the option's code; of other options it takes the label. */
  sentAsCode?: true;
  /** Stored values that the server knows by another name, in lower case. */
  sentFor?: Readonly<Record<string, string>>;
  /** The server's verdict on a session is about it: one that was made of another value isn't taken over. */
  judged?: true;
  /** An emptied value goes out as null once the server has the row: on every way, or only where rows go singly. */
  sentEmpty?: 'always' | 'singly';
}

interface PullRules {
  /** Its place in every pull. The order is sent and stored: a new table takes the next number. */
  place: number;
  /** Pulled only while the feature is on. */
  flag?: FeatureFlag;
  /** A server may not offer the table: no pull waits for it. */
  optional?: true;
  /** The first load of an account may end without it. */
  canFollow?: true;
  /** The server always sends the table whole: a row that didn't come is gone. */
  whole?: true;
  /** The server raises it when it serves more of the table: rows of a lower one are incomplete. */
  scopeRevision?: number;
  /** The server removes rows without sending a deletion. */
  losesRows?: true;
}

export type SessionPart = 'frame' | 'dataPoint' | 'trial' | 'response';

interface PushRules<Named extends string> {
  /** What the user reads of a change that waits. */
  label: string;
  /** Lower tiers go first. */
  tier: number;
  /** The tables whose rows its rows refer to and must follow. */
  after: readonly Named[];
  /** What it holds of a session. Lost trials and data points are told to the user. */
  sessionPart?: SessionPart;
  /** An update that was given up isn't tried again on schedule. */
  givesUpUpdates?: true;
  /** The record's state belongs to the server once the row is there. */
  keepsState?: true;
}

interface Description<Own extends string, Last extends string, Named extends string> {
  /** The migration that creates the table; without it, the table is as old as the database. */
  since?: number;
  /** Between `id` and the bookkeeping columns. */
  columns: Readonly<Record<Own, Column<Named>>>;
  /** After the bookkeeping columns, where a migration puts a new column. */
  lastColumns?: Readonly<Record<Last, Column<Named>>>;
  /** Databases from earlier versions may still have them. */
  formerColumns?: Readonly<Record<string, Column<Named>>>;
  /** Its rows are parts of others, which this column names: they are deleted with them. */
  partOf?: { table: Named; column: NoInfer<Own | Last> };
  /** A table that is neither pulled nor pushed is retired. */
  pull?: PullRules;
  push?: PushRules<Named>;
  /** Columns that only make sense together: a conflict in one of them is decided for the whole group. */
  conflictGroups?: Readonly<Record<string, readonly NoInfer<Own | Last>[]>>;
  /** Configuration that earlier versions left on the device: a full pull shows which of it the server lacks. */
  strandedConfig?: readonly NoInfer<Own | Last>[];
  /** A reference to an inactive row is left out of a push, like one to a missing row. */
  heldWhileActive?: true;
}

export interface Table<
  Name extends string = string,
  Own extends string = string,
  Last extends string = string,
  Named extends string = string,
> extends Description<Own, Last, Named> {
  name: Name;
}

export const table = <
  const Name extends string,
  const Own extends string,
  const Last extends string = never,
  const Named extends string = never,
  Push extends object | undefined = undefined,
>(
  name: Name,
  description: Description<Own, Last, Named> & { push?: Push },
): Table<Name, Own, Last, Named> & { push?: Push } => ({ name, ...description });

// --- Columns ------------------------------------------------------------------------------------

const columnOf =
  (type: string) =>
  (rules: ColumnRules = {}): Column<never> => ({ type, ...rules });

export const text = columnOf('TEXT');
export const integer = columnOf('INTEGER');
export const float = columnOf('FLOAT');
export const real = columnOf('REAL');
export const boolean = columnOf('BOOLEAN');
/** UTC */
export const dateTime = columnOf('DATETIME');
/** The id of a row elsewhere, sent as it is. */
export const id = text;
/** Repeats the id under the name that the server gives it. */
export const sameAsId = columnOf('TEXT GENERATED ALWAYS AS (id) VIRTUAL');

export const option = (options: OptionSetCodes, rules?: ColumnRules): Column<never> => ({
  ...text(rules),
  options,
});

export const reference = <const Named extends string>(
  referred: Named,
  property: string,
  rules?: ColumnRules,
): Column<Named> => ({ ...text(rules), reference: { property, table: referred } });

/** What every table has besides its own columns, in the order of a new table. */
export const BOOKKEEPING_COLUMNS: readonly [name: string, column: Column<never>][] = [
  ['version', text()],
  ['CreatedAt', dateTime({ sent: 'never' })],
  ['UpdatedAt', dateTime({ sent: 'never' })],
  ['Deleted', boolean({ sent: 'never' })],
  ['statecode', option(STATE_CODES, { holds: 'clinical' })],
];
