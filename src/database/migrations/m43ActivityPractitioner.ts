import { ensureActivityPractitioner } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Planned activities name their practitioner. */
export const m43ActivityPractitioner: Migration = {
  version: 43,
  run: ensureActivityPractitioner,
  repull: { msemr_careplanactivity: 'kvtemr_practitioner_id' },
};
