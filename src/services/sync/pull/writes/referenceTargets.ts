// Which rows refer to which: the months window and the server's scope may leave a referenced row out of a pull.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { TableColumn, TableName } from '../../../../database/tables/schema/TABLES';

export interface ReferenceTarget {
  target: TableName;
  referredToBy: readonly TableColumn[];
}

/**
 * Of all references of the tables those without which a session can't be shown. In their order: what is fetched for one
 * target is seen by those after it.
 */
export const REFERENCE_RECONCILE_TARGETS: readonly ReferenceTarget[] = [
  { target: 'msemr_healthcareservice', referredToBy: [['msemr_encounter', 'kvt_form_service_id']] },
  {
    target: 'msemr_careplanactivity',
    referredToBy: [['kvt_encounterassignment', 'kvt_careplanactivity_id']],
  },
  { target: 'msemr_careplan', referredToBy: [['msemr_careplanactivity', 'msemr_careplan_id']] },
  {
    target: 'kvtemr_authorizationservice',
    referredToBy: [['kvt_encounterassignment', 'kvt_authorizationservice_id']],
  },
  {
    target: 'kvtemr_authorization',
    referredToBy: [['kvtemr_authorizationservice', 'kvtemr_authorization_id']],
  },
  { target: 'msemr_episodeofcare', referredToBy: [['kvtemr_authorization', 'kvtemr_episodeofcare_id']] },
  {
    target: 'contact',
    referredToBy: [
      ['msemr_episodeofcare', 'msemr_patient_id'],
      ['msemr_careplan', 'msemr_patientidentifier_id'],
      ['kvt_encounterassignment', 'kvt_encounterpractitioner_id'],
    ],
  },
  {
    target: 'kvt_insuranceplanbenefit',
    referredToBy: [['kvtemr_authorizationservice', 'kvt_servicecode_id']],
  },
  { target: 'msemr_healthcareservice', referredToBy: [['kvt_insuranceplanbenefit', 'kvt_service_id']] },
];

/** Selects the ids that are referred to and have no row. */
export function orphanReferenceQuery(target: TableName, references: readonly TableColumn[]): string {
  const parts = references.map(([table, column]) => {
    const reference = `${quoteIdentifier(table)}.${quoteIdentifier(column)}`;
    return `SELECT ${reference} AS id FROM ${quoteIdentifier(table)}
      WHERE ${reference} IS NOT NULL AND ${reference} != ''
        AND NOT EXISTS (SELECT 1 FROM ${quoteIdentifier(target)} t WHERE t.id = ${reference})`;
  });
  return `SELECT DISTINCT id FROM (${parts.join('\nUNION\n')})`;
}
