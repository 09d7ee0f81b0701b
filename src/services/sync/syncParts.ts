// What the sync engine asks of services that are built on top of it: session, data-collection and account code.
// `startup/connectParts.ts` hands it over.
import type { SqlExecutor } from '../../database/base/types';
import { unconnected } from '../../shared/calls/unconnected';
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

export interface SyncParts {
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
  /**
   * Sends support a copy of the open database, or the bytes instead, with what the server refused. True when the copy was
   * uploaded and support was told; never rejects.
   */
  sendSupportCopy(
    error: Error,
    failedPushes: readonly PushFailureRecord[],
    options: { reason: string; bytes?: Uint8Array },
  ): Promise<boolean>;
  canUploadDatabaseBytes(): boolean;
}

export let syncParts = unconnected<SyncParts>('The sync engine');

export function connectSync(parts: SyncParts): void {
  syncParts = parts;
}
