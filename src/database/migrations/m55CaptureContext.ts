import { ensureCaptureContext } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signatures keep where and on what they were captured, on this device only. */
export const m55CaptureContext: Migration = {
  version: 55,
  run: ensureCaptureContext,
};
