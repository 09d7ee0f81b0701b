// What the sync engine asks of services that are built on top of it: session, data-collection and account code. Each
// registers its part as its module loads. Until then the defaults leave every row and every queued change as it is.

import type { SqlExecutor } from '../../database/base/types';
import type { PushFailureRecord } from './push/pushTypes';

/** Throws once the connection that the caller works on is closing or gone; to be run right before each write. */
export type BeforeWriteCheck = () => void;

export interface PhaseChangePushOptions {
  signal?: AbortSignal;
  expectSubject?: string;
  beforeWrite?: BeforeWriteCheck;
}

export interface PulledRowIds {
  readonly table: string;
  readonly ids: readonly string[];
  /** The server has deleted them, and they are about to go here. Otherwise they have just been written. */
  readonly isGoing: boolean;
}

export interface SyncCallbacks {
  /** Contact id of the signed-in practitioner. */
  signedInUserId(): string | null;

  /** Follows pulled session rows with the markers of the session that runs on this device; never rejects. */
  settlePulledSessions(
    db: SqlExecutor,
    rows: readonly Record<string, unknown>[],
    trackedSessionId: string | null,
    userId: string | null,
  ): Promise<void>;
  /** Rows of the table were written: caches built from it are out of date. */
  notePulledRows(table: string): void;
  /** To be called for every table: of most rows nothing follows. */
  notePulledSessionData(rows: PulledRowIds): Promise<void>;
  /** The pull is over: does what follows from the data that were noted. Never rejects. */
  settlePulledSessionData(): Promise<void>;

  /** A session note that was written here gave way to another one. */
  tellOfReplacedNotes(): void;

  /** Goal lines of phase changes on their way, as "table|id" in lower case: their rows are not pushed meanwhile. */
  pendingPhaseChangeGoalKeys(): Promise<ReadonlySet<string>>;
  hasOwedPromptRestart(): Promise<boolean>;
  retryPendingPhaseChanges(options: PhaseChangePushOptions): Promise<void>;

  /** Watches the server's verdict on a session. */
  enqueueValidationPolling(assignmentId: string): void;

  kickSignatureUploads(): void;
  drainSignatureUploads(): Promise<void>;
  countQueuedSignatureUploads(): Promise<number>;
  /** Rejects with `SignatureUploadError`. */
  uploadSignatureSvg(attestationId: string, svg: string): Promise<void>;
  stampAttestationOccurredOn(
    attestationId: string,
    occurredOn: string,
    beforeWrite?: BeforeWriteCheck,
  ): Promise<void>;
  refuseSignatureUpload(attestationId: string, code: string, beforeWrite?: BeforeWriteCheck): Promise<void>;
  discardSignature(attestationId: string, beforeWrite?: BeforeWriteCheck): Promise<void>;

  /** Asks for the jobs that the organisation has for this device. */
  pollDeviceJobs(): Promise<void>;
  /** Sends support a copy of the open database, with what the server refused. */
  /** True when the copy was uploaded and support was told; never rejects. */
  sendSupportCopy(
    error: Error,
    failedPushes: readonly PushFailureRecord[],
    options: { reason: string; /** Sent instead of the files. */ bytes?: Uint8Array },
  ): Promise<boolean>;
  canUploadDatabaseBytes(): boolean;
}

/** A change whose next step needs a service that is not there fails, and so stays queued. */
const unavailable = (name: keyof SyncCallbacks) => async (): Promise<never> => {
  throw new Error(`The sync engine has no "${name}" registered`);
};

export const syncCallbacks: SyncCallbacks = {
  signedInUserId: () => null,
  settlePulledSessions: async () => undefined,
  notePulledRows: () => undefined,
  notePulledSessionData: async () => undefined,
  settlePulledSessionData: async () => undefined,
  tellOfReplacedNotes: () => undefined,
  pendingPhaseChangeGoalKeys: async () => new Set(),
  hasOwedPromptRestart: async () => false,
  retryPendingPhaseChanges: async () => undefined,
  enqueueValidationPolling: () => undefined,
  kickSignatureUploads: () => undefined,
  drainSignatureUploads: async () => undefined,
  countQueuedSignatureUploads: async () => 0,
  uploadSignatureSvg: unavailable('uploadSignatureSvg'),
  stampAttestationOccurredOn: unavailable('stampAttestationOccurredOn'),
  refuseSignatureUpload: unavailable('refuseSignatureUpload'),
  discardSignature: unavailable('discardSignature'),
  pollDeviceJobs: async () => undefined,
  sendSupportCopy: unavailable('sendSupportCopy'),
  canUploadDatabaseBytes: () => false,
};

export function registerSyncCallbacks(callbacks: Partial<SyncCallbacks>): void {
  Object.assign(syncCallbacks, callbacks);
}
