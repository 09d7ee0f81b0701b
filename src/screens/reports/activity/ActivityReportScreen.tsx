/*
 * Connects the route to the report: the learner and the days come from the route's parameters, go
 * to the data hook, and its result is drawn by the body inside the page frame.
 */
import { type RouteProp, useRoute } from '@react-navigation/native';
import type { StudentsParams } from '../../../routes/routes';
import { ActivityReportBody } from './ActivityReportBody';
import { ReportPage } from './ReportPage';
import { useActivityReportData } from './useActivityReportData';
import { useReportView } from './useReportView';

/** What happened on a learner's care plan within a range of days. */
export function ActivityReportScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'ActivityReport'>>();
  const { patientId, episodeOfCareId, displayGraphs = false, startDate = null, endDate = null } = params;
  // One object for both the data hook and the body, so that the heading names the same days for
  // which the data are read.
  const options = { startDate, endDate, displayGraphs };
  const data = useActivityReportData({ patientId, episodeOfCareId, ...options });
  const { goBack, viewAction, viewTarget, viewGoal } = useReportView('activityReport', params);
  // Null as long as there is no patient: the subtitle is then left out, and viewGoal receives null
  // for the name.
  const learnerName = data.patient?.fullName ?? null;
  return (
    <ReportPage
      title="Activity Report"
      subtitle={learnerName ?? undefined}
      onBack={goBack}
      viewAction={viewAction}
      isLoading={data.isPatientLoading}
      onRetry={data.hasFailed && data.readAgain}
      message={data.patient ? null : 'Patient not found.'}
    >
      <ActivityReportBody
        data={data}
        {...options}
        onViewTarget={viewTarget}
        onViewGoal={(goal) => viewGoal(goal, learnerName)}
      />
    </ReportPage>
  );
}
