// A section of the note form around built-in parts of it: of a configured template, with the fields that its section has
// beside them, or on its own.
import { type ReactNode, useCallback } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../components/hooks/usePalette';
import { ExpandableSection } from '../../../components/lists/ExpandableSection';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isSingleFieldSection, sectionFields } from '../../../services/notes/fields/noteFields';
import { setResponse } from '../../../services/notes/fields/noteResponses';
import type {
  ConfiguredSection,
  NoteSectionControl,
} from '../../../services/notes/template/configuredNoteTemplate';
import { SessionSummary } from '../checklist/SessionSummary';
import { type AnswerChange, ConfiguredFieldList } from '../fields/ConfiguredFieldList';
import { controlDataFields, isSectionRequired } from '../fields/requiredFields';
import { SessionInsightsList } from '../insights/SessionInsightsList';
import { type ShownNote, useShownNote } from '../model/NoteContext';
import { CARRIED_NOTES_KEY } from '../model/noteSections';
import { offeredTechniques } from '../model/techniques';
import { ownFieldsSection } from '../review/missingAnswers';
import { ParticipantList } from './ParticipantList';
import { TechniqueList } from './TechniqueList';

/**
 * The insights are asked for by NoteSections when a direct treatment has no configured template.
 */
export type FormControl = NoteSectionControl | 'sessionInsights';

/**
 * Being a full record, it makes the type check fail for a new part that has no title here.
 */
const COPY: Readonly<Record<FormControl, { readonly title: string; readonly subtitle?: string }>> = {
  participants: { title: 'Participants', subtitle: "Who participated in today's session?" },
  interventionTechniques: {
    title: 'Intervention Techniques',
    subtitle: "The following intervention techniques were used during today's session.",
  },
  sessionInsights: { title: 'Session Insights' },
  sessionSummary: {
    title: 'Session Summary',
    subtitle: 'Check off the following activities done during your session.',
  },
};

export interface ControlBlockProps {
  /**
   * Shown in this order, and each part at most once, since the part is also the React key. The
   * first one lends the block its title and subtitle.
   */
  readonly controls: readonly FormControl[];
  /** Of the configured template. */
  readonly section?: ConfiguredSection;
}

/**
 * Renders the parts first and lays out the card afterwards, because the subtitle, the divider and
 * the card itself depend on whether any part has content.
 */
export function ControlBlock({ controls, section }: ControlBlockProps) {
  const shown = useShownNote();
  const palette = usePalette();
  const [first] = controls;
  // Only a null from renderControl drops a part. An element counts as content even if its
  // component later draws nothing, so a part that can be empty has to be judged in renderControl.
  const rendered = controls
    .map((control) => ({ control, content: renderControl(control, shown, section) }))
    .filter(({ content }) => content !== null);
  const ownFields = section && ownFieldsSection(section);
  // Without a first part there is no title to fall back on, so an empty list of controls shows
  // nothing, even for a section with fields. With a part named but empty, the section's own fields
  // are enough to keep the card.
  if (!first || (rendered.length === 0 && !ownFields)) return null;
  return (
    <ExpandableSection
      title={section?.title || COPY[first].title}
      subtitle={rendered.length > 0 ? COPY[first].subtitle : undefined}
      required={section && isSectionRequired(section)}
      initiallyExpanded
      titleAccessory={
        controls.includes('participants') ? (
          <LocalFlagMarker flag="enableOtherIndividualsPresentRecord" />
        ) : null
      }
    >
      <View style={styles.content}>
        {section?.prompt ? (
          <Text style={[typography.subhead, { color: palette.textSecondary }]}>{section.prompt}</Text>
        ) : null}
        {rendered.map(({ control, content }) => (
          <View key={control}>{content}</View>
        ))}
        {section && ownFields ? (
          <>
            {rendered.length > 0 ? (
              <View
                testID={`control-section-divider-${section.id}`}
                style={[styles.divider, { backgroundColor: palette.separator }]}
              />
            ) : null}
            <AnsweredFields section={ownFields} testID={`control-section-fields-${section.id}`} />
          </>
        ) : null}
      </View>
    </ExpandableSection>
  );
}

/** Null when there is nothing to show. */
function renderControl(control: FormControl, shown: ShownNote, section?: ConfiguredSection): ReactNode {
  switch (control) {
    case 'participants':
      return <ParticipantList />;
    case 'sessionSummary':
      return <SessionSummary />;
    case 'sessionInsights':
      return <SessionInsightsList {...shown.insights} />;
    case 'interventionTechniques': {
      const { state } = shown;
      // Decided here and not left to TechniqueList, so that an empty part can be reported as null.
      const isOffered = offeredTechniques(state).length > 0;
      // These are the sessionData fields of the section that the techniques feed. On its own,
      // without a section, the block has none.
      const rows = section ? controlDataFields(section, control) : [];
      // Rows normally need offered techniques. If none are offered, one stored answer is enough to
      // keep all the rows, so what was answered stays visible; an empty string counts as stored,
      // since only undefined is ruled out.
      const hasRows =
        rows.length > 0 && (isOffered || rows.some(({ id }) => state.responses[id] !== undefined));
      // An element here would leave a card with a title and nothing under it.
      if (!isOffered && !hasRows) return null;
      return (
        <>
          <TechniqueList />
          {section && hasRows ? (
            <AnsweredFields
              section={{ ...section, fields: rows }}
              singleField={isSingleFieldSection(section, sectionFields(section))}
              testID={`technique-rows-${section.id}`}
            />
          ) : null}
        </>
      );
    }
  }
}

interface AnsweredFieldsProps {
  readonly section: ConfiguredSection;
  /**
   * Given by a caller that passes only part of a section's fields. With one technique row out of
   * three fields, counting the rows would see one field, so the caller judges by the whole
   * section. Left out, it is worked out from the fields passed.
   */
  readonly singleField?: boolean;
  readonly testID: string;
}

function AnsweredFields({ section, singleField, testID }: AnsweredFieldsProps) {
  const { state, items } = useShownNote();
  const fields = sectionFields(section);
  return (
    <ConfiguredFieldList
      fields={fields}
      responses={state.responses}
      onAnswer={useAnswerChange()}
      items={items}
      singleField={singleField ?? isSingleFieldSection(section, fields)}
      sectionTitle={section.title}
      testID={testID}
    />
  );
}

/** Takes the answers of the configured fields in the form. */
export function useAnswerChange(): AnswerChange {
  // Only the note is needed here, as the edit reads the responses itself.
  const { note } = useShownNote();
  return useCallback(
    (key, value) => {
      // The field of carried notes is there as long as it has an answer: emptied, it stays for other words.
      const answer = value ?? (key === CARRIED_NOTES_KEY ? '' : undefined);
      // The edit gets a function, so it builds on the responses handed to it and not on those of
      // the render in which the callback was made. That is why the callback depends on the note
      // alone.
      note.edit(({ responses }) => ({ responses: setResponse(responses, key, answer) }));
    },
    [note],
  );
}

const styles = StyleSheet.create({
  content: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingBottom: spacing.md },
  divider: { height: 1, marginVertical: spacing.sm },
});
