// The learner's screen below its loading state: header, the shown tab, and what the other tabs keep meanwhile.
import { type RouteProp, useFocusEffect, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useCallback, useMemo, useRef, useState } from 'react';
import { useAssignmentCheck } from '../../../components/hooks/useAssignmentCheck';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { useFollowToday, useTimeZone } from '../../../components/hooks/useToday';
import { getAgeFromBirthDate } from '../../../ground/dates/formatDates';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { LearnerDetailsTab } from '../../../routes/LearnerDetailsTab';
import type { StudentsParams } from '../../../routes/routes';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import type { SessionsViewMode } from '../../../stores/sessions/SessionsState';
import type { StudentRecord } from '../../../stores/useStudentsStore';
import { CarePlanTab } from '../../carePlan/tab/CarePlanTab';
import { useCarePlanTab } from '../../carePlan/tab/useCarePlanTab';
import { calendarDaysForView } from '../../sessions/calendar/sessionCalendar';
import { GeneratePaperDataModal } from '../GeneratePaperDataModal';
import { learnerDisplayName } from '../learnerName';
import { ClientProfileTab } from '../profile/ClientProfileTab';
import { useClientProfileFields } from '../profile/useClientProfileFields';
import { isCarePlanEditor } from '../useCarePlanRole';
import { LearnerHeader } from './LearnerHeader';
import { RepeatingSessionsCard } from './RepeatingSessionsCard';
import { StudentSessionsTab } from './StudentSessionsTab';
import { useCarePlanSearch } from './useCarePlanSearch';
import { useCarePlanViews } from './useCarePlanViews';
import { type ProfileOptions, useProfile } from './useProfile';
import { useReportMenu } from './useReportMenu';

/**
 * Puts a learner's screen together: hooks gather the state of the care plan, the sessions and the
 * profile, and the header, one tab and the paper data modal are drawn from it. The hooks run here
 * whichever tab is shown, so the date and view of the sessions, for instance, outlast a switch of
 * tabs, while a tab's own component is mounted only as long as it is shown. The learner's id comes
 * from the route and is there at once; the record comes as a prop and may follow later.
 */
export interface LearnerDetailsProps extends Pick<ProfileOptions, 'hasPatientFailed' | 'reloadPatient'> {
  /** Of the shown learner; null until it is read. */
  readonly patient: StudentRecord | null;
  readonly tab: LearnerDetailsTab;
  readonly showTab: (tab: LearnerDetailsTab) => void;
}

/**
 * One shared array, so that the hidden sessions tab hands on the same reference even when date or
 * view change.
 */
const NO_DAYS: readonly Date[] = [];

export function LearnerDetails(props: LearnerDetailsProps) {
  const { patient, tab, showTab, hasPatientFailed, reloadPatient } = props;
  useFeatureFlagRevision();
  const { params } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>();
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const { patientId } = params;
  // The route's episode wins over the record's. LearnerSplitView passes undefined for a learner
  // without one, so the record then decides. Until the record is read this can be null, and what
  // is derived from it, such as isEditor, is worked out again afterwards.
  const episodeOfCareId = params.episodeOfCareId ?? patient?.episodeOfCareId ?? null;
  const isEditor = isCarePlanEditor(episodeOfCareId);
  /** A screen that is opened before the record is read keeps the name that it was given. */
  const name = patient ? nameOf(patient) : undefined;
  // isEnabled is a plain call and not a hook: a changed flag counts only from the next render on.
  const served = useClientProfileFields(patientId, featureFlagService.isEnabled('enableClientProfileFields'));

  // One search state for two places: the header opens and closes it, and the care plan tab gets it
  // through the plan.
  const search = useCarePlanSearch();
  const plan = useCarePlanTab({
    patientName: name,
    isEditor,
    isShown: tab === 'carePlan',
    focusCount: useFocusCount(),
    search,
  });
  const sessions = useSessionsView(episodeOfCareId, tab === 'sessions');
  const timeZone = useTimeZone();
  // The form of a session can't look the learner up.
  const canAddSession = sessions.canAddSession && patient !== null;
  const profile = useProfile({
    ...{ patientId, patient, served, isEditor, hasPatientFailed, reloadPatient },
    learnerName: name ?? '',
    isShown: tab === 'profile',
  });
  const views = useCarePlanViews(episodeOfCareId);
  const reports = useReportMenu(patient, episodeOfCareId);

  // The keys remount a tab when the learner changes, and the sessions tab also when the time zone
  // does, so no local state carries over from one learner to the next. In the sessions tab
  // canAddSession must follow the spread of sessions, or the value that doesn't ask for a record
  // would win. For the allergies, null says that they are unknown, while an empty text becomes
  // undefined, which means none.
  return (
    <>
      <LearnerHeader
        {...{ tab, showTab, isEditor, search, views, reports }}
        name={name ?? 'Loading…'}
        subtitle={subtitleOf(patient, served.fields?.supervisingBcba)}
        allergies={served.areUnknown ? null : served.fields?.allergies || undefined}
        hasUnreadComments={plan.hasUnreadComments}
        onBack={navigation.goBack}
        onShowLearners={() => navigation.popTo('StudentsList')}
        onAdd={() =>
          navigation.navigate('CarePlanItemSelection', {
            carePlanId: patientId,
            canEditCarePlan: isEditor,
            episodeOfCareId: params.episodeOfCareId,
          })
        }
        onAddSession={
          canAddSession
            ? () =>
                navigation.navigate('SessionScheduling', {
                  date: formatDateKey(sessions.date),
                  lockPatientId: patientId,
                  lockPatientName: name,
                  lockEpisodeOfCareId: episodeOfCareId ?? undefined,
                })
            : undefined
        }
      />
      {tab === 'carePlan' ? <CarePlanTab plan={plan} /> : null}
      {tab === 'sessions' ? (
        <StudentSessionsTab
          key={`${patientId} ${timeZone}`}
          {...{ patientId, episodeOfCareId }}
          patientName={name}
          {...sessions}
          canAddSession={canAddSession}
        />
      ) : null}
      {tab === 'profile' ? (
        <ClientProfileTab
          key={patientId}
          {...profile}
          footer={<RepeatingSessionsCard patientId={patientId} />}
        />
      ) : null}
      <GeneratePaperDataModal
        visible={reports.isPaperDataOpen}
        onClose={reports.closePaperData}
        patientId={patientId}
        patientName={patient ? learnerDisplayName(patient) : ''}
        encounterAssignmentId={null}
        providerName={null}
      />
    </>
  );
}

/** How often the screen came back to the front. */
function useFocusCount(): number {
  const [count, setCount] = useState(0);
  // A ref, because the focus callback is created once and must still see the present value, and
  // because changing it should cause no render.
  const isFirst = useRef(true);
  // The effect also runs for the first focus, which isn't counted: opening the screen leaves 0,
  // and the first return to it gives 1. The callback needs its stable identity, since a new one in
  // each render would run the effect again, raise the count and so render without end.
  useFocusEffect(
    useCallback(() => {
      if (!isFirst.current) setCount((previous) => previous + 1);
      isFirst.current = false;
    }, []),
  );
  return count;
}

/** Date and view of the sessions tab, and whether a session may be added there. */
function useSessionsView(episodeOfCareId: string | null, isShown: boolean) {
  const weekStartsOn = useAuthStore((state) => state.weekStartsOn);
  const [date, onDateChange] = useState(() => new Date());
  useFollowToday(date, () => onDateChange(new Date()));
  const [viewMode, onViewModeChange] = useState<SessionsViewMode>('week');
  const days = useMemo(
    () => (isShown ? calendarDaysForView(date, viewMode, weekStartsOn) : NO_DAYS),
    [isShown, date, viewMode, weekStartsOn],
  );
  // A hook can't be skipped while the tab is hidden, so it gets an empty list of days instead.
  const { canCreate, reason } = useAssignmentCheck(days, episodeOfCareId);
  // These names are props of StudentSessionsTab, to which the object is spread; renaming one here
  // changes what the tab receives.
  return {
    ...{ date, onDateChange, viewMode, onViewModeChange },
    canAddSession: canCreate,
    addSessionBlockedReason: reason,
  };
}

/**
 * Joins the parts that are there, so a missing last name leaves no trailing space. Only when both
 * are missing does fullName step in, and then ''. That differs from the undefined of an unread
 * record, for which the header says "Loading…".
 */
const nameOf = ({ firstName, lastName, fullName }: StudentRecord): string =>
  [firstName, lastName].filter(Boolean).join(' ') || (fullName ?? '');

/**
 * Missing parts are falsy and drop out before the join: nickname "Mi", age 6 and no supervisor
 * give "Known as Mi · 6 years old". The age is compared with null because 0 is a valid age that a
 * plain truth test would lose. With no part left the result is '', and the header then draws no
 * subtitle.
 */
function subtitleOf(patient: StudentRecord | null, supervisingBcba: string | null | undefined): string {
  const age = getAgeFromBirthDate(patient?.birthdate);
  return [
    patient?.nickname && `Known as ${patient.nickname}`,
    age !== null && `${age} years old`,
    supervisingBcba && `Supervising BCBA: ${supervisingBcba}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
