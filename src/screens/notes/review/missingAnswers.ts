// What a configured note still lacks before it can be reviewed: answers of its fields, and data of its built-in parts.
import { isPlainSection } from '../../../services/notes/fields/noteFields';
import { responseText } from '../../../services/notes/fields/noteResponses';
import { countCheckedSummaryItems } from '../../../services/notes/narrative/missingRequiredNoteFields';
import type {
  ConfiguredField,
  ConfiguredSection,
  NoteSectionControl,
} from '../../../services/notes/template/configuredNoteTemplate';
import { controlDataFields, fieldName, missingRequiredFields } from '../fields/requiredFields';
import type { NoteState } from '../model/NoteState';
import { offeredTechniques } from '../model/techniques';

/** The fields that a section has beside its built-in parts, as a section; null without any. */
export function ownFieldsSection(section: ConfiguredSection): ConfiguredSection | null {
  // Of a sessionData field and a text field only the text field stays, and the controls go with
  // the data. A section with nothing but sessionData fields gives null.
  const fields = section.fields.filter(({ type }) => type !== 'sessionData');
  if (fields.length === 0) return null;
  const keptAll = fields.length === section.fields.length;
  // The label may stay hidden only if no field was taken out. Two fields cut down to one would
  // otherwise lose the label that tells what the one left asks for.
  const hideFieldLabelWhenSingleField = keptAll && section.hideFieldLabelWhenSingleField;
  return { ...section, controls: undefined, fields, hideFieldLabelWhenSingleField };
}

/**
 * Names missing data of the built-in parts first, then unanswered fields. The Set keeps the first
 * of equal names, so each is listed once.
 */
export function missingAnswers(sections: readonly ConfiguredSection[], state: NoteState): string[] {
  // A section without fields of its own turns into an empty list, which flatMap drops.
  const answerable = sections.flatMap((section) =>
    isPlainSection(section) ? section : (ownFieldsSection(section) ?? []),
  );
  // A label that only repeats the title of its section is passed on as ''. With the title
  // 'Participants' and the label ' Participants ', both trim to the same text, so fieldName gets
  // no label to add.
  const missingData = sections.flatMap((section) =>
    (section.controls ?? []).flatMap((control) =>
      controlDataFields(section, control)
        .filter((field) => field.isRequired && !hasData(control, field, state))
        .map(({ label }) => fieldName(section, label.trim() === section.title.trim() ? '' : label.trim())),
    ),
  );
  return [...new Set([...missingData, ...missingRequiredFields(answerable, state.responses)])];
}

/**
 * Tells whether a required field of a built-in part is met, by a written answer or by what is
 * ticked in the form. For participants, a ticked entry with a blank name doesn't count.
 */
function hasData(control: NoteSectionControl, { id }: ConfiguredField, state: NoteState): boolean {
  const answer = state.responses[id];
  const isAnswered = responseText(answer) !== '';
  switch (control) {
    case 'participants':
      return isAnswered || state.participants.some(({ checked, name }) => checked && name.trim() !== '');
    case 'sessionSummary':
      return isAnswered || countCheckedSummaryItems(state.checklistItems, state.additionalActivities) > 0;
    case 'interventionTechniques': {
      // A stored answer decides alone here: if its text is empty, the field is missing even with
      // techniques ticked. Only without one do the ticks count, and when no technique is offered
      // nothing can be asked for, so the field passes.
      if (answer !== undefined) return isAnswered;
      const offered = offeredTechniques(state);
      return offered.length === 0 || offered.some(({ checked }) => checked);
    }
  }
}
