// Before accounts had databases of their own, the browser kept one. What it still holds of unsent work goes to the server
// at the start of a cycle, as far as it provably still fits; the rest stays in the copy for support.

import type { OldCopyHandle } from '../../../../database/custody/oldCopySession';
import { databaseService } from '../../../../database/databaseService';
import { PLAIN_DB_KEY } from '../../../../database/files/slotKeys';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { settleWithin } from '../../../../shared/time/waiting';
import { supportSessionId } from '../../../accounts/records/supportSession';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { OldCopyPass } from './OldCopyPass';
import { readOldCopyRecords } from './oldCopyRecords';
import {
  isOldCopySettled,
  noteUnopenable,
  readOldCopyState,
  storeOldCopyState,
  wasUnopenable,
} from './oldCopyState';
import { pushOldCopyQueue } from './pushOldCopyQueue';
import { pushOldCopySignatures } from './pushOldCopySignatures';

const LOCK = 'brevan-vima.old-copy-push';
/** How long a cycle waits. The push itself goes on. */
const WAIT_MS = 90_000;
const PASS_MS = 60_000;

const log = logger.child('OldCopyPush');
let isRunning = false;

/** Rejects only when the sync is cancelled or the credential slot holds another identity. */
export async function runOldCopyPush(signal: AbortSignal): Promise<void> {
  const failures: unknown[] = [];
  const push = pushOldCopies(signal).catch((error) => {
    if (error instanceof SyncCancelledError || error instanceof SlotIdentityMismatchError) {
      failures.push(error);
      return;
    }
    log.note('[sync] an old copy push failed: the copy stays, and the next cycle tries again', error);
  });
  await settleWithin(push, WAIT_MS);
  if (failures.length > 0) throw failures[0];
}

async function pushOldCopies(signal: AbortSignal): Promise<void> {
  if (supportSessionId()) return;
  const generation = databaseService.connectionGeneration;
  const deadline = Date.now() + PASS_MS;
  await inOneWindow(async () => {
    if (wasUnopenable(PLAIN_DB_KEY) || (await isOldCopySettled(PLAIN_DB_KEY))) return;
    const copy = await databaseService.openLegacySlotForOldCopyPush().catch(() => null);
    if (copy === 'absent' || copy === null) {
      noteUnopenable(PLAIN_DB_KEY);
      if (copy === null) {
        log.info(
          '[sync] an old copy could not be opened (no key, a key that does not open it, or a timeout): it stays set aside',
        );
      }
      return;
    }
    try {
      await runPass(copy, signal, generation, deadline);
    } finally {
      closeQuietly(copy);
    }
  });
}

async function runPass(
  copy: OldCopyHandle,
  signal: AbortSignal,
  generation: number,
  deadline: number,
): Promise<void> {
  const pass = new OldCopyPass(copy, await readOldCopyRecords(copy), signal, generation, deadline);
  const queueHasMore = await pushOldCopyQueue(pass);
  const signaturesHaveMore = await pushOldCopySignatures(pass, queueHasMore);
  const settled = !queueHasMore && !signaturesHaveMore;

  const { sent: _sent, signaturesSent: _signaturesSent, ...held } = pass.tally;
  const heldNow = JSON.stringify(held);
  const before = await readOldCopyState(copy.id);
  const holdsSomething = held.held + held.signaturesHeld > 0;
  if (settled && holdsSomething && heldNow !== before.heldNow) {
    log.warn(
      '[sync] an old copy keeps rows for support: conflicting or unverifiable, and not sent',
      pass.tally,
    );
  } else {
    log.info('[sync] old copy push pass', pass.tally);
  }
  await storeOldCopyState(copy.id, { settled, heldNow: settled ? heldNow : before.heldNow });
}

/** Skipped while another window, or this one, is at it. */
async function inOneWindow(work: () => Promise<void>): Promise<void> {
  const locks = (globalThis.navigator as Partial<Navigator> | undefined)?.locks;
  if (locks) {
    await locks.request(LOCK, { ifAvailable: true }, async (lock) => {
      if (lock) await work();
    });
    return;
  }
  if (isRunning) return;
  isRunning = true;
  try {
    await work();
  } finally {
    isRunning = false;
  }
}

function closeQuietly(copy: OldCopyHandle): void {
  try {
    copy.close();
  } catch {
    // Everything worth keeping is stored already.
  }
}
