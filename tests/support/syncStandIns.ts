// What the sync engine of a test gets in place of session and account services: no signature waits, nothing follows from a
// pull. A test that is about one of them connects it: `connectSync({ ...syncStandIns, settlePulledSessionData })`.
import type { SyncParts } from '../../src/services/sync/syncParts';

const notThere = async (): Promise<never> => {
  throw new Error('This test has not connected the service that is asked for');
};

export const syncStandIns: SyncParts = {
  settlePulledSessions: async () => undefined,
  notePulledRows: () => undefined,
  notePulledSessionData: async () => undefined,
  settlePulledSessionData: async () => undefined,
  pendingPhaseChangeGoalKeys: async () => new Set(),
  hasOwedPromptRestart: async () => false,
  retryPendingPhaseChanges: async () => undefined,
  enqueueValidationPolling: () => undefined,
  kickSignatureUploads: () => undefined,
  drainSignatureUploads: async () => undefined,
  countQueuedSignatureUploads: async () => 0,
  uploadSignatureSvg: notThere,
  stampAttestationOccurredOn: notThere,
  refuseSignatureUpload: notThere,
  discardSignature: notThere,
  pollDeviceJobs: async () => undefined,
  sendSupportCopy: notThere,
  canUploadDatabaseBytes: () => false,
};
