// A row that a seed scenario writes. Its id follows from its name: every run writes the same rows, and a later one finds
// them again.

import { generateIdFromValue } from '../ground/ids/ids';
import type { RowFields } from '../queries/queuedWrites';

export interface SeedRow {
  readonly table: string;
  readonly id: string;
  readonly fields: RowFields;
}

export const seedId = (name: string): string => generateIdFromValue(`e2e/${name}`);

export const seedRow = (table: string, name: string, fields: RowFields): SeedRow => ({
  table,
  id: seedId(name),
  fields,
});
