// The learners tab. The home tab holds the same stack, so that a learner opened from there leads back there.
import type { StudentsParams } from '../routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';
import { DATA_POINT_ROUTE_OPTIONS, MODAL_ROUTE } from './routeTable';
import { SESSION_ROUTES } from './sessionRoutes';

const COLUMN = { width: 'column' } as const;
const COLUMN_MODAL = { ...COLUMN, options: MODAL_ROUTE } as const;
const DATA_POINT = { ...COLUMN, options: DATA_POINT_ROUTE_OPTIONS } as const;

const loadAbcQueue = () => import('../../screens/abc/review/AbcReviewQueueScreen');
const loadAbcReview = () => import('../../screens/abc/review/AbcBehaviorReview');
const loadGoals = () => import('../../screens/carePlan/goals/GoalsScreen');
const loadGoalDetails = () => import('../../screens/carePlan/goalDetails/GoalDetailsScreen');
const loadTargets = () => import('../../screens/carePlan/targets/TargetsScreen');
const loadTargetLibrary = () => import('../../screens/carePlan/libraries/TargetDefinitionLibrary');
const loadGoalLibrary = () => import('../../screens/carePlan/libraries/CodeSystemDataLibraryScreen');
const loadItemSelection = () => import('../../screens/carePlan/selection/CarePlanItemSelectionScreen');
const loadBehaviors = () => import('../../screens/behaviors/adding/BehaviorsScreen');
const loadBehavior = () => import('../../screens/behaviors/details/BehaviorDetailsScreen');
const loadNewObjectives = () => import('../../screens/behaviors/newObjectives/BehaviorObjectivesScreen');
const loadObjective = () => import('../../screens/behaviors/objective/ObjectiveDetailsScreen');
const loadObjectiveForm = () => import('../../screens/behaviors/configuration/BehaviorConfigurationScreen');
const loadActivityReport = () => import('../../screens/reports/activity/ActivityReportScreen');
const loadCareTeam = () => import('../../screens/reports/careTeam/CareTeamManagementScreen');
const loadSeriesList = () => import('../../screens/sessionForm/series/SessionRecurrenceListScreen');

const loadLearnerList = () => import('../../screens/learners/list/StudentsListScreen');
const loadLearner = () => import('../../screens/learners/details/StudentDetailsScreen');
const loadPersonalInfo = () => import('../../screens/learners/information/PersonalInfoScreen');
const loadMissingInfo = () => import('../../screens/learners/information/MissingInfoScreens');
const loadServicesInfo = () => import('../../screens/learners/information/ServicesInfoScreen');
const loadViewSelector = () => import('../../screens/learners/viewSelector/CarePlanViewSelectorScreen');

const stack = defineStack<StudentsParams>({
  StudentsList: { screen: lazyScreen(loadLearnerList, 'StudentsListScreen'), width: 'full' },
  StudentDetails: { screen: lazyScreen(loadLearner, 'StudentDetailsScreen'), width: 'fullWhenWide' },
  ...SESSION_ROUTES,
  SessionRecurrenceList: {
    screen: lazyScreen(loadSeriesList, 'SessionRecurrenceListScreen'),
    ...COLUMN,
  },
  AbcReviewQueue: { screen: lazyScreen(loadAbcQueue, 'AbcReviewQueueScreen'), ...COLUMN },
  AbcBehaviorReview: { screen: lazyScreen(loadAbcReview, 'AbcBehaviorReview'), ...COLUMN },
  PersonalInfo: { screen: lazyScreen(loadPersonalInfo, 'PersonalInfoScreen'), ...COLUMN },
  AcademicInfo: { screen: lazyScreen(loadMissingInfo, 'AcademicInfoScreen'), ...COLUMN },
  MedicalInfo: { screen: lazyScreen(loadMissingInfo, 'MedicalInfoScreen'), ...COLUMN },
  ServicesInfo: { screen: lazyScreen(loadServicesInfo, 'ServicesInfoScreen'), ...COLUMN },
  ActivityReport: { screen: lazyScreen(loadActivityReport, 'ActivityReportScreen'), ...COLUMN },
  CareTeamManagement: { screen: lazyScreen(loadCareTeam, 'CareTeamManagementScreen'), ...COLUMN },
  CarePlanViewSelector: {
    screen: lazyScreen(loadViewSelector, 'CarePlanViewSelectorScreen'),
    ...COLUMN,
  },
  Goals: { screen: lazyScreen(loadGoals, 'GoalsScreen'), ...COLUMN },
  GoalDetails: { screen: lazyScreen(loadGoalDetails, 'GoalDetailsScreen'), width: 'full' },
  Targets: { screen: lazyScreen(loadTargets, 'TargetsScreen'), ...COLUMN },
  TargetConfiguration: { soon: 'Target configuration', width: 'fullWhenWide' },
  TargetDefinition: { soon: 'Target definition', ...COLUMN },
  CloneTarget: { soon: 'Clone target', ...COLUMN_MODAL },
  QuickChangePhase: { soon: 'Change phase', ...COLUMN_MODAL },
  LibraryTargetConfig: { soon: 'Library target', ...COLUMN },
  DTTDataPoint: { soon: 'Discrete trial data', ...DATA_POINT },
  TaskAnalysisData: { soon: 'Task analysis data', ...DATA_POINT },
  CountDataPoint: { soon: 'Count data', ...DATA_POINT },
  DurationDataPoint: { soon: 'Duration data', ...DATA_POINT },
  PromptDataPoint: { soon: 'Prompt data', ...DATA_POINT },
  RateDataPoint: { soon: 'Rate data', ...DATA_POINT },
  PhaseChange: { soon: 'Phase change', ...COLUMN },
  ConditionChange: { soon: 'Condition change', ...COLUMN },
  TargetComment: { soon: 'Comment', ...DATA_POINT },
  PromptChange: { soon: 'Prompt change', ...COLUMN },
  PromptingWorkflowConfig: { soon: 'Prompting workflow', ...COLUMN },
  TaskAnalysisStepsConfig: { soon: 'Task analysis steps', ...COLUMN },
  Behaviors: { screen: lazyScreen(loadBehaviors, 'BehaviorsScreen'), ...COLUMN },
  BehaviorDetails: { screen: lazyScreen(loadBehavior, 'BehaviorDetailsScreen'), width: 'fullWhenWide' },
  BehaviorConfiguration: {
    screen: lazyScreen(loadObjectiveForm, 'BehaviorConfigurationScreen'),
    width: 'fullWhenWide',
  },
  BehaviorObjectives: { screen: lazyScreen(loadNewObjectives, 'BehaviorObjectivesScreen'), ...COLUMN },
  ObjectiveDetails: { screen: lazyScreen(loadObjective, 'ObjectiveDetailsScreen'), width: 'fullWhenWide' },
  PromptLibrary: { soon: 'Prompt library', ...COLUMN },
  TargetDefinitionLibrary: {
    screen: lazyScreen(loadTargetLibrary, 'TargetDefinitionLibrary'),
    ...COLUMN,
  },
  CodeSystemDataLibrary: {
    screen: lazyScreen(loadGoalLibrary, 'CodeSystemDataLibraryScreen'),
    ...COLUMN,
  },
  CarePlanItemSelection: {
    screen: lazyScreen(loadItemSelection, 'CarePlanItemSelectionScreen'),
    ...COLUMN,
  },
});

export function StudentsStack() {
  return <RouteStack stack={stack} />;
}
