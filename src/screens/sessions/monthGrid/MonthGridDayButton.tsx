// A day of the month grid as a button; its cell draws what is in it.
import { format, isToday } from 'date-fns';
import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import type { Session } from '../../../services/sessions/list/Session';
import { type MonthDay, sessionCountText, statusSummaryText } from './monthWeeks';

export interface MonthGridCellProps {
  readonly day: MonthDay;
  readonly sessions: readonly Session[];
  readonly isSelected: boolean;
  /**
   * Takes the key, so one function can serve all the cells of the grid.
   */
  readonly onSelect: (key: string) => void;
}

interface MonthGridDayButtonProps extends MonthGridCellProps {
  readonly style: StyleProp<ViewStyle>;
  readonly children: ReactNode;
}

/**
 * Passes the press on with the key of the day, and describes the day in words, because dots and
 * colours alone tell a screen reader nothing.
 */
export function MonthGridDayButton(props: MonthGridDayButtonProps) {
  const { day, sessions, isSelected, onSelect, style, children } = props;
  // The date reads like "Monday, June 3". On other days than today the second part is false; it is
  // filtered out before joining, as is an empty text, so no stray comma is left.
  const label = [
    format(day.date, 'EEEE, MMMM d'),
    isToday(day.date) && 'today',
    sessionCountText(sessions.length),
    statusSummaryText(sessions),
  ];
  return (
    <Touchable
      testID={`month-grid-day-${day.key}`}
      accessibilityRole="button"
      accessibilityLabel={label.filter(Boolean).join(', ')}
      accessibilityState={{ selected: isSelected }}
      onPress={() => onSelect(day.key)}
      style={style}
    >
      {children}
    </Touchable>
  );
}
