// Other work that queued changes wait for: phase changes that travel by themselves, and signed notes that the server has
// yet to keep. A push first tries to finish that work; a push of chosen rows only asks what it holds.

import type { PendingChange } from '../../../database/base/types';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { cycleVerifiedSubject } from '../../auth/identity/cycleSubject';
import { type BeforeWriteCheck, syncParts } from '../syncParts';
import { checkPushIdentity } from './checkPushIdentity';
import { isHeldBack } from './rows/heldBackColumns';
import { sendOwedSessionNoteVersions } from './signatures/sendOwedSessionNoteVersions';
import { sessionNoteVersionHeldWrites } from './signatures/sessionNoteVersionQueue';

export type HoldTest = (change: PendingChange) => boolean;

interface HoldOptions {
  signal: AbortSignal;
  generation: number;
  /** Fails once the push's connection is closing or gone. */
  checkGeneration: BeforeWriteCheck;
}

/** Whether something else than the push itself holds a change back. */
export async function readPushHolds(options: HoldOptions, sends: boolean): Promise<HoldTest> {
  const waitsForPhaseChange = await phaseChangeHolds(options, sends);
  const waitsForNoteVersion = await noteVersionHolds(options, sends);
  return (change) => waitsForPhaseChange(change) || waitsForNoteVersion(change) || isHeldBack(change);
}

/** Sends the note versions that these sessions owe. */
export async function sendNoteVersionsFor(
  assignmentIds: readonly string[],
  generation: number,
): Promise<void> {
  const { signal } = new AbortController();
  for (const only of assignmentIds) {
    await sendOwedSessionNoteVersions({ only, generation, beforeSend: () => verifiedSubject(signal) });
  }
}

async function phaseChangeHolds({ signal, checkGeneration }: HoldOptions, sends: boolean): Promise<HoldTest> {
  if (!featureFlagService.isEnabled('enableBrevanPush')) return () => false;
  let held = await syncParts.pendingPhaseChangeGoalKeys();
  if (sends && (held.size > 0 || (await syncParts.hasOwedPromptRestart()))) {
    const expectSubject = await verifiedSubject(signal);
    await syncParts.retryPendingPhaseChanges({ signal, expectSubject, beforeWrite: checkGeneration });
    checkGeneration();
    held = await syncParts.pendingPhaseChangeGoalKeys();
  }
  if (held.size === 0) return () => false;
  return ({ tableName, recordId }) => held.has(`${tableName}|${recordId}`.toLowerCase());
}

async function noteVersionHolds(
  { signal, generation, checkGeneration }: HoldOptions,
  sends: boolean,
): Promise<HoldTest> {
  if (sends) {
    await sendOwedSessionNoteVersions({ generation, beforeSend: () => verifiedSubject(signal) });
    checkGeneration();
  }
  return sessionNoteVersionHeldWrites();
}

async function verifiedSubject(signal: AbortSignal): Promise<string | undefined> {
  await checkPushIdentity(signal);
  return cycleVerifiedSubject(signal);
}
