import { ensureConflictQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Resolved sync conflicts wait on the device until they are uploaded. */
export const m54ConflictQueue: Migration = {
  version: 54,
  run: ensureConflictQueue,
};
