import { ensureSnapshotTemplate } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signed notes name the template and revision that they were written with. */
export const m34SnapshotTemplate: Migration = {
  version: 34,
  run: ensureSnapshotTemplate,
};
