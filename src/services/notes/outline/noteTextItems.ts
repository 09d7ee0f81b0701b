// Puts the narrative together: the boxes that hold text of their own, and the configured sections between them.
import { isPlainSection, type SectionEntry, sectionEntries } from '../fields/noteFields';
import type { NoteResponses } from '../fields/noteResponses';
import type { SessionDataSentences } from '../narrative/sessionDataSentences';
import type { ConfiguredSection } from '../template/configuredNoteTemplate';
import { fieldRows, printsAsSingleField, sectionText } from './printedRows';

export interface NarrativeItem {
  readonly title: string | null;
  readonly text: string;
}

export interface OrderedNarrativeItem extends NarrativeItem {
  /** A box without one comes first. */
  readonly order?: number;
}

/** Sections that are answered as fields. */
export interface ConfiguredNotePart {
  readonly sections: readonly ConfiguredSection[];
  /** By section id: where it stands among the boxes. Without one its own order decides. */
  readonly positions?: ReadonlyMap<string, number>;
  readonly items?: SessionDataSentences;
}

export type NoteBoxPlace<Box> =
  { readonly box: Box; readonly index: number } | { readonly answered: SectionEntry };

/** At the same place a box comes before a section. */
export function noteBoxOrder<Box extends OrderedNarrativeItem>(
  boxes: readonly Box[],
  configured?: ConfiguredNotePart | null,
): NoteBoxPlace<Box>[] {
  const places = [
    ...boxes.map((box, index) => ({ key: box.order ?? Number.NEGATIVE_INFINITY, place: { box, index } })),
    ...sectionEntries(configured?.sections ?? []).map((answered) => ({
      key: configured?.positions?.get(answered.section.id) ?? answered.section.order,
      place: { answered },
    })),
  ];
  // Two infinite keys have no difference.
  return places
    .toSorted((first, second) => (first.key === second.key ? 0 : first.key - second.key))
    .map(({ place }) => place);
}

export function noteTextItems(
  boxes: readonly OrderedNarrativeItem[],
  configured: ConfiguredNotePart | null | undefined,
  responses: NoteResponses,
): NarrativeItem[] {
  return noteBoxOrder(boxes, configured).flatMap((place) => {
    if ('box' in place) return place.box;
    const { section, fields } = place.answered;
    if (!isPlainSection(section)) return [];
    const rows = fieldRows(fields, responses, configured?.items);
    const text = sectionText(rows, printsAsSingleField(section, fields, rows), section.title);
    return text ? { title: section.title, text } : [];
  });
}

/** A title with a colon stands on a line above its text; a blank line stands between two items. */
export function joinNoteSections(items: readonly NarrativeItem[]): string {
  return items
    .map(({ title, text }) => ({ title, text: text.trim() }))
    .filter(({ text }) => text)
    .map(({ title, text }) => (title ? `${title}:\n${text}` : text))
    .join('\n\n');
}
