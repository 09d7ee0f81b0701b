// Older templates hold a locked field in each of the product's own sections, in the place of what the section shows.
// Here that field becomes the session data it stood for.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { isDataField } from '../fields/noteFields';
import type { ConfiguredField, ConfiguredSection, NoteSectionControl } from './configuredNoteTemplate';

/** The session data that each system section shows. */
export const SYSTEM_SECTION_DATA_ITEMS: Readonly<Record<NoteSectionControl, readonly number[]>> = {
  participants: [SESSION_DATA_ITEMS.participantRoles, SESSION_DATA_ITEMS.participantContacts],
  interventionTechniques: [SESSION_DATA_ITEMS.interventionTechniques],
  sessionSummary: [SESSION_DATA_ITEMS.sessionSummaryChecklist],
};

/**
 * An empty list differs from a missing key: the locked field of sessionInsights is removed without
 * a successor, while a section with an unknown key is left alone. Null is allowed as a key type so
 * that sections without a system key can be looked up, and they find nothing.
 */
const DATA_ITEMS_BY_KEY = new Map<string | null, readonly number[]>([
  ...Object.entries(SYSTEM_SECTION_DATA_ITEMS),
  ['sessionInsights', []],
]);

export const upgradeSystemSections = (sections: readonly ConfiguredSection[]): ConfiguredSection[] =>
  sections.map(upgradeSystemSection);

function upgradeSystemSection(section: ConfiguredSection): ConfiguredSection {
  const dataItems = DATA_ITEMS_BY_KEY.get(section.systemKey);
  // The first locked field that holds no data is taken. Its replacement can be deleted, so a
  // second run doesn't pick it again.
  const placeholder = section.fields.find((field) => !isDataField(field) && !field.canDelete);
  if (!dataItems || !placeholder) return section;

  const others = section.fields.filter((field) => field !== placeholder);
  const [firstItem] = dataItems;
  if (firstItem === undefined) return { ...section, fields: others };
  // If the section already shows one of its data items, adding another would double it. The locked
  // field is then dropped, and the matching field with the lowest order inherits its being
  // required.
  const [shown] = others
    .filter((field) => field.type === 'sessionData' && showsAny(field, dataItems))
    .toSorted((first, second) => first.order - second.order);
  // Without such a field the locked one is replaced where it stands, and only by the first data
  // item: participants gets the roles but not the contacts.
  const fields = shown
    ? others.map((field) =>
        field === shown && placeholder.isRequired ? { ...field, isRequired: true } : field,
      )
    : section.fields.map((field) => (field === placeholder ? toSessionData(field, firstItem) : field));
  return { ...section, fields };
}

const showsAny = ({ dataParts = [] }: ConfiguredField, dataItems: readonly number[]): boolean =>
  dataParts.some((code) => dataItems.includes(code));

/**
 * The id, label and order stay, so the field keeps its identity and place. Other properties, such
 * as a prompt, are not carried over.
 */
function toSessionData(field: ConfiguredField, code: number): ConfiguredField {
  const { id, label, order, isRequired, options } = field;
  return {
    id,
    label,
    type: 'sessionData',
    order,
    canDelete: true,
    canRename: true,
    isRequired,
    ...(options && { options }),
    dataParts: [code],
  };
}
