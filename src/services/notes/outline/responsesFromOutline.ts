// Gives the fields of today's template the answers that a stored note holds.
import { composeFieldSentence } from '../fields/composedSentence';
import { generatedFieldText } from '../fields/fieldPrintedValue';
import { isDataField, type SectionEntry, sectionEntries } from '../fields/noteFields';
import { fmtKey, type NoteResponses } from '../fields/noteResponses';
import type { ConfiguredField, ConfiguredSection } from '../template/configuredNoteTemplate';
import {
  isDataEntry,
  type NoteOutline,
  type OutlineField,
  type OutlineSection,
  outlineId,
} from './NoteOutline';
import { fieldMatchesText, parseFieldValue } from './parseFieldValue';
import { resolveOutlineField, unlabelledTargets } from './resolveOutlineField';

/** A row answers one field: an answer is never copied into another. */
export function responsesFromOutline(outlineSection: OutlineSection, entry: SectionEntry): NoteResponses {
  const typed = outlineSection.fields.filter((field) => !isDataEntry(field));
  const targets = unlabelledTargets(entry);
  // This runs before the fields are walked, because whether a row found its place here also
  // decides if the lone-row fallback below applies.
  const placed = placeUnlabelled(typed, targets);
  const [first] = typed;
  const isClaimed = placed.size > 0 || entry.fields.some(({ label }) => label === first?.label);
  // A lone row without an id that neither a label nor a text match has claimed is still offered to
  // an unlabelled field. A second row of any kind, session data included, rules this out.
  const single = outlineSection.fields.length === 1 && !first?.i && !isClaimed ? first : undefined;

  const left = new Set(typed);
  const findRow = (field: ConfiguredField): OutlineField | undefined => {
    const rows = [...left];
    // For a row without an id, `resolveOutlineField` prefers a typed field whose text fits, so a
    // data field gets the row only when that search ends at this very field.
    if (isDataField(field)) return rows.find((row) => resolveOutlineField(row, entry) === field);
    return (
      rows.find(({ i, label }) => (i ? i === outlineId(field.id) : label === field.label)) ??
      placed.get(field) ??
      (targets.includes(field) ? single : undefined)
    );
  };
  const answers = entry.fields.map((field) => {
    const row = findRow(field);
    // `placed` and `single` don't look at `left`, so they can name a row that an earlier field has
    // used. `delete` then returns false and this field stays without an answer.
    if (!row || !left.delete(row)) return {};
    if (isDataField(field)) return retypedAnswer(field, row);
    return row.value ? parseFieldValue(field, row.value, row) : {};
  });
  return Object.assign({}, ...answers);
}

/** For outlines that don't say what their sections came from. */
export function responsesByTitle(
  templateSections: readonly ConfiguredSection[],
  outline: NoteOutline,
): NoteResponses {
  const answers = sectionEntries(templateSections).map((entry) => {
    const outlineSection = outline.sections.find(({ title }) => title === entry.section.title);
    return outlineSection ? responsesFromOutline(outlineSection, entry) : {};
  });
  return Object.assign({}, ...answers);
}

/** Rows without a label keep the order of their fields. */
function placeUnlabelled(
  typed: readonly OutlineField[],
  targets: readonly ConfiguredField[],
): ReadonlyMap<ConfiguredField, OutlineField> {
  const placed = new Map<ConfiguredField, OutlineField>();
  let next = 0;
  for (const row of typed) {
    if (row.label || row.i) continue;
    // The search starts behind the last field that got a row. If the first row lands on position
    // 1, `next` is 2, and a second row can't go back to position 0 even if its text fits there. A
    // row that fits nothing leaves `next` as it was.
    const position = targets.findIndex(
      (field, index) => index >= next && !isDataField(field) && fieldMatchesText(field, row.value, row),
    );
    const target = targets[position];
    if (!target) continue;
    placed.set(target, row);
    next = position + 1;
  }
  return placed;
}

/** A row that only repeats what the field generates is no answer. */
function retypedAnswer(field: ConfiguredField, row: OutlineField): NoteResponses {
  // The same words with other formatting still count as an answer. An empty `fmt` equals a
  // generated sentence that has none, while an undefined one says nothing about formatting.
  const isReformatted =
    field.type === 'composedSentence' &&
    row.fmt !== undefined &&
    row.fmt !== (composeFieldSentence(field)?.fmt ?? '');
  if (row.value === generatedFieldText(field).trim() && !isReformatted) return {};
  return { [field.id]: row.value, ...(row.fmt !== undefined && { [fmtKey(field.id)]: row.fmt }) };
}
