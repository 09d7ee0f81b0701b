import { ensureObservationSessionCodeIndex } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Looking up a session's observations by code becomes fast. */
export const m06ObservationIndex: Migration = {
  version: 6,
  run: ensureObservationSessionCodeIndex,
};
