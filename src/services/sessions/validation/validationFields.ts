// The columns by which a session on this device is compared with the server's copy before a verdict is taken over: the
// verdict is only about the session that the server saw.

import type { SqlRow } from '../../../database/base/types';
import { optionSetMapFor } from '../../../database/tables/optionSetMaps';
import { parseLenientBoolean } from '../../../shared/text/lenientBoolean';
import { parseUtcMs } from '../../../shared/time/dates';

type FieldKind = 'guid' | 'dateTime' | 'number' | 'boolean' | 'option';

export interface ComparedField {
  readonly table: string;
  /** The server's name. */
  readonly field: string;
  /** The local column. */
  readonly column: string;
  readonly kind: FieldKind;
}

export type ServerRow = Readonly<Record<string, unknown>>;

export const SESSIONS = 'kvt_encounterassignment';
export const ENCOUNTERS = 'msemr_encounter';

const DIGITS = /^\d+$/;

const fieldOf =
  (table: string) =>
  (field: string, kind: FieldKind, column: string = field): ComparedField => ({ table, field, column, kind });
const session = fieldOf(SESSIONS);
const encounter = fieldOf(ENCOUNTERS);
const reference = (toField: typeof session, field: string) => toField(field, 'guid', `${field}_id`);

export const ASSIGNMENT_READ_FIELDS: readonly string[] = [
  'kvt_encounter',
  'kvt_servicetype',
  'kvt_periodstart',
  'kvt_periodend',
  'kvt_scheduledperiodstart',
  'kvt_scheduledperiodend',
  'kvt_actualperiodstart',
  'kvt_actualperiodend',
  'kvt_duration',
  'kvt_startlatitude',
  'kvt_startlongitude',
  'kvt_endlatitude',
  'kvt_endlongitude',
  'kvt_validationstatus',
  'kvt_encounterpractitioner',
  'kvt_careplanactivity',
  'kvt_authorizationservice',
  'kvt_cancellationreason',
  'kvt_form_reasondenied',
  'kvt_submittedon',
  'kvt_bcbasupervisionviatelehealth',
  'statuscode',
  'statecode',
];

export const ENCOUNTER_READ_FIELDS: readonly string[] = [
  'kvt_location',
  'msemr_periodstart',
  'kvtemr_periodend',
  'kvtemr_duration',
  'kvt_form_service',
  'kvt_scheduletype',
];

/** Must agree before a verdict is applied, as must those of the encounter. */
export const ASSIGNMENT_GATE_FIELDS: readonly ComparedField[] = [
  session('kvt_servicetype', 'option'),
  session('kvt_periodstart', 'dateTime'),
  session('kvt_periodend', 'dateTime'),
  session('kvt_scheduledperiodstart', 'dateTime'),
  session('kvt_scheduledperiodend', 'dateTime'),
  session('kvt_duration', 'number'),
  reference(session, 'kvt_encounterpractitioner'),
  reference(session, 'kvt_careplanactivity'),
  reference(session, 'kvt_authorizationservice'),
  session('kvt_cancellationreason', 'option'),
  session('kvt_bcbasupervisionviatelehealth', 'boolean'),
];

export const ENCOUNTER_GATE_FIELDS: readonly ComparedField[] = [
  reference(encounter, 'kvt_location'),
  encounter('kvt_scheduletype', 'option'),
  reference(encounter, 'kvt_form_service'),
];

/** What a check of a declined session puts right. */
export const DECLINED_RECHECK_FIELDS: readonly ComparedField[] = [
  session('statuscode', 'option'),
  session('kvt_submittedon', 'dateTime'),
];

/** Must agree too before the local row may carry the server's version. */
export const ASSIGNMENT_MIRROR_FIELDS: readonly ComparedField[] = [
  ...DECLINED_RECHECK_FIELDS,
  session('statecode', 'option'),
  session('kvt_actualperiodstart', 'dateTime'),
  session('kvt_actualperiodend', 'dateTime'),
  session('kvt_startlatitude', 'number'),
  session('kvt_startlongitude', 'number'),
  session('kvt_endlatitude', 'number'),
  session('kvt_endlongitude', 'number'),
];

/** While one of them waits to be pushed, the server's verdict is not about this row. */
export const VERDICT_COLUMNS: readonly string[] = ['kvt_validationstatus', 'statuscode'];

export function differingFields(
  fields: readonly ComparedField[],
  server: ServerRow,
  local: SqlRow,
): ComparedField[] {
  return fields.filter(
    (field) => comparable(field, server[field.field]) !== comparable(field, local[field.column]),
  );
}

function comparable(
  { table, column, kind }: ComparedField,
  value: unknown,
): string | number | boolean | null {
  if (value === null || value === undefined || value === '') return null;
  const text = String(value).trim();
  switch (kind) {
    case 'guid':
      return text.toLowerCase();
    case 'dateTime':
      // Local rows hold whole seconds.
      return Math.floor(parseUtcMs(text) / 1000) || text;
    case 'number':
      return Number.isNaN(Number(text)) ? text : Number(text);
    case 'boolean':
      return parseLenientBoolean(value) ?? text.toLowerCase();
    case 'option':
      return (DIGITS.test(text) && optionSetMapFor(table, column)?.[Number(text)]) || text;
  }
}
