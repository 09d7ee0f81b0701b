// Notices when a target's rules may be met: a session ended, data of an ended session changed, or rules were saved. It
// waits until the changes pause and then has all of their targets evaluated, one batch after another.
import { isConnectionGenerationStale } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { onDataChange } from '../../database/queue/observationChangeFeed';
import { isPhaseProgressionEnabled } from '../../ground/flags/combinedFlags';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import { laterCalls } from '../../shared/calls/laterCalls';
import type { TriggerBatch } from './evaluateChangedTargets';
import { onSessionEnded } from './sessionEnded';

export const PHASE_PROGRESSION_DEBOUNCE_MS = 2_000;

const evaluation = laterCalls(() => import('./evaluateChangedTargets'));
const evaluationsInTurn = createSerialQueue();
let openBatch: TriggerBatch | null = null;
let debounce: ReturnType<typeof setTimeout> | undefined;

/** Gives the function that stops them. */
export function startPhaseProgressionTriggers(): () => void {
  const stopChanges = onDataChange((event) => {
    if (isPhaseProgressionEnabled()) batchOf(databaseService.connectionGeneration).changes.push(event);
  });
  const stopSessionEnds = onSessionEnded(phaseProgressionSessionEnded);
  return () => {
    stopChanges();
    stopSessionEnds();
    clearTimeout(debounce);
    openBatch = null;
  };
}

/** To be told of every attempt to end a session, with the connection generation under which it began. */
export function phaseProgressionSessionEnded(sessionId: string, generation: number): void {
  if (!isPhaseProgressionEnabled() || isConnectionGenerationStale(generation)) return;
  batchOf(generation).targets.push(evaluation.readSessionTargets(sessionId));
}

/** What another connection's batch held is dropped. Every addition restarts the wait. */
function batchOf(generation: number): TriggerBatch {
  if (openBatch?.generation !== generation) openBatch = { generation, changes: [], targets: [] };
  clearTimeout(debounce);
  debounce = setTimeout(closeBatch, PHASE_PROGRESSION_DEBOUNCE_MS);
  return openBatch;
}

function closeBatch(): void {
  const batch = openBatch;
  openBatch = null;
  if (batch) void evaluationsInTurn(() => evaluation.evaluateChangedTargets(batch));
}
