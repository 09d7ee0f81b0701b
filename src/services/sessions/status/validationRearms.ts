// A session whose validation ended in an error may be sent back to validation once in a run of the app.
const rearmed = new Set<string>();

export const mayRearmValidation = (
  sessionId: string,
  assignmentStatus: string | null | undefined,
  isOwner: boolean,
): boolean => assignmentStatus === 'ReadytoSubmit' && isOwner && !rearmed.has(sessionId);

export function markValidationRearmed(sessionId: string): void {
  rearmed.add(sessionId);
}

export function clearValidationRearmed(sessionId: string): void {
  rearmed.delete(sessionId);
}

export function resetValidationRearms(): void {
  rearmed.clear();
}
