import { ensureUtcOffset } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Encounters keep the UTC offset of their place. */
export const m57UtcOffset: Migration = {
  version: 57,
  run: ensureUtcOffset,
  repull: { msemr_encounter: 'kvt_utcoffset' },
};
