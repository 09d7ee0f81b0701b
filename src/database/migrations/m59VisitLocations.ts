import { ensureVisitLocations } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Sessions keep where they began and ended, and the way between. */
export const m59VisitLocations: Migration = {
  version: 59,
  run: ensureVisitLocations,
  repull: { kvt_encounterassignment: 'kvt_location_id' },
};
