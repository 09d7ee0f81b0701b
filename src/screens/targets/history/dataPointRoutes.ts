// Which screen shows or takes the data of a form of measure, and how it tells the screen behind it that they changed.
import { CommonActions, type NavigationState } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import type { StudentsParams } from '../../../routes/routes';
import { measureFormOfCode } from '../../../shared/measures/MEASURES';
import type { RecordedForm } from '../../../shared/measures/Measure';

export type HistoryNavigation = StackNavigationProp<StudentsParams>;

export interface DataPointContext {
  readonly targetId: string;
  readonly patientName?: string;
  /** A `GoalStatus`. */
  readonly targetStatus?: string;
  readonly canEdit?: boolean;
}

/**
 * The check demands a route of StudentsParams for each form, while the constant keeps the exact
 * names that navigate needs for its types.
 */
const DATA_POINT_ROUTES = {
  dtt: 'DTTDataPoint',
  prompt: 'PromptDataPoint',
  taskAnalysis: 'TaskAnalysisData',
  count: 'CountDataPoint',
  duration: 'DurationDataPoint',
  rate: 'RateDataPoint',
} as const satisfies Record<RecordedForm, keyof StudentsParams>;

/** Trials when the code isn't known. */
function recordedFormOfCode(code: string | null | undefined): RecordedForm {
  // The form 'abc' has no route in the table above, so it is treated like an unknown code.
  const form = measureFormOfCode(code);
  return form === null || form === 'abc' ? 'dtt' : form;
}

export function openNewDataPoint(
  navigation: HistoryNavigation,
  formOfMeasure: string | null | undefined,
  context: DataPointContext,
): void {
  const form = recordedFormOfCode(formOfMeasure);
  // The context is spread first, so canEdit is true here whatever the context says. No
  // observationId is given, which makes useDataPoint load the target alone.
  const params = { ...context, canEdit: true, sourceRouteKey: currentRouteKey(navigation) };
  if (form === 'taskAnalysis') navigation.navigate('TaskAnalysisData', { ...params, create: true });
  else navigation.navigate(DATA_POINT_ROUTES[form], params);
}

export function openDataPoint(
  navigation: HistoryNavigation,
  form: RecordedForm,
  observationId: string,
  context: DataPointContext,
): void {
  // Unlike for a new data point, canEdit comes from the context. The key of the screen on top is
  // taken before navigating, while that is still the one that opens the data point.
  const params = { ...context, observationId, sourceRouteKey: currentRouteKey(navigation) };
  navigation.navigate(DATA_POINT_ROUTES[form], params);
}

/** The screen with that key, or the one below, reads the target's history anew. */
export function markHistoryChanged(navigation: HistoryNavigation, sourceRouteKey?: string): void {
  const { routes, index } = navigation.getState();
  // Without a key, the route just below the top is taken. On the first screen the index is 0,
  // there is no route at -1, and nothing is dispatched.
  const source = sourceRouteKey ?? routes[index - 1]?.key;
  if (source) {
    // By itself setParams would change the focused screen. The source directs it to the route with
    // that key.
    navigation.dispatch({ ...CommonActions.setParams({ historyRefreshNeeded: true }), source });
  }
}

function currentRouteKey(navigation: HistoryNavigation): string | undefined {
  const { routes, index }: NavigationState = navigation.getState();
  return routes[index]?.key;
}
