// A session whose validation ended in an error may be sent back to validation, but not with every look at it.
import { steadyNow } from '../../../shared/time/steadyClock';

/** The server may have had a bad evening. Where the app is never closed, the session could not be submitted any more. */
const REARM_AGAIN_MS = 60 * 60_000;

/** By session, when it was sent back last, as `steadyNow` tells it. */
const rearmedAt = new Map<string, number>();

export const mayRearmValidation = (
  sessionId: string,
  assignmentStatus: string | null | undefined,
  isOwner: boolean,
): boolean =>
  assignmentStatus === 'ReadytoSubmit' &&
  isOwner &&
  steadyNow() >= (rearmedAt.get(sessionId) ?? Number.NEGATIVE_INFINITY) + REARM_AGAIN_MS;

export function markValidationRearmed(sessionId: string): void {
  rearmedAt.set(sessionId, steadyNow());
}

export function clearValidationRearmed(sessionId: string): void {
  rearmedAt.delete(sessionId);
}

export function resetValidationRearms(): void {
  rearmedAt.clear();
}
