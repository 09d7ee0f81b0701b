import type { Migration } from './Migration';

/** The number was given out; its work is gone. */
export const m21Retired: Migration = {
  version: 21,
};
