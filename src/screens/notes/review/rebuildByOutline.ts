// Rebuilds a narrative by the outline that was stored beside it, in the sections of today's template.
import { composeFieldSentence } from '../../../services/notes/fields/composedSentence';
import {
  isPlainSection,
  type SectionEntry,
  sectionEntries,
  sectionFields,
} from '../../../services/notes/fields/noteFields';
import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import { matchOutlineSections } from '../../../services/notes/outline/matchOutlineSections';
import type { NoteOutline, OutlineField, OutlineSection } from '../../../services/notes/outline/NoteOutline';
import { fieldRows, singleRowPrefix } from '../../../services/notes/outline/printedRows';
import {
  isStructuralMatch,
  outlineFieldsText,
  resolveOutlineField,
} from '../../../services/notes/outline/resolveOutlineField';
import { responsesFromOutline } from '../../../services/notes/outline/responsesFromOutline';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import { answeredPart, isPrintedBy, typedRows } from './answeredPart';
import type { NarrativeBox, NotePart, PreparedNarrative, SavedNote } from './NarrativeSheet';

/** Names the section that older notes began with. */
const GENERATED_SUMMARY_KEY = 'generatedSummary';

interface Origin {
  readonly outlineSection: OutlineSection;
  /** Missing when today's template has no such section. */
  readonly entry?: SectionEntry;
}

export function rebuildByOutline(
  { sections, responses: ownResponses, items }: SavedNote,
  outline: NoteOutline,
  parts: readonly NotePart[],
): PreparedNarrative {
  const candidates = sections.filter(isPlainSection);
  const matches = matchOutlineSections(candidates, outline, ownResponses, sections);
  const origins = pairParts(parts, outline).map(
    (outlineSection): Origin | undefined =>
      outlineSection && { outlineSection, entry: matches.get(outlineSection) },
  );
  const keepsText = origins.map((origin, index) => staysText(origin, parts[index]));
  const textSections = new Set(
    origins.flatMap((origin, index) => (keepsText[index] && origin?.entry?.section) || []),
  );
  const remaining = candidates.filter((section) => !textSections.has(section));

  const responses = savedResponses(
    [...matches].filter(([, { section }]) => remaining.includes(section)),
    ownResponses,
  );
  const tied = tieParts(parts, origins, remaining, responses);
  const boxes = parts.flatMap((part, index): NarrativeBox | readonly NarrativeBox[] => {
    const origin = origins[index];
    if (tied.has(index)) return origin?.entry ? leftoverBox(origin, index, responses) : [];
    const { title, text } = part;
    if (!origin || !keepsText[index]) return { title, text, order: index };
    const stored = withGeneratedFormats(origin, items);
    return { title, text, order: index, stored, rowPrefix: singleRowPrefix(stored.fields, title, text) };
  });
  // A section that stands for no part has nothing in the note yet: answers of it, or a part of its name, are in a box.
  const asText = parts.filter((_part, index) => !tied.has(index) && !origins[index]?.entry);
  const answered = remaining.filter(
    (section) =>
      [...tied.values()].includes(section) ||
      !(
        typedRows(sectionFields(section), responses).length > 0 ||
        asText.some(({ title }) => title === section.title)
      ),
  );
  if (answered.length === 0) return { boxes };
  return { boxes, configured: answeredPart({ sections: answered, responses, items }, parts, tied) };
}

// --- Which part came from which section -------------------------------------------------------------

/** For each part the section of the outline that printed it: told by the text, or else by title and order. */
function pairParts(parts: readonly NotePart[], outline: NoteOutline): (OutlineSection | undefined)[] {
  const isSummary = ({ systemKey }: OutlineSection) => systemKey === GENERATED_SUMMARY_KEY;
  const firstTyped = outline.sections.some(isSummary) ? 1 : 0;
  const pairs = parts.map((): OutlineSection | undefined => undefined);
  for (const section of outline.sections) {
    const indexes = parts.flatMap((part, index) =>
      index >= firstTyped && printsText(section, part) ? index : [],
    );
    const [index, second] = indexes;
    if (index !== undefined && second === undefined) pairs[index] ??= section;
  }
  const unpaired = new Set(outline.sections.filter((section) => !pairs.includes(section)));
  return parts.map(({ title }, index) => {
    if (pairs[index]) return pairs[index];
    const titled = [...unpaired].filter((section) => section.title.trim() === title?.trim());
    const section =
      (index === 0 ? titled.find(isSummary) : undefined) ?? titled.find((candidate) => !isSummary(candidate));
    if (section) unpaired.delete(section);
    return section;
  });
}

/** A row of session data doesn't record its text. */
const hasDataParts = ({ parts }: OutlineField): boolean => Array.isArray(parts);

function printsText({ title, fields }: OutlineSection, part: NotePart): boolean {
  if (title.trim() !== part.title?.trim() || fields.some(hasDataParts)) return false;
  return [title, undefined].some((heading) => outlineFieldsText(fields, heading).trim() === part.text);
}

/** What the session filled in, and what was changed by hand since, is edited as text. */
function staysText(origin: Origin | undefined, part: NotePart | undefined): boolean {
  if (!origin || !part) return false;
  const { outlineSection, entry } = origin;
  return !entry || isStructuralMatch(outlineSection, entry) || !printsText(outlineSection, part);
}

// --- Sections that are answered as fields -----------------------------------------------------------

/** Answers that were kept on the device count as long as the note says the same. */
function savedResponses(
  matches: readonly (readonly [OutlineSection, SectionEntry])[],
  own: NoteResponses,
): NoteResponses {
  const outdated = matches.filter(([{ fields }, entry]) => {
    const printed = typedRows(entry.fields, own);
    return printed.length !== fields.length || unprintedRows(fields, entry, own).length > 0;
  });
  const isOutdated = (key: string) =>
    outdated.some(([, { fields }]) => fields.some(({ id }) => key === id || key.startsWith(`${id}:`)));
  const kept = Object.entries(own).filter(([key]) => !isOutdated(key));
  return Object.assign(Object.fromEntries(kept), ...outdated.map((match) => responsesFromOutline(...match)));
}

/** By index of the part: the section that stands in its place. */
function tieParts(
  parts: readonly NotePart[],
  origins: readonly (Origin | undefined)[],
  remaining: readonly ConfiguredSection[],
  responses: NoteResponses,
): ReadonlyMap<number, ConfiguredSection> {
  const tied = new Map<number, ConfiguredSection>();
  for (const [index, origin] of origins.entries()) {
    const section = origin?.entry?.section;
    if (section && remaining.includes(section)) tied.set(index, section);
  }
  for (const [index, part] of parts.entries()) {
    if (origins[index]) continue;
    const isFree = ({ section }: SectionEntry) => !section.systemKey && ![...tied.values()].includes(section);
    const entry = sectionEntries(remaining).find(
      (candidate) => isFree(candidate) && isPrintedBy(part, candidate, responses),
    );
    if (entry) tied.set(index, entry.section);
  }
  return tied;
}

/** Rows that no field of the section prints any more keep a box behind it. */
function leftoverBox(
  { outlineSection, entry }: Origin,
  index: number,
  responses: NoteResponses,
): readonly NarrativeBox[] {
  if (!entry) return [];
  const fields = unprintedRows(outlineSection.fields, entry, responses);
  if (fields.length === 0) return [];
  const { title } = outlineSection;
  const text = outlineFieldsText(fields, title);
  const rowPrefix = singleRowPrefix(fields, title, text);
  return [{ title, text, order: index + 0.5, stored: { ...outlineSection, fields }, rowPrefix }];
}

/** A field stands for one row: for its own, or else for one that reads the same. */
function unprintedRows(
  rows: readonly OutlineField[],
  entry: SectionEntry,
  responses: NoteResponses,
): OutlineField[] {
  const free = new Map(
    entry.fields.map((field) => [field, fieldRows([field], responses)[0]?.content] as const),
  );
  const isTaken = (row: OutlineField, field: ConfiguredField | undefined) =>
    field !== undefined && free.get(field) === row.value && free.delete(field);
  const others = rows.filter((row) => !hasDataParts(row) && !isTaken(row, resolveOutlineField(row, entry)));
  return others.filter(
    (row) =>
      !isTaken(
        row,
        entry.fields.find((field) => free.get(field) === row.value),
      ),
  );
}

/** A sentence that still reads as generated gets the formatting it is generated with. */
function withGeneratedFormats(
  { outlineSection, entry }: Origin,
  items: SessionDataSentences,
): OutlineSection {
  if (!entry) return outlineSection;
  const fields = outlineSection.fields.map((row) => {
    const field = resolveOutlineField(row, entry);
    const generated = field?.type === 'composedSentence' ? composeFieldSentence(field, items) : null;
    const isGenerated = row.fmt === undefined && generated?.fmt && generated.printed === row.value;
    return isGenerated ? { ...row, fmt: generated.fmt ?? undefined } : row;
  });
  return { ...outlineSection, fields };
}
