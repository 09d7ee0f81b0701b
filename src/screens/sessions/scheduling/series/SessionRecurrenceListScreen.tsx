// The repeating series scheduled for a learner.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { InfoBanner } from '../../../../components/banners/InfoBanner';
import { Button } from '../../../../components/buttons/Button';
import { Spinner } from '../../../../components/display/Spinner';
import { DesktopPageToolbar } from '../../../../components/headers/DesktopPageToolbar';
import { type HeaderAction, HeaderActionButton } from '../../../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { usePalette } from '../../../../components/hooks/usePalette';
import { usePullToRefresh } from '../../../../components/lists/usePullToRefresh';
import { useIsDesktop, useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../../routes/routes';
import { RecurringSchedulePermissionError } from '../../../../services/sessions/series/seriesErrors';
import { useAppColorScheme } from '../../../../stores/useAppearanceStore';
import { listedSeries } from './describeSeries';
import { SeriesCard } from './SeriesCard';
import { type SeriesList, useSeriesList } from './useSeriesList';

const TITLE = 'Repeating sessions';
const EMPTY_TEXT = 'No repeating sessions. Set a repeat when you schedule one.';

/**
 * The key makes React mount a new list when the learner changes. useSeriesList doesn't reset its
 * state for another patientId, so without the key the former learner's series would stay on screen
 * until the new read is done.
 */
export function SessionRecurrenceListScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'SessionRecurrenceList'>>();
  return <SeriesOfLearner key={params.patientId} patientId={params.patientId} />;
}

/**
 * Spinner, banner and empty text exclude each other: the spinner shows while loading, the banner
 * after that when offline or failed, and the empty text only when neither applies. The cards don't
 * depend on them, so series loaded earlier stay visible below a spinner or a banner.
 */
function SeriesOfLearner({ patientId }: { readonly patientId: string }) {
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const list = useSeriesList(patientId);
  // One refresh serves both the pull gesture on the scroll view and the button in the header.
  const { refreshControl, refreshAction } = usePullToRefresh(list.refresh);
  // list.complete is a new function on each render, so it goes through the event callback before
  // it reaches the memoized cards. The promise can be dropped, since complete handles a failed
  // completion and a failed read itself.
  const complete = useEventCallback((seriesId: string) => void list.complete(seriesId));
  // Null, which means nothing was loaded yet, becomes an empty list here. The empty text is kept
  // from showing then by the checks of isLoading and hasBanner. It does show for a learner who has
  // nothing but single sessions, since listedSeries drops those.
  const shown = listedSeries(list.series ?? []);
  // Held back while loading because the error of an earlier read stays until another read
  // succeeds; a new attempt would otherwise start under the old failure.
  const hasBanner = !list.isLoading && (!list.isConnected || list.error !== null);
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <Header refreshAction={refreshAction} />
      <ScrollView testID="recurrence-list-scroll" refreshControl={refreshControl}>
        <View style={[styles.column, readableColumn]}>
          {list.isLoading ? (
            <Spinner testID="recurrence-list-loading" color={palette.primary} style={styles.loading} />
          ) : null}
          {hasBanner ? <ReadBanner list={list} /> : null}
          {!list.isLoading && !hasBanner && shown.length === 0 ? (
            <Text testID="recurrence-list-empty" style={[styles.empty, { color: palette.textSecondary }]}>
              {EMPTY_TEXT}
            </Text>
          ) : null}
          {shown.map((series) => (
            <SeriesCard
              key={series.id}
              series={series}
              isCompleting={list.completing.has(series.id)}
              onComplete={complete}
            />
          ))}
        </View>
      </ScrollView>
    </View>
  );
}

function Header({ refreshAction }: { readonly refreshAction: HeaderAction }) {
  const navigation = useNavigation();
  // The hook may stand in this condition because nothing returns before it, so it runs on each
  // render. An early return above it would break the order of hooks.
  if (useIsDesktop()) {
    return (
      <DesktopPageToolbar
        title={TITLE}
        onBack={navigation.goBack}
        actions={<HeaderActionButton action={refreshAction} />}
      />
    );
  }
  // Both headers go back in the same way; only this one takes the refresh action as data, while
  // the toolbar above gets a finished button.
  const back = { text: 'Back', label: 'Back to the learner', onPress: navigation.goBack };
  return <ScreenHeader flat title={TITLE} leadingAction={back} trailingActions={[refreshAction]} />;
}

/** Why the list may not be up to date. Asking again doesn't help who has no permission. */
function ReadBanner({ list }: { readonly list: SeriesList }) {
  const palette = usePalette();
  const scheme = useAppColorScheme();
  const { error, isConnected, isRefreshing, series } = list;
  // A refusal goes before the state of the connection: its own message is shown and the retry
  // button is left out, even when the connection is lost afterwards.
  const isRefused = error instanceof RecurringSchedulePermissionError;
  // The second sentence needs a list that was loaded. An empty array counts as one, null doesn't.
  const offlineText = `Repeating sessions need a connection.${series ? ' Showing what was last loaded.' : ''}`;
  // With a connection the banner is only drawn because of an error, so this text needs no check of
  // the error.
  const text = isConnected ? 'Could not refresh just now.' : offlineText;
  return (
    <InfoBanner
      message={isRefused ? error.message : text}
      theme={palette}
      style={styles.banner}
      action={
        isRefused ? null : (
          <Button
            testID="recurrence-list-retry"
            label="Retry"
            loadingLabel="Retrying…"
            accessibilityLabel="Retry loading repeating sessions"
            loading={isRefreshing}
            scheme={scheme}
            onPress={() => void list.refresh()}
          />
        )
      }
    />
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { paddingVertical: spacing.sm },
  loading: { padding: spacing.lg },
  banner: { marginHorizontal: spacing.md, marginVertical: spacing.sm },
  empty: { ...typography.body, padding: spacing.lg, textAlign: 'center' },
});
