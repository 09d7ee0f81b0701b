// Remembers every edit of a round, to tell at its end whether the value that all devices agree on is right.

interface WrittenValue {
  writer: string;
  value: string;
  /** False for a device that was killed before it could say so. */
  isCertain: boolean;
  /** What its writer saw before. */
  before: string;
  /** Somebody has seen it and written another one. */
  isReplaced: boolean;
  /** That other one is what its writer saw before. */
  isTakenBack: boolean;
}

export interface NotedWrite {
  writer: string;
  /** As "table/id". */
  row: string;
  values: Readonly<Record<string, unknown>>;
  /** What the writer saw before; null for a new row. */
  seen: Readonly<Record<string, unknown>> | null;
  isCertain?: boolean;
}

export class EditHistory {
  private readonly columns = new Map<string, WrittenValue[]>();
  /** What was there before anybody wrote. */
  private readonly originals = new Map<string, string>();
  /** Rows that somebody deleted: an edit of them may be lost with the row. */
  readonly deleted = new Set<string>();
  count = 0;

  noteWrite({ writer, row, values, seen, isCertain = true }: NotedWrite): void {
    this.count += 1;
    for (const [column, value] of Object.entries(values)) {
      const key = `${row} ${column}`;
      const written = this.columns.get(key) ?? [];
      this.columns.set(key, written);
      const shown = String(seen?.[column] ?? null);
      if (written.length === 0) this.originals.set(key, shown);
      const isOriginal = this.originals.get(key) === shown;
      if (seen && isCertain && !isOriginal) markReplaced(written, shown, String(value));
      written.push({
        writer,
        value: String(value),
        before: shown,
        isCertain,
        isReplaced: false,
        isTakenBack: false,
      });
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

  /** Earlier values of the column, to be put back. */
  valuesOf(row: string, column: string): string[] {
    return (this.columns.get(`${row} ${column}`) ?? []).map(({ value }) => value);
  }

  /** Nobody's last word may be replaced by an older one, and no value may come from nowhere. */
  isAllowed(row: string, column: string, value: unknown): boolean {
    const written = this.columns.get(`${row} ${column}`);
    if (!written) return true;
    const lastOf = new Map(
      written.filter(({ isCertain }) => isCertain).map((write) => [write.writer, write]),
    );
    return written.some(
      (write) =>
        write.value === String(value) &&
        !write.isReplaced &&
        (!write.isCertain || lastOf.get(write.writer) === write),
    );
  }

  /** Whether somebody has put back what stood there before this value. */
  isTakenBack(row: string, column: string, value: unknown): boolean {
    const written = this.columns.get(`${row} ${column}`) ?? [];
    return written.some((write) => write.value === String(value) && write.isTakenBack);
  }

  /** What each writer left there last and nobody has seen since, unless it is the value that stands. */
  unseenLastWords(row: string, column: string, value: unknown): readonly { writer: string; value: string }[] {
    const written = (this.columns.get(`${row} ${column}`) ?? []).filter(({ isCertain }) => isCertain);
    const lastOf = new Map(written.map((write) => [write.writer, write]));
    return [...lastOf.values()].filter((write) => !write.isReplaced && write.value !== String(value));
  }

  describe(row: string, column: string): string {
    return JSON.stringify(this.columns.get(`${row} ${column}`));
  }
}

/** A value that was written more than once may be one that its writer never saw, like one that was there from the start. */
function markReplaced(written: readonly WrittenValue[], seen: string, next: string): void {
  const [shown, ...others] = written.filter(({ value }) => value === seen);
  if (!shown || others.length > 0 || seen === next) return;
  shown.isReplaced = true;
  shown.isTakenBack = shown.before === next;
}
