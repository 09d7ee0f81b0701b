// Measures how often a pull keeps a local value that the server has emptied: one sample of each table between two
// flushes. A measurement that fails costs nothing else.

import { quoteIdentifier } from '../../../database/base/quoteIdentifier';
import type { SqlRunner } from '../../../database/base/types';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { joinWhatFits } from './columnClasses';

const MAX_BOUND_VALUES = 900;

class KeptStaleValueSampler {
  private counts = new Map<string, Map<string, number>>();
  private sampledTables = new Set<string>();

  wantsSample(table: string): boolean {
    return !this.sampledTables.has(table);
  }

  /** Counts the rows that still hold a value in a column that the server sent empty for them. */
  async sample(
    table: string,
    idsByColumn: ReadonlyMap<string, readonly string[]>,
    db: SqlRunner,
  ): Promise<void> {
    if (!this.wantsSample(table)) return;
    const parts: string[] = [];
    const values: string[] = [];
    for (const [column, ids] of idsByColumn) {
      const budget = MAX_BOUND_VALUES - values.length;
      if (budget < 2) break;
      const sampled = ids.slice(0, budget - 1);
      const marks = sampled.map(() => '?').join(', ');
      parts.push(
        `SELECT ? AS col, COUNT(*) AS n FROM ${quoteIdentifier(table)} ` +
          `WHERE ${quoteIdentifier(column)} IS NOT NULL AND id IN (${marks})`,
      );
      values.push(column, ...sampled);
    }
    if (parts.length === 0) return;
    this.sampledTables.add(table);
    try {
      const rows = await db.executeSql<{ col: string; n: number }>(parts.join(' UNION ALL '), values);
      for (const { col, n } of rows) if (n > 0) this.note(table, col, n);
    } catch {
      // The pull that is being measured must go on.
    }
  }

  note(table: string, column: string, count: number): void {
    const columns = this.counts.get(table) ?? new Map<string, number>();
    columns.set(column, (columns.get(column) ?? 0) + count);
    this.counts.set(table, columns);
  }

  flush(): void {
    const { counts } = this;
    this.counts = new Map();
    this.sampledTables = new Set();
    for (const [table, columns] of counts) {
      const sorted = [...columns].sort(([a], [b]) => a.localeCompare(b));
      analyticsService.logEvent('pull_kept_stale_value', {
        tags: { table },
        data: {
          kept_count: sorted.reduce((sum, [, count]) => sum + count, 0),
          kept_columns: joinWhatFits(sorted.map(([column, count]) => `${column}=${count}`)),
        },
      });
    }
  }
}

export const keptStaleValueSampler = new KeptStaleValueSampler();

export const flushKeptStaleValueTelemetry = (): void => keptStaleValueSampler.flush();
