// Finds the field of today's template that a row of a stored note belongs to: by id, or else by its label and by what
// the field could have printed.
import { fieldPrintedValue } from '../fields/fieldPrintedValue';
import {
  hasDataParts,
  hasNoOptions,
  isDataField,
  isSingleFieldSection,
  type SectionEntry,
} from '../fields/noteFields';
import type { NoteResponses } from '../fields/noteResponses';
import type { ConfiguredField, ConfiguredSection } from '../template/configuredNoteTemplate';
import { isDataEntry, type OutlineField, type OutlineSection, outlineId } from './NoteOutline';
import { fieldMatchesText } from './parseFieldValue';
import { rowText } from './printedRows';

/** The fields whose rows were printed without a label. */
export function unlabelledTargets({ section, fields }: SectionEntry): ConfiguredField[] {
  return fields.filter((field) => {
    const standsAlone = fields.every((other) => other === field || other.type === 'composedSentence');
    return !field.label || (standsAlone && isSingleFieldSection(section, [field]));
  });
}

export function resolveOutlineField(
  outlineField: OutlineField,
  entry: SectionEntry,
): ConfiguredField | undefined {
  const { i, label, value } = outlineField;
  if (i) {
    const field = entry.fields.find(({ id }) => outlineId(id) === i);
    if (!field || hasNoOptions(field)) return undefined;
    const fits = isDataEntry(outlineField) ? isDataField(field) : !isSessionDataOnly(field);
    return fits ? field : undefined;
  }
  const candidates = label ? entry.fields.filter((field) => field.label === label) : unlabelledTargets(entry);
  if (isDataEntry(outlineField)) return candidates.find(isDataField);
  return (
    candidates.find((field) => !isDataField(field) && fieldMatchesText(field, value, outlineField)) ??
    candidates.find((field) => isDataField(field) && !isSessionDataOnly(field))
  );
}

/** Also the field whose current answer prints the same. */
export function resolveOutlineFieldWithResponses(
  outlineField: OutlineField,
  entry: SectionEntry,
  responses: NoteResponses,
): ConfiguredField | undefined {
  const resolved = resolveOutlineField(outlineField, entry);
  if (resolved || isDataEntry(outlineField) || Object.keys(responses).length === 0) return resolved;
  return entry.fields.find(
    (field) =>
      !isDataField(field) &&
      !hasNoOptions(field) &&
      fieldPrintedValue(field, responses) === outlineField.value,
  );
}

/** Such a field never prints what was typed. */
const isSessionDataOnly = (field: ConfiguredField): boolean =>
  field.type === 'sessionData' && hasDataParts(field);

// --- Sections -------------------------------------------------------------------------------------

export const outlineFieldsText = (fields: readonly OutlineField[], sectionTitle?: string | null): string =>
  fields.map(({ label, value }, index) => rowText(label, value, index, sectionTitle)).join('\n');

/** The note form holds such a section as text of its own, not as answers. */
export const isStructuralMatch = (outlineSection: OutlineSection, entry: SectionEntry): boolean =>
  Boolean(entry.section.controls?.length) ||
  outlineSection.fields.some(
    (field) => isDataEntry(field) || resolveOutlineField(field, entry)?.type === 'composedSentence',
  );

export const sameSectionIdentity = (
  { systemKey, title }: ConfiguredSection,
  outlineSection: OutlineSection,
): boolean =>
  systemKey
    ? outlineSection.systemKey === systemKey
    : !outlineSection.systemKey && outlineSection.title === title;

/** Strictly, the rows also stand in the order of the fields and are labelled as the section is printed today. */
export function outlineFieldsResolve(
  { fields }: OutlineSection,
  entry: SectionEntry,
  isStrict = false,
): boolean {
  const positions = fields.map((field) => {
    const resolved = resolveOutlineField(field, entry);
    return resolved ? entry.fields.indexOf(resolved) : -1;
  });
  if (positions.includes(-1)) return false;
  if (!isStrict) return true;
  const isInOrder = positions.every((position, index) => position > (positions[index - 1] ?? -1));
  return isInOrder && !(entry.singleField && fields.some(({ label }) => label));
}
