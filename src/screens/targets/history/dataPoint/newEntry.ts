/*
 * Makes an entry without a value, stamped with the present time; count 0 gives sequence 1.
 */
import { generateId } from '../../../../ground/ids/ids';
import type { ObservationComponent } from '../../../../services/observations/scores';

export const newEntry = ({ id }: { readonly id: string }, count: number): ObservationComponent => ({
  id: generateId(),
  observationId: id,
  timestamp: new Date().toISOString(),
  sequence: count + 1,
});
