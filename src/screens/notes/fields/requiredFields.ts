// Which fields of a configured note must be answered, and what a clinician is told of those that are not.

import { isFieldAnswered } from '../../../services/notes/fields/fieldPrintedValue';
import {
  isDataField,
  isEffectivelyRequired,
  isPlainSection,
  sectionEntries,
  sectionFields,
} from '../../../services/notes/fields/noteFields';
import { type NoteResponses, responseText } from '../../../services/notes/fields/noteResponses';
import type {
  ConfiguredField,
  ConfiguredSection,
  NoteFieldType,
  NoteSectionControl,
} from '../../../services/notes/template/configuredNoteTemplate';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import { SYSTEM_SECTION_DATA_ITEMS } from '../../../services/notes/template/upgradeSystemSections';

/** The built-in parts that the form of each kind of note has. */
export const CONTROLS_BY_TEMPLATE_TYPE: Readonly<Record<NoteTemplateType, readonly NoteSectionControl[]>> = {
  directTreatment: ['participants', 'interventionTechniques'],
  supervision: ['participants', 'sessionSummary'],
  familyTraining: ['participants', 'sessionSummary'],
  assessment: ['participants', 'sessionSummary'],
  noTemplate: [],
};

/** The fields in which a section shows what a built-in part feeds. */
export function controlDataFields(
  section: ConfiguredSection,
  control: NoteSectionControl,
  type: NoteFieldType = 'sessionData',
): ConfiguredField[] {
  const items = SYSTEM_SECTION_DATA_ITEMS[control];
  return sectionFields(section).filter(
    (field) => field.type === type && field.dataParts?.some((code) => items.includes(code)),
  );
}

export const showsRequiredMark = (field: ConfiguredField): boolean =>
  isEffectivelyRequired(field) && !isDataField(field);

export const isSectionRequired = (section: ConfiguredSection): boolean =>
  sectionFields(section).some(showsRequiredMark) ||
  (section.controls ?? []).some((control) =>
    controlDataFields(section, control).some(({ isRequired }) => isRequired),
  );

/** The names of the unanswered fields, in order. */
export function missingRequiredFields(
  sections: readonly ConfiguredSection[],
  responses: NoteResponses,
): string[] {
  return sectionEntries(sections)
    .filter(({ section }) => isPlainSection(section))
    .flatMap(({ section, fields, singleField }) =>
      fields
        .filter((field) => isEffectivelyRequired(field) || isTypedNumber(field, responses))
        .filter((field) => !isFieldAnswered(field, responses))
        .map(({ label }) => (singleField ? section.title : fieldName(section, label))),
    );
}

/** One that is no number would be left out of the note without a word. */
const isTypedNumber = ({ id, type }: ConfiguredField, responses: NoteResponses): boolean =>
  type === 'numeric' && responseText(responses[id]) !== '';

export const fieldName = ({ title }: ConfiguredSection, label: string): string =>
  label ? `${title} — ${label}` : title;

export const REQUIRED_FIELDS_TITLE = 'Complete required fields';

export const requiredFieldsMessage = (names: readonly string[], action: 'saving' | 'reviewing'): string =>
  [
    `Please complete the following required fields before ${action} the session note:`,
    ...names.map((name) => `• ${name}`),
  ].join('\n');
