// Which screen shows or takes the data of a form of measure, and how it tells the screen behind it that they changed.
import { CommonActions, type NavigationState } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import type { HistoryItemType } from '../../../queries/targets/historyItem';
import type { StudentsParams } from '../../../routes/routes';
import { baseFormOfMeasure } from '../../../shared/targets/measures';

export type HistoryNavigation = StackNavigationProp<StudentsParams>;

export interface DataPointContext {
  readonly targetId: string;
  readonly patientName?: string;
  /** A `GoalStatus`. */
  readonly targetStatus?: string;
  readonly canEdit?: boolean;
}

const DATA_POINT_ROUTES = {
  dtt: 'DTTDataPoint',
  prompt: 'PromptDataPoint',
  taskAnalysis: 'TaskAnalysisData',
  count: 'CountDataPoint',
  duration: 'DurationDataPoint',
  rate: 'RateDataPoint',
} as const satisfies Partial<Record<HistoryItemType, string>>;

export type DataPointKind = keyof typeof DATA_POINT_ROUTES;

export const isDataPointKind = (type: string): type is DataPointKind =>
  Object.hasOwn(DATA_POINT_ROUTES, type);

function dataPointKindOfMeasure(formOfMeasure: string | null | undefined): DataPointKind {
  const base = baseFormOfMeasure(formOfMeasure ?? '').toLowerCase();
  return (
    (Object.keys(DATA_POINT_ROUTES) as DataPointKind[]).find((kind) => kind.toLowerCase() === base) ?? 'dtt'
  );
}

export function openNewDataPoint(
  navigation: HistoryNavigation,
  formOfMeasure: string | null | undefined,
  context: DataPointContext,
): void {
  const kind = dataPointKindOfMeasure(formOfMeasure);
  const params = { ...context, canEdit: true, sourceRouteKey: currentRouteKey(navigation) };
  if (kind === 'taskAnalysis') navigation.navigate('TaskAnalysisData', { ...params, create: true });
  else navigation.navigate(DATA_POINT_ROUTES[kind], params);
}

export function openDataPoint(
  navigation: HistoryNavigation,
  kind: DataPointKind,
  observationId: string,
  context: DataPointContext,
): void {
  const params = { ...context, observationId, sourceRouteKey: currentRouteKey(navigation) };
  navigation.navigate(DATA_POINT_ROUTES[kind], params);
}

/** The screen with that key, or the one below, reads the target's history anew. */
export function markHistoryChanged(navigation: HistoryNavigation, sourceRouteKey?: string): void {
  const { routes, index } = navigation.getState();
  const source = sourceRouteKey ?? routes[index - 1]?.key;
  if (source) {
    navigation.dispatch({ ...CommonActions.setParams({ historyRefreshNeeded: true }), source });
  }
}

function currentRouteKey(navigation: HistoryNavigation): string | undefined {
  const { routes, index }: NavigationState = navigation.getState();
  return routes[index]?.key;
}
