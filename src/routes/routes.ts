// Every route of the application and the parameters that its screen reads. Screens navigate only by these names and
// pass only these parameters. A parameter marked optional may be absent.
import type { NavigatorScreenParams } from '@react-navigation/native';
import type { SessionStatus } from '../shared/sessions/sessionStatusTypes';
import type { SignatureQueueRow } from '../stores/home/HomeDashboardState';
import type { SessionsViewMode } from '../stores/sessions/SessionsState';
import type { CarePlanView } from './carePlanViews';
import type { LearnerDetailsTab } from './LearnerDetailsTab';

// --- Shared by several stacks -------------------------------------------------------------------

export interface SessionParams {
  readonly encounterAssignmentId: string;
}

export interface SessionDetailsParams extends SessionParams, LearnerLockParams {
  readonly initialTab?: 'general' | 'observations' | 'session-note';
  /** Runs the end of the session as soon as it is loaded. */
  readonly endSessionOnOpen?: boolean;
  /** Leaves at once when the screen gets its focus back. */
  readonly leaveOnReturn?: boolean;
  /** Going back scrolls the list of sessions to this one. */
  readonly scrollToIdOnBack?: string;
}

/** Keeps a session form to the learner from whose screens it was opened. */
export interface LearnerLockParams {
  readonly lockPatientId?: string;
  readonly lockPatientName?: string;
  readonly lockEpisodeOfCareId?: string;
}

export interface SessionSchedulingParams extends LearnerLockParams {
  /** The session to edit; absent for a new one. */
  readonly encounterAssignmentId?: string;
  readonly date?: string;
  readonly startTime?: string;
  readonly endTime?: string;
}

export interface DataCollectionParams extends SessionParams {
  readonly targetId: string;
  readonly startDate?: string;
  /** As shown. */
  readonly sessionStatus?: SessionStatus;
  readonly isSessionOwner?: boolean;
  readonly readOnly?: boolean;
  readonly undoLastTaskAnalysisStep?: boolean;
}

export interface ConfirmZeroBehaviorsParams extends SessionParams {
  readonly endsSession?: boolean;
  /** The session that starts once this one has ended. */
  readonly startSessionAfter?: string;
  readonly keepScheduledEnd?: boolean;
  readonly earlyEndAtIso?: string;
}

export interface ReassessmentReportParams {
  readonly patientId: string;
  readonly episodeOfCareId?: string;
  readonly reportType?: string;
  readonly serviceType?: string;
  readonly presentedAsSheet?: boolean;
}

export type AbcCaptureParams = {
  AbcBehaviorPicker: { readonly encounterAssignmentId: string; readonly patientId: string };
  AbcObservationEntry: {
    /** None for an observation that is entered later, outside a session. */
    readonly encounterAssignmentId?: string;
    readonly patientId?: string;
    /** The behaviour's ABC objective. */
    readonly goalId?: string;
    readonly behaviorName: string;
    readonly observationId?: string;
    readonly pendingBehavior?: PendingAbcBehavior;
  };
};

/** What the first observation of a behaviour creates: the behaviour too, or only its ABC objective. */
export type PendingAbcBehavior =
  | { readonly newBehavior: true }
  | {
      readonly behaviorId: string;
      /** It isn't on the care plan. */
      readonly captured: boolean;
    };

/** The screens around one session, which two stacks offer. */
type SessionRoutes = {
  SessionDetails: SessionDetailsParams;
  SessionScheduling: SessionSchedulingParams | undefined;
  CancelSession: SessionParams;
  SignAndSubmitSession: SessionParams;
  SubmittedSessionNote: SessionParams;
  ConfirmZeroBehaviors: ConfirmZeroBehaviorsParams;
  AbcCapture: NavigatorScreenParams<AbcCaptureParams>;
  DataCollection: DataCollectionParams;
  ReassessmentReport: ReassessmentReportParams;
};

// --- Learners -----------------------------------------------------------------------------------

/** Where in the care plan a screen stands. */
interface CarePlanPlace {
  readonly carePlanId: string;
  readonly episodeOfCareId?: string;
  readonly domainName?: string;
  readonly subDomainName?: string;
}

interface CareReportParams {
  readonly patientId: string;
  readonly episodeOfCareId?: string;
  readonly displayGraphs?: boolean;
  readonly startDate?: string;
  readonly endDate?: string;
  readonly originRouteKey?: string;
}

interface DataPointParams {
  readonly targetId: string;
  /** None to enter a new data point. */
  readonly observationId?: string;
  readonly patientName?: string;
  readonly targetStatus?: string;
  readonly canEdit?: boolean;
  readonly sourceRouteKey?: string;
}

interface HistoryChangeParams {
  readonly targetId: string;
  readonly targetName?: string;
  readonly label?: string;
  readonly date?: string;
  readonly changedByName?: string;
  readonly canEdit?: boolean;
}

interface PhaseChangeParams extends HistoryChangeParams {
  readonly activityId: string;
  readonly changedByTitle?: string;
  readonly historyListsInactive?: boolean;
}

interface ConditionChangeParams extends HistoryChangeParams {
  /** None for a new one. */
  readonly observationId?: string;
  readonly patientName?: string;
}

export type StudentsParams = SessionRoutes & {
  StudentsList: undefined;
  StudentDetails: {
    readonly patientId: string;
    readonly episodeOfCareId?: string;
    readonly initialTab?: 'future' | 'inProgress' | 'past';
    /** Shown once. */
    readonly detailsTab?: LearnerDetailsTab;
    readonly scrollToGoalId?: string;
    readonly appliedReportOptions?: {
      readonly patientId: string;
      readonly displayGraphs: boolean;
      readonly startDate: string;
      readonly endDate: string;
    };
  };
  SessionRecurrenceList: { readonly patientId: string };
  AbcReviewQueue: {
    readonly patientId: string;
    readonly episodeOfCareId?: string;
    readonly canEditCarePlan?: boolean;
  };
  AbcBehaviorReview: {
    readonly patientId: string;
    readonly patientName?: string;
    readonly episodeOfCareIds?: readonly string[];
    readonly behaviorId: string;
    readonly behaviorName: string;
    readonly abcGoalId: string;
    readonly canEditCarePlan?: boolean;
    readonly onCarePlan?: boolean;
  };
  // For callers outside this program, these four: here the profile shows what is known of a learner.
  PersonalInfo: { readonly patientId: string };
  AcademicInfo: { readonly patientId: string };
  MedicalInfo: { readonly patientId: string };
  ServicesInfo: { readonly patientId: string };
  ActivityReport: CareReportParams;
  CareTeamManagement: CareReportParams;
  CarePlanViewSelector:
    | {
        readonly patientId?: string;
        readonly initialView?: CarePlanView;
        readonly initialStartDate?: string;
        readonly initialEndDate?: string;
        readonly initialDisplayGraphs?: boolean;
        /** Names the callback that receives the choice. */
        readonly callbackKey?: string;
        readonly onApply?: (
          view: CarePlanView,
          displayGraphs: boolean,
          startDate: string | null,
          endDate: string | null,
        ) => void;
      }
    | undefined;
  Goals: CarePlanPlace & { readonly subDomainConceptId?: string; readonly canEditCarePlan?: boolean };
  GoalDetails: CarePlanPlace & {
    readonly goalId: string;
    readonly patientName?: string;
    readonly canEditCarePlan?: boolean;
  };
  Targets: CarePlanPlace & {
    readonly goalId?: string;
    readonly goalName?: string;
    readonly goalDefinitionId?: string;
    readonly comingFrom?: 'GoalDetails';
    readonly canEditCarePlan?: boolean;
  };
  TargetConfiguration: {
    readonly targetId: string;
    readonly patientId?: string;
    readonly canEditCarePlan?: boolean;
    readonly selectedProviderIds?: readonly string[];
    readonly historyRefreshNeeded?: boolean;
  };
  TargetDefinition: { readonly targetId: string; readonly canEditCarePlan?: boolean };
  CloneTarget: { readonly targetId: string; readonly canEditCarePlan?: boolean };
  QuickChangePhase: {
    readonly targetId: string;
    readonly isBehavior?: boolean;
    readonly hasData?: boolean;
    readonly hasActiveData?: boolean;
  };
  LibraryTargetConfig: CarePlanPlace & {
    readonly planDefGoalId: string;
    readonly targetName?: string;
    readonly goalName?: string;
    readonly canEditCarePlan?: boolean;
    readonly prefillFromTargetId?: string;
    readonly updatedTaskStepNames?: readonly string[];
  };
  DTTDataPoint: DataPointParams;
  TaskAnalysisData: DataPointParams & { readonly create?: boolean };
  CountDataPoint: DataPointParams;
  DurationDataPoint: DataPointParams;
  PromptDataPoint: DataPointParams;
  RateDataPoint: DataPointParams;
  PhaseChange: PhaseChangeParams;
  ConditionChange: ConditionChangeParams;
  TargetComment: {
    readonly targetId: string;
    readonly targetName?: string;
    readonly commentId?: string;
    readonly patientName?: string;
  };
  PromptChange: PhaseChangeParams;
  PromptingWorkflowConfig: { readonly targetId: string };
  TaskAnalysisStepsConfig: {
    readonly targetId?: string;
    readonly planDefGoalId?: string;
    readonly chaining?: number;
    readonly stepsTaught?: number;
    readonly hasData?: boolean;
    readonly sourceRouteKey?: string;
  };
  Behaviors: {
    readonly carePlanId: string;
    readonly episodeOfCareId?: string;
    readonly categoryConceptId?: string;
    readonly categoryName?: string;
  };
  BehaviorDetails: {
    readonly behaviorId: string;
    readonly patientId: string;
    readonly patientName?: string;
    readonly canEditCarePlan?: boolean;
  };
  BehaviorConfiguration: {
    readonly behaviorId: string;
    readonly patientId: string;
    readonly canEditCarePlan?: boolean;
  };
  BehaviorObjectives: { readonly behaviorId: string };
  ObjectiveDetails: {
    readonly objectiveId: string;
    readonly patientId: string;
    readonly patientName?: string;
    readonly canEditCarePlan?: boolean;
    readonly scrollToAbcObservations?: boolean;
  };
  PromptLibrary: { readonly targetId: string };
  TargetDefinitionLibrary: {
    readonly goalId?: string;
    readonly goalName?: string;
    readonly goalDefinitionId: string;
    readonly carePlanId: string;
    readonly episodeOfCareId?: string;
    readonly comingFrom?: 'GoalDetails';
  };
  CodeSystemDataLibrary: {
    readonly codeSystemId?: string;
    readonly domainName?: string;
    readonly subDomainName?: string;
  };
  CarePlanItemSelection: {
    readonly carePlanId: string;
    readonly episodeOfCareId?: string;
    readonly canEditCarePlan?: boolean;
  };
};

// --- Home, sessions, messages, settings, sign-in --------------------------------------------------

export type HomeParams = {
  HomeDashboard: undefined;
  HomeSectionList: { readonly sectionKey: string };
  HomeLearner: NavigatorScreenParams<StudentsParams> | undefined;
  SupervisorSignatureReview: { readonly row: SignatureQueueRow };
  CaregiverSignatureReview: { readonly row: SignatureQueueRow };
};

export type SessionsParams = SessionRoutes & {
  SessionsList:
    | {
        /** Shown until the tab is left; the user's own choice comes back then. */
        readonly viewMode?: SessionsViewMode;
        /** Brought into view once. */
        readonly scrollToId?: string;
      }
    | undefined;
  PaperData: SessionParams;
};

export type MessageChannelParam = 'care' | 'family';

export type MessagesParams = {
  Inbox: undefined;
  Thread: {
    readonly learnerId: string;
    readonly learnerName: string;
    readonly channel: MessageChannelParam;
  };
};

export type SettingsParams = {
  SettingsHome: undefined;
  PrivacyPolicy: undefined;
  TermsAndConditions: undefined;
  Diagnostics: undefined;
  Environment: undefined;
  ModifyPin: undefined;
  SetupPin: undefined;
  FeatureFlags: undefined;
  FeatureValues: undefined;
  SignInFailureTest: undefined;
};

export type AuthParams = {
  Login: undefined;
  SetupSecurity: undefined;
  /** With the token of a reset link the current password isn't asked for. */
  ChangePassword: { readonly token?: string } | undefined;
  ForceUpdate: undefined;
};

// --- Tabs and root ------------------------------------------------------------------------------

export type TabParams = {
  HomeTab: NavigatorScreenParams<HomeParams> | undefined;
  SessionsTab: NavigatorScreenParams<SessionsParams> | undefined;
  StudentsTab: NavigatorScreenParams<StudentsParams> | undefined;
  MessagesTab: NavigatorScreenParams<MessagesParams> | undefined;
  SettingsTab: NavigatorScreenParams<SettingsParams> | undefined;
};

export type TabName = keyof TabParams;

/** Exactly one of these is shown; the root navigator chooses it. */
export type RootParams = {
  ForceUpdate: undefined;
  Main: NavigatorScreenParams<TabParams> | undefined;
  EnvSwitch: undefined;
  EnterPin: undefined;
  EnvManager: undefined;
  SetupSecurity: undefined;
  Loading: undefined;
  EnvPicker: undefined;
  Auth: NavigatorScreenParams<AuthParams> | undefined;
};

export type RootRouteName = keyof RootParams;
