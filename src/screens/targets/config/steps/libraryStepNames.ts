// The edited steps of a library target travel in the parameters of the screen that edits it, until that screen saves them.
import { CommonActions } from '@react-navigation/native';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';

interface StepNameParams {
  readonly updatedTaskStepNames?: readonly string[];
}

/** Null when they weren't edited yet. */
export function pendingStepNames(
  navigation: CarePlanNavigation,
  sourceRouteKey: string | undefined,
): readonly string[] | null {
  const source = navigation.getState().routes.find(({ key }) => key === sourceRouteKey);
  return (source?.params as StepNameParams | undefined)?.updatedTaskStepNames ?? null;
}

export function handOverStepNames(
  navigation: CarePlanNavigation,
  sourceRouteKey: string | undefined,
  updatedTaskStepNames: readonly string[],
): void {
  if (!sourceRouteKey) throw new Error('The steps of a library target need the screen that saves them');
  navigation.dispatch({ ...CommonActions.setParams({ updatedTaskStepNames }), source: sourceRouteKey });
}
