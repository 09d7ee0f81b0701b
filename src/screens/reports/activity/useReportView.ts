// What the report views of a care plan have in common: their options, the way to another view, and to the goals and targets
// that they list.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import type { HeaderAction } from '../../../components/headers/HeaderActionButton';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import type { StudentsParams } from '../../../routes/routes';
import { isCarePlanEditor } from '../../learners/useCarePlanRole';
import { useCarePlanViewSelector } from '../../learners/viewSelector/useCarePlanViewSelector';
import type { ReportedGoal, ReportedTarget } from './reportSections';

/**
 * Taken from the keys of ROUTES, so a new view starts with its route there. TEST_IDS needs the
 * same key, or the lookup by view doesn't compile.
 */
type ReportView = keyof typeof ROUTES;

const ROUTES = { activityReport: 'ActivityReport', careTeamManagement: 'CareTeamManagement' } as const;
const TEST_IDS = {
  activityReport: 'activity-report-view-filter',
  careTeamManagement: 'care-team-management-view-filter',
};

/**
 * Serves both report screens, whose route params have the same shape. The options live in those
 * params, not in state here: applying a choice changes the route, and the screen reads it from
 * there.
 */
export function useReportView(view: ReportView, params: StudentsParams['ActivityReport']) {
  const { patientId, episodeOfCareId, originRouteKey = '' } = params;
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const canEditCarePlan = isCarePlanEditor(episodeOfCareId);
  const openSelector = useCarePlanViewSelector({
    patientId,
    currentView: view,
    initialDisplayGraphs: params.displayGraphs,
    initialStartDate: params.startDate,
    initialEndDate: params.endDate,
    originRouteKey,
    onApplied: (chosen, { displayGraphs, startDate, endDate }) => {
      // The selector says null for an open bound, the params leave it undefined. The keys are
      // still present, so setParams overwrites an earlier date instead of keeping it.
      const options = {
        displayGraphs,
        startDate: startDate ?? undefined,
        endDate: endDate ?? undefined,
      };
      // The standard view is taken to be the screen below, hence the step back. The same view
      // merges the options into its params and stays mounted. Another report replaces this one, so
      // going back from it doesn't lead through the reports seen before.
      if (chosen === 'standard') navigation.goBack();
      else if (chosen === view) navigation.setParams(options);
      else navigation.replace(ROUTES[chosen], { patientId, episodeOfCareId, originRouteKey, ...options });
    },
  });
  const viewAction: HeaderAction = {
    icon: 'options-outline',
    label: 'Change care plan view',
    testID: TEST_IDS[view],
    onPress: openSelector,
  };
  // The provider ids are left undefined by a caller that has no provider in view.
  const viewTarget = useEventCallback(({ targetId }: ReportedTarget, selectedProviderIds?: string[]) =>
    navigation.navigate('TargetConfiguration', { targetId, canEditCarePlan, selectedProviderIds }),
  );
  const viewGoal = useEventCallback((goal: ReportedGoal, patientName: string | null) =>
    navigation.navigate('GoalDetails', {
      goalId: goal.goalId,
      // The goal's screen reads the learner here.
      carePlanId: patientId,
      patientName: patientName ?? undefined,
      domainName: goal.domainName,
      subDomainName: goal.subDomainName,
      canEditCarePlan,
      episodeOfCareId,
    }),
  );
  return { goBack: navigation.goBack, viewAction, viewTarget, viewGoal };
}
