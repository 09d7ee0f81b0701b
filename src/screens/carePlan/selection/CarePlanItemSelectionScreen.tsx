// Where adding to a care plan starts: the clinician browses or searches the libraries of skills and behaviours, and goes on
// to the list that holds what was chosen.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { SearchField } from '../../../components/fields/SearchField';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListNotice } from '../../../components/lists/ListNotice';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import type { StudentsParams } from '../../../routes/routes';
import { BrowseList } from './BrowseList';
import { SearchResults } from './SearchResults';
import { ROOT_TITLE, useBrowseLevels } from './useBrowseLevels';
import { useCarePlanSearch } from './useCarePlanSearch';
import { useOpenSelection } from './useOpenSelection';

/**
 * Stands alone as the accessible name and, with an ellipsis added, as the placeholder.
 */
const SEARCH_LABEL = 'Search goals and sub-domains';

/**
 * The browse levels and the search are kept apart: typing leaves the level as it is, so clearing
 * the text brings back the place where the clinician was. The search depends on the browse hook
 * for the goal bank addresses, which are null until the root was read.
 */
export function CarePlanItemSelectionScreen() {
  const { carePlanId, episodeOfCareId } =
    useRoute<RouteProp<StudentsParams, 'CarePlanItemSelection'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  const { level, bankUrls, isLoading, isDrilling, readAgain, drill, goUp } = useBrowseLevels(
    carePlanId,
    episodeOfCareId,
  );
  const search = useCarePlanSearch(bankUrls);
  // Besides heading the screen, this title is passed on as the domain name of a chosen sub-domain.
  // At the level "Communication", choosing "Labeling" opens goals with the domain "Communication".
  const title = level?.title ?? ROOT_TITLE;
  const clearSearch = () => search.setText('');
  const { openItem, openResult } = useOpenSelection(title, drill, clearSearch);
  // Back undoes one thing at a time. With a search open inside Daily Living, the first press
  // clears the text, the second returns to the root, and the third leaves the screen, because
  // `goUp` then reports false.
  const goBack = () => {
    if (search.isActive) clearSearch();
    else if (!goUp()) navigation.goBack();
  };
  // While text is entered only the search decides about the spinner, even if a domain is being
  // opened. Without text the answer is null as well, since none is ever stored for an empty
  // search, and so the level gets its turn below.
  const isWaiting = search.isActive ? search.answer === null : isDrilling;
  const spinner = <Spinner size="large" color={palette.primary} style={styles.fill} />;
  // The order of the cases matters. An answer hides the level beneath it, and the read failure is
  // reached only when loading has ended without any level. The field stays in place while a search
  // or a drill runs, so typing is not interrupted.
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      {/* Each level begins at its title, as a screen does. */}
      <ScreenHeader key={title} flat title={title} onBack={goBack} />
      {isLoading ? (
        spinner
      ) : (
        <>
          <SearchField
            value={search.text}
            onChangeText={search.setText}
            placeholder={`${SEARCH_LABEL}…`}
            accessibilityLabel={SEARCH_LABEL}
            theme={palette}
          />
          {isWaiting ? (
            spinner
          ) : search.answer ? (
            <SearchAnswer answer={search.answer} onOpen={openResult} />
          ) : level ? (
            <BrowseList level={level} onOpen={openItem} />
          ) : (
            <ReadFailure onRetry={readAgain} />
          )}
        </>
      )}
    </View>
  );
}

/**
 * Both types are taken from the hooks, so a change of what they return reaches this component
 * through the type checker.
 */
interface SearchAnswerProps {
  readonly answer: NonNullable<ReturnType<typeof useCarePlanSearch>['answer']>;
  readonly onOpen: ReturnType<typeof useOpenSelection>['openResult'];
}

function SearchAnswer({ answer, onOpen }: SearchAnswerProps) {
  // `openResult` is created on each render of the screen, so it is wrapped before it goes down to
  // rows that are memoised on their props. The hook has to stand above the early returns to run on
  // every render.
  const open = useEventCallback(onOpen);
  // Tested before the empty case, because a failed answer also has no results and would otherwise
  // claim that nothing was found.
  if (answer.hasFailed) {
    return <ListNotice icon="alert-circle-outline" text="Search is unavailable right now" />;
  }
  if (answer.results.length === 0) return <ListNotice icon="search-outline" text="No results found" />;
  return <SearchResults key={answer.wanted} results={answer.results} onOpen={open} />;
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
});
