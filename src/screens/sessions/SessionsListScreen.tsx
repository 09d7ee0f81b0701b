// The first screen of the Sessions tab: the practitioner's calendar with its header, filters, notices and billable hours.
import { isToday } from 'date-fns';
import { useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useAssignmentCheck } from '../../components/hooks/useAssignmentCheck';
import { useFeatureFlagRevision } from '../../components/hooks/useFeatureFlagRevision';
import { useTimeZone } from '../../components/hooks/useToday';
import { useIsDesktop } from '../../components/page/layoutHooks';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { COLUMN_FRAME } from '../../ground/theme/edgeToEdge';
import { DESKTOP_CONTENT_MAX_WIDTH, WIDE_DESKTOP_BREAKPOINT } from '../../ground/theme/layoutConstants';
import { colors } from '../../ground/theme/themeTokens';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { BillableHoursCard } from './billable/BillableHoursCard';
import { ReportPeriodPicker } from './billable/ReportPeriodPicker';
import { useBillableHours } from './billable/useBillableHours';
import { calendarColorScheme, isMonthGridView } from './calendar/calendarScheme';
import { SessionListView } from './calendar/SessionListView';
import type { SessionListHandle } from './calendar/SessionListViewProps';
import { calendarDaysForView, calendarTitle } from './calendar/sessionCalendar';
import { SessionFiltersModal } from './filters/SessionFiltersModal';
import { GoToDateModal } from './GoToDateModal';
import { SessionsHeader } from './SessionsHeader';
import { SessionsToolbar } from './SessionsToolbar';
import { UnsyncedSessionsSyncButton } from './UnsyncedSessionsSyncButton';
import { useCalendarMessages } from './useCalendarMessages';
import { useCalendarMoves } from './useCalendarMoves';
import { useSessionsEntry } from './useSessionsEntry';

/**
 * One value for both modals, so that they can't be open together; null means that neither is.
 */
type OpenModal = 'filters' | 'date' | null;

/**
 * The width from which the toolbar is wide while the month grid is off.
 */
const WIDE_TOOLBAR_FROM = 1280;

/**
 * A changed time zone gives a new key, so React drops the whole calendar and mounts another.
 * Memoized days and local state such as an open modal start anew, while what the sessions store
 * holds stays.
 */
export const SessionsListScreen = () => <OwnCalendar key={useTimeZone()} />;

/**
 * Derives the shown days from the store's date and view, and feeds them to the assignment check
 * and the billable hours. The header and the list get their handlers from the same store and
 * `moves`, so both act on one calendar.
 */
function OwnCalendar() {
  // Called for the render it brings when flags change: `isEnabled` is a plain read that wouldn't
  // cause one itself.
  useFeatureFlagRevision();
  useSessionsEntry();
  const store = useSessionsStore();
  const { date, viewMode } = store.filters;
  const weekStartsOn = useAuthStore((state) => state.weekStartsOn);
  // Keeps the same array between renders until the date, view or first weekday changes, for the
  // hooks that take it.
  const days = useMemo(
    () => calendarDaysForView(date, viewMode, weekStartsOn),
    [date, viewMode, weekStartsOn],
  );
  // The list fills this ref once it is mounted, and `moves` reaches the list through it; until
  // then it holds null.
  const calendar = useRef<SessionListHandle>(null);
  const moves = useCalendarMoves(calendar);
  const messages = useCalendarMessages();
  // `canCreate` decides on adding in both the toolbar and the list, but only the list is given the
  // reason for a block.
  const { canCreate, reason } = useAssignmentCheck(days);
  const [openModal, setOpenModal] = useState<OpenModal>(null);

  const hasMonthGrid = useMonthGridFlag();
  // A stored choice of the grid has no effect while the flag is off, and holds again once it is
  // on.
  const monthGrid = hasMonthGrid && store.monthBody === 'grid';
  // May differ from the app's own scheme, so the background, the toolbar and the billable hours
  // take their colours from this value.
  const scheme = calendarColorScheme(isMonthGridView(viewMode, monthGrid), useAppColorScheme());
  const isDesktop = useIsDesktop();
  const { width } = useWindowDimensions();
  // With the grid flag off, a desktop window of 1280 is wide and one of 1279 isn't. With it on,
  // the other breakpoint applies, as the toolbar then also has to hold the month switch.
  const isWideToolbar = isDesktop && width >= (hasMonthGrid ? WIDE_DESKTOP_BREAKPOINT : WIDE_TOOLBAR_FROM);
  // Its `calendarSessions` is compared with the store's list by identity below: a different array
  // counts as filtered, even with equal contents.
  const billable = useBillableHours({
    days,
    hasNotice: messages.error !== null,
    weekStartsOn,
    dark: scheme === 'dark',
    onShowWeek: moves.showWeek,
  });

  // Goes to either header. Leaving `onMonthBodyChange` undefined is what hides the month toggle,
  // so it is set only in the month view with the flag on.
  const headerProps = {
    viewMode,
    monthBody: store.monthBody,
    onMonthBodyChange: hasMonthGrid && viewMode === 'month' ? store.setMonthBody : undefined,
    isTodayShown: days.some((day) => isToday(day)),
    filtersCount: store.filtersCount(),
    onGoToToday: moves.goToToday,
    onOpenCalendar: () => setOpenModal('date'),
    onOpenFilters: () => setOpenModal('filters'),
  };
  // Shared by the desktop toolbar and the list. The list hides its own controls bar just when the
  // toolbar is wide and shows these controls itself.
  const calendarProps = {
    viewMode,
    monthBody: store.monthBody,
    onMonthBodyChange: headerProps.onMonthBodyChange,
    onViewModeChange: store.setViewMode,
    onGoToPrevious: store.goToPreviousPeriod,
    onGoToNext: store.goToNextPeriod,
  };
  return (
    <View
      testID="sessions-list-screen"
      dataSet={COLUMN_FRAME}
      style={[styles.screen, { backgroundColor: colors[scheme].background }]}
    >
      {isDesktop ? (
        <SessionsToolbar
          {...headerProps}
          {...calendarProps}
          scheme={scheme}
          isWide={isWideToolbar}
          periodLabel={calendarTitle(date, viewMode, weekStartsOn)}
          onAddSession={canCreate ? moves.addSessionHere : undefined}
        />
      ) : (
        <SessionsHeader {...headerProps} />
      )}
      <View style={[styles.body, isDesktop && styles.column]}>
        {billable.card ? <BillableHoursCard {...billable.card} /> : null}
        <SessionListView
          {...calendarProps}
          ref={calendar}
          testID="sessions-list-view"
          sessions={billable.calendarSessions}
          isFiltered={store.areSessionsFilteredOut || billable.calendarSessions !== store.sessions}
          isLoading={store.isLoading}
          error={messages.error}
          retryLabel={messages.retryLabel}
          onRefresh={messages.retry}
          unsyncedNotice={messages.hiddenNotice}
          unsyncedNoticeAction={<UnsyncedSessionsSyncButton theme={colors[scheme]} />}
          date={date}
          weekStartsOn={weekStartsOn}
          hideControlsBar={isWideToolbar}
          onGoToToday={moves.goToToday}
          canAddSession={canCreate}
          addSessionBlockedReason={reason}
          monthGrid={monthGrid}
          inProgressSession={store.inProgressSession}
          scrollToId={moves.scrollToId}
          onScrollToIdConsumed={moves.forgetScrollToId}
          onSessionPress={moves.openSession}
          onContinueSession={moves.continueSession}
          onAddSession={moves.addSession}
          onCreateSession={moves.createSession}
          onDateChange={moves.goToDay}
          onSeeMorePress={moves.showDay}
        />
      </View>
      <Modals open={openModal} onClose={() => setOpenModal(null)} onSelectDate={moves.goToDay} />
      <ReportPeriodPicker {...billable.picker} />
    </View>
  );
}

/** Whether a month may be shown as a grid. As that changes, the month shown is loaded anew: a grid has more days. */
function useMonthGridFlag(): boolean {
  const isOn = featureFlagService.isEnabled('enableSessionsMonthGrid');
  // Starts with the current value, so that mounting loads nothing here.
  const lastLoaded = useRef(isOn);
  useEffect(() => {
    if (lastLoaded.current === isOn) return;
    // Noted even if nothing is loaded below, so one change of the flag is handled once.
    lastLoaded.current = isOn;
    // Read when the effect runs, not as dependencies: a change of view or month form alone must
    // not load from here.
    const { filters, monthBody, loadSessions } = useSessionsStore.getState();
    // Turning the flag on in a month stored as a grid loads; in a week, or a month stored as a
    // list, it doesn't.
    if (filters.viewMode === 'month' && monthBody === 'grid') void loadSessions();
  }, [isOn]);
  return isOn;
}

interface ModalsProps {
  readonly open: OpenModal;
  readonly onClose: () => void;
  readonly onSelectDate: (date: Date) => void;
}

/**
 * Both modals stay rendered and are told by `visible` whether they show. The store's locations and
 * students go in as places and learners, and come back under those names.
 */
function Modals({ open, onClose, onSelectDate }: ModalsProps) {
  const store = useSessionsStore();
  const weekStartsOn = useAuthStore((state) => state.weekStartsOn);
  const { date, statusFilter, locationFilter, serviceFilter, studentFilter } = store.filters;
  return (
    <>
      <SessionFiltersModal
        visible={open === 'filters'}
        applied={{
          statuses: statusFilter,
          places: locationFilter,
          services: serviceFilter,
          learners: studentFilter,
        }}
        availablePlaces={store.availableLocations}
        availableServices={store.availableServices}
        availableLearners={store.availableStudents}
        onApply={({ statuses, places, services, learners }) => {
          // The filters are passed by position, so their order must stay the one that the store
          // expects. The modal closes without waiting for the result.
          void store.setAllFilters(statuses, places, services, learners);
          onClose();
        }}
        onClose={onClose}
      />
      <GoToDateModal
        visible={open === 'date'}
        currentDate={date}
        weekStartsOn={weekStartsOn}
        onSelectDate={onSelectDate}
        onClose={onClose}
      />
    </>
  );
}

/**
 * `column` is used on the desktop only: it caps the width of the body and centres it, while the
 * toolbar above keeps the full width.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  body: { flex: 1 },
  column: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
});
