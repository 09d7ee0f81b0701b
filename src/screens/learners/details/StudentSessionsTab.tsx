// The sessions of one learner in the calendar. Date and view belong to the learner's screen, which keeps them while another
// tab is shown.
import { useFocusEffect, useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { addDays, addMonths } from 'date-fns';
import { useCallback, useRef, useState } from 'react';
import { useInFront } from '../../../components/hooks/useInFront';
import { useOnSessionsChanged } from '../../../components/hooks/useOnSessionsChanged';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { getWriteCount } from '../../../database/base/appDataWriteEpoch';
import { logger } from '../../../ground/logger/logger';
import type { StudentsParams } from '../../../routes/routes';
import type { Session } from '../../../services/sessions/list/Session';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { SessionsViewMode } from '../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useNewestRun } from '../../carePlan/useNewestRun';
import { SessionListView } from '../../sessions/calendar/SessionListView';

/**
 * Shows one learner's sessions for a date and view, and hands presses on to the session screens
 * with the learner locked in. Date and view come in as props and change through the callbacks,
 * which makes a new question in useLearnerSessions and starts load again. Focus, a landed sync and
 * changed sessions lead to that same load, and only its newest run may set what is shown.
 */
export interface StudentSessionsTabProps {
  readonly patientId: string;
  readonly patientName: string | undefined;
  readonly episodeOfCareId: string | null;
  readonly bottomPadding?: number;
  readonly date: Date;
  readonly viewMode: SessionsViewMode;
  readonly onDateChange: (change: Date | ((previous: Date) => Date)) => void;
  readonly onViewModeChange: (viewMode: SessionsViewMode) => void;
  readonly canAddSession: boolean;
  readonly addSessionBlockedReason: string | null;
}

const log = logger.child('StudentSessionsTab');

export function StudentSessionsTab(props: StudentSessionsTabProps) {
  const { patientId, patientName, episodeOfCareId, date, viewMode, onDateChange, onViewModeChange } = props;
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const weekStartsOn = useAuthStore((state) => state.weekStartsOn);
  const { load, ...list } = useLearnerSessions(patientId, date, viewMode);
  // Passes a function, so the step counts from the date its owner holds at that moment and not
  // from the one of this render.
  const step = (direction: 1 | -1) => onDateChange((previous) => movePeriod(previous, viewMode, direction));
  // Keeps the screens of sessions on this learner.
  const lock = {
    lockPatientId: patientId,
    lockPatientName: patientName,
    lockEpisodeOfCareId: episodeOfCareId ?? undefined,
  };
  return (
    <SessionListView
      {...list}
      {...{ viewMode, date, weekStartsOn, onViewModeChange, onDateChange }}
      nameMode="provider"
      showTodayShortcut
      bottomPadding={props.bottomPadding}
      canAddSession={props.canAddSession}
      addSessionBlockedReason={props.addSessionBlockedReason}
      onGoToPrevious={() => step(-1)}
      onGoToNext={() => step(1)}
      onGoToToday={() => onDateChange(new Date())}
      onRefresh={load}
      onSessionPress={({ id }) =>
        navigation.navigate('SessionDetails', { encounterAssignmentId: id, ...lock })
      }
      onAddSession={(day) => navigation.navigate('SessionScheduling', { date: day, ...lock })}
      onCreateSession={(day, startTime, endTime) =>
        navigation.navigate('SessionScheduling', { date: day, startTime, endTime, ...lock })
      }
      onSeeMorePress={(day) => {
        onDateChange(day);
        onViewModeChange('day');
      }}
    />
  );
}

/** Read when anything about them changes, whenever the screen comes to the front, and after syncs. */
function useLearnerSessions(patientId: string, date: Date, viewMode: SessionsViewMode) {
  const [sessions, setSessions] = useState<readonly Session[]>([]);
  /** Whose sessions, and of when, were read last: those of another question are no answer. */
  const [answered, setAnswered] = useState<string | null>(null);
  // Compared with answered, this makes isLoading true in the very render in which learner, view or
  // date changes, before an effect has run. Turning from week to day on the same date gives
  // another string, so the week's list does not pass for the day's.
  const question = `${patientId}|${viewMode}|${date.getTime()}`;
  const [error, setError] = useState<string | null>(null);
  const startRun = useNewestRun();
  const writesSeen = useRef(getWriteCount());
  const isInFront = useInFront();
  const load = useCallback(() => {
    const isNewest = startRun();
    // Taken before the read starts: a write that lands while it runs makes the counts differ, so
    // the next notice of a change loads again.
    writesSeen.current = getWriteCount();
    // Clearing the answer makes a reload of the same question count as loading too.
    setAnswered(null);
    setError(null);
    useSessionsStore
      .getState()
      .fetchSessionsForPatient(patientId, date, viewMode)
      .then(
        (found) => {
          // A run for a former learner or period may finish late; its sessions are dropped here.
          if (isNewest()) setSessions(found);
        },
        (failure) => {
          log.warn('fetchSessionsForPatient failed', failure);
          if (isNewest()) setError('Could not load sessions.');
        },
      )
      .finally(() => {
        // Follows success and failure alike, so a failed read ends the loading state as well.
        if (isNewest()) setAnswered(question);
      });
  }, [startRun, patientId, date, viewMode, question]);
  // A new question makes a new load, and the focus effect runs again for it, so this covers the
  // first showing, each return to the front and each change of learner, view or date. load must
  // return nothing, as a returned function would be taken for a cleanup.
  useFocusEffect(load);
  useOnSyncLanded(load, true, error !== null);
  useOnSessionsChanged(() => {
    // Equal counts mean that no write came after the last load began, so reading again is spared.
    // Behind another screen it is left to the focus effect on return.
    if (isInFront && writesSeen.current !== getWriteCount()) load();
  });
  return { sessions, isLoading: answered !== question, error, load };
}

/**
 * A month step keeps the day where it can: 31 January goes to the last day of February. A week
 * moves by 7 days, so back from the 10th is the 3rd; other views move by one day.
 */
function movePeriod(date: Date, viewMode: SessionsViewMode, direction: 1 | -1): Date {
  if (viewMode === 'month') return addMonths(date, direction);
  return addDays(date, viewMode === 'week' ? 7 * direction : direction);
}
