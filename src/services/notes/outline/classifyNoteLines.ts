// Cuts a stored narrative into headed sections and lines. The outline tells which lines are labels, and which belong to a
// sentence with formatting of its own.
import { type FormattedNoteLine, parseFormattedNote, sidecarLineCount } from '../markup/parseFormattedNote';
import type { NoteOutline, OutlineField, OutlineSection } from './NoteOutline';

export interface DrawnLine extends FormattedNoteLine {
  /** What stands before a list item: "•" or "1." */
  readonly marker?: string;
}

/**
 * One line of the stored text, without its line break.
 */
export interface ClassifiedNoteLine {
  /** As stored. */
  readonly text: string;
  readonly kind: 'heading' | 'label' | 'body';
  /**
   * Present only where a field's formatting covers the line and could be parsed.
   */
  readonly drawn?: DrawnLine;
}

export interface NoteTextSection {
  /** Null for what stands before the first heading. */
  readonly title: string | null;
  /**
   * Blank lines at either end are cut off, while those in between stay.
   */
  readonly lines: readonly ClassifiedNoteLine[];
  readonly text: string;
}

/**
 * Counts as a heading even without an outline.
 */
export const SESSION_SUMMARY_TITLE = 'Session Summary';

const normalize = (text: string): string => text.trim().toLowerCase();
const headingOf = (title: string): string => normalize(`${title}:`);
const withoutColon = (heading: string): string => heading.trim().replace(/:$/, '');

/**
 * Matching ignores case and outer spaces. The title "Goals" becomes "goals:", so a line "Goals:"
 * is a heading, but only at the start of the text or after a blank line; elsewhere it can still be
 * a label or body.
 */
export function classifyNoteLines(text: string, outline: NoteOutline | null): ClassifiedNoteLine[] {
  const sections = outline?.sections ?? [];
  const headings = new Set([SESSION_SUMMARY_TITLE, ...sections.map(({ title }) => title)].map(headingOf));
  const labels = new Set(sections.flatMap(printedLabels).map(normalize));
  const texts = text.split('\n');
  const lines = texts.map((line, index): ClassifiedNoteLine => {
    const normalized = normalize(line);
    // The first line has no predecessor, and undefined counts as blank here.
    const startsParagraph = !texts[index - 1]?.trim();
    if (startsParagraph && headings.has(normalized)) return { text: line, kind: 'heading' };
    return { text: line, kind: labels.has(normalized) ? 'label' : 'body' };
  });
  // Drawing is skipped unless some field carries formatting.
  return sections.some(({ fields }) => fields.some(({ fmt }) => fmt)) ? drawSections(lines, sections) : lines;
}

/**
 * Each heading opens a section and is not among its lines. Lines before the first heading go into
 * a section with a null title, so even an empty text gives one section, without lines.
 */
export function splitNoteSections(text: string, outline: NoteOutline | null): NoteTextSection[] {
  const sections: { title: string | null; lines: ClassifiedNoteLine[] }[] = [];
  for (const line of classifyNoteLines(text, outline)) {
    const current = sections.at(-1);
    if (line.kind === 'heading') sections.push({ title: withoutColon(line.text), lines: [] });
    else if (current) current.lines.push(line);
    else sections.push({ title: null, lines: [line] });
  }
  return sections.map(({ title, lines }) => {
    const hasText = (line: ClassifiedNoteLine) => line.text.trim() !== '';
    const first = lines.findIndex(hasText);
    const kept = first < 0 ? [] : lines.slice(first, lines.findLastIndex(hasText) + 1);
    return {
      title,
      lines: kept,
      text: kept
        .map((line) => line.text)
        .join('\n')
        .trim(),
    };
  });
}

/** A single row that is labelled like its section was printed without the label. */
function printedLabels({ title, fields }: OutlineSection): string[] {
  // Its title already names the row, so an equal body line must not be taken for a label.
  const [first, second] = fields;
  if (first && !second && (first.label ?? '').trim() === title.trim()) return [];
  return fields.flatMap(({ label }) => label || []);
}

// --- Formatted sentences --------------------------------------------------------------------------

function drawSections(
  lines: readonly ClassifiedNoteLine[],
  sections: readonly OutlineSection[],
): ClassifiedNoteLine[] {
  // Drawing goes into a copy, while headings are looked up in the untouched input.
  const drawn = [...lines];
  // Each outline section is used once, so two with the same title are matched to their headings in
  // order.
  const unused = new Set(sections);
  for (const [index, { text, kind }] of lines.entries()) {
    if (kind !== 'heading') continue;
    const title = normalize(withoutColon(text));
    const section = [...unused].find((candidate) => normalize(candidate.title) === title);
    if (!section) continue;
    unused.delete(section);
    const next = lines.findIndex((line, at) => at > index && line.kind === 'heading');
    drawFields(drawn, index + 1, next < 0 ? lines.length : next, section);
  }
  return drawn;
}

function drawFields(
  lines: ClassifiedNoteLine[],
  start: number,
  end: number,
  { title, fields }: OutlineSection,
): void {
  // Fields are found in printed order. The cursor moves only forward, so a label that occurs twice
  // is matched to the later field the second time.
  let cursor = start;
  for (const [index, field] of fields.entries()) {
    const labelAt = field.label ? findLabel(lines, cursor, end, field.label) : -1;
    const repeatsTitle = index === 0 && field.label?.trim() === title.trim();
    // A missing label means that text and outline no longer agree. The rest of the section stays
    // undrawn, because its formatting could land on the wrong lines. The first field may lack its
    // label if that repeats the title.
    if (field.label && labelAt < 0 && !repeatsTitle) return;
    if (labelAt >= 0) cursor = labelAt + 1;
    cursor = drawField(lines, cursor, end, field);
  }
}

const findLabel = (lines: readonly ClassifiedNoteLine[], from: number, end: number, label: string): number =>
  lines.findIndex((line, at) => at >= from && at < end && normalize(line.text) === normalize(label));

/** Gives the line after the field. */
function drawField(lines: ClassifiedNoteLine[], start: number, end: number, { fmt }: OutlineField): number {
  const count = fmt ? sidecarLineCount(fmt) : 0;
  // A field without formatting leaves the cursor in place; the next label is searched for from
  // there.
  if (count === 0) return start;
  const covered = lines.slice(start, Math.min(start + count, end));
  // A trailing carriage return would otherwise be parsed as part of the line.
  const text = covered.map((line) => line.text.replace(/\r$/, '')).join('\n');
  // Text that yields no parse result stays undrawn, yet the cursor still moves past the field's
  // lines.
  for (const [index, formatted] of (parseFormattedNote(text, fmt) ?? []).entries()) {
    const line = covered[index];
    if (line) lines[start + index] = { ...line, drawn: withMarker(formatted, line.text) };
  }
  return start + count;
}

function withMarker(formatted: FormattedNoteLine, text: string): DrawnLine {
  if (formatted.kind === 'b') return { ...formatted, marker: '•' };
  // The number is read from the stored line, so "12. Wait" gives "12." and a line without a period
  // gives an empty marker.
  if (formatted.kind === 'n') return { ...formatted, marker: text.slice(0, text.indexOf('.') + 1) };
  return formatted;
}
