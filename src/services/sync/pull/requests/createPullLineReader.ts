// Parses the lines of a pull answer. A line that can't be read may have carried rows of any table that is not done:
// all of them are held, so that none counts as complete without its rows.

import type { Logger } from '../../../../ground/logger/logger';
import { NotNdjsonResponseError } from '../../../http/ndjsonStream';
import type { PullLine } from '../pullTypes';

/** Callers recognise held tables by this text. */
export const UNREADABLE_LINE_MESSAGE = 'the pull stream carried a line that could not be read';

export class UnreadableStreamLineError extends Error {
  override readonly name = 'UnreadableStreamLineError';

  constructor() {
    super(UNREADABLE_LINE_MESSAGE);
  }
}

export interface PullLineReader {
  /** The line's object, or null when it is none. */
  read(line: string): PullLine | null;
  noteDone(table: string): void;
  /** A held table does not complete. */
  isHeld(table: string): boolean;
  /** Gives the cut that a held line is for callers who keep completed tables; else fails the held tables. */
  finish(failures: Map<string, string>, keepCompletedOnCut: boolean): UnreadableStreamLineError | null;
}

export function createPullLineReader(
  log: Logger,
  tables: Iterable<string>,
  mustFirstLineNameTable: boolean,
): PullLineReader {
  const open = new Set(tables);
  const held = new Set<string>();
  let isFirstLine = true;
  let hasWarned = false;

  function holdOpenTables(): void {
    if (hasWarned) return;
    hasWarned = true;
    // The parse error would quote the line, and with it a patient's data.
    log.note('unreadable line in the pull stream — holding every unfinished table');
    for (const table of open) held.add(table);
  }

  return {
    read(line) {
      const value = parseLine(line);
      if (mustFirstLineNameTable && isFirstLine && typeof value?.t !== 'string') {
        throw new NotNdjsonResponseError();
      }
      isFirstLine = false;
      if (!value) holdOpenTables();
      return value;
    },
    noteDone(table) {
      open.delete(table);
    },
    isHeld: (table) => held.has(table),
    finish(failures, keepCompletedOnCut) {
      if (held.size === 0) return null;
      if (keepCompletedOnCut) return new UnreadableStreamLineError();
      for (const table of held) if (!failures.has(table)) failures.set(table, UNREADABLE_LINE_MESSAGE);
      return null;
    },
  };
}

function parseLine(line: string): PullLine | null {
  try {
    const value: unknown = JSON.parse(line);
    const isObject = typeof value === 'object' && value !== null && !Array.isArray(value);
    return isObject ? (value as PullLine) : null;
  } catch {
    return null;
  }
}
