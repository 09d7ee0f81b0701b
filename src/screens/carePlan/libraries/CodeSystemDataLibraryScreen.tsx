// The goal bank's goals of a sub-domain. Those that are ticked become goals of the clinician's own.

import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback } from 'react';
import { Alert } from 'react-native';
import { useSingleFlight } from '../../../components/hooks/useSingleFlight';
import { generateId } from '../../../ground/ids/ids';
import { toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import {
  createUserGoal,
  listGoalBankGoals,
  listUserGoalConceptIds,
} from '../../../queries/carePlan/goalBank';
import type { StudentsParams } from '../../../routes/routes';
import { containsText } from '../../../shared/text/displayText';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { placeText } from '../placeText';
import { useIsLastScreen } from '../useIsLastScreen';
import { LibraryPicker, type LibraryPickerTexts } from './LibraryPicker';
import { isNewlySelected, type LibraryItem, markTaken, takenState } from './libraryItems';
import { useFilteredLibrary } from './useFilteredLibrary';

export interface LibraryGoalItem extends LibraryItem {
  readonly code: string;
  /**
   * Where it is missing, the goal's own id is looked up among the taken ones instead.
   */
  readonly codeableConceptId?: string;
}

const TEXTS: LibraryPickerTexts = {
  searchPlaceholder: 'Search goals...',
  searchLabel: 'Search goal library',
  selectAll: { text: 'Select all', label: 'Select all goals' },
  deselectAll: { text: 'Deselect all', label: 'Deselect all goals' },
  // Gives "1 new goal selected", but "2 new goals selected".
  selectedCount: (count) => `${count} new goal${count === 1 ? '' : 's'} selected`,
  emptyIcon: 'library-outline',
  noMatch: 'No goals match your search',
  empty: 'No goals available in library',
  takenHint: 'Already added to care plan',
};
const log = logger.child('CodeSystemDataLibraryScreen');

/**
 * A hit in either the name or the code is enough. It stands outside the component, so it is the
 * same function on each render.
 */
export const goalLibraryMatches = ({ name, code }: LibraryGoalItem, text: string): boolean =>
  containsText(name, text) || containsText(code, text);

export function CodeSystemDataLibraryScreen() {
  const { codeSystemId, domainName, subDomainName } =
    useRoute<RouteProp<StudentsParams, 'CodeSystemDataLibrary'>>().params;
  const { library, save } = useGoalLibrary(codeSystemId);
  // Counts over the whole library and not over the search result, because takeOver also adds
  // ticked goals that the search hides.
  const count = library.items.filter(isNewlySelected).length;
  return (
    <LibraryPicker
      title="Goal Library"
      subtitle={placeText(domainName, subDomainName)}
      library={library}
      texts={TEXTS}
      save={library.isLoading ? null : { text: 'OK', label: `Add ${count} selected goals`, onPress: save }}
    />
  );
}

/** The goals of a sub-domain. */
function useGoalLibrary(subDomainId: string | undefined) {
  const userId = useAuthStore((state) => state.userId) ?? '';
  const navigation = useNavigation();
  const isLastScreen = useIsLastScreen();
  const runOnce = useSingleFlight();
  const load = useCallback(async (): Promise<readonly LibraryGoalItem[]> => {
    const goals = await listGoalBankGoals(subDomainId ?? null);
    // Goals the clinician already has are marked as taken from the start, so they don't count as
    // new ticks and aren't created twice.
    const taken = await listUserGoalConceptIds(subDomainId, userId);
    return goals.map(({ id, display, code, codeableConceptId }) => ({
      id,
      name: display,
      code,
      codeableConceptId,
      ...takenState(taken.has(codeableConceptId ?? id)),
    }));
  }, [subDomainId, userId]);
  const library = useFilteredLibrary({
    failure: { name: 'CodeSystemDataLibraryScreen', message: 'setItems', level: 'warn' },
    load,
    matchesFilter: goalLibraryMatches,
  });

  const takeOver = async (subDomain: string) => {
    // The ticks are gathered once at the start, then written one after the other in the order of
    // the library.
    for (const { id, name, codeableConceptId } of library.items.filter(isNewlySelected)) {
      await createUserGoal({
        subDomainId: subDomain,
        userId,
        goalName: name,
        generateIdFn: generateId,
        existingCodeableConceptId: codeableConceptId,
      });
      // Marked straight after its own write and not at the end. If the third of five goals fails,
      // the first two already count as taken, and a second try begins with the third.
      library.setItems((items) => markTaken(items, id));
    }
  };
  const save = async () => {
    // The header offers the save action even without a sub-domain, so the id is checked here,
    // before anything is written.
    if (!subDomainId) {
      Alert.alert('Error', 'Cannot save: subdomain is missing.');
      return;
    }
    // Set before the first write: the picker then covers the screen, disables the save action and
    // stops asking on leaving.
    library.setIsSaving(true);
    try {
      // Goes through the single flight so that a second press during the writes doesn't create the
      // same goals again.
      await runOnce(() => takeOver(subDomainId));
      // The user may have moved on during the writes, and going back would then close another
      // screen than this one.
      if (isLastScreen()) navigation.goBack();
    } catch (error) {
      log.error('handleSave failed', { error: toLoggableError(error) });
      Alert.alert('Error', 'Failed to save goals. Please try again.');
    } finally {
      // Runs after goBack, so the picker's question about lost changes is still off when the
      // screen closes itself. After a failure it opens the screen for another try.
      library.setIsSaving(false);
    }
  };
  return { library, save: () => void save() };
}
