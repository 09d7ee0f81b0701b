// The types with which the clinical tables declare their columns, for code that has no database at hand.

import { CLINICAL_TABLES } from './clinicalTables';

const typesByTable = new Map<string, ReadonlyMap<string, string>>();

/** In upper case; undefined for a column that stands elsewhere. */
export function declaredTypeOf(table: string, column: string): string | undefined {
  let types = typesByTable.get(table);
  if (!types) {
    const declared = CLINICAL_TABLES.find(({ name }) => name === table);
    const definitions = `${declared?.columns ?? ''},${declared?.lastColumns ?? ''}`.split(',');
    types = new Map(
      definitions.map((definition) => {
        const [name = '', type = ''] = definition.trim().split(/\s+/);
        return [name.toLowerCase(), type.toUpperCase()];
      }),
    );
    typesByTable.set(table, types);
  }
  return types.get(column.toLowerCase());
}
