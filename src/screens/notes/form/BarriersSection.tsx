/*
 * Asks a yes or no question and, once the answer is yes, opens a text box for the details between
 * the two answers. Answer and text both live in the shared note, read through useShownNote and
 * changed through note.edit, so the components hold no state of their own. Each row compares its
 * own answer with the one stored, which means that two rows can't be ticked together and that none
 * is ticked until a stored answer matches.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { ExpandableSection } from '../../../components/lists/ExpandableSection';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { NoteTextBox, TEXT_AREA_MIN_HEIGHT } from '../controls/NoteTextBox';
import { CheckMark } from '../fields/OptionRow';
import { useShownNote } from '../model/NoteContext';

/** Whether something stood in the way of the treatment. */
export function BarriersSection() {
  // The box is mounted only while the answer is yes. Its words are kept in barriersText, not in
  // the box, so they don't depend on its being on screen.
  const { note, state } = useShownNote();
  return (
    <ExpandableSection
      title="Barriers to Treatment"
      subtitle="Were there any barriers to treatment identified for this learner?"
      initiallyExpanded
    >
      <View role="radiogroup" accessibilityLabel="Barriers to Treatment" style={styles.content}>
        <AnswerRow answer="yes" label="Yes" spokenLabel="Yes, barriers identified" />
        {state.barriersAnswer === 'yes' ? (
          <NoteTextBox
            value={state.barriersText}
            onChangeText={(barriersText) => note.edit({ barriersText })}
            placeholder="Describe in complete sentences any barriers to treatment identified for this learner."
            accessibilityLabel="Barriers to treatment details"
            style={styles.text}
          />
        ) : null}
        <AnswerRow answer="no" label="No" spokenLabel="No barriers identified" />
      </View>
    </ExpandableSection>
  );
}

interface AnswerRowProps {
  readonly answer: 'yes' | 'no';
  readonly label: string;
  /**
   * Read out in place of the label, since a bare "Yes" says little away from its question.
   */
  readonly spokenLabel: string;
}

function AnswerRow({ answer, label, spokenLabel }: AnswerRowProps) {
  const { note, state } = useShownNote();
  // A press on the ticked row stores the same answer again, so there is no way back to unanswered
  // from here.
  const checked = state.barriersAnswer === answer;
  return (
    <Touchable
      accessibilityRole="radio"
      accessibilityLabel={spokenLabel}
      accessibilityState={{ checked }}
      onPress={() => note.edit({ barriersAnswer: answer })}
      style={styles.answer}
    >
      <CheckMark checked={checked} />
      <Text style={[typography.subhead, { color: usePalette().text }]}>{label}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: spacing.md, paddingBottom: spacing.md },
  answer: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd, minHeight: 44 },
  text: { minHeight: TEXT_AREA_MIN_HEIGHT },
});
