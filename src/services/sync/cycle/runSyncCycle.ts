// One full sync: proves whose credentials the device holds, does what is owed, then pushes and pulls. It tells how far
// it is through the phases; the last phase is its verdict, also when the promise is fulfilled.

import { getAccountKey, getConfig } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { reconcileStoredBearer } from '../../auth/credentials/reconcileStoredBearer';
import { rememberCycleSubject } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { forgetOutdatedColumnMaps } from '../pull/writes/columnMaps';
import { rememberVerifiedAccount } from '../push/checkPushIdentity';
import { resetPushFailures } from '../push/refusals/pushFailures';
import { beginSyncActivity } from '../push/syncActivity';
import {
  clearActiveSyncController,
  setActiveSyncController,
  throwIfSyncCancelled,
} from '../status/cancellation';
import { flushConflictOutcomeTelemetry } from '../status/conflictOutcomeTelemetry';
import { flushKeptStaleValueTelemetry } from '../status/keptStaleValueSampler';
import { clearPullRefusal } from './pullRefusal';
import { forgetPushOutage } from './pushOutage';
import { refuseForeignSlot } from './refuseForeignSlot';
import { runOwedWork } from './runOwedWork';
import { runSyncAttempts } from './runSyncAttempts';
import type { SyncCycleContext } from './SyncCycleContext';

const BANNER_RULE = '═'.repeat(42);

const log = logger.child('Sync');

/** Rejects on cancellation, on a refusal, and with the last error when every attempt failed. */
export async function runSyncCycle(): Promise<void> {
  const endActivity = beginSyncActivity();
  const controller = new AbortController();
  const context: SyncCycleContext = {
    accountKey: getAccountKey(),
    signal: controller.signal,
    pushLeftOutage: null,
    endedTransientOnly: false,
  };
  setActiveSyncController(controller);
  clearPullRefusal();
  // They may be another account's.
  resetPushFailures();
  try {
    await verifySlot(context);
    logBanner();
    await syncVerified(context);
  } finally {
    clearActiveSyncController(controller);
    endActivity();
    const wasCutBeforeProof = context.signal.aborted && context.pushLeftOutage !== false;
    if (!context.endedTransientOnly && !wasCutBeforeProof) forgetPushOutage();
  }
}

async function syncVerified(context: SyncCycleContext): Promise<void> {
  try {
    await forgetOutdatedColumnMaps();
    const owedPush = await runOwedWork(context);
    await runSyncAttempts(context, owedPush);
  } finally {
    flushConflictOutcomeTelemetry();
    flushKeptStaleValueTelemetry();
  }
}

/** Ties the cycle to the account's owner: its pushes don't ask again, and a token of anybody else is refused. */
async function verifySlot(context: SyncCycleContext): Promise<void> {
  const { accountKey, signal } = context;
  const verdict = await readSlotIdentity(accountKey, { signal });
  throwIfSyncCancelled(signal);
  await reconcileStoredBearer(verdict, accountKey);
  if (verdict.kind === 'foreign') {
    const mismatch = new SlotIdentityMismatchError(accountKey, verdict.slotIdentity, verdict.canRepoint);
    refuseForeignSlot(mismatch, 'refusing the cycle');
    throw mismatch;
  }
  rememberVerifiedAccount(signal, accountKey);
  if (verdict.kind !== 'match') return;
  context.slot = verdict.slot;
  rememberCycleSubject(signal, verdict.slot);
}

function logBanner(): void {
  for (const line of [BANNER_RULE, `SYNC STARTING — API base: ${getConfig().apiBaseUrl}`, BANNER_RULE]) {
    log.info(line);
  }
}
