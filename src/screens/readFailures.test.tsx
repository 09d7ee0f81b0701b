// @vitest-environment jsdom
// What could not be read is never shown as "there is nothing": each screen says so, and shows the data once it can be read.
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import type { ComponentType } from 'react';
import { expect, it, vi } from 'vitest';
import { setUpClinicalScreens } from '../../tests/support/screens/clinicalScreens';
import { renderRoute } from '../../tests/support/screens/renderRoute';
import { databaseService } from '../database/databaseService';
import { featureFlagService } from '../ground/flags/featureFlagService';
import type { StudentsParams } from '../routes/routes';
import { BehaviorsScreen } from './behaviors/adding/BehaviorsScreen';
import { BehaviorConfigurationScreen } from './behaviors/configuration/BehaviorConfigurationScreen';
import { BehaviorDetailsScreen } from './behaviors/details/BehaviorDetailsScreen';
import { BehaviorObjectivesScreen } from './behaviors/newObjectives/BehaviorObjectivesScreen';
import { ObjectiveDetailsScreen } from './behaviors/objective/ObjectiveDetailsScreen';
import { GoalDetailsScreen } from './carePlan/goalDetails/GoalDetailsScreen';
import { GoalsScreen } from './carePlan/goals/GoalsScreen';
import { CodeSystemDataLibraryScreen } from './carePlan/libraries/CodeSystemDataLibraryScreen';
import { TargetDefinitionLibrary } from './carePlan/libraries/TargetDefinitionLibrary';
import { CarePlanTargetsPane } from './carePlan/pane/CarePlanTargetsPane';
import { CarePlanItemSelectionScreen } from './carePlan/selection/CarePlanItemSelectionScreen';
import { TargetsScreen } from './carePlan/targets/TargetsScreen';
import { StudentDetailsScreen } from './learners/details/StudentDetailsScreen';
import { PersonalInfoScreen } from './learners/information/PersonalInfoScreen';
import { ServicesInfoScreen } from './learners/information/ServicesInfoScreen';
import { AbcTargetPanel } from './observations/abc/AbcTargetPanel';
import { ActivityReportScreen } from './reports/activity/ActivityReportScreen';
import { CareTeamManagementScreen } from './reports/careTeam/CareTeamManagementScreen';
import { PaperDataScreen } from './signing/wrapUp/PaperDataScreen';

const { clinical } = setUpClinicalScreens('supervisor');

/**
 * Ties a route and its screen to two texts. The first must be absent while reads fail, the second
 * must appear after the retry. The type does not check that the params fit the route; the test
 * casts them.
 */
interface Case<Name extends keyof StudentsParams = keyof StudentsParams> {
  readonly route: Name;
  readonly Screen: ComponentType;
  readonly params: () => object;
  /** What it said instead. */
  readonly nothing: RegExp;
  /**
   * Must be found at least once after the retry, as proof that the screen recovered.
   */
  readonly data: RegExp;
}

/**
 * The params are functions, so no id is looked up while the table is being built; that happens
 * when a test runs.
 */
const mia = () => ({ patientId: clinical.id('mia') });

const episode = () => ({ ...mia(), episodeOfCareId: clinical.id('mia-episode') });
const report = () => ({ ...episode(), displayGraphs: false, originRouteKey: 'details' });
/**
 * The id of the learner is passed as the id of the care plan.
 */
const adding = () => ({ carePlanId: clinical.id('mia'), canEditCarePlan: true });

/**
 * Each key completes the title of its test. A new screen is covered by adding an entry, with a
 * text for nothing that would be a false statement while the data can't be read.
 */
const CASES: Readonly<Record<string, Case>> = {
  'the profile of a learner': {
    route: 'StudentDetails',
    Screen: StudentDetailsScreen,
    // The tab sets this case apart from the next one, which opens the same screen without naming a
    // tab and expects the targets.
    params: () => ({ ...mia(), detailsTab: 'profile' }),
    nothing: /^No guidance yet$/,
    data: /^Peanuts/,
  },
  'a care plan': {
    route: 'StudentDetails',
    Screen: StudentDetailsScreen,
    params: mia,
    nothing: /^There are no targets in progress/,
    data: /^Names and asks for things/,
  },
  'a goal': {
    route: 'GoalDetails',
    Screen: GoalDetailsScreen,
    params: () => ({ goalId: clinical.id('mia-communication'), ...adding() }),
    nothing: /^In Progress \(0\)$/,
    data: /^Names letters$/,
  },
  'an activity report': {
    route: 'ActivityReport',
    Screen: ActivityReportScreen,
    params: report,
    nothing: /^(Patient not found|There is no target activity|Total Sessions)/,
    data: /^Names letters$/,
  },
  'the report of a care team': {
    route: 'CareTeamManagement',
    Screen: CareTeamManagementScreen,
    params: report,
    nothing: /^(Patient not found|No providers are assigned)/,
    data: /^Total Sessions$/,
  },
  services: {
    route: 'ServicesInfo',
    Screen: ServicesInfoScreen,
    params: mia,
    nothing: /^No active services/,
    data: /Direct|Treatment|Supervision/,
  },
  'personal information': {
    route: 'PersonalInfo',
    Screen: PersonalInfoScreen,
    params: mia,
    nothing: /^Patient not found/,
    data: /^Demographics$/,
  },
  'the ABC observations of a session': {
    route: 'SessionDetails',
    Screen: AbcPanel,
    params: mia,
    nothing: /^No ABC observations recorded/,
    data: /^No ABC observations recorded/,
  },
  'the targets beside a target': {
    route: 'TargetConfiguration',
    Screen: TargetsPane,
    // Required by the route; TargetsPane passes its own ids to the pane and does not look at
    // these.
    params: () => ({ targetId: clinical.id('mia-trials') }),
    nothing: /^No targets match$/,
    data: /^Throwing things$/,
  },
  'the target library': {
    route: 'TargetDefinitionLibrary',
    Screen: TargetDefinitionLibrary,
    params: () => ({ ...adding(), goalDefinitionId: clinical.id('goal-naming') }),
    nothing: /^No targets available/,
    data: /^Names clothes$/,
  },
  'the goal library': {
    route: 'CodeSystemDataLibrary',
    Screen: CodeSystemDataLibraryScreen,
    params: () => ({ codeSystemId: clinical.id('Labeling/entry') }),
    nothing: /^No goals available/,
    data: /^Names and asks for things$/,
  },
  'the choice of what to add': {
    route: 'CarePlanItemSelection',
    Screen: CarePlanItemSelectionScreen,
    params: adding,
    nothing: /^No items available$/,
    data: /^Daily Living$/,
  },
  'the goals to choose from': {
    route: 'Goals',
    Screen: GoalsScreen,
    // canEditCarePlan has to follow the spread, or the true from adding() would win. Both patterns
    // are the same on purpose of the check: no goals is the right answer after a successful read,
    // and a false one before it.
    params: () => ({
      ...adding(),
      canEditCarePlan: false,
      subDomainConceptId: clinical.id('Labeling/entry'),
    }),
    nothing: /^No goals found/,
    data: /^No goals found/,
  },
  'the targets to choose from, without the words of the database': {
    route: 'Targets',
    Screen: TargetsScreen,
    // The first alternative is the message of the mocked error. It has no anchor, so the case also
    // fails when that message is shown inside a longer sentence.
    params: () => ({ ...adding(), goalDefinitionId: clinical.id('goal-naming') }),
    nothing: /the worker is gone|^No targets found/,
    data: /^Browse Target Library/,
  },
  'the behaviors of a category': {
    route: 'Behaviors',
    Screen: BehaviorsScreen,
    params: () => ({ ...adding(), categoryConceptId: clinical.id('Disruption/entry') }),
    nothing: /^No behaviors in this category/,
    data: /^Your Behaviors$/,
  },
  'the sheet for paper data': {
    route: 'SessionDetails',
    Screen: PaperDataScreen,
    params: () => ({ encounterAssignmentId: clinical.id('session-ready') }),
    nothing: /^No active targets/,
    data: /^Names letters$/,
  },
  'a behavior': {
    route: 'BehaviorDetails',
    Screen: BehaviorDetailsScreen,
    params: () => ({ ...mia(), behaviorId: clinical.id('mia-throwing') }),
    nothing: /^Behavior not found/,
    data: /^Offer a choice and praise it/,
  },
  'the configuration of an objective': {
    route: 'BehaviorConfiguration',
    Screen: BehaviorConfigurationScreen,
    // The screen takes the objective under the name behaviorId: it is the same id that the next
    // case passes as objectiveId.
    params: () => ({ ...mia(), behaviorId: clinical.id('mia-throwing-rate'), canEditCarePlan: true }),
    nothing: /^Objective not found/,
    data: /^Objective Details$/,
  },
  'an objective': {
    route: 'ObjectiveDetails',
    Screen: ObjectiveDetailsScreen,
    params: () => ({ ...mia(), objectiveId: clinical.id('mia-throwing-rate') }),
    nothing: /^Objective not found/,
    data: /^Configuration$/,
  },
  'the kinds of objectives that a behavior has': {
    route: 'BehaviorObjectives',
    Screen: BehaviorObjectivesScreen,
    // Here too the patterns agree. An objective kind must not be offered while it is unknown which
    // ones the behavior has, and it must be offered once that is read.
    params: () => ({ behaviorId: clinical.id('leo-throwing') }),
    nothing: /^Reduce Rate$/,
    data: /^Reduce Rate$/,
  },
};

/**
 * Supplies the props that the panel needs, since the table takes components without any. One
 * session id serves as both the assignment and the service.
 */
function AbcPanel() {
  const session = clinical.id('session-ready');
  return (
    <AbcTargetPanel
      goalId={clinical.id('mia-throwing-abc')}
      behaviorName="Throwing things"
      encounterAssignmentId={session}
      encounterServiceId={session}
      isLiveMode
      isEditing={false}
    />
  );
}
/**
 * Selects the same target that its case names in the route.
 */
function TargetsPane() {
  return <CarePlanTargetsPane {...mia()} selectedTargetId={clinical.id('mia-trials')} />;
}

// Each entry gives a name and a case. The test takes a screen through failure and recovery in one
// rendering, so the data must appear without opening the screen anew.
it.each(Object.entries(CASES))(
  'tells that it can not read %s',
  async (_name, { route, Screen, params, nothing, data }) => {
    vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    // Set before the screen is drawn, so that its very first read through executeSql fails
    // already.
    const reading = vi
      .spyOn(databaseService, 'executeSql')
      .mockRejectedValue(new Error('the worker is gone'));
    renderRoute(route, params() as never, Screen, [{ name: 'StudentsList' }]);
    // Waiting for the button comes first: on a screen that is still loading, the next check would
    // pass without proving anything.
    await screen.findAllByRole('button', { name: 'Try again' });
    expect(screen.queryByText(nothing)).toBeNull();

    // The reads must work again before the press, or the retry would meet the same rejection.
    reading.mockRestore();
    // A screen can show several of these buttons, one for each part that failed, and all of them
    // are pressed.
    for (const button of screen.getAllByRole('button', { name: 'Try again' })) fireEvent.click(button);
    expect((await screen.findAllByText(data)).length).toBeGreaterThan(0);
    // Data from one part may show while another is still reading, so the buttons get time to go
    // away.
    await waitFor(() => expect(screen.queryByRole('button', { name: 'Try again' })).toBeNull());
  },
);

// Differs from the cases above in how it recovers: nothing is pressed here, and the screen has to
// read again when the database reports that it is open.
it('never hides allergies: says that they are unknown, and reads them once the database is open again', async () => {
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  const reading = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('the worker is gone'));
  // Rejected reads alone would look like a failure in an open database; this makes it count as
  // closed as well.
  const opening = vi.spyOn(databaseService, 'isReady').mockReturnValue(false);
  const listeners = new Set<() => void>();
  // Collects the listeners, so that the test decides when the database opens. The returned
  // function removes a listener again, as its subscriber expects when it goes away.
  vi.spyOn(databaseService, 'subscribeReady').mockImplementation((listener) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  });
  renderRoute('StudentDetails', mia(), StudentDetailsScreen, [{ name: 'StudentsList' }]);
  // The failure must be on the screen before the database opens, otherwise the later label would
  // not prove a recovery.
  await screen.findByLabelText('Allergies could not be loaded');

  // Both mocks change before anyone is told, because a listener may ask isReady or read at once.
  reading.mockRestore();
  opening.mockReturnValue(true);
  // Lets React apply the updates that the listeners cause before the test goes on.
  act(() => {
    for (const listener of listeners) listener();
  });
  // The label changes from unknown to the actual allergy, found by its accessible name as a screen
  // reader would get it.
  await screen.findByLabelText('Allergies: Peanuts');
});
