// What has been filled in of an ABC observation, and whether that is enough to save it.
import type { AbcSection } from '../../../../services/behaviors/abcTemplate';
import type { AbcContent, AbcSelection } from '../../../../services/behaviors/saveAbcObservation';
import { isOtherOption } from '../../../../services/observations/abcMeasureRules';
import { activeOptionsOf } from '../../../../shared/observations/abcObservationEntry';

/** Options and details by the id of their section. */
export interface EntryContent {
  readonly selections: Readonly<Record<string, string>>;
  readonly details: Readonly<Record<string, string>>;
  readonly comment: string;
  /** The stored rows of the choices, by section: another choice takes the same row. */
  readonly rowIds: Readonly<Record<string, string>>;
  /**
   * Stored choices that can't be shown, and are saved again as they were: the template no longer has them, or their section
   * holds another one already.
   */
  readonly unshown: readonly AbcSelection[];
}

export type RequiredSection = AbcSection & { readonly kind: 'antecedent' | 'consequence' };

type Template = readonly AbcSection[];

export const EMPTY_CONTENT: EntryContent = {
  selections: {},
  details: {},
  comment: '',
  rowIds: {},
  unshown: [],
};

const KIND_WORDS = { antecedent: 'an antecedent', consequence: 'a consequence' } as const;

export const isRequiredSection = (section: AbcSection): section is RequiredSection =>
  section.kind !== 'context';

// --- Stored form ----------------------------------------------------------------------------------------

/** Each section takes the first of the stored selections that is one of its options. */
export function contentOf(template: Template, stored: AbcContent): EntryContent {
  const selections: Record<string, string> = {};
  const details: Record<string, string> = {};
  const rowIds: Record<string, string> = {};
  for (const { id, options } of template) {
    const found = stored.selections.find(({ optionId }) => options.some((option) => option.id === optionId));
    if (found) selections[id] = found.optionId;
    if (found?.detail) details[id] = found.detail;
    if (found?.id) rowIds[id] = found.id;
  }
  const shown = new Set(Object.values(selections));
  const unshown = stored.selections.filter(({ optionId }) => !shown.has(optionId));
  return { selections, details, comment: stored.comment ?? '', rowIds, unshown };
}

/** Context has no details. */
export function selectionsToStore(template: Template, content: EntryContent): AbcSelection[] {
  const { selections, details, rowIds, unshown } = content;
  const chosen = template.flatMap((section, place) => {
    const { id } = section;
    const optionId = selections[id];
    if (!optionId) return [];
    const detail = (isRequiredSection(section) && details[id]?.trim()) || null;
    return [{ optionId, detail, section: { id, place }, ...(rowIds[id] && { id: rowIds[id] }) }];
  });
  const chosenIds = new Set(chosen.map(({ optionId }) => optionId));
  return [...chosen, ...unshown.filter(({ optionId }) => !chosenIds.has(optionId))];
}

// --- Editing --------------------------------------------------------------------------------------------

/** Choosing the chosen option again takes the choice back; the section's detail stays. */
export function toggleOption(content: EntryContent, sectionId: string, optionId: string): EntryContent {
  const { [sectionId]: chosen, ...others } = content.selections;
  return { ...content, selections: chosen === optionId ? others : { ...others, [sectionId]: optionId } };
}

// --- Rules ----------------------------------------------------------------------------------------------

export const isFilledIn = ({ selections, comment }: EntryContent): boolean =>
  Object.keys(selections).length > 0 || comment.trim() !== '';

/** A detail is only stored with its option, but it has been typed all the same. */
export const hasDetail = ({ details }: EntryContent): boolean =>
  Object.values(details).some((detail) => detail.trim() !== '');

/** Titles of the sections whose detail would be lost: it is stored with the chosen option, and there is none. */
export function sectionsWithLooseDetail(template: Template, { selections, details }: EntryContent): string[] {
  return template.filter(({ id }) => details[id]?.trim() && !selections[id]).map(({ title }) => title);
}

/** "Other" says nothing without its detail. */
export function needsDetail({ id, options }: AbcSection, { selections }: EntryContent): boolean {
  return options.some((option) => option.id === selections[id] && isOtherOption(option.label));
}

const lacksDetail = (section: AbcSection, content: EntryContent): boolean =>
  needsDetail(section, content) && !content.details[section.id]?.trim();

export function isComplete(template: Template, content: EntryContent): boolean {
  return template
    .filter(isRequiredSection)
    .every((section) => content.selections[section.id] && !lacksDetail(section, content));
}

/** Why an incomplete observation can't be saved; null while nothing has been entered, which needs no reason. */
export function saveBlockedReason(
  template: Template,
  content: EntryContent,
  hasContent: boolean,
): string | null {
  const required = template.filter(isRequiredSection);
  const chosen = (section: AbcSection) => content.selections[section.id];
  if (required.some((section) => activeOptionsOf(section, chosen(section)).length === 0)) {
    return 'This observation cannot be saved until your organization adds options to every required list.';
  }
  if (!hasContent) return null;
  const missing = required.filter((section) => !chosen(section)).map(({ kind }) => KIND_WORDS[kind]);
  if (missing.length > 0) return `Choose ${[...new Set(missing)].join(' and ')} to save.`;
  return 'Other needs a supporting detail before this can be saved.';
}
