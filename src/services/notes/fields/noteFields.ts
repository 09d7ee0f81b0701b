// What a field of a configured note is and may be answered with, and how fields make up a section.
import type { ConfiguredField, ConfiguredSection } from '../template/configuredNoteTemplate';

export interface SectionEntry {
  readonly section: ConfiguredSection;
  readonly fields: readonly ConfiguredField[];
  /** Its one field is shown and printed without a label. */
  readonly singleField: boolean;
}

type AnyField = Pick<ConfiguredField, 'type' | 'options'>;

export const isChoiceField = ({ type }: Pick<ConfiguredField, 'type'>): boolean =>
  type === 'dropdown' || type === 'multiSelect' || type === 'checkbox';

export const takesSeveralOptions = ({ type }: Pick<ConfiguredField, 'type'>): boolean =>
  type === 'multiSelect' || type === 'checkbox';

/** The session fills it in; a clinician may retype it. */
export const isDataField = ({ type }: Pick<ConfiguredField, 'type'>): boolean =>
  type === 'sessionData' || type === 'composedSentence';

export const hasDataParts = ({ dataParts }: Pick<ConfiguredField, 'dataParts'>): boolean =>
  Boolean(dataParts?.length);

/** Such a field can't be answered. */
export const hasNoOptions = (field: AnyField): boolean => isChoiceField(field) && !field.options?.length;

export const isEffectivelyRequired = (field: AnyField & Pick<ConfiguredField, 'isRequired'>): boolean =>
  field.isRequired && !hasNoOptions(field);

export const hasDetailBox = (field: Pick<ConfiguredField, 'detailOptions'>, option: string): boolean =>
  field.detailOptions?.includes(option) ?? false;

// --- Options and their labels ---------------------------------------------------------------------

type LabelledOptions = Pick<ConfiguredField, 'options' | 'optionLabels'>;

export function optionLabel({ optionLabels = {} }: LabelledOptions, option: string): string {
  return Object.hasOwn(optionLabels, option) ? (optionLabels[option] ?? option) : option;
}

/** The text itself when no option shows it. */
export function optionForLabel(field: LabelledOptions, text: string): string {
  return field.options?.find((option) => optionLabel(field, option) === text) ?? text;
}

// --- Sections -------------------------------------------------------------------------------------

/** In order. A section without fields is one long text. */
export function sectionFields(section: ConfiguredSection): ConfiguredField[] {
  const { id, title, canDelete, canRename } = section;
  if (section.fields.length === 0) {
    return [{ id, label: title, type: 'longText', order: 1, canDelete, canRename, isRequired: false }];
  }
  return section.fields.toSorted((first, second) => first.order - second.order);
}

export function isSingleFieldSection(
  { hideFieldLabelWhenSingleField, title }: ConfiguredSection,
  fields: readonly ConfiguredField[],
): boolean {
  const [field, second] = fields;
  if (!field || second) return false;
  const label = field.label.trim();
  return hideFieldLabelWhenSingleField || !label || label === title.trim();
}

export function sectionEntries(sections: readonly ConfiguredSection[]): SectionEntry[] {
  return sections
    .toSorted((first, second) => first.order - second.order)
    .map((section) => {
      const fields = sectionFields(section);
      return { section, fields, singleField: isSingleFieldSection(section, fields) };
    });
}

/** The note form lays out a section with built-in controls itself. */
export const isPlainSection = ({ controls }: Pick<ConfiguredSection, 'controls'>): boolean =>
  !controls?.length;
