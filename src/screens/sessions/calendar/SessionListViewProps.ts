// What the calendar of sessions and its caller ask of each other.
import type { ReactNode, Ref } from 'react';
import type { WeekDay } from '../../../components/pickers/MonthCalendar';
import type { Session } from '../../../services/sessions/list/Session';
import type { SessionsMonthBody, SessionsViewMode } from '../../../stores/sessions/SessionsState';
import type { NameMode } from './sessionDisplayName';

/** Days are texts "yyyy-MM-dd", times local texts "yyyy-MM-ddTHH:mm:00". */
export interface SessionListViewProps {
  readonly ref?: Ref<SessionListHandle>;
  /** Of the loaded range, filtered. */
  readonly sessions: readonly Session[];
  readonly isLoading: boolean;
  /** Shown in place of any body. */
  readonly error: string | null;
  readonly viewMode: SessionsViewMode;
  /** Lies in the shown period. */
  readonly date: Date;
  readonly weekStartsOn: WeekDay;
  readonly onViewModeChange: (mode: SessionsViewMode) => void;
  readonly onGoToPrevious: () => void;
  readonly onGoToNext: () => void;
  readonly onGoToToday: () => void;
  /** The caller shows the switches and the steps itself. */
  readonly hideControlsBar?: boolean;
  /** Of the button below an error. */
  readonly onRefresh: () => void;
  readonly retryLabel?: string;
  /** The given sessions aren't all that the period has. */
  readonly isFiltered?: boolean;
  readonly unsyncedNotice?: string | null;
  readonly unsyncedNoticeAction?: ReactNode;
  /** `returnTargetId`: set when the session was the one last brought into view by `scrollToId`. */
  readonly onSessionPress: (session: Session, returnTargetId?: string) => void;
  readonly onAddSession?: (day: string) => void;
  readonly canAddSession?: boolean;
  readonly addSessionBlockedReason?: string | null;
  readonly onCreateSession?: (day: string, startTime: string, endTime: string) => void;
  readonly onSeeMorePress?: (day: Date) => void;
  readonly onDateChange?: (day: Date) => void;
  /** A month may be shown as a grid. */
  readonly monthGrid?: boolean;
  readonly monthBody?: SessionsMonthBody;
  readonly onMonthBodyChange?: (body: SessionsMonthBody) => void;
  readonly nameMode?: NameMode;
  readonly bottomPadding?: number;
  readonly showTodayShortcut?: boolean;
  readonly inProgressSession?: Session | null;
  readonly onContinueSession?: (sessionId: string) => void;
  /** Brought into view once, as soon as it is there. */
  readonly scrollToId?: string;
  readonly onScrollToIdConsumed?: () => void;
  readonly testID?: string;
}

export interface SessionListHandle {
  /** To be called before going to today: the list then scrolls there again. */
  clearScrollGate(): void;
  /** To be called before the date changes to that day. */
  scrollToDate(day: string): void;
  /** Null unless the month grid is shown. */
  readonly selectedGridDay: string | null;
}
