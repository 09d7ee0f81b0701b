// What the sessions store holds and what it can do. Screens read the fields and call the actions; the actions live in the
// files beside this one.
import type { ShownDetails } from '../../services/sessions/editing/editEncounterService';
import type { ListedSession, Session } from '../../services/sessions/list/Session';
import type { SessionFilters } from '../../services/sessions/list/sessionPassesFilters';
import type { SessionsViewMode } from '../../services/sessions/list/sessionPeriods';
import type { StartLocationCallbacks } from '../../services/sessions/start/captureStartLocation';
import type { DriveTimeRouteInput } from '../../shared/sessions/driveTime';
import type { SessionStatus } from '../../shared/sessions/sessionStatusTypes';

export type { ListedSession, Session, SessionFilters, SessionsViewMode };

export type SessionsMonthBody = 'list' | 'grid';

export interface ListedStudent {
  /** The learner's id, or the name of one without an id. */
  readonly id: string;
  readonly name: string;
}

export type RequestedStatus = 'canceled' | 'scheduled';

export interface SessionsFields {
  /** Those of the shown period that pass the filters, and the pinned one. */
  sessions: Session[];
  /** Runs on this device. */
  inProgressSession: Session | null;
  /** Sessions of other periods that screens show, by id. Actions change them as they change those of the list. */
  unlistedSessions: Readonly<Record<string, Session>>;
  /** Stays in `sessions` whatever the filters say: the one that a screen shows. */
  pinnedSessionId: string | null;
  /** Cancellations and their undoing that the server did not keep, by session. */
  rejectedStatusChanges: Readonly<Record<string, RequestedStatus>>;
  /** Own sessions of the last 30 days that can't be shown, because data of their learner are missing. */
  unsyncedSessionCount: number;
  /** The notice's one automatic sync was used. */
  unsyncedAutoSyncSpent: boolean;
  /** A completed sync did not bring the missing data. */
  unsyncedStillHidden: boolean;
  isLoading: boolean;
  /** Why nothing is shown. */
  error: string | null;
  availableServices: string[];
  availableLocations: string[];
  availableStudents: ListedStudent[];
  filters: SessionFilters;
  /** The filters leave sessions of the shown period out. */
  areSessionsFilteredOut: boolean;
  monthBody: SessionsMonthBody;
  /** The view to return to after one that was asked for by navigation. */
  viewModeToRestore: SessionsViewMode | null;
}

export interface ReloadOptions {
  /** Also while the open account is being switched. */
  readonly force?: boolean;
}

// --- Actions --------------------------------------------------------------------------------------

export interface SessionListActions {
  /** Never rejects: a failure stands in `error`. */
  loadSessions(options?: ReloadOptions): Promise<void>;
  getSessionById(id: string): Session | null;
  /** Reads the session anew; null when it can't be shown. */
  fetchSessionById(id: string): Promise<Session | null>;
  /** Reads a session that the list lacks, for a screen that shows it. False when it can't be read. */
  readUnlistedSession(id: string, isShown: () => boolean): Promise<boolean>;
  forgetUnlistedSession(id: string): void;
  /** Rejects when the read fails. */
  fetchSessionsForPatient(patientId: string, date: Date, viewMode: SessionsViewMode): Promise<Session[]>;
  loadInProgressSession(options?: ReloadOptions): Promise<void>;
  setPinnedSessionId(id: string | null): void;
  /** To be called when something beside the store has written the times of a session. Never rejects. */
  showStoredTimes(id: string): Promise<void>;
  /** To be called when a note was saved. */
  setSessionNarrative(id: string, text: string, json?: string): void;
  /** The one automatic sync of the notice about hidden sessions. */
  autoSyncUnsyncedNotice(): void;
  /** The tabs stay up, without sessions, while another account is opened. */
  awaitOtherAccount(): void;
  reset(): void;
}

export interface SessionViewActions {
  setDate(date: Date): Promise<void>;
  goToNextPeriod(): Promise<void>;
  goToPreviousPeriod(): Promise<void>;
  goToToday(): Promise<void>;
  setViewMode(viewMode: SessionsViewMode): Promise<void>;
  setMonthBody(body: SessionsMonthBody): Promise<void>;
  /** To be called when the calendar appears, with the view that navigation asks for. */
  hydrateViewMode(requested?: SessionsViewMode): Promise<void>;
  /** Shows a view without making it the user's choice. Loads nothing. */
  showViewModeOnce(viewMode: SessionsViewMode): void;
  endTemporaryViewMode(): Promise<void>;
  /** For callers outside this program. */
  setStatusFilter(statuses: readonly SessionStatus[]): Promise<void>;
  /** For callers outside this program. */
  setLocationFilter(locations: readonly string[]): Promise<void>;
  /** For callers outside this program. */
  setServiceFilter(services: readonly string[]): Promise<void>;
  setAllFilters(
    statuses: readonly SessionStatus[],
    locations: readonly string[],
    services: readonly string[],
    students: readonly string[],
  ): Promise<void>;
  /** For callers outside this program. */
  clearAllFilters(): Promise<void>;
  /** How many choices the filters hold. */
  filtersCount(): number;
}

export interface StartSessionResult {
  readonly started: boolean;
  /** The place of the start follows. */
  readonly capturesStartLocation: boolean;
  readonly failure?: 'database-not-ready' | 'write-failed';
}

export interface EndSessionOptions {
  readonly keepScheduledEnd?: boolean;
  readonly earlyEndAtIso?: string;
  onEndGpsCaptureFailed?(): void;
}

/** What the scheduling form saves. */
export interface SessionForm {
  readonly date: Date;
  /** Only the hours and minutes count, as in `endTime`. An end that isn't after the start is on the next day. */
  readonly startTime: Date;
  readonly endTime: Date;
  readonly practitionerId?: string;
  readonly isTelecare?: boolean;
  /** The planned activity of the service. */
  readonly serviceId?: string;
  readonly locationId?: string;
  readonly driveTimeRoute?: DriveTimeRouteInput;
  /** What the form of a stored session was filled from: only what differs from it is written. */
  readonly shown?: ShownDetails;
}

export interface SessionChangeActions {
  /** Never rejects. `pressedAt` is for a start that waited for the end of another session. */
  startSession(id: string, callbacks?: StartLocationCallbacks, pressedAt?: Date): Promise<StartSessionResult>;
  /** Never rejects. Calls for a session that is ending share that end. */
  endSession(id: string, options?: EndSessionOptions): Promise<void>;
  /** False when the account takes no changes, of which the user is told. */
  cancelSession(id: string, reason: string): boolean;
  /** Undoes a cancellation. */
  rescheduleSession(id: string): void;
  markReadyToSubmit(id: string): void;
  /** After a correction: a declined session is validated anew, as its reason may be gone. Others stay as they are. */
  handInAgain(id: string): void;
  /** Rejects with the reason when the session was not submitted. */
  submitSession(id: string, isOnline?: boolean): Promise<void>;
  /** Gives the new session's id. Rejects when nothing was saved, as `updateSession`. */
  createSession(form: SessionForm): Promise<string>;
  updateSession(id: string, form: SessionForm): Promise<void>;
  /** Derives the status anew, and asks the server where only it can tell. */
  refreshSessionStatus(id: string): Promise<void>;
  clearRejectedStatusChange(id: string): void;
  /** Whatever the session details screen stored for the session; null when nothing. */
  getSessionActivityThresholdSnapshot(id: string): unknown;
  setSessionActivityThresholdSnapshot(id: string, snapshot: unknown): void;
  /** For callers outside this program. */
  clearSessionActivityThresholdSnapshot(id: string): void;
}

export interface SessionsState
  extends SessionsFields,
    SessionListActions,
    SessionViewActions,
    SessionChangeActions {}

/** The store as its actions see it. */
export interface SessionsStore {
  getState(): SessionsState;
  setState(patch: Partial<SessionsState>): void;
}

export function initialSessionsFields(): SessionsFields {
  return {
    sessions: [],
    inProgressSession: null,
    unlistedSessions: {},
    pinnedSessionId: null,
    rejectedStatusChanges: {},
    unsyncedSessionCount: 0,
    unsyncedAutoSyncSpent: false,
    unsyncedStillHidden: false,
    isLoading: false,
    error: null,
    availableServices: [],
    availableLocations: [],
    availableStudents: [],
    filters: {
      date: new Date(),
      viewMode: 'week',
      statusFilter: [],
      locationFilter: [],
      serviceFilter: [],
      studentFilter: [],
    },
    areSessionsFilteredOut: false,
    monthBody: 'grid',
    viewModeToRestore: null,
  };
}
