// The profile fields that an agency configured for its learners, with the values of one learner.
import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';

/** Written by the server; other members may be there. */
export interface ClientProfileItem {
  /**
   * The members are unknown because `parseItems` checks only that an item is an object: check the
   * type before use.
   */
  readonly text?: unknown;
  readonly code?: unknown;
  readonly role?: unknown;
  readonly primary?: unknown;
}

export interface ClientProfileFieldValue {
  readonly definitionId: string;
  readonly name: string;
  /** Names a field that the application knows. */
  readonly systemKey: string | null;
  /**
   * Null for a blank text; `items` then holds at least one entry, or the field would have been
   * left out.
   */
  readonly displayText: string | null;
  readonly items: readonly ClientProfileItem[];
}

export interface ClientProfileSection {
  readonly id: string;
  readonly name: string;
  readonly systemKey: string | null;
  readonly fields: readonly ClientProfileFieldValue[];
}

interface FieldRow {
  sectionId: string;
  sectionName: string;
  sectionKey: string | null;
  definitionId: string;
  name: string;
  systemKey: string | null;
  displayText: string | null;
  items: string | null;
}

/**
 * A blank text becomes NULL and ' a ' becomes 'a'. The column goes into the SQL as it stands, so
 * pass fixed names only.
 */
const trimmedSql = (column: string): string => `NULLIF(trim(${column}), '')`;

/** Null when the agency has no fields of its own. Fields without a value are left out. */
export async function loadClientProfileFields(patientId: string): Promise<ClientProfileSection[] | null> {
  // Looks at the definitions and not at the learner's values: a learner without values gets an
  // empty list, not null.
  const held = await databaseService.executeSql('SELECT 1 AS held FROM kvt_clientfielddefinition LIMIT 1');
  if (held.length === 0) return null;
  // Sorting by `IS NULL` first puts missing sort orders last. The section's id must stay ahead of
  // the definition's columns: it keeps the rows of one section together when two sections have the
  // same sort order, and the grouping below relies on that.
  const rows = await databaseService.executeSql<FieldRow>(
    `SELECT section.id AS sectionId, COALESCE(trim(section.kvt_name), '') AS sectionName,
       ${trimmedSql('section.kvt_systemkey')} AS sectionKey, definition.id AS definitionId,
       COALESCE(trim(definition.kvt_name), '') AS name,
       COALESCE(${trimmedSql('value.kvt_systemkey')}, ${trimmedSql('definition.kvt_systemkey')}) AS systemKey,
       ${trimmedSql('value.kvt_displaytext')} AS displayText, value.kvt_items AS items
     FROM kvt_clientfieldvalue value
     JOIN kvt_clientfielddefinition definition ON definition.id = value.kvt_definition_id
     JOIN kvt_clientfieldsection section ON section.id = definition.kvt_section_id
     WHERE value.kvt_patient_id ${IN_ID_LIST}
     ORDER BY section.kvt_sortorder IS NULL, section.kvt_sortorder, section.id,
       definition.kvt_sortorder IS NULL, definition.kvt_sortorder, definition.kvt_name, definition.id`,
    [idInAnyCase(patientId)],
  );
  const sections: (ClientProfileSection & { fields: ClientProfileFieldValue[] })[] = [];
  for (const { sectionId, sectionName, sectionKey, ...row } of rows) {
    const field = { ...row, items: parseItems(row.items) };
    // Stands before the section is looked up, so a section whose fields are all empty never
    // appears.
    if (field.displayText === null && field.items.length === 0) continue;
    let section = sections.at(-1);
    // Comparing with the last section is enough as the rows come sorted: rows of sections A, A, B
    // give two sections, with two fields and one.
    if (section?.id !== sectionId) {
      section = { id: sectionId, name: sectionName, systemKey: sectionKey, fields: [] };
      sections.push(section);
    }
    section.fields.push(field);
  }
  return sections;
}

/**
 * Never throws: null, an empty text, broken JSON and JSON that is no array all give an empty list.
 * Of `[1, null, [], {"text": "a"}]` only the last entry stays.
 */
function parseItems(text: string | null): ClientProfileItem[] {
  try {
    const items: unknown = JSON.parse(text || '[]');
    if (!Array.isArray(items)) return [];
    return items.filter((item) => typeof item === 'object' && item !== null && !Array.isArray(item));
  } catch {
    return [];
  }
}
