// Opens the choice of views and tells what was chosen. The report options stay with the screen that asked, for as long as
// that screen is open.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { applyReportOptionsToSource } from '../../../components/page/navigationActions';
import type { CarePlanView, CarePlanViewOptions } from '../../../routes/carePlanViews';
import type { StudentsParams } from '../../../routes/routes';
import { registerNavCallback } from '../../../stores/navCallbacks';

/**
 * The initial values are optional: what is left out is passed on as undefined, and the selector
 * screen then falls back to its own defaults.
 */
export interface CarePlanViewSelectorOptions {
  readonly patientId: string;
  readonly currentView: CarePlanView;
  readonly initialDisplayGraphs?: boolean;
  readonly initialStartDate?: string;
  readonly initialEndDate?: string;
  readonly originRouteKey: string;
  readonly onApplied: (view: CarePlanView, options: CarePlanViewOptions) => void;
}

/**
 * Returns the function that opens the selector. The options are read when it is called, so the
 * selector starts from the view and period of that moment.
 */
export function useCarePlanViewSelector(options: CarePlanViewSelectorOptions): () => void {
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  return useEventCallback(() => {
    const { patientId, currentView, originRouteKey, onApplied } = options;
    const { initialDisplayGraphs, initialStartDate, initialEndDate } = options;
    // The callback is registered first because its key travels in the route params. It keeps the
    // onApplied and the origin route key from the time of opening.
    const callbackKey = registerNavCallback(
      (view: CarePlanView, displayGraphs: boolean, startDate: string | null, endDate: string | null) => {
        const applied = { displayGraphs, startDate, endDate };
        // The origin route gets the report options before onApplied runs, so a handler that
        // navigates finds them in place. The standard view has none and passes undefined.
        applyReportOptionsToSource(
          navigation,
          originRouteKey,
          view === 'standard' ? undefined : { patientId, ...applied },
        );
        onApplied(view, applied);
      },
    );
    navigation.navigate('CarePlanViewSelector', {
      patientId,
      initialView: currentView,
      initialDisplayGraphs,
      initialStartDate,
      initialEndDate,
      callbackKey,
    });
  });
}
