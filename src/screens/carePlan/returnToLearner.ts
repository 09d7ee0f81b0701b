import type { CarePlanNavigation } from './CarePlanNavigation';

/** Back to the learner's care plan, where a goal that was added to shows among the future ones. */
export function returnToLearner(
  navigation: Pick<CarePlanNavigation, 'popTo'>,
  goal: { readonly patientId: string; readonly carePlanId: string },
): void {
  navigation.popTo(
    'StudentDetails',
    { patientId: goal.patientId, initialTab: 'future', scrollToGoalId: goal.carePlanId },
    { merge: true },
  );
}
