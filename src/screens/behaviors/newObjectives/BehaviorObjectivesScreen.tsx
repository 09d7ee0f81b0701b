// Adds objectives to a behaviour: the user ticks what to measure. Each kind exists once for a behaviour; removing one is up to
// its configuration.
import { useNavigation } from '@react-navigation/native';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { FORMS } from '../../../shared/measures/MEASURES';
import { ObjectiveChoiceRow } from './ObjectiveChoiceRow';
import { useNewObjectives } from './useNewObjectives';

/** Of behaviors' objectives: their names, which decide how they are measured. */
const CHOICES = Object.values(FORMS).flatMap(({ objective, unit }) =>
  objective ? [{ description: objective.name, isMeasured: unit !== null }] : [],
);
/**
 * Stands under a choice that has no unit, in place of mastery criteria.
 */
const ABC_DESCRIPTION = 'Ongoing antecedent, behavior, and consequence records. No mastery criteria.';
const CAPTION =
  "Measured objectives are configured with their own mastery criteria. ABC Observation collects antecedent and consequence categories from your organization's library — nothing to configure.";

/**
 * Draws one of three states: a spinner while the names are being read, a failure notice with a
 * retry if there are none to show, or the list of choices. The order counts, because the names are
 * also null during the first read, and testing for that first would show a failure before there
 * was one. An empty set of names is no failure; it just leaves every row free to tick.
 */
export function BehaviorObjectivesScreen() {
  useFeatureFlagRevision();
  // Decides more than the ABC row. With the flag off, choices without a unit are filtered out, and
  // the section title, the caption and the words "Already added" go too. The measured choices
  // remain: Reduce Frequency, Reduce Duration and Reduce Rate.
  const offersAbc = featureFlagService.isEnabled('enableAbcObservation');
  // Cancel simply goes back; the question about unsaved ticks comes from the leave guard in
  // useNewObjectives.
  const { goBack } = useNavigation();
  const palette = usePalette();
  // The rest object is there for toggle, which is wrapped below under the same name.
  const { addedNames, readAgain, selected, isLoading, isSaving, save, ...objectives } = useNewObjectives();
  // The hook returns a new toggle at each render, while the rows are memoized on their props. They
  // get this wrapped one, and each calls it with its own name.
  const toggle = useEventCallback(objectives.toggle);
  // Saving is blocked while nothing is ticked and while a save is running. Names the behaviour has
  // already don't count, as they are not part of the selection.
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title="Objectives"
        wrapperStyle={[styles.header, { borderBottomColor: palette.separator }]}
        leadingAction={{ icon: 'chevron-back', label: 'Cancel', onPress: goBack }}
        trailingActions={[
          {
            text: isSaving ? 'Saving…' : 'OK',
            label: 'Save objectives',
            disabled: isSaving || selected.size === 0,
            onPress: save,
          },
        ]}
      />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : !addedNames ? (
        <ReadFailure onRetry={readAgain} />
      ) : (
        <ScrollView contentContainerStyle={styles.content}>
          {offersAbc ? <SectionHeader title="Measured objectives" /> : null}
          <GroupedList separatorInset={spacing.md}>
            {CHOICES.filter(({ isMeasured }) => isMeasured || offersAbc).map(
              ({ description, isMeasured }) => (
                <ObjectiveChoiceRow
                  key={description}
                  name={description}
                  sublabel={isMeasured ? undefined : ABC_DESCRIPTION}
                  isAdded={addedNames.has(description)}
                  tellsAdded={offersAbc}
                  isSelected={selected.has(description)}
                  onToggle={toggle}
                />
              ),
            )}
          </GroupedList>
          {offersAbc ? (
            <Text style={[styles.caption, { color: palette.textSecondary }]}>{CAPTION}</Text>
          ) : null}
        </ScrollView>
      )}
      <SavingOverlay visible={isSaving} theme={palette} />
    </View>
  );
}

/**
 * The fill style serves both the whole screen and the spinner, which thereby takes the room below
 * the header.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  header: { borderBottomWidth: StyleSheet.hairlineWidth },
  content: { paddingVertical: spacing.sm },
  caption: { ...typography.caption1, paddingHorizontal: spacing.md, paddingTop: spacing.xs },
});
