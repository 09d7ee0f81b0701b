// What can be chosen in an observation: the antecedent and the consequence, and whatever else the organisation tracks.
import { memo } from 'react';
import { Alert, StyleSheet, Text, View } from 'react-native';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { usePalette } from '../../../../components/hooks/usePalette';
import { ABC_DETAIL_MAX_LENGTH } from '../../../../config/codeSystems';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcSection } from '../../../../services/behaviors/abcTemplate';
import {
  ABC_SECTION_HINTS,
  ABC_SECTION_LETTERS,
  ABC_SECTION_PLACEHOLDERS,
  abcSectionWord,
  activeOptionsOf,
} from '../../../../shared/observations/abcObservationEntry';
import { AbcSectionHeader } from '../../inputs/AbcSectionHeader';
import { OptionCardGrid } from '../../inputs/OptionCardGrid';
import { OptionChipRow } from '../../inputs/OptionChipRow';
import { EntryCard } from './EntryCard';
import { EntryTextField } from './EntryTextField';
import {
  type EntryContent,
  isRequiredSection,
  needsDetail,
  type RequiredSection,
  toggleOption,
} from './entryContent';

/**
 * Props of the whole form. The component keeps no copy of the content: it draws what it is given
 * and sends each edit back through `onChange`.
 */
export interface EntrySectionsProps {
  readonly template: readonly AbcSection[];
  readonly content: EntryContent;
  /**
   * Takes a function from the current content to the next, not a finished content. Each edit is
   * worked out from the content the owner hands in, so a choice and a keystroke that follow
   * closely don't overwrite each other with a stale copy.
   */
  readonly onChange: (change: (content: EntryContent) => EntryContent) => void;
}

/**
 * Lays the template out in two groups: each antecedent or consequence section gets a card of its
 * own, in template order, and the context sections share one optional card below them, wherever
 * they stand in the template.
 */
export function EntrySections({ template, content, onChange }: EntrySectionsProps) {
  const palette = usePalette();
  // One pair of handlers serves all sections, which is why the section id is an argument. They go
  // into the memoised `ChoiceSection`, and a handler that changed with each render would make that
  // memo useless.
  const choose = useEventCallback((sectionId: string, optionId: string) =>
    onChange((current) => toggleOption(current, sectionId, optionId)),
  );
  // Replaces one section's detail and copies the others. The text is kept as typed, spaces
  // included; `selectionsToStore` trims it when the observation is stored.
  const describe = useEventCallback((sectionId: string, detail: string) =>
    onChange((current) => ({ ...current, details: { ...current.details, [sectionId]: detail } })),
  );
  if (template.length === 0) {
    return (
      <Text testID="abc-no-template" style={[typography.subhead, { color: palette.textSecondary }]}>
        Your organization has not configured any ABC options yet.
      </Text>
    );
  }
  // A context section with nothing to offer is left out silently, since nobody has to fill it in.
  // A required one stays visible without options, because it blocks saving and the user must learn
  // why. The chosen id goes along so that an option retired since it was chosen still counts.
  const context = template.filter(
    (section) =>
      !isRequiredSection(section) && activeOptionsOf(section, content.selections[section.id]).length > 0,
  );
  return (
    <>
      {template.filter(isRequiredSection).map((section) => (
        <ChoiceSection
          key={section.id}
          section={section}
          chosen={content.selections[section.id]}
          detail={content.details[section.id] ?? ''}
          isDetailRequired={needsDetail(section, content)}
          onChoose={choose}
          onDescribe={describe}
        />
      ))}
      {context.length > 0 ? (
        <EntryCard>
          <AbcSectionHeader title="Context" tag="Optional" theme={palette} />
          <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
            Other details your organization tracks with each observation, such as setting or intensity.
          </Text>
          {context.map((section) => (
            <View key={section.id} testID={`abc-section-${section.id}`} style={styles.context}>
              <Text
                accessibilityRole="header"
                aria-level={3}
                style={[typography.callout, { color: palette.text }]}
              >
                {section.title}
              </Text>
              <OptionChipRow
                options={activeOptionsOf(section, content.selections[section.id])}
                selectedId={content.selections[section.id]}
                onSelect={(optionId) => choose(section.id, optionId)}
                theme={palette}
                testID={`abc-chips-${section.id}`}
              />
            </View>
          ))}
        </EntryCard>
      ) : null}
    </>
  );
}

interface ChoiceSectionProps {
  /**
   * Narrowed to the two required kinds, as `kind` looks up the badge letter, the hint and the
   * placeholder.
   */
  readonly section: RequiredSection;
  readonly chosen: string | undefined;
  readonly detail: string;
  /**
   * Worked out by the parent, because `needsDetail` reads the whole content. Handing down just the
   * boolean keeps these props unchanged when another section is edited.
   */
  readonly isDetailRequired: boolean;
  readonly onChoose: (sectionId: string, optionId: string) => void;
  readonly onDescribe: (sectionId: string, detail: string) => void;
}

/**
 * Card of one required section. Its props are plain values, the section and two shared handlers,
 * so a keystroke in the antecedent's detail needn't draw the consequence again, as long as the
 * template's objects stay the same.
 */
const ChoiceSection = memo((props: ChoiceSectionProps) => {
  const { section, chosen, detail, isDetailRequired, onChoose, onDescribe } = props;
  const { id, kind, title } = section;
  const palette = usePalette();
  // Empty when nothing is configured or everything is retired and unchosen. The card then shows a
  // message in place of both the grid and the detail field, as a detail can't be stored without an
  // option.
  const options = activeOptionsOf(section, chosen);
  return (
    <EntryCard>
      <AbcSectionHeader
        badge={ABC_SECTION_LETTERS[kind]}
        badgeColor={palette.primaryFillStrong}
        title={title}
        tag="Required"
        tagTone="required"
        onHelp={() => Alert.alert(title, ABC_SECTION_HINTS[kind])}
        theme={palette}
        testID={`abc-section-${id}`}
      />
      {options.length === 0 ? (
        <Text
          testID={`abc-section-unconfigured-${id}`}
          style={[typography.subhead, { color: palette.textSecondary }]}
        >
          {`No ${abcSectionWord(section)} options have been configured yet. Ask your administrator.`}
        </Text>
      ) : (
        <>
          <OptionCardGrid
            options={options}
            selectedId={chosen}
            onSelect={(optionId) => onChoose(id, optionId)}
            theme={palette}
            testID={`abc-grid-${id}`}
          />
          <EntryTextField
            label={`${title} detail`}
            value={detail}
            onChangeText={(text) => onDescribe(id, text)}
            placeholder={ABC_SECTION_PLACEHOLDERS[kind]}
            maxLength={ABC_DETAIL_MAX_LENGTH}
            isRequired={isDetailRequired}
            testID={`abc-detail-${id}`}
          />
        </>
      )}
    </EntryCard>
  );
});

const styles = StyleSheet.create({
  context: { gap: spacing.xs },
});
