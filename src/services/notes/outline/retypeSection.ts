// Keeps what an outline says of a section true to a text that somebody has typed over. The organization reads both.
import type { OutlineField, OutlineSection } from './NoteOutline';
import { rowText } from './printedRows';

/** `built`: the text before. Where the labels no longer tell the rows apart, the section stays as it was. */
export function retypeSection(section: OutlineSection, built: string, text: string): OutlineSection {
  const before = readValues(section, built);
  const typed = before && readValues(section, text);
  if (!typed) return section;
  const fields = section.fields.map((field, index) =>
    typed[index] === before[index] ? field : retypeField(field, typed[index] ?? ''),
  );
  return { ...section, fields };
}

/** What shows session data has no value of its own. Options that were chosen before say nothing of the new text. */
function retypeField(field: OutlineField, value: string): OutlineField {
  if (field.parts) return field;
  const { parts: _parts, details: _details, chosen: _chosen, at: _at, ...kept } = field;
  return { ...kept, value };
}

/** By field; null unless each label stands on one line, in their order. */
function readValues({ title, fields }: OutlineSection, text: string): string[] | null {
  const lines = text.split('\n');
  const starts: number[] = [];
  for (const [index, { label = '' }] of fields.entries()) {
    const isLabelled = rowText(label, '', index, title) !== '';
    if (!isLabelled && index > 0) return null;
    const start = isLabelled ? lines.indexOf(label) + 1 : 0;
    const isClear = !isLabelled || (start > 0 && lines.lastIndexOf(label) === start - 1);
    if (!isClear || start <= (starts.at(-1) ?? -1)) return null;
    starts.push(start);
  }
  return starts.map((start, index) => {
    const next = starts[index + 1];
    return lines
      .slice(start, next && next - 1)
      .join('\n')
      .trim();
  });
}
