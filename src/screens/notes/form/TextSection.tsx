/*
 * Lays out one controlled text box in a titled section that starts expanded. It holds no state:
 * the caller passes the value and gets each change back through onChangeText.
 */
import { StyleSheet, View } from 'react-native';
import { ExpandableSection } from '../../../components/lists/ExpandableSection';
import { spacing } from '../../../ground/theme/themeTokens';
import { NoteTextBox, TEXT_AREA_MIN_HEIGHT } from '../controls/NoteTextBox';

export interface TextSectionProps {
  readonly title: string;
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder: string;
  readonly accessibilityLabel: string;
}

/** A section of the note form that holds one text. */
export function TextSection({ title, ...text }: TextSectionProps) {
  // The title goes to the section and all other props to the box. The style follows the spread, so
  // it would win over one passed in.
  return (
    <ExpandableSection title={title} initiallyExpanded>
      <View style={styles.content}>
        <NoteTextBox {...text} style={styles.text} />
      </View>
    </ExpandableSection>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: spacing.md, paddingBottom: spacing.md },
  text: { minHeight: TEXT_AREA_MIN_HEIGHT },
});
