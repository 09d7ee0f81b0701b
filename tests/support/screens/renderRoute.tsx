// Draws one screen of the learners' stack for a test. Every other route is drawn as a text with its name and parameters:
//
//   await screen.findByText(/^Targets .*"goalName":"Greetings"/);
import { NavigationContainer, useRoute } from '@react-navigation/native';
import { render } from '@testing-library/react';
import type { ComponentType } from 'react';
import { Text } from 'react-native';
import type { StudentsParams } from '../../../src/routes/routes';
import { createPlainStack } from './plainStack';
import { TestWindow } from './TestWindow';

type RouteName = keyof StudentsParams;

interface OpenRoute {
  readonly name: RouteName;
  readonly params?: object;
}

const Stack = createPlainStack();
/**
 * The type catches a misspelt name but not a missing one: a route that is not listed is unknown to
 * the navigator, unless it is the one under test.
 */
const ROUTES: readonly RouteName[] = [
  'StudentDetails',
  'CarePlanItemSelection',
  'Goals',
  'GoalDetails',
  'Targets',
  'TargetDefinitionLibrary',
  'CodeSystemDataLibrary',
  'TargetConfiguration',
  'LibraryTargetConfig',
  'Behaviors',
  'BehaviorDetails',
  'BehaviorObjectives',
  'BehaviorConfiguration',
  'ObjectiveDetails',
  'QuickChangePhase',
  'AbcReviewQueue',
  'AbcBehaviorReview',
  'StudentsList',
  'CarePlanViewSelector',
  'ActivityReport',
  'ReassessmentReport',
  'SessionDetails',
  'SessionScheduling',
  'CloneTarget',
  'TaskAnalysisStepsConfig',
  'PromptingWorkflowConfig',
  'PromptLibrary',
  'TargetDefinition',
  'DTTDataPoint',
  'PhaseChange',
];

/**
 * A route without parameters reads `Goals {}`, so a test can match the name and the JSON in one
 * text.
 */
function OtherRoute() {
  const { name, params } = useRoute();
  return <Text>{`${name} ${JSON.stringify(params ?? {})}`}</Text>;
}

/**
 * The screen under test lies on top of `routesBelow`, and the plain stack draws them all. By
 * default the text `StudentDetails {}` therefore stands on the page before the screen, and queries
 * can match it too.
 */
export function renderRoute<Name extends RouteName>(
  name: Name,
  params: StudentsParams[Name],
  Screen: ComponentType,
  routesBelow: readonly OpenRoute[] = [{ name: 'StudentDetails' }],
): void {
  // The `Set` keeps `name` from being registered twice when `ROUTES` has it already. `Screen` is
  // chosen by name alone, so an entry of `routesBelow` with the same name is drawn with it as
  // well.
  render(
    <NavigationContainer initialState={{ routes: [...routesBelow, { name, params: params as object }] }}>
      <Stack.Navigator>
        {[...new Set([...ROUTES, name])].map((route) => (
          <Stack.Screen key={route} name={route} component={route === name ? Screen : OtherRoute} />
        ))}
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
}
