// Records in the outline which fields printed which rows.
import {
  hasDataParts,
  isDataField,
  optionLabel,
  type SectionEntry,
  takesSeveralOptions,
} from '../fields/noteFields';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import { type OutlineField, type OutlineSection, outlineId } from './NoteOutline';
import { DETAIL_SIGN, OPTION_SIGN, parseWithDetails } from './parseOptions';
import { type PrintedRow, printsAsSingleField } from './printedRows';

export function outlineSection(
  { section, fields }: SectionEntry,
  rows: readonly PrintedRow[],
): OutlineSection {
  // Labels are recorded only if the section prints them, so that the outline agrees with the text.
  const hideLabels = printsAsSingleField(section, fields, rows);
  return { i: outlineId(section.id), title: section.title, fields: outlineFields(rows, hideLabels) };
}

export function outlineFields(rows: readonly PrintedRow[], hideLabels: boolean): OutlineField[] {
  // The conditional spreads leave a key out entirely instead of storing an empty one. Formatting
  // is compared with undefined, because an empty string has a meaning of its own and must be
  // recorded.
  return rows.map((row) => ({
    i: outlineId(row.field.id),
    ...(!hideLabels && row.field.label && { label: row.field.label }),
    ...outlineValue(row),
    ...(row.fmt !== undefined && { fmt: row.fmt }),
    ...(row.details && {
      details: row.details,
      ...chosenOptionOffsets(row.field, row.content, row.details),
    }),
  }));
}

function outlineValue({ field, content, retyped }: PrintedRow): Pick<OutlineField, 'parts' | 'value'> {
  // A field with data parts is recorded by those parts, without its text.
  if (isDataField(field) && hasDataParts(field)) return { parts: field.dataParts, value: '' };
  // Null parts mark session data that was not typed over; retyped text is recorded like that of an
  // ordinary field.
  return isDataField(field) && !retyped ? { parts: null, value: content } : { value: content };
}

/** Undefined when the value can't be split into options of the field. */
export function chosenOptionOffsets(
  field: ConfiguredField,
  value: string,
  details: Readonly<Record<string, string>>,
): Pick<OutlineField, 'chosen' | 'at'> | undefined {
  const options = parseWithDetails(field, value, details, takesSeveralOptions(field));
  if (!options) return undefined;
  // Labels as they were printed, not the stored options, since offsets and lengths refer to the
  // text.
  const chosen = options.map(({ option }) => optionLabel(field, option));
  const at: number[] = [];
  let offset = 0;
  for (const [index, { detail }] of options.entries()) {
    at.push(offset);
    // For "Other: a walk, Snack after, Snack" the first option takes 5 + 2 + 19 + 2, so the second
    // starts at 28. An empty detail adds no sign.
    offset +=
      (chosen[index]?.length ?? 0) + (detail ? DETAIL_SIGN.length + detail.length : 0) + OPTION_SIGN.length;
  }
  return { chosen, at };
}
