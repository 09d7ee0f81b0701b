// The parts of the narrative in their order: boxes of text, and the sections that are answered as fields.
import { StyleSheet, View } from 'react-native';
import { spacing } from '../../../ground/theme/themeTokens';
import { isPlainSection } from '../../../services/notes/fields/noteFields';
import { noteBoxOrder } from '../../../services/notes/outline/noteTextItems';
import type { ConfiguredSection } from '../../../services/notes/template/configuredNoteTemplate';
import { NoteTextBox, TEXT_AREA_MIN_HEIGHT } from '../controls/NoteTextBox';
import { ConfiguredSectionCard } from '../fields/ConfiguredSectionCard';
import { NotAnsweredBox } from '../fields/NotAnsweredBox';
import { BoxHeading } from './BoxHeading';
import type { ConfiguredPart, NarrativeSheet } from './NarrativeSheet';
import type { useNarrativeEditor } from './useNarrativeEditor';
import { reviewedFields } from './workingNarrative';

type NarrativeEditor = ReturnType<typeof useNarrativeEditor>;

export interface NarrativeBoxesProps {
  readonly sheet: NarrativeSheet;
  readonly editor: NarrativeEditor;
}

/**
 * Lays out the places that noteBoxOrder returns, each either a box of text or an answered section.
 * Nothing typed is held here: texts and responses come from the editor, and changes go back to it.
 */
export function NarrativeBoxes({ sheet, editor }: NarrativeBoxesProps) {
  const { boxes, configured, purpose } = sheet;
  // One box without a configured part is the whole narrative, so it gets the taller input and the
  // general label, even if it has a title.
  const isAlone = boxes.length === 1 && !configured;
  return (
    <View style={styles.list}>
      {noteBoxOrder(boxes, configured).map((place) => {
        // A place without a box holds an answered section. It is drawn only if the sheet has a
        // configured part and the section is plain; otherwise the place stays empty.
        if (!('box' in place)) {
          const { section } = place.answered;
          return configured && isPlainSection(section) ? (
            <AnsweredSection
              key={section.id}
              section={section}
              configured={configured}
              editor={editor}
              isReview={purpose === 'review'}
            />
          ) : null;
        }
        // The text is read and written under this index, not under the position in the mixed list,
        // where answered sections take up places too.
        const { box, index } = place;
        // Such a box shows its title and offers no input, so nothing can be typed into it here.
        if (box.unanswered) return <NotAnsweredBox key={index} title={box.title} />;
        return (
          <View key={index}>
            {box.title === null ? null : <BoxHeading title={box.title} />}
            <NoteTextBox
              value={editor.texts[index] ?? ''}
              onChangeText={(text) => editor.type(index, text)}
              editable={!editor.isSaving}
              placeholder={box.title ?? 'Session Narrative'}
              accessibilityLabel={
                box.title === null || isAlone ? 'Session narrative text' : `${box.title} narrative text`
              }
              style={isAlone ? styles.singleBox : styles.box}
            />
          </View>
        );
      })}
    </View>
  );
}

interface AnsweredSectionProps {
  readonly section: ConfiguredSection;
  readonly configured: ConfiguredPart;
  readonly editor: NarrativeEditor;
  readonly isReview: boolean;
}

/**
 * Draws one configured section from the current responses of the editor, so an answer given here
 * shows at once.
 */
function AnsweredSection({ section, configured, editor, isReview }: AnsweredSectionProps) {
  // Undefined and an empty list differ: in an edit the card gets no choice of fields, while a
  // review that leaves no field shows the section as not answered.
  const fields = isReview ? reviewedFields(section, configured, editor.responses) : undefined;
  if (fields?.length === 0) return <NotAnsweredBox title={section.title} />;
  // While a save runs the card gets no onAnswer, just as the text boxes are not editable then, so
  // what is being saved can't change underneath.
  return (
    <ConfiguredSectionCard
      flush
      section={section}
      fields={fields}
      responses={editor.responses}
      onAnswer={editor.isSaving ? undefined : editor.answer}
      items={configured.items}
    />
  );
}

const styles = StyleSheet.create({
  list: { gap: spacing.lg },
  box: { minHeight: TEXT_AREA_MIN_HEIGHT },
  singleBox: { minHeight: 240 },
});
