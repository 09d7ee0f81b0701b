// Turns a local row into the body that the server takes, for every push and on either path: option sets as codes or
// labels, versions as entity tags, and nothing that the server computes itself.

import { DEFAULT_ETAG_VERSION } from '../../../../config/constants';
import type { OptionSetCodes } from '../../../../config/optionSets';
import type { PendingChange, SqlRow } from '../../../../database/base/types';
import { NAV_PROPERTY_BINDINGS } from '../../../../database/tables/navPropertyBindings';
import { optionCodeOf, optionSetMapFor } from '../../../../database/tables/optionSetMaps';
import {
  hasServerEtag,
  OBSERVATION_RESULT_COLUMNS,
  skipsStatecodeInPush,
} from '../../../../database/tables/pushColumns';
import { logger } from '../../../../ground/logger/logger';
import { isWellFormedEtag, normalizeEtag } from '../../../../shared/ids/entityTags';
import { parseLenientBoolean } from '../../../../shared/text/lenientBoolean';
import { toIsoDate } from '../../../../shared/time/dates';
import { assignmentsUseBrevanPush, brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { type PushedColumn, pushedColumnOf } from './pushedColumnOf';
import { unsentColumnsOf } from './rowChanges';

type Row = Readonly<Record<string, unknown>>;
export type PushMethod = 'POST' | 'PATCH';

/**
 * Many rows of a submit go to the record API in one request. There it takes references as bindings, times as they are
 * stored, and an empty value only where somebody emptied it: a row that it holds may be one that this device never read.
 */
export type BodyForm = PushMethod | 'BATCH';

interface PushedRow {
  table: string;
  method: BodyForm;
  isCreate: boolean;
  existsOnServer: boolean;
  isCommentOnly: boolean;
  changedColumns: ReadonlySet<string> | null;
}

/** Emptied ones aren't sent: the server keeps its own. */
const SCHEDULE_COLUMNS: readonly string[] = ['kvt_scheduledperiodstart', 'kvt_scheduledperiodend'];
const NUMBER_TEXT = /^\d+(\.\d+)?$/;
/** An option's code that was written as a decimal number. */
const FLOAT_CODE_PATTERN = /^\d{9}\.0$/;
/** The column stays out of the body. */
const OMIT = Symbol('omit');

const log = logger.child('Sync');

/** `changedColumns`: what the change is about, in lower case, as far as that is known. */
export function cleanRecordForPush(
  row: Row,
  method: BodyForm = 'POST',
  table = '',
  create: boolean = method === 'POST',
  changedColumns: ReadonlySet<string> | null = null,
): Record<string, unknown> {
  const columns = Object.keys(row);
  const pushed: PushedRow = {
    table,
    method,
    isCreate: create,
    existsOnServer:
      method === 'PATCH' || columns.some((key) => key.toLowerCase() === 'version' && hasServerEtag(row[key])),
    isCommentOnly: method === 'PATCH' && table === 'msemr_observation' && isCommentOnly(row),
    changedColumns,
  };
  const body: Record<string, unknown> = {};
  for (const key of columns) {
    const column = pushedColumnOf(table, key);
    if (isLeftOut(pushed, column)) continue;
    const reference =
      method === 'BATCH' && row[key] ? NAV_PROPERTY_BINDINGS[table]?.[column.name] : undefined;
    const sent = reference ? `/${reference.entitySet}(${row[key]})` : sentValue(pushed, column, row[key]);
    if (sent !== OMIT) body[reference ? `${reference.property}@odata.bind` : key] = sent;
  }
  return body;
}

/** The body of a queued change. */
export const buildPushBody = (
  change: PendingChange,
  row: SqlRow,
  method: PushMethod,
): Record<string, unknown> =>
  cleanRecordForPush(
    row,
    method,
    change.tableName,
    change.operation === 'insert',
    unsentColumnsOf(change, row),
  );

/** The server has no word for an option of the row: it stays out of the body. */
export const hasUnknownOption = (table: string, row: Row): boolean =>
  Object.entries(row).some(([column, value]) => {
    const options = column.toLowerCase() === 'statecode' ? undefined : optionSetMapFor(table, column);
    const isLabel = typeof value === 'string' && !NUMBER_TEXT.test(value);
    return options !== undefined && isLabel && optionCodeOf(options, value) === undefined;
  });

const isLeftOut = ({ isCreate }: PushedRow, column: PushedColumn): boolean =>
  column.isNeverSent ||
  (column.isSentOnCreateOnly && !isCreate) ||
  (column.isTravel && !assignmentsUseBrevanPush()) ||
  (column.isForPlatformOnly && brevanPushOrgIdIfEnabled() === null);

function sentValue(row: PushedRow, column: PushedColumn, stored: unknown): unknown {
  const { name, options, isSentAsCode } = column;
  if (row.method === 'BATCH' && stored === null) return keepsNull(row, column) ? null : OMIT;
  if (name === 'version') return versionFor(row, stored);
  if (name === 'statecode') return skipsStatecodeInPush(row.table, row.isCreate) ? OMIT : stateCode(stored);
  const value = withoutAlias(column, stored);
  if (value === null || value === undefined) return keepsNull(row, column) ? null : OMIT;

  if (options) {
    const option = optionValue(options, name, value, isSentAsCode);
    if (option !== undefined) return option;
  } else if (isSentAsCode && typeof value === 'string' && NUMBER_TEXT.test(value)) {
    return Math.round(Number(value));
  }
  const truth = column.isTruthValue ? parseLenientBoolean(value) : null;
  if (truth !== null) return truth;
  if (typeof value !== 'string' || row.method === 'BATCH') return value;
  if (column.holdsCodes && FLOAT_CODE_PATTERN.test(value)) return value.slice(0, -2);
  return column.holdsTexts ? value : toIsoDate(value);
}

function versionFor({ method, table }: PushedRow, version: unknown): unknown {
  if (version === null || version === undefined || version === '') {
    return method === 'PATCH' ? DEFAULT_ETAG_VERSION : OMIT;
  }
  if (method !== 'PATCH' || typeof version !== 'string' || isWellFormedEtag(version)) return version;
  const etag = normalizeEtag(version);
  if (etag !== null && isWellFormedEtag(etag)) {
    log.note('[sync] converted a bare row-version to an ETag for the push body', { table });
    return etag;
  }
  log.warn('[sync] version is not a usable ETag — sending the never-synced default', { table, version });
  return DEFAULT_ETAG_VERSION;
}

function stateCode(value: unknown): 0 | 1 {
  const isInactive = value === 1 || value === '1' || String(value).toLowerCase() === 'inactive';
  return isInactive ? 1 : 0;
}

function withoutAlias({ aliases }: PushedColumn, value: unknown): unknown {
  return (aliases && typeof value === 'string' && aliases[value.trim().toLowerCase()]) || value;
}

function keepsNull(row: PushedRow, column: PushedColumn): boolean {
  const { table, method, isCreate, existsOnServer, isCommentOnly, changedColumns } = row;
  const { name } = column;
  if (method === 'BATCH') {
    const isEmptied = changedColumns?.has(name) && !NAV_PROPERTY_BINDINGS[table]?.[name];
    return isEmptied || (existsOnServer && column.isSentEmpty);
  }
  if (existsOnServer && (column.isSentEmpty || column.isSentEmptySingly)) return true;
  const isRecorded = table === 'msemr_observation' || table === 'msemr_observationcomponent';
  // Somebody emptied it, a comment for instance: left out, it would come back with the next pull.
  // Of a new row the changed columns are known only when it was sent before: the server may have it as it was then.
  const isEmptied = (existsOnServer || isCreate) && changedColumns?.has(name) === true;
  if (isEmptied && isRecorded) return true;
  if (table === 'msemr_observationcomponent') return false;
  if (table === 'kvt_encounterassignment' && SCHEDULE_COLUMNS.includes(name)) return false;
  if (method === 'POST') return isEmptied;
  return table !== 'msemr_observation' || (isCommentOnly && OBSERVATION_RESULT_COLUMNS.has(name));
}

/** Undefined when the value is neither a code nor a label. */
function optionValue(options: OptionSetCodes, column: string, value: unknown, isNumeric: boolean): unknown {
  if (typeof value === 'number' || (typeof value === 'string' && NUMBER_TEXT.test(value))) {
    const code = Math.round(Number(value));
    if (isNumeric) return code;
    if (options[code] !== undefined) return options[code];
    log.warn(`cleanRecordForPush: skipping unmapped numeric option-set code for '${column}': ${code}`);
    return OMIT;
  }
  if (typeof value !== 'string') return undefined;
  const code = optionCodeOf(options, value);
  if (code !== undefined) return isNumeric ? code : options[code];
  log.warn(`cleanRecordForPush: skipping unmapped option-set value for '${column}': '${value}'`);
  return OMIT;
}

/** A comment without a result: whatever result the server holds is to go. */
function isCommentOnly(row: Row): boolean {
  const values = new Map(Object.entries(row).map(([key, value]) => [key.toLowerCase(), value]));
  const text = values.get('kvtemr_valuetext');
  return (
    typeof text === 'string' &&
    text.trim() !== '' &&
    [...OBSERVATION_RESULT_COLUMNS].every((column) => (values.get(column) ?? null) === null)
  );
}
