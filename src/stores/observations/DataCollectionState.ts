// What the data collection store holds and what it can do. Screens read the fields and call the actions; the actions
// live in the files beside this one.

import type { ObservationComponent, TaStepResult } from '../../services/observations/scores';
import type { TargetInclusion } from '../../services/observations/TargetInclusion';
import type { SessionListItem, TargetListItem } from '../../services/observations/TargetListItem';
import type { TaskAnalysisTrial } from '../../services/observations/TaskAnalysisTrial';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';

export type TaSettingsStatus = 'ready' | 'pending' | 'failed';

export interface DataCollectionFields {
  /** The loaded session's targets under their headers, in display order. */
  listItems: SessionListItem[];
  isLoading: boolean;
  /** Why the last load of the list failed. */
  error: string | null;
  /** The loaded session. */
  encounterAssignmentId: string | null;
  /** The id that the session's observations carry; null until the session's row is on this device. */
  encounterServiceId: string | null;
  /** The learner of the loaded session. */
  patientId: string | null;
  sessionStatus: SessionStatus | null;
  targetInclusion: TargetInclusion | null;
  /** Lower than the current epoch when data were written since the list was read. */
  listLoadedAtWriteEpoch: number | null;

  /** The target that is open for data entry. */
  currentTarget: TargetListItem | null;
  /** The session in which it was opened. */
  currentTargetEncounterAssignmentId: string | null;
  /** Of that session: known also while another one is loaded. */
  currentTargetOwnerIds: { encounterServiceId: string; patientId: string | null } | null;
  targetLoadFailed: boolean;
  isTargetDetailLoading: boolean;
  /** Of the open task analysis: answers are taken only while its scoring settings are ready. */
  taSettings: TaSettingsStatus;
  /** The newest first. */
  currentComponents: ObservationComponent[];
  /** The highest number first. */
  currentTrials: TaskAnalysisTrial[];

  /** The open target's comment as it is being typed. */
  currentNoteDraft: string;
  savedNoteText: string;
  targetCommentEditedThisVisit: boolean;
  targetCommentIncludeInNarrative: boolean;
  /** Rises with every stored change of a comment: panels read comments again. */
  targetCommentsVersion: number;

  isEditMode: boolean;
  /** The oldest first. */
  editComponents: ObservationComponent[];
  editTrials: TaskAnalysisTrial[];
  /** Both as they were when edit mode began, as JSON. */
  originalEditSnapshot: string;
}

// --- Actions --------------------------------------------------------------------------------------

export type TargetListTrigger = 'screen' | 'sync_refresh';

export interface LoadingActions {
  /** Never rejects: a failure stands in `error`. */
  loadTargetsForSession(
    encounterAssignmentId: string,
    sessionStatus?: SessionStatus | null,
    trigger?: TargetListTrigger,
  ): Promise<void>;
  /** Opens a target of the loaded list. Never rejects: see `targetLoadFailed`. */
  loadTargetDetail(targetId: string): Promise<void>;
  /** Reads the scoring settings of the open task analysis again. */
  refreshTaScoringSettings(): Promise<void>;
  clearCurrentTarget(): void;
  setSessionStatus(status: SessionStatus | null): void;
  reset(): void;
  /** Resolves when the writes in flight have settled, or after a time. Never rejects. */
  awaitPendingWrites(): Promise<void>;
}

/** One data point of the open target. What is shown changes at once, and back when the write fails. */
export interface RecordingActions {
  addCountObservation(targetId: string): void;
  /** False when nothing could be recorded now: the caller keeps its stopwatch. */
  addDurationObservation(targetId: string, durationMs: number): boolean;
  addPromptObservation(
    targetId: string,
    promptLevelId: string,
    promptLevelName: string,
    isIndependent: boolean,
  ): void;
  /** False when nothing could be recorded now: the caller keeps its counter. */
  addRateObservation(targetId: string, count: number, durationMs: number): boolean;
  addDttObservation(targetId: string, isCorrect: boolean): void;
  /** Whatever the newest one is. */
  undoLastObservation(targetId: string): void;
}

export interface TaskAnalysisActions {
  startNewTrial(targetId: string): void;
  /** A step is answered once; it can be undone. */
  collectTaskAnalysisStep(
    targetId: string,
    trialId: string,
    stepNumber: number,
    answer: boolean | 'na',
    promptLevelId?: string | null,
  ): void;
  undoTaskAnalysisStep(targetId: string, trialId: string, stepNumber: number): Promise<void> | undefined;
  markTrialIncomplete(trialId: string): void;
}

/**
 * "impossible": no zero can ever be stored, as the target is set up or because its session has been submitted. "notStored":
 * another try may do.
 */
export type ZeroConfirmationResult = 'stored' | 'impossible' | 'notStored';

/** One data point on a row of the list, without opening its target. */
export interface QuickEntryActions {
  addInlineCountObservation(targetId: string): void;
  /** False when it could not be recorded, as while the account closes: the caller keeps its stopwatch. */
  addInlineDurationObservation(targetId: string, durationMs: number): boolean;
  addInlineDttObservation(targetId: string, isCorrect: boolean): void;
  /** False when it could not be recorded, as while the account closes: the caller keeps its counter. */
  addInlineRateOpObservation(targetId: string, count: number, durationMs: number): boolean;
  undoInlineObservation(targetId: string): void;
  /** Stores that the behaviour did not occur. Never rejects. */
  confirmZeroBehaviors(targetId: string): Promise<ZeroConfirmationResult>;
  /** The same for a skill that is counted; nothing for other targets. */
  markNoResponseForTarget(targetId: string): Promise<void>;
}

export interface EditActions {
  enterEditMode(): void;
  exitEditMode(): void;
  isEditDirty(): boolean;
  addEditCountComponent(): void;
  addEditDurationComponent(): void;
  addEditPromptComponent(): void;
  addEditRateComponent(): void;
  addEditDttComponent(): void;
  updateEditDurationValue(componentId: string, durationMs: number): void;
  updateEditPromptLevel(
    componentId: string,
    promptLevelId: string,
    promptLevelName: string,
    isCorrect: boolean,
  ): void;
  updateEditRateValues(componentId: string, value: number, durationMs: number): void;
  setEditDttCorrect(componentId: string, isCorrect: boolean): void;
  removeEditComponent(componentId: string): void;
  addEditTrial(): void;
  removeEditTrial(trialId: string): void;
  /** For callers outside this program. */
  toggleEditStepResult(trialId: string, stepNumber: number): void;
  setEditStepResult(trialId: string, stepNumber: number, result: TaStepResult): void;
  /** False when refused. Rejects when nothing was saved; edit mode and the edits then stay. */
  saveEdits(): Promise<boolean>;
}

export interface TargetCommentActions {
  setCurrentNoteDraft(text: string): void;
  /** Shows the comment that is stored by now, unless another one is being typed. */
  followStoredNote(): Promise<void>;
  /** True when stored. What others have written meanwhile stays beside it. */
  saveCurrentTargetNote(): Promise<boolean>;
  /** Replaces the stored comment that was shown; gives what `saveCurrentTargetNote` gives. */
  saveTargetCommentEdit(text: string, shown?: string): Promise<boolean>;
  setTargetCommentIncludeInNarrative(include: boolean): Promise<void>;
  bumpTargetCommentsVersion(): void;
}

export interface DataCollectionState
  extends DataCollectionFields,
    LoadingActions,
    RecordingActions,
    TaskAnalysisActions,
    QuickEntryActions,
    EditActions,
    TargetCommentActions {}

/** The store as its actions see it. */
export interface DataCollectionStore {
  getState(): DataCollectionState;
  setState(patch: Partial<DataCollectionState>): void;
}

export const NO_OPEN_TARGET = {
  currentTarget: null,
  currentTargetEncounterAssignmentId: null,
  currentTargetOwnerIds: null,
  targetLoadFailed: false,
  isTargetDetailLoading: false,
  currentComponents: [],
  currentTrials: [],
  currentNoteDraft: '',
  savedNoteText: '',
  targetCommentEditedThisVisit: false,
  targetCommentIncludeInNarrative: false,
} satisfies Partial<DataCollectionFields>;

export const NO_EDITS = {
  isEditMode: false,
  editComponents: [],
  editTrials: [],
  originalEditSnapshot: '',
} satisfies Partial<DataCollectionFields>;

export const INITIAL_FIELDS: DataCollectionFields = {
  listItems: [],
  isLoading: false,
  error: null,
  encounterAssignmentId: null,
  encounterServiceId: null,
  patientId: null,
  sessionStatus: null,
  targetInclusion: null,
  listLoadedAtWriteEpoch: null,
  taSettings: 'ready',
  targetCommentsVersion: 0,
  ...NO_OPEN_TARGET,
  ...NO_EDITS,
};
