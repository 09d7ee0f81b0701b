// The header of the calendar on narrow layouts.
import type { HeaderAction } from '../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { HEADER_MAX_FONT_SCALE } from '../../ground/theme/layoutConstants';
import type { SessionsHeaderProps } from './SessionsToolbar';

/**
 * Collects the actions in the order in which they are handed to the header: Today, the month
 * toggle, Calendar, Filters. The first two come and go, the last two stay.
 */
export function SessionsHeader(props: SessionsHeaderProps) {
  const { monthBody, onMonthBodyChange, isTodayShown, filtersCount } = props;
  const actions: HeaderAction[] = [];
  if (!isTodayShown) {
    actions.push({
      pill: true,
      icon: 'arrow-undo-outline',
      text: 'Today',
      label: 'Go to today',
      onPress: props.onGoToToday,
    });
  }
  // The screen passes this callback only in the month view, so the toggle is absent in other
  // views.
  if (onMonthBodyChange) {
    // The button names the form it leads to: while the grid is shown, it has the list icon and
    // says "Show month as list".
    const other = monthBody === 'grid' ? 'list' : 'grid';
    actions.push({
      testID: 'sessions-month-body-toggle',
      icon: `${other}-outline`,
      label: `Show month as ${other}`,
      onPress: () => onMonthBodyChange(other),
    });
  }
  actions.push(
    { icon: 'today-outline', label: 'Calendar', onPress: props.onOpenCalendar },
    { icon: 'options-outline', label: 'Filters', badgeCount: filtersCount, onPress: props.onOpenFilters },
  );
  return (
    <ScreenHeader
      testID="sessions-header-title"
      title="Sessions"
      titleLeft
      compact
      maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
      trailingActions={actions}
    />
  );
}
