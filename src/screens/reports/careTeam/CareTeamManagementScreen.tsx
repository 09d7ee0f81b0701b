// The activity report narrowed to one member of the learner's care team.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { type CareTeamMember, listCareTeamMembers } from '../../../queries/learners/careTeamMembers';
import type { StudentsParams } from '../../../routes/routes';
import { ActivityReportBody } from '../activity/ActivityReportBody';
import { ReportPage } from '../activity/ReportPage';
import { useActivityReportData } from '../activity/useActivityReportData';
import { useReportView } from '../activity/useReportView';
import { ProviderPicker } from './ProviderPicker';

/**
 * Stands in while the list is not read yet, one array for all renders.
 */
const NOBODY: readonly CareTeamMember[] = [];

/**
 * Two reads run side by side: the team, and the learner inside useActivityReportData. The report
 * itself waits for both, as it needs a learner and a selected member.
 */
export function CareTeamManagementScreen() {
  const { params } = useRoute<RouteProp<StudentsParams, 'CareTeamManagement'>>();
  const { patientId, episodeOfCareId, displayGraphs = false, startDate = null, endDate = null } = params;
  const options = { startDate, endDate, displayGraphs };
  const { providers, selected, select, ...team } = useProviders(patientId);
  // Without a selected member providerId is undefined, which the report takes as everybody's data.
  // Disabling it until somebody is selected keeps the whole team's figures from being read and
  // shown here.
  const data = useActivityReportData({
    patientId,
    episodeOfCareId,
    ...options,
    providerId: selected?.id,
    enabled: selected !== null,
  });
  const { goBack, viewAction, viewTarget, viewGoal } = useReportView('careTeamManagement', params);
  const learnerName = data.patient?.fullName ?? null;
  // A missing learner is told before an empty team. Both texts also come up while the reads are
  // still running, so isLoading has to go to the page along with them.
  const message = data.patient
    ? selected
      ? null
      : 'No providers are assigned to this care team.'
    : 'Patient not found.';
  // A failed team read gets the retry first, since no report can be asked without a member. When
  // nothing failed, onRetry is false.
  return (
    <ReportPage
      title="Care Team Management"
      subtitle={learnerName ?? undefined}
      onBack={goBack}
      viewAction={viewAction}
      isLoading={data.isPatientLoading || team.isLoading}
      onRetry={(team.hasFailed && team.readAgain) || (data.hasFailed && data.readAgain)}
      message={message}
    >
      <ActivityReportBody
        data={data}
        {...options}
        header={
          <ProviderPicker providers={providers} selectedProviderId={selected?.id ?? null} onSelect={select} />
        }
        providerInViewName={selected?.fullName ?? null}
        emptyMessage="This provider has no target activity within the selected date range."
        onViewTarget={(target) => viewTarget(target, selected ? [selected.id] : undefined)}
        onViewGoal={(goal) => viewGoal(goal, learnerName)}
      />
    </ReportPage>
  );
}

/** The first by name is chosen until somebody chooses another one. */
function useProviders(patientId: string) {
  // Another patient gives another callback, and with it another read of the team.
  const load = useCallback(() => listCareTeamMembers(patientId), [patientId]);
  // The value is split off, so the rest carries the loading state and readAgain through to the
  // screen under the name team.
  const { value, ...loaded } = useLoaded('CareTeamManagement', load);
  useFollowStoredData(() => void loaded.readAgain());
  // Keeps the id and looks the member up in the current list. A second read thus brings a changed
  // name along, and a member who is gone gives way to the first. Nothing is sorted here: the first
  // is the one that listCareTeamMembers puts first. An empty list selects null.
  const [selectedId, select] = useState<string | null>(null);
  const providers = value ?? NOBODY;
  return {
    ...loaded,
    providers,
    selected: providers.find(({ id }) => id === selectedId) ?? providers[0] ?? null,
    select,
  };
}
