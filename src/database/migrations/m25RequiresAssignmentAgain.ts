import type { Migration } from './Migration';

/** Databases whose re-pull of the benefits had not brought the column fetch them once more. */
export const m25RequiresAssignmentAgain: Migration = {
  version: 25,
  repull: { kvt_insuranceplanbenefit: 'kvt_requiresassignment' },
};
