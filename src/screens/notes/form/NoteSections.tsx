// The sections of the note form: those of a configured template, else those that a note of its kind has.
import { isPlainSection } from '../../../services/notes/fields/noteFields';
import { ConfiguredSectionCard } from '../fields/ConfiguredSectionCard';
import { useShownNote } from '../model/NoteContext';
import { isConfiguredNote, isPlainNote } from '../model/NoteState';
import { inOrder } from '../model/noteSections';
import { BarriersSection } from './BarriersSection';
import { ControlBlock, useAnswerChange } from './ControlBlock';
import { PlainNote } from './PlainNote';
import { TextSection } from './TextSection';

/**
 * The order of the checks matters: a plain note is settled first, then a configured one, and only
 * what is left is told apart by its template type.
 */
export function NoteSections() {
  const { state } = useShownNote();
  // If the template is missing, the participants are left out and the plain note stands alone.
  if (isPlainNote(state)) {
    return (
      <>
        {state.isTemplateMissing ? null : <ControlBlock controls={['participants']} />}
        <PlainNote />
      </>
    );
  }
  if (isConfiguredNote(state)) return <ConfiguredSections />;
  return state.templateType === 'directTreatment' ? <TreatmentSections /> : <ActivitySections />;
}

function ConfiguredSections() {
  const { state, sections, items } = useShownNote();
  // Made once and shared by the cards of all plain sections; a ControlBlock makes its own.
  const onAnswer = useAnswerChange();
  // A section without built-in parts becomes a card of fields, any other a ControlBlock. The empty
  // list stands in for absent controls, and a ControlBlock renders nothing for it.
  return inOrder(sections).map((section) =>
    isPlainSection(section) ? (
      <ConfiguredSectionCard
        key={section.id}
        section={section}
        responses={state.responses}
        onAnswer={onAnswer}
        items={items}
      />
    ) : (
      <ControlBlock key={section.id} section={section} controls={section.controls ?? []} />
    ),
  );
}

/**
 * Each part has a block of its own because a block is titled after its first part only: in a
 * single block, techniques and insights would stand under "Participants". A block without content,
 * such as techniques when none are offered, drops out with its title.
 */
function TreatmentSections() {
  // Each text box edits its own key of the note and passes no other.
  const { note, state } = useShownNote();
  return (
    <>
      <ControlBlock controls={['participants']} />
      <ControlBlock controls={['interventionTechniques']} />
      <ControlBlock controls={['sessionInsights']} />
      <TextSection
        title="Setting Events"
        value={state.settingEvents}
        onChangeText={(settingEvents) => note.edit({ settingEvents })}
        placeholder="Mention any disruptions or barriers that affected the student's engagement in the session."
        accessibilityLabel="Setting events"
      />
      <TextSection
        title="Preferences and Reinforcers"
        value={state.preferences}
        onChangeText={(preferences) => note.edit({ preferences })}
        placeholder="Mention any preferences and reinforcers that were effective in keeping the student engaged."
        accessibilityLabel="Preferences and reinforcers"
      />
    </>
  );
}

/** Of supervision, family training and assessments. */
function ActivitySections() {
  // No section is passed, so the titles are the built-in ones and no block is marked as required.
  return (
    <>
      <ControlBlock controls={['participants']} />
      <ControlBlock controls={['sessionSummary']} />
      <BarriersSection />
    </>
  );
}
