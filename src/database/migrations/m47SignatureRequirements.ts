import { ensureSignatureRequirements } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Templates say which signatures a note needs. */
export const m47SignatureRequirements: Migration = {
  version: 47,
  run: ensureSignatureRequirements,
  repullIfNotOwed: { kvt_sessionnotetemplate: null },
};
