// Gives the signatures of a submitted session a short while to reach the organisation, so that the clinician can be told. What
// isn't there by then goes on in the background.
import { isConnectionGenerationStale } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { pushSessionQueue } from '../../../services/sessions/submit/pushSessionQueue';
import { drainSignatureUploads } from '../../../services/signing/drainSignatureUploads';
import { watchSignatureDelivery } from '../../../services/signing/SignatureDeliveryNotices';
import {
  type SignatureDeliveryState,
  signatureDeliveryState,
} from '../../../services/signing/signatureRecords';
import { syncService } from '../../../services/sync/syncService';

const BUDGET_MS = 15_000;
const PUSH_CAP_MS = 12_000;
/** Kept for reading how far the signatures got. */
const READ_RESERVE_MS = 500;

/** `label`: the session's date as the user sees it, for the notice that may follow. */
export async function deliverSignatures(
  sessionId: string,
  attestationIds: readonly string[],
  label: string | null,
): Promise<SignatureDeliveryState> {
  if (attestationIds.length === 0) return 'delivered';
  const deadline = Date.now() + BUDGET_MS;
  const timeLeft = () => deadline - Date.now();
  const generation = databaseService.connectionGeneration;
  const isClosed = () => isConnectionGenerationStale(generation);

  await pushSessionQueue(sessionId, generation, { withNoteRows: true, capMs: PUSH_CAP_MS });
  if (!isClosed() && !syncService.paused) {
    await resolveWithinBudget(drainSignatureUploads(), timeLeft() - READ_RESERVE_MS, undefined);
  }
  if (isClosed()) return 'pending';
  const state = await resolveWithinBudget(signatureDeliveryState(attestationIds), timeLeft(), 'pending');
  if (isClosed()) return 'pending';
  if (state !== 'delivered') syncService.pushAfterMutation();
  if (state === 'pending') watchSignatureDelivery(attestationIds, generation, label);
  return state;
}

/** The promise's value; the fallback when it rejects, or isn't there in time. */
async function resolveWithinBudget<T>(promise: Promise<T>, budgetMs: number, fallback: T): Promise<T> {
  const value = promise.catch(() => fallback);
  if (budgetMs <= 0) return fallback;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<T>((resolve) => {
    timer = setTimeout(resolve, budgetMs, fallback);
  });
  try {
    return await Promise.race([value, limit]);
  } finally {
    clearTimeout(timer);
  }
}
