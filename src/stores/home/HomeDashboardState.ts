// What the home dashboard's store holds and what it can do. A list that is switched off is told from one that was read and
// found empty by its own marker; wherever rows are counted or shown, the markers are empty lists.
import type { SessionNames } from '../../queries/sessions/sessionNames';
import type { AbcReviewQueueItem } from '../../services/behaviors/abcReviewItems';
import type { Session } from '../../services/sessions/list/Session';
import type { SignatureRequest } from '../../services/signing/supervisorSignatureService';

/**
 * A submitted note that waits for a signature, with what this device knows of it. The names are null when the session's
 * learner is not on this device.
 */
export interface SignatureQueueRow extends SignatureRequest, SessionNames {
  /** Only of a note to co-sign. */
  readonly supervisorId?: string;
  /** Why the last signature given on this device was not accepted. */
  readonly refusalCode: string | null;
}

export type SignatureQueue = readonly SignatureQueueRow[];
export type AbcReviewQueue = readonly AbcReviewQueueItem[];

export const ABC_REVIEW_HIDDEN: AbcReviewQueue = [];
export const SUPERVISOR_QUEUE_OFF: SignatureQueue = [];
export const CAREGIVER_QUEUE_OFF: SignatureQueue = [];

/** A list is null until it was read. One that can't be read again stays, and is marked unreadable. */
export interface HomeDashboardFields {
  /** The practitioner's own, from 30 days ago to the end of today. */
  readonly sessions: readonly Session[] | null;
  readonly unreadable: boolean;
  /** Behaviours with new ABC observations. */
  readonly abcReview: AbcReviewQueue | null;
  /** Notes that the signed-in supervisor has to co-sign. */
  readonly supervisorSignatures: SignatureQueue | null;
  readonly supervisorSignaturesUnreadable: boolean;
  readonly caregiverSignatures: SignatureQueue | null;
  readonly caregiverSignaturesUnreadable: boolean;
  /** The server can't tell for the moment. */
  readonly caregiverSignaturesUnavailable: boolean;
  /** Milliseconds since the epoch. */
  readonly caregiverSignaturesReadAt: number | null;
}

export interface HomeDashboardActions {
  /** Reads every list anew. Never rejects. */
  load(): Promise<void>;
  /** After a sync: a load when anything was written since the last one, else only what the server keeps. */
  followSync(): Promise<void>;
  /** After anything was done with a session, or was decided about it: reads the sessions again when they may differ. */
  followSessions(): Promise<void>;
  /** To be called when the session's note was signed, or waits no longer. */
  removeSupervisorSignature(sessionId: string): void;
  removeCaregiverSignature(sessionId: string): void;
  /** Until the returned function is called, an unavailable caregiver queue is asked for again. */
  holdCaregiverRetries(): () => void;
  reset(): void;
}

export type HomeDashboardState = HomeDashboardFields & HomeDashboardActions;

export const BLANK_HOME_DASHBOARD: HomeDashboardFields = {
  sessions: null,
  unreadable: false,
  abcReview: null,
  supervisorSignatures: null,
  supervisorSignaturesUnreadable: false,
  caregiverSignatures: null,
  caregiverSignaturesUnreadable: false,
  caregiverSignaturesUnavailable: false,
  caregiverSignaturesReadAt: null,
};
