// The learners tab. The home tab holds the same stack, so that a learner opened from there leads back there.
import type { StudentsParams } from '../../routes/routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';
import { DATA_POINT_ROUTE_OPTIONS, MODAL_ROUTE } from './routeTable';
import { SESSION_ROUTES } from './sessionRoutes';

/**
 * The literal type matters: without "as const" the width would widen to string, and an entry that
 * spreads this would no longer fit RouteWidth.
 */
const COLUMN = { width: 'column' } as const;
/**
 * Adds the modal presentation to the column width. CloneTarget and QuickChangePhase use it;
 * MODAL_ROUTE has already turned a full-screen modal into the plain one that the stack knows.
 */
const COLUMN_MODAL = { ...COLUMN, options: MODAL_ROUTE } as const;
/**
 * For the data point screens and TargetComment: a modal in the centred column that slides in from
 * the bottom. It is DATA_POINT_ROUTE_OPTIONS itself, not the tablet-dependent
 * dataCollectionRouteOptions, so it looks the same on phones and larger screens.
 */
const DATA_POINT = { ...COLUMN, options: DATA_POINT_ROUTE_OPTIONS } as const;

/**
 * Each loader is a function around import(), not the promise itself. Nothing is fetched while this
 * module is evaluated; the import starts when lazyScreen's component first has to draw, or when
 * preloadScreens reaches it. Calling import() at the top level here would pull every screen into
 * the start of the app.
 */
const loadAbcQueue = () => import('../../screens/observations/abc/review/AbcReviewQueueScreen');
const loadAbcReview = () => import('../../screens/observations/abc/review/AbcBehaviorReview');
const loadGoals = () => import('../../screens/carePlan/goals/GoalsScreen');
const loadGoalDetails = () => import('../../screens/carePlan/goalDetails/GoalDetailsScreen');
const loadTargets = () => import('../../screens/carePlan/targets/TargetsScreen');
/**
 * The second argument of lazyScreen has to be an export of the module loaded here, and not every
 * export ends in "Screen": this one is TargetDefinitionLibrary. The type of lazyScreen ties the
 * two together, so a misspelt name doesn't compile.
 */
const loadTargetLibrary = () => import('../../screens/carePlan/libraries/TargetDefinitionLibrary');
/**
 * Serves the route CodeSystemDataLibrary. The loader constants are local names only; navigation
 * goes by the keys of the table below.
 */
const loadGoalLibrary = () => import('../../screens/carePlan/libraries/CodeSystemDataLibraryScreen');
const loadItemSelection = () => import('../../screens/carePlan/selection/CarePlanItemSelectionScreen');
const loadBehaviors = () => import('../../screens/behaviors/adding/BehaviorsScreen');
const loadBehavior = () => import('../../screens/behaviors/details/BehaviorDetailsScreen');
const loadNewObjectives = () => import('../../screens/behaviors/newObjectives/BehaviorObjectivesScreen');
const loadObjective = () => import('../../screens/behaviors/objective/ObjectiveDetailsScreen');
/**
 * Serves the route BehaviorConfiguration, while loadNewObjectives above serves BehaviorObjectives
 * and loadObjective serves ObjectiveDetails.
 */
const loadObjectiveForm = () => import('../../screens/behaviors/configuration/BehaviorConfigurationScreen');
const loadActivityReport = () => import('../../screens/reports/activity/ActivityReportScreen');
const loadCareTeam = () => import('../../screens/reports/careTeam/CareTeamManagementScreen');
/**
 * This route is added to the table below on its own, since it isn't one of the shared
 * SESSION_ROUTES.
 */
const loadSeriesList = () => import('../../screens/sessions/scheduling/series/SessionRecurrenceListScreen');

const loadTarget = () => import('../../screens/targets/config/TargetConfigurationScreen');
const loadTargetDefinition = () => import('../../screens/targets/config/TargetDefinitionScreen');
const loadCloneTarget = () => import('../../screens/targets/config/CloneTargetScreen');
const loadChangePhase = () => import('../../screens/targets/config/QuickChangePhaseScreen');
const loadLibraryTarget = () => import('../../screens/targets/config/LibraryTargetConfigScreen');
const loadPromptingWorkflow = () => import('../../screens/targets/config/PromptingWorkflowConfigScreen');
const loadSteps = () => import('../../screens/targets/config/TaskAnalysisStepsConfigScreen');
const loadPromptLibrary = () => import('../../screens/targets/config/PromptLibraryScreen');
/**
 * One module exports all six data point screens. Each route still gets a lazyScreen of its own,
 * but import() yields the same module every time, so once one of them has been fetched the other
 * five need no further download.
 */
const loadDataPoints = () => import('../../screens/targets/history/dataPoint/dataPointScreens');
/**
 * Shared by PhaseChange and PromptChange, which are two exports of one module. ConditionChange
 * comes from a module of its own.
 */
const loadLifecycleChange = () => import('../../screens/targets/history/change/LifecycleChangeScreen');
const loadConditionChange = () => import('../../screens/targets/history/change/ConditionChangeScreen');
const loadComment = () => import('../../screens/targets/history/TargetCommentScreen');

const loadLearnerList = () => import('../../screens/learners/list/StudentsListScreen');
const loadLearner = () => import('../../screens/learners/details/StudentDetailsScreen');
const loadPersonalInfo = () => import('../../screens/learners/information/PersonalInfoScreen');
/**
 * Holds both AcademicInfoScreen and MedicalInfoScreen, so the routes AcademicInfo and MedicalInfo
 * share one download.
 */
const loadMissingInfo = () => import('../../screens/learners/information/MissingInfoScreens');
const loadServicesInfo = () => import('../../screens/learners/information/ServicesInfoScreen');
const loadViewSelector = () => import('../../screens/learners/viewSelector/CarePlanViewSelectorScreen');

/**
 * Built once, when the module is evaluated, so that each screen component keeps its identity; one
 * created during a render would be a new type to React, which would unmount the screen and lose
 * its state. Order counts: StudentsList comes first because the first route is the initial one,
 * and SESSION_ROUTES is spread in after it. An entry written below the spread under the same name
 * as a shared route would replace that route for this stack alone. The lazyScreen calls also
 * register every screen for preloading.
 */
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
  TargetConfiguration: { screen: lazyScreen(loadTarget, 'TargetConfigurationScreen'), width: 'fullWhenWide' },
  TargetDefinition: { screen: lazyScreen(loadTargetDefinition, 'TargetDefinitionScreen'), ...COLUMN },
  CloneTarget: { screen: lazyScreen(loadCloneTarget, 'CloneTargetScreen'), ...COLUMN_MODAL },
  QuickChangePhase: { screen: lazyScreen(loadChangePhase, 'QuickChangePhaseScreen'), ...COLUMN_MODAL },
  LibraryTargetConfig: { screen: lazyScreen(loadLibraryTarget, 'LibraryTargetConfigScreen'), ...COLUMN },
  DTTDataPoint: { screen: lazyScreen(loadDataPoints, 'DTTDataPointScreen'), ...DATA_POINT },
  TaskAnalysisData: { screen: lazyScreen(loadDataPoints, 'TaskAnalysisDataScreen'), ...DATA_POINT },
  CountDataPoint: { screen: lazyScreen(loadDataPoints, 'CountDataPointScreen'), ...DATA_POINT },
  DurationDataPoint: { screen: lazyScreen(loadDataPoints, 'DurationDataPointScreen'), ...DATA_POINT },
  PromptDataPoint: { screen: lazyScreen(loadDataPoints, 'PromptDataPointScreen'), ...DATA_POINT },
  RateDataPoint: { screen: lazyScreen(loadDataPoints, 'RateDataPointScreen'), ...DATA_POINT },
  PhaseChange: { screen: lazyScreen(loadLifecycleChange, 'PhaseChangeScreen'), ...COLUMN },
  ConditionChange: { screen: lazyScreen(loadConditionChange, 'ConditionChangeScreen'), ...COLUMN },
  TargetComment: { screen: lazyScreen(loadComment, 'TargetCommentScreen'), ...DATA_POINT },
  PromptChange: { screen: lazyScreen(loadLifecycleChange, 'PromptChangeScreen'), ...COLUMN },
  PromptingWorkflowConfig: {
    screen: lazyScreen(loadPromptingWorkflow, 'PromptingWorkflowConfigScreen'),
    ...COLUMN,
  },
  TaskAnalysisStepsConfig: { screen: lazyScreen(loadSteps, 'TaskAnalysisStepsConfigScreen'), ...COLUMN },
  Behaviors: { screen: lazyScreen(loadBehaviors, 'BehaviorsScreen'), ...COLUMN },
  BehaviorDetails: { screen: lazyScreen(loadBehavior, 'BehaviorDetailsScreen'), width: 'fullWhenWide' },
  BehaviorConfiguration: {
    screen: lazyScreen(loadObjectiveForm, 'BehaviorConfigurationScreen'),
    width: 'fullWhenWide',
  },
  BehaviorObjectives: { screen: lazyScreen(loadNewObjectives, 'BehaviorObjectivesScreen'), ...COLUMN },
  ObjectiveDetails: { screen: lazyScreen(loadObjective, 'ObjectiveDetailsScreen'), width: 'fullWhenWide' },
  PromptLibrary: { screen: lazyScreen(loadPromptLibrary, 'PromptLibraryScreen'), ...COLUMN },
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

/**
 * Takes no props and passes on the one table made above, so rendering it in more than one tab
 * creates no second set of screens and no second download.
 */
export function StudentsStack() {
  return <RouteStack stack={stack} />;
}
