import type { Migration } from './Migration';

/** Fetches the care-team notes. */
export const m63CareTeamNoteRepull: Migration = {
  version: 63,
  repull: { kvt_careteamnote: null },
};
