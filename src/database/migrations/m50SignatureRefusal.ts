import { ensureSignatureUploadQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signature uploads remember why the server refused them. */
export const m50SignatureRefusal: Migration = {
  version: 50,
  run: ensureSignatureUploadQueue,
};
