import type { Migration } from './Migration';

/** Fetches the fields of the client profile. */
export const m67ClientFieldRepull: Migration = {
  version: 67,
  repull: { kvt_clientfieldsection: null, kvt_clientfielddefinition: null, kvt_clientfieldvalue: null },
};
