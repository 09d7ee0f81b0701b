// The first step of recording an ABC observation in a session: which behaviour it is about. That is one of the learner's,
// or one that is named here. Nothing is written before the observation itself is saved.

import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useCallback, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../../components/buttons/InlineAddRow';
import { Spinner } from '../../../../components/display/Spinner';
import { SearchField } from '../../../../components/fields/SearchField';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { useCharacterLimit } from '../../../../components/hooks/useCharacterLimit';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../../components/hooks/useLoaded';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { ReadFailure } from '../../../../components/lists/ReadFailure';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { AbcCaptureParams } from '../../../../routes/routes';
import {
  type AbcBehaviorChoice,
  listAbcBehaviorChoices,
} from '../../../../services/behaviors/abcBehaviorChoices';
import { containsText } from '../../../../shared/text/displayText';
import { BehaviorSection } from './BehaviorSection';

type Navigation = StackNavigationProp<AbcCaptureParams, 'AbcBehaviorPicker'>;

const SEARCH_LABEL = 'Search behaviors';
/**
 * Stands in while no list has been read, so that filtering and the length checks need no null
 * case.
 */
const NO_BEHAVIORS: readonly AbcBehaviorChoice[] = [];

export function AbcBehaviorPicker() {
  const { encounterAssignmentId, patientId } =
    useRoute<RouteProp<AbcCaptureParams, 'AbcBehaviorPicker'>>().params;
  const navigation = useNavigation<Navigation>();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const { behaviors, isLoading, isUnknown, readAgain } = useBehaviorChoices(patientId);
  const [search, setSearch] = useState('');
  // Surrounding spaces don't take part in the search, while the field itself keeps showing them as
  // typed.
  const wanted = search.trim();
  // Both sections and the no-match text go by kept, but the search field goes by behaviors. If the
  // field depended on kept, a search without a match would remove the very field needed to change
  // it.
  const kept = behaviors.filter(({ name }) => containsText(name, wanted));

  // A choice with an abcGoalId is passed on by that id alone. Without one, the behavior travels as
  // pending: for onCarePlan false that is { behaviorId, captured: true }, which
  // useObservedBehavior takes as a behavior whose description can be edited; for onCarePlan true
  // captured is false and only the name can change. The rows are memoized on onChoose, so a plain
  // arrow function here would redraw each of them at every keystroke in the search field.
  const choose = useEventCallback(({ abcGoalId, behaviorId, name, onCarePlan }: AbcBehaviorChoice) =>
    navigation.navigate('AbcObservationEntry', {
      encounterAssignmentId,
      behaviorName: name,
      ...(abcGoalId ? { goalId: abcGoalId } : { pendingBehavior: { behaviorId, captured: !onCarePlan } }),
    }),
  );
  // Gets a trimmed name that isn't empty, since NewBehaviorRow holds back blank ones. There is no
  // behavior id to pass yet; newBehavior alone tells useObservedBehavior to treat it as captured
  // with an empty description.
  const addNamed = (behaviorName: string) =>
    navigation.navigate('AbcObservationEntry', {
      encounterAssignmentId,
      behaviorName,
      pendingBehavior: { newBehavior: true },
    });
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        flat
        title="Select behavior"
        leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: navigation.goBack }}
      />
      {isLoading ? (
        <View testID="abc-picker-loading" style={styles.loading}>
          <Spinner size="large" color={palette.primary} />
        </View>
      ) : (
        <ScrollView
          dataSet={EDGE_TO_EDGE}
          testID="abc-picker-scroll"
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={[styles.content, readableColumn]}
        >
          <NewBehaviorRow onSubmit={addNamed} />
          <Text style={[styles.caption, { color: palette.textTertiaryStronger }]}>
            Not on the care plan? Add it here — we handle where it belongs.
          </Text>
          {isUnknown ? <ReadFailure onRetry={readAgain} /> : null}
          {behaviors.length > 0 ? (
            <SearchField
              value={search}
              onChangeText={setSearch}
              placeholder={SEARCH_LABEL}
              accessibilityLabel={SEARCH_LABEL}
              theme={palette}
            />
          ) : null}
          <BehaviorSection
            title="On this care plan"
            behaviors={kept.filter(({ onCarePlan }) => onCarePlan)}
            onChoose={choose}
          />
          <BehaviorSection
            title="Not on the care plan yet"
            behaviors={kept.filter(({ onCarePlan }) => !onCarePlan)}
            onChoose={choose}
          />
          {behaviors.length > 0 && kept.length === 0 ? (
            <Text testID="abc-picker-no-matches" style={[styles.noMatches, { color: palette.textSecondary }]}>
              No behaviors match that search.
            </Text>
          ) : null}
        </ScrollView>
      )}
    </View>
  );
}

/** Observations, on this device or another one, give behaviours another state, and add new ones. */
function useBehaviorChoices(patientId: string) {
  // The loader keeps its identity until patientId changes. An inline function would be a new one
  // at each render, for instance at each letter typed into the search.
  const load = useCallback(
    () => listAbcBehaviorChoices(patientId, null, { inProgressOnly: true }),
    [patientId],
  );
  const { value, isLoading, hasFailed, readAgain } = useLoaded('AbcBehaviorPicker', load);
  useFollowStoredData(() => void readAgain());
  // A failure counts as unknown only while there is no value at all. When a reading fails but a
  // value is still held, the list stays without the retry row; an empty list that was read is not
  // a failure either.
  return { behaviors: value ?? NO_BEHAVIORS, isLoading, isUnknown: hasFailed && value === null, readAgain };
}

/**
 * Holds the text of the new name itself, so typing here doesn't render the lists of the picker
 * again. The parent hears of the name once, when it is submitted.
 */
function NewBehaviorRow({ onSubmit }: { readonly onSubmit: (name: string) => void }) {
  const maxLength = useCharacterLimit('behavior');
  const [isOpen, setIsOpen] = useState(false);
  const [name, setName] = useState('');
  return (
    <GroupedList>
      <InlineAddRow
        isActive={isOpen}
        text={name}
        label="New behavior"
        placeholder="Name the behavior you saw"
        maxLength={maxLength}
        hideLeadingIcon
        hideDivider
        commitOnBlur={false}
        onOpen={() => setIsOpen(true)}
        onChangeText={setName}
        onSubmit={() => {
          // Closes and clears the row before handing the name on, so that somebody who comes back
          // from the entry screen finds it empty and closed. The name used below is still the one
          // of this render, as setName takes effect only at the next. '  Biting ' is passed on as
          // 'Biting'; a submit with only spaces just closes the row.
          setIsOpen(false);
          setName('');
          if (name.trim()) onSubmit(name.trim());
        }}
      />
    </GroupedList>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  caption: { ...typography.caption1, paddingHorizontal: spacing.xl, paddingBottom: spacing.sm },
  noMatches: { ...typography.subhead, padding: spacing.lg, textAlign: 'center' },
});
