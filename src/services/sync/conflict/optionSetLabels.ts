// Conflicts in option-set columns are decided by the options' labels: either side may hold the code instead.

import {
  type OptionSetCodes,
  SESSION_STATUS_CODES,
  SESSION_STATUS_COMPLETED,
  VALIDATION_STATUS_CODES,
} from '../../../config/optionSets';
import { logger } from '../../../ground/logger/logger';

/** Columns in which a difference counts as a change of the server even where the device changed them, too. */
const OPTION_SET_CONFLICT_COLUMNS: ReadonlySet<string> = new Set([
  'statuscode',
  'kvt_validationstatus',
  'kvt_form_reasondenied',
]);

/** A session is never shown as completed: that code stays a number here. */
const { [SESSION_STATUS_COMPLETED]: _completed, ...SESSION_STATUS_LABELS } = SESSION_STATUS_CODES;

const LABELS: Readonly<Record<string, OptionSetCodes>> = {
  statuscode: SESSION_STATUS_LABELS,
  kvt_validationstatus: VALIDATION_STATUS_CODES,
};

const log = logger.child('sync');

export const isOptionSetConflictColumn = (column: string): boolean =>
  OPTION_SET_CONFLICT_COLUMNS.has(column.toLowerCase());

/** The label of a numeric code; any other value as it is. */
export function optionSetLabel(column: string, value: unknown): unknown {
  const labels = LABELS[column.toLowerCase()];
  return typeof value === 'number' ? (labels?.[value] ?? value) : value;
}

/** The text that the rules compare. An unknown option is told in the log and resolved like any other. */
export function optionSetLabelForConflict(column: string, value: unknown): string {
  const isCode = typeof value === 'string' && /^\d+$/.test(value);
  const label = String(optionSetLabel(column, isCode ? Number(value) : value) ?? '');
  const labels = LABELS[column.toLowerCase()];
  if (labels && label !== '' && !Object.values(labels).includes(label)) {
    log.warn('[sync] conflict: unrecognised option-set value — resolving by the default arm', {
      property: column,
      value: label,
    });
  }
  return label;
}
