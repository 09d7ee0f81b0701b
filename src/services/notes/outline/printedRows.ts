// How the answered fields of a configured section print into the narrative: a row for each, with its label above it.
import { composedOverride, composeFieldSentence } from '../fields/composedSentence';
import { fieldPrintedValue, generatedFieldText, optionDetail } from '../fields/fieldPrintedValue';
import { hasNoOptions, isSingleFieldSection, optionLabel, type SectionEntry } from '../fields/noteFields';
import { type NoteResponses, responseList, responseText } from '../fields/noteResponses';
import type { NoteFormatSidecar } from '../markup/noteBlocks';
import type { SessionDataSentences } from '../narrative/sessionDataSentences';
import type { ConfiguredField, ConfiguredSection } from '../template/configuredNoteTemplate';
import type { OutlineField } from './NoteOutline';

export interface PrintedRow {
  readonly field: ConfiguredField;
  readonly content: string;
  /** A clinician typed over what the session filled in. */
  readonly retyped: boolean;
  /** Of a composed sentence; empty where its formatting was taken away. */
  readonly fmt?: NoteFormatSidecar;
  /** What was typed for the chosen options, by their labels. */
  readonly details?: Readonly<Record<string, string>>;
}

type RowContent = Omit<PrintedRow, 'field' | 'details'>;

/** A field that prints nothing has no row. */
export function fieldRows(
  fields: readonly ConfiguredField[],
  responses: NoteResponses,
  sentences?: SessionDataSentences,
): PrintedRow[] {
  return fields.flatMap((field) => {
    const row = hasNoOptions(field) ? null : rowContent(field, responses, sentences);
    if (!row?.content) return [];
    const hasDetails = field.detailOptions && row.fmt === undefined;
    return { field, ...row, ...(hasDetails && { details: chosenDetails(field, responses) }) };
  });
}

/** A first row that is labelled like its section does without the label. */
export function rowText(
  label: string | undefined,
  content: string,
  index: number,
  sectionTitle?: string | null,
): string {
  const repeatsTitle =
    index === 0 && typeof sectionTitle === 'string' && label?.trim() === sectionTitle.trim();
  return !label || repeatsTitle ? content : `${label}\n${content}`;
}

export function sectionText(
  rows: readonly PrintedRow[],
  hideLabels: boolean,
  sectionTitle?: string | null,
): string | null {
  if (rows.length === 0) return null;
  return rows
    .map(({ field, content }, index) =>
      rowText(hideLabels ? undefined : field.label, content, index, sectionTitle),
    )
    .join('\n');
}

/** A composed sentence that printed nothing doesn't count. */
export function printsAsSingleField(
  section: ConfiguredSection,
  fields: readonly ConfiguredField[],
  rows: readonly PrintedRow[],
): boolean {
  const counted = fields.filter(
    (field) => field.type !== 'composedSentence' || rows.some((row) => row.field === field),
  );
  return isSingleFieldSection(section, counted);
}

/** As the section prints with the rule for its title, and without it. */
export function sectionTextVariants(
  { section, fields }: SectionEntry,
  responses: NoteResponses,
): [withTitleRule: string | null, without: string | null] {
  const rows = fieldRows(fields, responses);
  const isSingle = printsAsSingleField(section, fields, rows);
  return [sectionText(rows, isSingle, section.title), sectionText(rows, isSingle)];
}

/** What stands before the value in the text of a section with one row; undefined for several rows. */
export function singleRowPrefix(
  fields: readonly OutlineField[],
  sectionTitle?: string | null,
  boxText?: string,
): string | undefined {
  const [field, second] = fields;
  if (!field || second) return undefined;
  const labelled = rowText(field.label, '', 0);
  if (boxText !== undefined && boxText === (labelled + field.value).trim()) return labelled;
  return rowText(field.label, '', 0, sectionTitle);
}

function rowContent(
  field: ConfiguredField,
  responses: NoteResponses,
  sentences: SessionDataSentences | undefined,
): RowContent {
  if (field.type === 'composedSentence') return sentenceContent(field, responses, sentences);
  const entry = responses[field.id];
  if (field.type === 'sessionData' && entry !== undefined) {
    const content = responseText(entry);
    if (content !== generatedFieldText(field, sentences).trim()) return { content, retyped: true };
  }
  return { content: fieldPrintedValue(field, responses, sentences), retyped: false };
}

function sentenceContent(
  field: ConfiguredField,
  responses: NoteResponses,
  sentences: SessionDataSentences | undefined,
): RowContent {
  const generated = composeFieldSentence(field, sentences);
  const override = composedOverride(field, responses, sentences);
  if (!override) return { content: generated?.printed ?? '', retyped: false, ...withFmt(generated?.fmt) };
  return { content: override.printed, retyped: true, ...withFmt(override.fmt ?? (generated?.fmt && '')) };
}

const withFmt = (fmt: NoteFormatSidecar | null | undefined) => (fmt == null ? {} : { fmt });

function chosenDetails(field: ConfiguredField, responses: NoteResponses): Record<string, string> {
  const details = responseList(responses[field.id])
    .map((option) => [optionLabel(field, option), optionDetail(field, responses, option)] as const)
    .filter(([, detail]) => detail);
  return Object.fromEntries(details);
}
