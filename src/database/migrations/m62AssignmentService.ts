import { ensureAssignmentService } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Templates are assigned by service as well. */
export const m62AssignmentService: Migration = {
  version: 62,
  run: ensureAssignmentService,
  repullIfNotOwed: { kvt_templateassignment: null },
};
