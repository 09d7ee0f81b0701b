// What happens as the calendar appears, and as it is come back to: the view asked for, the user's own view, today, and the
// session that runs.
import {
  type NavigationProp,
  type RouteProp,
  useFocusEffect,
  useIsFocused,
  useNavigation,
  useRoute,
} from '@react-navigation/native';
import { useCallback, useEffect, useRef } from 'react';
import { useOnForeground } from '../../components/hooks/useOnForeground';
import { useFollowToday, useOnNewDay } from '../../components/hooks/useToday';
import { logger } from '../../ground/logger/logger';
import { AppUpdate } from '../../ground/platform/AppUpdate';
import type { SessionsParams } from '../../routes/routes';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';

const log = logger.child('SessionsListScreen');
const store = () => useSessionsStore.getState();

export function useSessionsEntry(): void {
  const navigation = useNavigation<NavigationProp<SessionsParams>>();
  const { params } = useRoute<RouteProp<SessionsParams, 'SessionsList'>>();
  const viewMode = params?.viewMode;
  const hasScrollTarget = params?.scrollToId !== undefined;
  const hasEntered = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a session to scroll to counts only at the first entry
  useEffect(() => {
    const isFirst = !hasEntered.current;
    hasEntered.current = true;
    if (!isFirst && !viewMode) return;
    if (viewMode) {
      store().showViewModeOnce(viewMode);
      navigation.setParams({ viewMode: undefined });
    }
    if (isFirst) void store().hydrateViewMode(viewMode);
    const { date, viewMode: shownMode } = store().filters;
    const context = { date: date.toISOString(), viewMode: shownMode };
    if (isFirst && hasScrollTarget) {
      log.debug('mount: scrollToId present — skipping goToToday()', context);
      return;
    }
    if (isFirst) log.debug('mount: no scrollToId — calling goToToday()', context);
    void store().goToToday();
  }, [viewMode]);

  // The tab, not this screen: a session opened from the calendar leaves it as it is.
  useEffect(
    () => navigation.getParent()?.addListener('blur', () => void store().endTemporaryViewMode()),
    [navigation],
  );

  useFocusEffect(
    useCallback(() => {
      void store().loadInProgressSession();
      promptForUpdate();
    }, []),
  );
  // A session that was to be held yesterday is not scheduled any more.
  useOnNewDay(() => void store().loadSessions());
  const date = useSessionsStore((state) => state.filters.date);
  useFollowToday(date, () => {
    if (!hasScrollTarget) void store().goToToday();
  });

  const isFocused = useIsFocused();
  useOnForeground(() => {
    if (isFocused) promptForUpdate();
  });
}

function promptForUpdate(): void {
  AppUpdate.promptForUpdateIfAvailable().catch((error: unknown) => log.debug('no update prompt', error));
}
