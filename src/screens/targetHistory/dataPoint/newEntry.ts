/*
 * Builds an observation component numbered after those already there: a count of 3 gives sequence
 * 4.
 */
import { generateId } from '../../../shared/ids';
import type { ObservationComponent } from '../../../shared/scores';

export const newEntry = ({ id }: { readonly id: string }, count: number): ObservationComponent => ({
  id: generateId(),
  observationId: id,
  timestamp: new Date().toISOString(),
  sequence: count + 1,
});
