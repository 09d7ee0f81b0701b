// All that lower parts of the program get from higher ones, on one page. Start-up calls this before anything else runs.
import axios from 'axios';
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
import { refuseForeignAnswers } from '../services/http/refuseForeignAnswers';
import { recordedDataStart } from '../services/sync/backfill/historyBounds';
import { onSyncLanded } from '../services/sync/onSyncLanded';
import {
  loadOwedRepulls,
  oweFullRepull,
  oweFullRepullIfNotOwed,
} from '../services/sync/pull/owed/owedRepulls';
import { notifyDataPointReverted } from '../services/sync/status/syncNotices';
import { connectSync } from '../services/sync/syncParts';
import { syncService } from '../services/sync/syncService';
import { laterCalls } from '../shared/calls/laterCalls';
import { followSystemAppearance } from '../stores/AppearanceSync';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../stores/auth/useEnvPickerStore';
import { useSupportSessionStore } from '../stores/auth/useSupportSessionStore';
import { clearNavCallbacks } from '../stores/navCallbacks';

/** Fetched once the first screen stands, or by the first call. */
export const loadClinicalServices = () => import('./clinicalServices');

/**
 * Stands in for the functions of the clinical bundle, so that they can be handed out below before
 * it is loaded. A static import of that module here would pull it into the first load.
 */
const clinical = laterCalls(loadClinicalServices);
/**
 * The persister is an object within the bundle, so the loader has to pick it out first; calls then
 * go to its own methods. The two below work the same way.
 */
const noteDrafts = laterCalls(async () => (await loadClinicalServices()).sessionNotePersister);
const techniques = laterCalls(async () => (await loadClinicalServices()).InterventionTechniquesService);
const validation = laterCalls(async () => (await loadClinicalServices()).onlineValidationStatusService);

/**
 * Gives each lower part the functions it may call, so that it need not import the higher modules
 * itself. A new dependency of this kind is added to the object of the part that needs it; one from
 * the clinical bundle goes through the later calls above.
 */
export function connectParts(): void {
  // This is the library's shared default instance. One made with `axios.create` has interceptors
  // of its own.
  refuseForeignAnswers(axios);
  connectFlags({
    // The arrow calls the method on its service; passed bare, it would lose its `this`.
    getAccessToken: () => auth0Service.getAccessToken(),
    headersFor: bearerHeaders,
    onSyncLanded,
  });

  // The names on the left are those the database part knows, and may differ from the functions
  // behind them: `readOwedFullRepulls` is `loadOwedRepulls`.
  connectDatabase({
    databaseKeys: databaseKeyService,
    owedRepulls: { oweFullRepull, oweFullRepullIfNotOwed, readOwedFullRepulls: loadOwedRepulls },
    withAccountLifecycle,
    // The service is reached only when the function is called, not while the parts are being
    // connected.
    countUnsyncedWorkInFile: (accountKey) => databaseService.countUnsyncedWorkInFile(accountKey),
  });

  connectQueries({
    // Reads the store at each call, so the answer follows a change of account; a value taken here
    // would stay that of start-up.
    signedInUserId: () => useAuthStore.getState().userId,
    recordedDataStart,
    pushAfterMutation: () => syncService.pushAfterMutation(),
    notifyDataPointChanged: notifyDataPointReverted,
    scoreTargets: clinical.scoreTargets,
    describeStepRuleById: clinical.describeStepRuleById,
    copyPhaseRules: clinical.copyPhaseChangeCriteria,
  });

  // Most of these come from the clinical bundle by way of `clinical`, but `notePulledRows` and
  // `enqueueValidationPolling` belong to objects inside it and go through `techniques` and
  // `validation`. Taking them from `clinical` would look for exports that the bundle doesn't have.
  connectSync({
    settlePulledSessions: clinical.settlePulledSessions,
    notePulledRows: techniques.notePulledRows,
    notePulledSessionData: clinical.notePulledSessionData,
    settlePulledSessionData: clinical.settlePulledSessionData,
    pendingPhaseChangeGoalKeys: clinical.pendingPhaseChangeGoalKeys,
    hasOwedPromptRestart: clinical.hasOwedPromptRestart,
    retryPendingPhaseChanges: clinical.retryPendingPhaseChanges,
    enqueueValidationPolling: validation.enqueue,
    kickSignatureUploads: clinical.kickSignatureUploads,
    drainSignatureUploads: clinical.drainSignatureUploads,
    countQueuedSignatureUploads: clinical.countQueuedSignatureUploads,
    uploadSignatureSvg: clinical.uploadSignatureSvg,
    stampAttestationOccurredOn: clinical.stampAttestationOccurredOn,
    refuseSignatureUpload: clinical.refuseSignatureUpload,
    discardSignature: clinical.discardSignature,
    pollDeviceJobs: () => deviceJobsService.poll(),
    // The third argument of `emailDatabase` is left undefined on purpose of position: `options` is
    // its fourth, so the two lists of arguments don't match and the function can't be passed as it
    // is.
    sendSupportCopy: (error, failedPushes, options) =>
      emailDatabaseService.emailDatabase(error, failedPushes, undefined, options),
    canUploadDatabaseBytes,
  });

  // The stores are handed over whole, not as values read now, so the accounts part can get their
  // current state later. `noteDrafts` and `validation` are also passed as objects, whose methods
  // load the bundle when first called.
  connectAccounts({
    auth: useAuthStore,
    envPicker: useEnvPickerStore,
    supportSession: useSupportSessionStore,
    endSupportSession,
    sessionNotePersister: noteDrafts,
    onlineValidationStatusService: validation,
    needsStopwatchOwnerCheck: clinical.needsStopwatchOwnerCheck,
    claimUntaggedStopwatches: clinical.claimUntaggedStopwatches,
    removeAccountStopwatches: clinical.removeAccountStopwatches,
    clearTimeEditOutcomes: clinical.clearTimeEditOutcomes,
    clearTrackedSeries: clinical.clearTrackedSeries,
    followSystemAppearance,
    clearNavCallbacks,
  });
  installFrozenWriteRefusal();
}
