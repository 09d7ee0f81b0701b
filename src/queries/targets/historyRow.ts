// What every entry of a target's history is read with: when it was, and who made it.
import { BLANK_HISTORY_ITEM, type HistoryItem, type HistoryItemType } from './historyItem';

export interface HistoryRow {
  id: string;
  date: string | null;
  performerId: string | null;
  performerName: string | null;
  performerTitle: string | null;
}

/** Of the contact `performer`; the title is what the person's roles are called. */
export const performerFields = (
  idColumn: string,
) => `${idColumn} AS performerId, performer.fullname AS performerName,
  (SELECT group_concat(DISTINCT COALESCE(NULLIF(title.msemr_text, ''), title.msemr_name))
   FROM msemr_practitionerrole role
   JOIN msemr_practitionerrolecode code ON code.msemr_practitionerrole_id = role.id
   JOIN msemr_codeableconcept title ON title.id = code.msemr_code_id
   WHERE role.msemr_practitioner_id = performer.id) AS performerTitle`;

export function historyItem(row: HistoryRow, type: HistoryItemType): HistoryItem {
  const { id, date, performerId, performerName, performerTitle } = row;
  return { ...BLANK_HISTORY_ITEM, id, type, date, performerId, performerName, performerTitle };
}
