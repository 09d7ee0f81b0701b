// Another learner takes the place of the one on a learner's screen without closing it, also from a screen that lies over it.
// Guidance that was typed there and not saved would go without a word.
import { confirmDiscardChanges } from '../../../components/page/confirmLeavePage';

const learnersWithUnsavedText = new Set<string>();

/** The result ends it. */
export function holdUnsavedGuidance(patientId: string): () => void {
  learnersWithUnsavedText.add(patientId);
  return () => void learnersWithUnsavedText.delete(patientId);
}

export const askToDropGuidance = (drop: () => void): void =>
  confirmDiscardChanges('Your changes will not be saved.', drop);

/** To be called where another learner is chosen: asks first when something would be lost. */
export function leaveLearner(patientId: string | undefined, leave: () => void): void {
  if (patientId !== undefined && learnersWithUnsavedText.has(patientId)) askToDropGuidance(leave);
  else leave();
}
