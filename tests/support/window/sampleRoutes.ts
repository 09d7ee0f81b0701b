// Parameters of every route, as the screens that lead there pass them, from the practice server's data. The types ask for
// a line here with every new route.
import type { PracticeServer } from '../../../practice-server/startPracticeServer';
import type {
  AuthParams,
  HomeParams,
  MessagesParams,
  SessionsParams,
  SettingsParams,
  StudentsParams,
} from '../../../src/routes/routes';

/** The Home tab holds the whole learners' stack once more. */
export interface SampleRoutes {
  /**
   * A route without parameters still needs its line, with undefined as the value, so that one left
   * out is a type error.
   */
  readonly HomeTab: { readonly [Name in Exclude<keyof HomeParams, 'HomeLearner'>]: HomeParams[Name] };
  readonly SessionsTab: { readonly [Name in keyof SessionsParams]: SessionsParams[Name] };
  readonly StudentsTab: {
    /**
     * Routes that both stacks know are asked for under SessionsTab only, so a name added to both
     * needs one line, not two.
     */
    readonly [Name in Exclude<keyof StudentsParams, keyof SessionsParams>]: StudentsParams[Name];
  };
  readonly MessagesTab: { readonly [Name in keyof MessagesParams]: MessagesParams[Name] };
  readonly SettingsTab: { readonly [Name in keyof SettingsParams]: SettingsParams[Name] };
}

/**
 * Kept apart from SampleRoutes, whose keys are tabs: these routes belong to none.
 */
export type SignedOutRoutes = { readonly [Name in keyof AuthParams]: AuthParams[Name] };

/**
 * Object keys keep the order in which they are written, so a new route goes above Login.
 */
export const SIGNED_OUT_ROUTES: SignedOutRoutes = {
  SetupSecurity: undefined,
  ChangePassword: undefined,
  ForceUpdate: undefined,
  // Last, since it leads on.
  Login: undefined,
};

/**
 * Shared by the row that sampleRoutes adds and the PromptChange route that asks for it; the two
 * have to stay the same.
 */
const PROMPT_CHANGE_ID = '0c6a1c9e-3d1b-4f5e-9a51-1f2f7b1f0a01';

/** Needs to be called before the first device signs in: it adds a row that only these routes ask for. */
export function sampleRoutes({ control, ids }: PracticeServer): SampleRoutes {
  // Turns a readable name of the practice data into its row's id. A name that is gone throws here,
  // with the name in the message, rather than passing undefined on to a screen as a parameter.
  const id = (name: string): string => {
    const found = ids[name];
    if (!found) throw new Error(`The practice server has no row ${name}`);
    return found;
  };
  const patientId = id('mia');
  // The lookup gives ids only, so names to be shown are typed out in this function and don't
  // follow a change of the server's data.
  const patientName = 'Mia Stone';
  // One switch for the learner, goal, target and behavior routes that take it. The data point and
  // history routes have a canEdit of their own.
  const canEditCarePlan = true;
  // Spread whole into the routes that take all three values; others pick single fields from it or
  // name patientId themselves.
  const learner = { patientId, episodeOfCareId: id('mia-episode'), canEditCarePlan };
  // The learner stands for the care plan.
  const place = {
    carePlanId: patientId,
    episodeOfCareId: learner.episodeOfCareId,
    domainName: 'Communication',
    subDomainName: 'Labeling',
  };
  // The id and name of one goal, kept together so that they can't drift apart. Targets and
  // TargetDefinitionLibrary take both, GoalDetails only the id and LibraryTargetConfig only the
  // name.
  const goal = { goalId: id('mia-communication'), goalName: 'Names and asks for things' };
  // A row other than the learner's goal above: the routes that need both pass them side by side,
  // so the two ids mustn't be swapped.
  const goalDefinitionId = id('goal-naming');
  // The session for the screens that show or finish recorded work: details, signing, paper data,
  // ABC capture and data collection.
  const recorded = { encounterAssignmentId: id('session-ready') };
  // Scheduling and cancelling get a session of their own, apart from the one with recorded work.
  const scheduled = { encounterAssignmentId: id('session-today-1500') };
  // The signature screens take a whole row instead of an id. Only the three ids are looked up; the
  // rest is written out, with null for both times and the refusal code. The learner here is
  // another one than in the other routes.
  const signature = (session: string) => ({
    row: {
      encounterServiceId: id(session),
      providerId: id('clinician'),
      supervisorId: id('supervisor'),
      sessionStart: null,
      submittedOn: null,
      noteVersion: '1',
      patientName: 'Zoe Hart',
      providerName: 'Ada Moss',
      serviceName: 'Direct Treatment',
      refusalCode: null,
    },
  });
  // The data point routes differ only in their target, whose kind has to suit the screen: trials
  // for DTTDataPoint, steps for TaskAnalysisData, which also adds create.
  const dataPoint = (target: string) => ({ targetId: id(target), patientName, canEdit: true });
  // The name is passed beside the target and isn't checked against it, so the two have to be
  // changed together. PhaseChange and PromptChange add the activity they are about;
  // ConditionChange goes without one.
  const historyChange = (target: string, targetName: string) => ({
    targetId: id(target),
    targetName,
    changedByName: 'Sam Reyes',
    canEdit: true,
  });
  // BehaviorDetails takes this as it is. BehaviorConfiguration spreads it and then sets behaviorId
  // anew; the order matters, since the later property wins and "mia-throwing" would otherwise
  // stay.
  const behavior = { behaviorId: id('mia-throwing'), patientId, patientName, canEditCarePlan };

  // Gives the PromptChange route a row to find. Its target is the one that the route names,
  // "mia-prompted", and its time is that of the call, not a fixed one.
  control.changeRow('north', 'kvt_promptlifecycleactivity', PROMPT_CHANGE_ID, {
    kvt_target_id: id('mia-prompted'),
    kvt_promptlevel_id: id('prompt-gesture'),
    kvt_changedby_id: id('supervisor'),
    kvt_changedon: new Date().toISOString(),
  });
  // Ids are looked up while this object is built, so one unknown name throws and no route is
  // returned, though the row above has been written by then. Where place is spread, carePlanId
  // holds the learner's id: if "mia" has the id 7, Goals gets 7 as its carePlanId.
  return {
    HomeTab: {
      HomeDashboard: undefined,
      HomeSectionList: { sectionKey: 'signatures' },
      SupervisorSignatureReview: signature('session-waits-for-signature'),
      CaregiverSignatureReview: signature('session-waits-for-signature'),
    },
    SessionsTab: {
      SessionsList: undefined,
      SessionScheduling: scheduled,
      SessionDetails: recorded,
      CancelSession: scheduled,
      SignAndSubmitSession: recorded,
      SubmittedSessionNote: { encounterAssignmentId: id('session-submitted') },
      ConfirmZeroBehaviors: { encounterAssignmentId: id('session-incomplete') },
      AbcCapture: { screen: 'AbcBehaviorPicker', params: { ...recorded, patientId } },
      DataCollection: {
        ...recorded,
        targetId: id('mia-trials'),
        sessionStatus: 'ready-to-submit',
        isSessionOwner: true,
        readOnly: true,
      },
      ReassessmentReport: { patientId, episodeOfCareId: learner.episodeOfCareId },
      PaperData: recorded,
    },
    StudentsTab: {
      StudentsList: undefined,
      StudentDetails: { patientId, episodeOfCareId: learner.episodeOfCareId },
      SessionRecurrenceList: { patientId },
      AbcReviewQueue: learner,
      AbcBehaviorReview: {
        ...learner,
        patientName,
        behaviorId: id('mia-throwing'),
        behaviorName: 'Throwing things',
        abcGoalId: id('mia-throwing-abc'),
        onCarePlan: true,
      },
      PersonalInfo: { patientId },
      AcademicInfo: { patientId },
      MedicalInfo: { patientId },
      ServicesInfo: { patientId },
      ActivityReport: { patientId, displayGraphs: true },
      CareTeamManagement: { patientId },
      CarePlanViewSelector: { patientId },
      Goals: { ...place, subDomainConceptId: id('Labeling/entry'), canEditCarePlan },
      GoalDetails: { ...place, goalId: goal.goalId, patientName, canEditCarePlan },
      Targets: { ...place, ...goal, goalDefinitionId, comingFrom: 'GoalDetails', canEditCarePlan },
      TargetConfiguration: { targetId: id('mia-trials'), patientId, canEditCarePlan },
      TargetDefinition: { targetId: id('mia-trials') },
      CloneTarget: { targetId: id('mia-trials'), canEditCarePlan },
      QuickChangePhase: { targetId: id('mia-trials'), hasData: true, hasActiveData: true },
      LibraryTargetConfig: {
        ...place,
        planDefGoalId: id('definition-furniture'),
        targetName: 'Names furniture',
        goalName: goal.goalName,
        canEditCarePlan,
      },
      DTTDataPoint: dataPoint('mia-trials'),
      TaskAnalysisData: { ...dataPoint('mia-steps'), create: true },
      CountDataPoint: dataPoint('mia-count'),
      DurationDataPoint: dataPoint('mia-total-duration'),
      PromptDataPoint: dataPoint('mia-prompted'),
      RateDataPoint: dataPoint('mia-rate'),
      PhaseChange: { ...historyChange('mia-trials', 'Names colors'), activityId: id('mia-trials-phase-2') },
      ConditionChange: historyChange('mia-trials', 'Names colors'),
      TargetComment: { targetId: id('mia-trials'), targetName: 'Names colors', patientName },
      PromptChange: {
        ...historyChange('mia-prompted', 'Names animals'),
        activityId: PROMPT_CHANGE_ID,
      },
      PromptingWorkflowConfig: { targetId: id('mia-prompted') },
      TaskAnalysisStepsConfig: { targetId: id('mia-steps'), chaining: 0, hasData: true },
      Behaviors: { ...place, categoryConceptId: id('Disruption/entry'), categoryName: 'Disruption' },
      BehaviorDetails: behavior,
      BehaviorConfiguration: { ...behavior, behaviorId: id('mia-throwing-frequency') },
      BehaviorObjectives: { behaviorId: behavior.behaviorId },
      ObjectiveDetails: {
        objectiveId: id('mia-throwing-frequency'),
        patientId,
        patientName,
        canEditCarePlan,
      },
      PromptLibrary: { targetId: id('mia-prompted') },
      TargetDefinitionLibrary: {
        ...goal,
        goalDefinitionId,
        carePlanId: patientId,
        comingFrom: 'GoalDetails',
      },
      CodeSystemDataLibrary: {
        codeSystemId: id('Labeling/entry'),
        domainName: 'Communication',
        subDomainName: 'Labeling',
      },
      CarePlanItemSelection: { ...learner, carePlanId: patientId },
    },
    MessagesTab: {
      Inbox: undefined,
      Thread: { learnerId: patientId, learnerName: patientName, channel: 'care' },
    },
    SettingsTab: {
      SettingsHome: undefined,
      PrivacyPolicy: undefined,
      TermsAndConditions: undefined,
      Diagnostics: undefined,
      Environment: undefined,
      ModifyPin: undefined,
      SetupPin: undefined,
      FeatureFlags: undefined,
      FeatureValues: undefined,
      SignInFailureTest: undefined,
    },
  };
}
