// What a push has to know of a column, found out once: a long queue asks for every column of each of its rows.

import type { OptionSetCodes } from '../../../../config/optionSets';
import { FLOAT_CODE_COLUMNS } from '../../../../database/repairs/repairFloatOptionSetCodes';
import { declaredTypeOf } from '../../../../database/tables/declaredTypes';
import { NAV_PROPERTY_BINDINGS } from '../../../../database/tables/navPropertyBindings';
import { optionSetMapFor } from '../../../../database/tables/optionSetMaps';
import {
  BOOLEAN_COLUMNS,
  isAssignmentTravelColumn,
  isBrevanPushOnlyColumn,
  isEncounterPeriodColumn,
  isJsonValueColumn,
  isObservationValueColumn,
  LIFECYCLE_VALUE_ALIASES,
  NON_PUSHED_COLUMNS,
  NUMERIC_OPTION_SET_COLUMNS,
} from '../../../../database/tables/pushColumns';
import { SYNCED_TABLES } from '../../../../database/tables/syncedTables';

export interface PushedColumn {
  /** In lower case. */
  name: string;
  isNeverSent: boolean;
  isSentOnCreateOnly: boolean;
  isTravel: boolean;
  isForPlatformOnly: boolean;
  /** An emptied value goes out as null once the server has the row: always, or only where rows go singly. */
  isSentEmpty: boolean;
  isSentEmptySingly: boolean;
  options?: OptionSetCodes;
  isSentAsCode: boolean;
  isTruthValue: boolean;
  /** What people write may look like a time or like a code. */
  holdsTexts: boolean;
  holdsCodes: boolean;
  aliases?: Readonly<Record<string, string>>;
  /** The table whose rows it names, if that is synced. */
  lookupTable?: string;
}

const columnsByTable = new Map<string, Map<string, PushedColumn>>();

/** `key`: the column as the row names it. */
export function pushedColumnOf(table: string, key: string): PushedColumn {
  let columns = columnsByTable.get(table);
  if (!columns) {
    columns = new Map();
    columnsByTable.set(table, columns);
  }
  let column = columns.get(key);
  if (!column) {
    column = describe(table, key.toLowerCase());
    columns.set(key, column);
  }
  return column;
}

function describe(table: string, name: string): PushedColumn {
  const referenced = NAV_PROPERTY_BINDINGS[table]?.[name]?.table;
  return {
    name,
    isNeverSent: name.startsWith('@') || name.startsWith('_') || NON_PUSHED_COLUMNS.has(name),
    isSentOnCreateOnly: isEncounterPeriodColumn(table, name, false),
    isTravel: isAssignmentTravelColumn(table, name),
    isForPlatformOnly: isBrevanPushOnlyColumn(table, name),
    isSentEmpty: isJsonValueColumn(table, name),
    isSentEmptySingly: isObservationValueColumn(table, name),
    options: optionSetMapFor(table, name),
    isSentAsCode: NUMERIC_OPTION_SET_COLUMNS.has(name),
    isTruthValue: BOOLEAN_COLUMNS.has(name),
    holdsTexts: declaredTypeOf(table, name) === 'TEXT',
    holdsCodes: FLOAT_CODE_COLUMNS.some(([codeTable, column]) => codeTable === table && column === name),
    aliases: LIFECYCLE_VALUE_ALIASES[name],
    lookupTable: referenced !== undefined && SYNCED_TABLES.includes(referenced) ? referenced : undefined,
  };
}
