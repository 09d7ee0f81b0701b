// One section of a configured note whose fields are all answered here.
import { StyleSheet, View } from 'react-native';
import { ExpandableSection } from '../../../components/lists/ExpandableSection';
import { spacing } from '../../../ground/theme/themeTokens';
import { isSingleFieldSection, sectionFields } from '../../../services/notes/fields/noteFields';
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import { ConfiguredFieldList, type ConfiguredFieldListProps } from './ConfiguredFieldList';
import { isSectionRequired } from './requiredFields';

/**
 * These three pass through to the field list untouched, so a card without `onAnswer` only shows
 * its answers.
 */
export interface ConfiguredSectionCardProps
  extends Pick<ConfiguredFieldListProps, 'responses' | 'onAnswer' | 'items'> {
  readonly section: ConfiguredSection;
  /** Those to show; all without it. */
  readonly fields?: readonly ConfiguredField[];
  /** Inside another card. */
  readonly flush?: boolean;
}

/**
 * `flush` goes to the expandable section and also drops the card's own padding, which would
 * otherwise add to that of the card around it.
 */
export function ConfiguredSectionCard({
  section,
  fields,
  flush = false,
  ...answers
}: ConfiguredSectionCardProps) {
  const { id, title, prompt } = section;
  // Needed even when `fields` is given: whether the section counts as a single field is judged
  // from all its fields, so narrowing the list doesn't by itself hide a label.
  const allFields = sectionFields(section);
  // Only a missing `fields` falls back to all of them; an empty array shows none.
  return (
    <ExpandableSection
      title={title}
      subtitle={prompt}
      required={isSectionRequired(section)}
      initiallyExpanded
      flush={flush}
    >
      <View testID={`configured-section-${id}`} style={!flush && styles.card}>
        <ConfiguredFieldList
          {...answers}
          fields={fields ?? allFields}
          singleField={isSingleFieldSection(section, allFields)}
          sectionTitle={title}
        />
      </View>
    </ExpandableSection>
  );
}

const styles = StyleSheet.create({
  card: { paddingHorizontal: spacing.md, paddingTop: spacing.xs, paddingBottom: spacing.md },
});
