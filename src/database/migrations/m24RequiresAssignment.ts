import { ensureRequiresAssignment } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Benefits say whether they require an assignment. */
export const m24RequiresAssignment: Migration = {
  version: 24,
  run: ensureRequiresAssignment,
  repull: { kvt_insuranceplanbenefit: 'kvt_requiresassignment' },
};
