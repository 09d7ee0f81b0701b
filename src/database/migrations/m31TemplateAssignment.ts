import { ensureTemplateAssignment } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Templates are assigned by procedure code and payer. */
export const m31TemplateAssignment: Migration = {
  version: 31,
  run: ensureTemplateAssignment,
  repull: { kvt_templateassignment: null, kvt_insuranceplanbenefit: 'kvt_procedurecode_id' },
};
