// Remembers every edit of a round, to tell at its end whether the value that all devices agree on is right.

interface WrittenValue {
  writer: string;
  value: string;
}

interface ColumnHistory {
  /** Every value in its order, for the report of a fault. */
  written: string[];
  /** Each writer's last value. */
  last: Map<string, string>;
  /** Written by a device that was killed before it could say so. */
  possible: WrittenValue[];
}

export class EditHistory {
  private readonly columns = new Map<string, ColumnHistory>();
  /** Rows that somebody deleted: an edit of them may be lost with the row. */
  readonly deleted = new Set<string>();
  count = 0;

  noteWrite(writer: string, row: string, values: Readonly<Record<string, unknown>>, isCertain = true): void {
    this.count += 1;
    for (const [column, value] of Object.entries(values)) {
      const key = `${row} ${column}`;
      const history: ColumnHistory = this.columns.get(key) ?? { written: [], last: new Map(), possible: [] };
      this.columns.set(key, history);
      history.written.push(`${new Date().toISOString()} ${value}`);
      if (isCertain) history.last.set(writer, String(value));
      else history.possible.push({ writer, value: String(value) });
    }
  }

  get rows(): Set<string> {
    return new Set([...this.deleted, ...[...this.columns.keys()].map((key) => key.split(' ')[0] ?? '')]);
  }

  columnsOf(row: string): string[] {
    return [...this.columns.keys()]
      .filter((key) => key.startsWith(`${row} `))
      .map((key) => key.split(' ')[1] ?? '');
  }

  /** Nobody's last word may be replaced by an older one, and no value may come from nowhere. */
  isAllowed(row: string, column: string, value: unknown): boolean {
    const history = this.columns.get(`${row} ${column}`);
    if (!history) return true;
    const text = String(value);
    return (
      [...history.last.values()].includes(text) || history.possible.some((write) => write.value === text)
    );
  }

  describe(row: string, column: string): string {
    const history = this.columns.get(`${row} ${column}`);
    return JSON.stringify(history, (_, value) => (value instanceof Map ? [...value] : value));
  }
}
