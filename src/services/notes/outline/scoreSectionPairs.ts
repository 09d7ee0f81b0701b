// How well a section of a stored note fits a section of today's template. Scores are compared component by component:
// the first one that differs decides.
import { fieldPrintedValue, isFieldAnswered } from '../fields/fieldPrintedValue';
import { hasNoOptions, isDataField, isEffectivelyRequired, type SectionEntry } from '../fields/noteFields';
import { type NoteResponses, responseText } from '../fields/noteResponses';
import type { ConfiguredField } from '../template/configuredNoteTemplate';
import { isDataEntry, type OutlineField, type OutlineSection } from './NoteOutline';
import {
  isStructuralMatch,
  outlineFieldsResolve,
  resolveOutlineField,
  resolveOutlineFieldWithResponses,
  sameSectionIdentity,
} from './resolveOutlineField';

/**
 * Only vectors built in the same component order can be compared, since a position carries the
 * meaning.
 */
export type ScoreVector = readonly number[];

export interface SectionPairFit {
  /** Every row of session data finds its field. */
  readonly dataResolves: boolean;
  /**
   * Judged from ids, labels and texts alone, without today's answers; also true for a section
   * without rows.
   */
  readonly resolves: boolean;
  /** The rows also stand in the order of the fields. */
  readonly resolvesStrictly: boolean;
  /** Today's answers print what the rows say. */
  readonly reproduces: boolean;
  /**
   * Looks at typed fields only, and is true when none of them is required.
   */
  readonly coversRequired: boolean;
  readonly coversAnswered: boolean;
  readonly score: ScoreVector;
}

/** Above 0 when the first is the greater. */
export function compareScores(first: ScoreVector, second: ScoreVector): number {
  // For [1, 0, 0] against [1, -1, 1] the second component decides: 0 - (-1) is 1, so the first is
  // greater and the last component is never looked at.
  const at = first.findIndex((component, index) => component !== second[index]);
  return at < 0 ? 0 : (first[at] ?? 0) - (second[at] ?? 0);
}

/** Null for two sections that don't belong together. */
export function fitSections(
  outlineSection: OutlineSection,
  entry: SectionEntry,
  responses: NoteResponses,
): SectionPairFit | null {
  if (!sameSectionIdentity(entry.section, outlineSection)) return null;
  // One stored response is enough to switch the comparison from what the template could print to
  // what it prints now.
  const isLive = Object.keys(responses).length > 0;
  const typedFields = entry.fields.filter((field) => !isDataField(field));
  const isAnswered = (field: ConfiguredField) => !hasNoOptions(field) && isFieldAnswered(field, responses);
  const typedRows = outlineSection.fields.filter((row) => !isDataEntry(row));
  const dataRows = outlineSection.fields.filter(isDataEntry);
  const resolve = (row: OutlineField) => resolveOutlineFieldWithResponses(row, entry, responses);

  const pairs = typedRows.flatMap((row) => {
    const field = resolve(row);
    return field ? [{ row, field }] : [];
  });
  const isCovered = (field: ConfiguredField) => pairs.some((pair) => pair.field === field);
  // `every` is true for an empty list, so the length check keeps a section without matched rows
  // from counting as reproduced.
  const reproduces =
    pairs.length > 0 && pairs.every(({ row, field }) => currentText(field, responses) === row.value);
  const resolves = outlineFieldsResolve(outlineSection, entry);

  const isStructural = isStructuralMatch(outlineSection, entry);
  // A structural section needs only a shared system key or one row that finds its field.
  // Otherwise, once there are answers and typed rows, the printed texts must agree; without them
  // it is enough that the rows resolve.
  const belongs = isStructural
    ? Boolean(outlineSection.systemKey) || outlineSection.fields.some(resolve)
    : isLive && typedRows.length > 0
      ? reproduces
      : resolves;
  if (!belongs) return null;

  // Without rows of session data this is false, so such a section gains nothing from the heaviest
  // component.
  const dataResolves = dataRows.length > 0 && dataRows.every((row) => resolveOutlineField(row, entry));
  const coversRequired = typedFields.filter(isEffectivelyRequired).every(isCovered);
  const coversAnswered = typedFields.filter(isAnswered).every(isCovered);
  const resolvesStrictly = outlineFieldsResolve(outlineSection, entry, true);
  const hasWork = typedFields.some(isLive ? isAnswered : isEffectivelyRequired);
  // The order is the ranking: a pair whose data resolves beats one that covers every required
  // field but has no data rows. The last two components exclude each other, as `isLive` decides
  // which of them `hasWork` can raise.
  const score = [
    Number(dataResolves),
    coversRequired ? 0 : -1,
    Number(isLive && coversAnswered),
    Number(resolvesStrictly),
    Number(resolves),
    Number(isLive && hasWork),
    Number(!isLive && hasWork),
  ];
  return { dataResolves, resolves, resolvesStrictly, reproduces, coversRequired, coversAnswered, score };
}

/**
 * A data field is compared by the text stored in its response, not by what the session would
 * generate for it.
 */
const currentText = (field: ConfiguredField, responses: NoteResponses): string =>
  isDataField(field) ? responseText(responses[field.id]) : fieldPrintedValue(field, responses);
