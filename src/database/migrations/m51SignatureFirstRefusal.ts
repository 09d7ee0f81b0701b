import { ensureSignatureUploadQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signature uploads remember when they were first refused. */
export const m51SignatureFirstRefusal: Migration = {
  version: 51,
  run: ensureSignatureUploadQueue,
};
