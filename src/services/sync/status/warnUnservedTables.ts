// Tables that a pull asked for and the server never mentioned.

import type { Logger } from '../../../ground/logger/logger';

export function warnUnservedTables(log: Logger, tables: ReadonlySet<string>): void {
  if (tables.size === 0) return;
  log.note(
    `server serves no data for ${tables.size} requested table(s): ${[...tables].join(', ')} — ` +
      'treating them as absent from this server, not as failures',
  );
}
