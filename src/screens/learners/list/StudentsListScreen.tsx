// The first screen of the Learners tab: everybody on the practitioner's care teams, or those whom a search finds.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { SearchField } from '../../../components/fields/SearchField';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { type HeaderAction, HeaderActionButton } from '../../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useToolbarScheme } from '../../../components/headers/toolbarContext';
import { useDebouncedValue } from '../../../components/hooks/useDebouncedValue';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { useOnNewDay } from '../../../components/hooks/useToday';
import { Icon } from '../../../components/icons/Icon';
import { LONG_LIST_WINDOW } from '../../../components/lists/longList';
import { usePullToRefresh } from '../../../components/lists/usePullToRefresh';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { COLUMN_FRAME, EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../../ground/theme/layoutConstants';
import { colors, spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import { type StudentListItem, useStudentsStore } from '../../../stores/useStudentsStore';
import { EmptyLearnerList } from './EmptyLearnerList';
import { LearnerRow } from './LearnerRow';

const TITLE = 'Learners';

interface SearchProps {
  readonly value: string;
  readonly onChangeText: (text: string) => void;
}

/**
 * Typed text goes into `search`, settles in `settledSearch`, and then starts `searchStudents`. The
 * learners come back through the store, not through a result, and `EmptyLearnerList` reads the
 * same store. The search text lives here, above both layouts, so it survives a change between the
 * desktop toolbar and the narrow header.
 */
export function StudentsListScreen() {
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const palette = usePalette();
  const isDesktop = useIsDesktop();
  const { students, isLoading, error, searchStudents, refreshShownList } = useStudentsStore();
  const [search, setSearch] = useState('');
  // The field shows `search` at once, while the search waits for this value, so that typing
  // doesn't start a read at each key.
  const settledSearch = useDebouncedValue(search);
  // Also runs on mount with the empty text, which is what fills the list at first. `void` drops
  // the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void searchStudents(settledSearch), [searchStudents, settledSearch]);
  // Care teams hold from a day on, and up to one.
  useOnNewDay(() => void refreshShownList());
  // Takes `search` and not the settled value: a refresh right after typing already looks for what
  // the field shows.
  const { refreshControl, refreshAction } = usePullToRefresh(() => searchStudents(search));
  // A stable function, so that the memoized rows can be skipped while the search text changes; a
  // plain arrow function would be new at each key. `navigate` gets undefined in place of a null
  // episode, as the parameter is optional.
  const open = useEventCallback(({ id, episodeOfCareId }: StudentListItem) =>
    navigation.navigate('StudentDetails', {
      patientId: id,
      episodeOfCareId: episodeOfCareId ?? undefined,
    }),
  );
  const searchProps = { value: search, onChangeText: setSearch };
  // The error stands above the list and doesn't replace it, so learners already read stay visible.
  // The spinner likewise shows just while there are no rows; a refresh of a filled list leaves
  // them in place. With "handled", a tap on a row counts even while the keyboard is open, instead
  // of merely closing it.
  return (
    <View
      testID="students-list-screen"
      dataSet={COLUMN_FRAME}
      style={[styles.screen, { backgroundColor: palette.background }]}
    >
      {isDesktop ? (
        <Toolbar {...searchProps} refreshAction={refreshAction} />
      ) : (
        <>
          <ScreenHeader
            largeTitle
            title={TITLE}
            testID="learners-header-title"
            trailingActions={[refreshAction]}
          />
          <SearchField {...searchProps} {...SEARCH_TEXTS} theme={palette} />
        </>
      )}
      <View style={[styles.body, isDesktop && styles.column]}>
        {error ? <LoadError text={error} /> : null}
        <FlatList
          dataSet={EDGE_TO_EDGE}
          windowSize={LONG_LIST_WINDOW}
          testID="learner-list"
          data={students}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => <LearnerRow learner={item} onPress={open} />}
          ItemSeparatorComponent={Separator}
          ListHeaderComponent={
            isLoading && students.length === 0 ? (
              <Spinner color={palette.primary} style={styles.loading} />
            ) : null
          }
          ListEmptyComponent={EmptyLearnerList}
          refreshControl={refreshControl}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={styles.list}
        />
      </View>
    </View>
  );
}

/**
 * Spread into the search field of both layouts, so the texts can't drift apart. It stands below
 * the screen but is first read at a render, when the module has run to its end.
 */
const SEARCH_TEXTS = { placeholder: 'Search', accessibilityLabel: 'Search learners' } as const;

/**
 * The rest object holds just the value and its change handler, which go on to the field unchanged.
 */
function Toolbar({ refreshAction, ...search }: SearchProps & { readonly refreshAction: HeaderAction }) {
  return (
    <DesktopPageToolbar
      title={TITLE}
      actions={
        <>
          <HeaderActionButton action={refreshAction} />
          <ToolbarSearch {...search} />
        </>
      }
    />
  );
}

/**
 * A component of its own because it has to render inside `DesktopPageToolbar`: a hook called in
 * `Toolbar` itself would run above the toolbar and miss a context set there.
 */
function ToolbarSearch(props: SearchProps) {
  // Colors follow the toolbar's scheme, which can differ from the palette of the page.
  const theme = colors[useToolbarScheme()];
  return <SearchField {...props} {...SEARCH_TEXTS} compact theme={theme} style={styles.toolbarSearch} />;
}

/**
 * The alert role makes screen readers announce the text when it appears. The background is the
 * error color at 10%, and the text takes the color meant for such a tint.
 */
function LoadError({ text }: { readonly text: string }) {
  const { error, errorTextOnTint } = usePalette();
  return (
    <View role="alert" style={[styles.error, { backgroundColor: withAlpha(error, 0.1) }]}>
      <Icon name="warning-outline" size={18} color={errorTextOnTint} />
      <Text style={[styles.errorText, { color: errorTextOnTint }]}>{text}</Text>
    </View>
  );
}

/**
 * Declared at module level, since a component created during a render would be a new type each
 * time and make React mount the lines anew. Its left margin equals the row's padding, so the line
 * starts where the name does.
 */
function Separator() {
  const { separator } = usePalette();
  return <View style={[styles.separator, { backgroundColor: separator }]} />;
}

/**
 * `flexGrow` lets the list's content fill the height even when there are few rows or none.
 * `column` applies on the desktop alone, where it centers the list and limits its width.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { flex: 1 },
  column: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
  toolbarSearch: { width: 220, paddingHorizontal: 0 },
  list: { flexGrow: 1 },
  loading: { padding: spacing.lg },
  separator: { height: StyleSheet.hairlineWidth, marginLeft: spacing.md },
  error: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    margin: spacing.md,
    padding: spacing.smd,
    borderRadius: 10,
  },
  errorText: { ...typography.subhead, flex: 1 },
});
