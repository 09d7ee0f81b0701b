// The outline as it is stored: JSON of a limited length. What doesn't fit is left out in steps, the least needed first.
import { parseJsonFields } from '../../../shared/text/parseJson';
import { isDataEntry, type NoteOutline, type OutlineField, type OutlineSection } from './NoteOutline';

const LONGEST_OUTLINE = 4_000;

/** Names the sections and fields alone, for a template whose smallest full outline is still too long. */
interface OutlineSkeleton {
  readonly templateId?: string;
  readonly outline: readonly {
    readonly i?: string;
    readonly title: string;
    readonly fields: readonly { readonly label: string }[];
  }[];
}

interface Reduction {
  readonly droppedKeys: readonly (keyof OutlineField)[];
  /** The texts of session data go too: the session still has them. */
  readonly dropsDataValues?: true;
}

const REDUCTIONS: readonly Reduction[] = [
  { droppedKeys: ['chosen', 'at'] },
  { droppedKeys: ['details'] },
  { droppedKeys: ['details'], dropsDataValues: true },
  { droppedKeys: ['details', 'i'], dropsDataValues: true },
  { droppedKeys: ['details', 'i', 'fmt'], dropsDataValues: true },
  { droppedKeys: ['details', 'i', 'fmt', 'chosen', 'at'], dropsDataValues: true },
];

/** Null without an outline, and when not even the titles fit. */
export function serializeNoteOutline(outline: NoteOutline | null | undefined): string | null {
  if (!outline) return null;
  const forms = [
    ...REDUCTIONS.map((reduction) => reduceOutline(outline, reduction)),
    toSkeleton(outline, true),
    toSkeleton(outline, false),
  ];
  return forms.map((form) => JSON.stringify(form)).find((text) => text.length <= LONGEST_OUTLINE) ?? null;
}

/** Null for a text that is no full outline. Entries that can't be read are left out: their text is in the narrative. */
export function parseNoteOutline(text: string | null | undefined): NoteOutline | null {
  const stored = parseJsonFields(text);
  if (!Array.isArray(stored?.sections)) return null;
  const sections = stored.sections.filter(isOutlineSection).map((section) => ({
    ...section,
    fields: section.fields.filter(hasText('value')),
  }));
  return { ...stored, sections };
}

/** Also reads the titles and labels of an outline that had to be cut down to them. */
export function parseNoteOutlineLoose(text: string | null | undefined): NoteOutline | null {
  const full = parseNoteOutline(text);
  const titles = full ? null : parseJsonFields(text)?.outline;
  if (!Array.isArray(titles)) return full;
  const sections = titles.filter(hasText('title')).map(({ title, fields }) => ({
    title,
    fields: (Array.isArray(fields) ? fields : [])
      .filter(hasText('label'))
      .map(({ label }) => ({ label, value: '' })),
  }));
  return { sections };
}

function reduceOutline(outline: NoteOutline, { droppedKeys, dropsDataValues }: Reduction): NoteOutline {
  const reduceField = (field: OutlineField): OutlineField => {
    const isDropped = dropsDataValues && isDataEntry(field) && field.parts === null;
    const entries = Object.entries(isDropped ? { ...field, parts: [], value: '' } : field);
    return Object.fromEntries(
      entries.filter(([key]) => !droppedKeys.some((dropped) => dropped === key)),
    ) as unknown as OutlineField;
  };
  const sections = outline.sections.map((section) => ({
    ...section,
    fields: section.fields.map(reduceField),
  }));
  return { ...outline, sections };
}

function toSkeleton({ templateId, sections }: NoteOutline, withIds: boolean): OutlineSkeleton {
  return {
    ...(templateId && { templateId }),
    outline: sections.map(({ i, title, fields }) => ({
      ...(withIds && i && { i }),
      title,
      fields: fields.flatMap(({ label }) => (label ? [{ label }] : [])),
    })),
  };
}

const isOutlineSection = (entry: unknown): entry is OutlineSection =>
  hasText('title')(entry) && Array.isArray(entry.fields);

const hasText =
  <Key extends string>(key: Key) =>
  (entry: unknown): entry is Record<Key, string> & Record<string, unknown> =>
    typeof (entry as Record<string, unknown> | null)?.[key] === 'string';
