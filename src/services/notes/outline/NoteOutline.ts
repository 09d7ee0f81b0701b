// Stored beside the narrative of a configured note: which sections and fields of the template produced which rows of the
// text, so that an opened note gets its answers back.
import type { NoteFormatSidecar } from '../markup/noteBlocks';
import { noteTextCrc32 } from '../markup/noteTextCrc32';

/** The keys are short because the stored outline must stay small. */
export interface OutlineField {
  /** `outlineId` of the field. */
  readonly i?: string;
  /** Absent where the field was printed without one. */
  readonly label?: string;
  /** Of a data field: the codes of its session data, or null without any. */
  readonly parts?: readonly number[] | null;
  /** As printed; empty for a field that shows session data. */
  readonly value: string;
  readonly fmt?: NoteFormatSidecar;
  /** By the option's label. */
  readonly details?: Readonly<Record<string, string>>;
  /** Labels of the chosen options, with their offsets in the value. */
  readonly chosen?: readonly string[];
  readonly at?: readonly number[];
}

export interface OutlineSection {
  /** `outlineId` of the section. */
  readonly i?: string;
  readonly title: string;
  /** Read from older notes; no longer written. */
  readonly systemKey?: string;
  readonly fields: readonly OutlineField[];
}

export interface NoteOutline {
  readonly templateId?: string;
  readonly sections: readonly OutlineSection[];
}

export const outlineId = (id: string): string => noteTextCrc32(id.trim().toLowerCase());

/** The session filled the field in; any other entry was typed. */
export const isDataEntry = ({ parts }: OutlineField): boolean => parts !== undefined;

/** Whether the outline names what it came from, so that sections are found again after they were renamed. */
export const isIdentifiedOutline = ({ sections }: NoteOutline): boolean =>
  sections.some(({ i, systemKey, fields }) => i || systemKey || fields.some(({ parts }) => parts?.length));

/** Ids of fields mean nothing in another template; those of sections may be shared. */
export function outlineForTemplate(outline: NoteOutline, templateId: string | null | undefined): NoteOutline {
  if (!outline.templateId || !templateId || outline.templateId === templateId) return outline;
  const sections = outline.sections.map((section) => ({
    ...section,
    fields: section.fields.map(({ i: _id, ...field }) => field),
  }));
  return { ...outline, sections };
}
