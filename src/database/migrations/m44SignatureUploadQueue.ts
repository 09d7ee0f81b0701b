import { ensureSignatureUploadQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signature drawings wait on the device until they are uploaded. */
export const m44SignatureUploadQueue: Migration = {
  version: 44,
  run: ensureSignatureUploadQueue,
};
