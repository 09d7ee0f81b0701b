// Sorts the columns that conflicts touch by what they hold, so that counters can tell lost trial data from the rest
// without naming values.

export type ColumnClass = 'trial_value' | 'clinical' | 'other';

const MAX_SUMMARY_LENGTH = 180;

const TRIAL_VALUE_COLUMNS: ReadonlySet<string> = new Set([
  'msemr_valuerationumeratorvalue',
  'msemr_valueratiodenominatorvalue',
  'msemr_valuerationumerator',
  'msemr_valueratiodenominator',
  'msemr_valuequantityvalue',
  'msemr_valuetypequantityvalue',
  'kvtemr_valueinteger',
  'msemr_valueboolean',
  'msemr_valuerangehighlimit',
  'msemr_valuerangelowlimit',
  'msemr_valuecodeableconcept_id',
  'kvt_valuecodeableconcept_id',
  'kvt_componentresponse_id',
  'kvt_promptlevel_id',
]);

const CLINICAL_COLUMNS: ReadonlySet<string> = new Set([
  'kvt_valuejson',
  'kvtemr_valuetext',
  'msemr_valuestring',
  'msemr_comment',
  'statuscode',
  'statecode',
  'msemr_status',
  'kvt_validationstatus',
  'kvt_cancellationreason',
  'kvt_form_reasondenied',
  'kvt_submittedon',
  'msemr_periodstart',
  'kvtemr_periodend',
  'kvtemr_duration',
  'kvt_periodstart',
  'kvt_periodend',
  'kvt_scheduledperiodstart',
  'kvt_scheduledperiodend',
  'kvt_actualperiodstart',
  'kvt_actualperiodend',
  'kvt_duration',
  'msemr_effectivetypedatetime',
  'msemr_valuedatetime',
  'msemr_valuedatetype',
  'msemr_valueperiodstartdate',
  'msemr_valueperiodenddate',
  'kvt_datetime',
]);

export function columnClassOf(column: string): ColumnClass {
  const name = column.toLowerCase();
  if (TRIAL_VALUE_COLUMNS.has(name)) return 'trial_value';
  return CLINICAL_COLUMNS.has(name) ? 'clinical' : 'other';
}

export function summarizeColumns(names: Iterable<string>): string {
  return joinWhatFits([...names].sort());
}

/** Once an item doesn't fit, it and all after it are only counted. */
export function joinWhatFits(items: readonly string[]): string {
  let text = '';
  for (const [index, item] of items.entries()) {
    const longer = index === 0 ? item : `${text},${item}`;
    if (longer.length > MAX_SUMMARY_LENGTH) return `${text},+${items.length - index}`;
    text = longer;
  }
  return text;
}
