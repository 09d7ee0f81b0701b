// All that lower parts of the program get from higher ones, on one page. Start-up calls this before anything else runs.
import { connectDatabase } from '../database/base/databaseParts';
import { databaseService } from '../database/databaseService';
import { connectFlags } from '../ground/flags/serverFeatureFlagService';
import { connectQueries } from '../queries/queryParts';
import { endSupportSession } from '../screens/shell/support/useSupportSessionExit';
import { withAccountLifecycle } from '../services/accounts/accountLifecycle';
import { connectAccounts } from '../services/accounts/accountParts';
import { deviceJobsService } from '../services/accounts/deviceJobs/deviceJobsService';
import { installFrozenWriteRefusal } from '../services/accounts/installFrozenWriteRefusal';
import { emailDatabaseService } from '../services/accounts/supportCopies/emailDatabaseService';
import { canUploadDatabaseBytes } from '../services/accounts/supportCopies/supportDbUpload';
import { bearerHeaders } from '../services/auth/credentials/bearerHeaders';
import { databaseKeyService } from '../services/auth/keys/databaseKeyService';
import { auth0Service } from '../services/auth/provider/auth0Service';
import { sessionNotePersister } from '../services/notes/drafts/SessionNotePersister';
import { InterventionTechniquesService } from '../services/notes/InterventionTechniquesService';
import { tellOfReplacedNotes } from '../services/notes/tellOfReplacedNotes';
import { scoreTargets } from '../services/observations/scoreTargets';
import { clearTimeEditOutcomes } from '../services/sessions/editing/TimeEditOutcomes';
import {
  notePulledSessionData,
  settlePulledSessionData,
} from '../services/sessions/pulled/settlePulledSessionData';
import { settlePulledSessions } from '../services/sessions/pulled/settlePulledSessions';
import { clearTrackedSeries } from '../services/sessions/series/SeriesGenerationTracker';
import {
  claimUntaggedStopwatches,
  needsStopwatchOwnerCheck,
  removeAccountStopwatches,
} from '../services/sessions/stopwatchStorage';
import { onlineValidationStatusService } from '../services/sessions/validation/OnlineValidationStatusService';
import { drainSignatureUploads, kickSignatureUploads } from '../services/signing/drainSignatureUploads';
import {
  countQueuedSignatureUploads,
  discardSignature,
  refuseSignatureUpload,
  stampAttestationOccurredOn,
} from '../services/signing/signatureUploadQueue';
import { uploadSignatureSvg } from '../services/signing/uploadSignatureSvg';
import { onSyncLanded } from '../services/sync/onSyncLanded';
import {
  loadOwedRepulls,
  oweFullRepull,
  oweFullRepullIfNotOwed,
} from '../services/sync/pull/owed/owedRepulls';
import { notifyDataPointReverted } from '../services/sync/status/syncNotices';
import { connectSync } from '../services/sync/syncParts';
import { syncService } from '../services/sync/syncService';
import {
  hasOwedPromptRestart,
  pendingPhaseChangeGoalKeys,
} from '../services/targets/phases/pendingPhaseChanges';
import { retryPendingPhaseChanges } from '../services/targets/phases/phaseChangePush';
import { copyPhaseChangeCriteria } from '../services/targets/phases/phaseRuleStorage';
import { describeStepRuleById } from '../services/targets/steps/stepRuleStorage';
import { followSystemAppearance } from '../stores/AppearanceSync';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../stores/auth/useSupportSessionStore';
import { clearNavCallbacks } from '../stores/navCallbacks';

export function connectParts(): void {
  connectFlags({
    getAccessToken: () => auth0Service.getAccessToken(),
    headersFor: bearerHeaders,
    onSyncLanded,
  });

  connectDatabase({
    databaseKeys: databaseKeyService,
    owedRepulls: { oweFullRepull, oweFullRepullIfNotOwed, readOwedFullRepulls: loadOwedRepulls },
    withAccountLifecycle,
    countUnsyncedWorkInFile: (accountKey) => databaseService.countUnsyncedWorkInFile(accountKey),
  });

  connectQueries({
    signedInUserId: () => useAuthStore.getState().userId,
    pushAfterMutation: (options) => syncService.pushAfterMutation(options),
    notifyDataPointChanged: notifyDataPointReverted,
    scoreTargets,
    describeStepRuleById,
    copyPhaseRules: copyPhaseChangeCriteria,
  });

  connectSync({
    settlePulledSessions,
    notePulledRows: InterventionTechniquesService.notePulledRows,
    notePulledSessionData,
    settlePulledSessionData,
    tellOfReplacedNotes: () => void tellOfReplacedNotes(),
    pendingPhaseChangeGoalKeys,
    hasOwedPromptRestart,
    retryPendingPhaseChanges,
    enqueueValidationPolling: (id) => onlineValidationStatusService.enqueue(id),
    kickSignatureUploads,
    drainSignatureUploads,
    countQueuedSignatureUploads,
    uploadSignatureSvg,
    stampAttestationOccurredOn,
    refuseSignatureUpload,
    discardSignature,
    pollDeviceJobs: () => deviceJobsService.poll(),
    sendSupportCopy: (error, failedPushes, options) =>
      emailDatabaseService.emailDatabase(error, failedPushes, undefined, options),
    canUploadDatabaseBytes,
  });

  connectAccounts({
    auth: useAuthStore,
    envPicker: useEnvPickerStore,
    supportSession: useSupportSessionStore,
    endSupportSession,
    sessionNotePersister,
    onlineValidationStatusService,
    needsStopwatchOwnerCheck,
    claimUntaggedStopwatches,
    removeAccountStopwatches,
    clearTimeEditOutcomes,
    clearTrackedSeries,
    followSystemAppearance,
    clearNavCallbacks,
  });
  installFrozenWriteRefusal();
}
