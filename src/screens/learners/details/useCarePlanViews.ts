// The ways from a learner's screen to the report views of the care plan.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useState } from 'react';
import type { ActionMenuAction } from '../../../components/buttons/ActionMenu';
import {
  type CarePlanView,
  type CarePlanViewOptions,
  defaultReportRange,
} from '../../../routes/carePlanViews';
import type { StudentsParams } from '../../../routes/routes';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { useCarePlanViewSelector } from '../viewSelector/useCarePlanViewSelector';

/**
 * Offers a menu and a selector as ways into the report views, and both end in show. The standard
 * view is only noted in state, while the other two are navigated to with the learner, the episode
 * and the range. The key of this route goes along, so that the screen it came from can be told.
 * Options found in the route's params prefill the selector.
 */
export interface CarePlanViews {
  readonly menu: readonly ActionMenuAction[];
  readonly selectFromMenu: (id: string) => void;
  /** For narrow windows. */
  readonly openSelector: () => void;
}

/**
 * Each entry carries its view beside what the menu shows, so a chosen id leads to the view
 * directly. The ids must differ, since the first match is taken.
 */
const VIEW_MENU: readonly (ActionMenuAction & { readonly view: CarePlanView })[] = [
  { id: 'view-standard', title: 'Standard care plan', image: 'list.bullet', view: 'standard' },
  {
    id: 'view-activity-report',
    title: 'Activity Report',
    image: 'chart.bar.doc.horizontal',
    view: 'activityReport',
  },
  { id: 'view-care-team', title: 'Care Team Management', image: 'person.2', view: 'careTeamManagement' },
];

export function useCarePlanViews(episodeOfCareId: string | null): CarePlanViews {
  const { key: originRouteKey, params } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>();
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const [currentView, setCurrentView] = useState<CarePlanView>('standard');
  const { patientId, appliedReportOptions } = params;

  const show = (view: CarePlanView, { displayGraphs, startDate, endDate }: CarePlanViewOptions) => {
    if (view === 'standard') return setCurrentView(view);
    return navigation.navigate(view === 'activityReport' ? 'ActivityReport' : 'CareTeamManagement', {
      patientId,
      episodeOfCareId: episodeOfCareId ?? undefined,
      displayGraphs,
      startDate: startDate ?? undefined,
      endDate: endDate ?? undefined,
      originRouteKey,
    });
  };
  // The params outlive a change of learner, so these options may belong to the former one.
  // Comparing the ids drops them, and the selector then gets no initial values.
  const applied = appliedReportOptions?.patientId === patientId ? appliedReportOptions : undefined;
  const openSelector = useCarePlanViewSelector({
    patientId,
    currentView,
    initialDisplayGraphs: applied?.displayGraphs,
    initialStartDate: applied?.startDate,
    initialEndDate: applied?.endDate,
    originRouteKey,
    onApplied: show,
  });
  return {
    menu: VIEW_MENU,
    selectFromMenu: (id) => {
      const chosen = VIEW_MENU.find((action) => action.id === id);
      // The menu asks for no dates, so the default range is worked out at the press. The id
      // 'view-activity-report' thus calls show with 'activityReport', these dates and no graphs;
      // an id without an entry does nothing.
      const { start, end } = defaultReportRange();
      const range = { startDate: formatDateKey(start), endDate: formatDateKey(end) };
      if (chosen) show(chosen.view, { displayGraphs: false, ...range });
    },
    openSelector,
  };
}
