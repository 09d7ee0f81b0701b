// Counts how often a pulled row has new values in the very columns that wait here to be pushed.

import type { SqlValue } from '../../../../database/base/types';
import { mapServerRowColumns } from '../../../../database/tables/serverRowWriter';
import { isValueTextOnlyObservationChange } from '../../../../queries/observations/observationText';
import { parseUtcMs } from '../../../../shared/time/dates';
import type { QueuedRow } from '../../conflict/mergePulledRow';
import { hasPropertyGroups } from '../../conflict/propertyGroups';
import { conflictOutcomeTelemetry } from '../../status/conflictOutcomeTelemetry';
import type { PulledBatchPlan } from './planPulledBatch';

/**
 * Only reports and changes no row. Each row has its own try, so one that fails loses just its own
 * count.
 */
export function notePullStampClashes(
  { table, columnMap, columnTypes }: PulledBatchPlan,
  rows: readonly QueuedRow[],
): void {
  if (hasPropertyGroups(table)) return;
  for (const { local, pulled, dirty, base } of rows) {
    if (!dirty || isValueTextOnlyObservationChange(table, dirty)) continue;
    try {
      // Puts the pulled values under the local column names, so that both sides can be looked up
      // by the same key.
      const mapped = mapServerRowColumns(table, pulled, columnMap, columnTypes);
      if (!mapped) continue;
      const server = Object.fromEntries(mapped.filteredKeys.map((key, i) => [key, mapped.values[i]]));
      // A dirty name counts when the server sent that column and its value differs from the local
      // one. The map's keys are in lower case, so the names must be too.
      const clashing = [...dirty].flatMap((name) => {
        const column = columnMap.get(name);
        return column && column in server && !isSameValue(local[column], server[column]) ? column : [];
      });
      conflictOutcomeTelemetry.notePullStamp(table, clashing, base && 'id' in base ? base : null, server);
    } catch {
      // A count must never cost a row.
    }
  }
}

/**
 * Text that differs may still be one instant: 14:00:00Z and 14:00:00.000Z on the same day are
 * equal. 0 means no instant, and two of those must not match.
 */
function isSameValue(local: SqlValue, server: SqlValue): boolean {
  const [a, b] = [textForm(local), textForm(server)];
  if (a === b) return true;
  const [instantA, instantB] = [instantOf(a), instantOf(b)];
  return instantA !== 0 && instantA === instantB;
}

/**
 * True equals 1, and null equals empty text.
 */
const textForm = (value: SqlValue): string =>
  typeof value === 'boolean' ? String(Number(value)) : String(value ?? '');

/**
 * A date without a time gives 0 and is compared as text only.
 */
const instantOf = (text: string): number => (/^\d{4}-\d{2}-\d{2}[ T]/.test(text) ? parseUtcMs(text) : 0);
