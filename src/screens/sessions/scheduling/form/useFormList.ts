// A list that the form offers, read from the local database whenever its question changes. While the database is closed
// the list waits for it; an answer to an earlier question is dropped.
import { useCallback, useEffect, useState } from 'react';
import { useDatabaseReady } from '../../../../components/hooks/useDatabaseReady';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { isDatabaseClosedError } from '../../../../database/base/openFailures';
import { databaseService } from '../../../../database/databaseService';
import type { Logger } from '../../../../ground/logger/logger';

export interface FormList<Item> {
  readonly items: readonly Item[];
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
}

export interface FormListOptions<Item> {
  /** For the log. */
  readonly name: string;
  readonly log: Logger;
  /** Everything that the answer depends on; null while there is nothing to ask. */
  readonly question: string | null;
  readonly load: () => Promise<readonly Item[]>;
  /** Leaves the list as it is: somebody else is filling it. */
  readonly isHeld?: boolean;
}

export interface FilledList<Item> extends FormList<Item> {
  /** Null for a list that could not be read. */
  readonly fill: (items: readonly Item[] | null) => void;
}

const EMPTY = { items: [], isLoading: false, hasFailed: false };
const LOADING = { ...EMPTY, isLoading: true };
const FAILED = { ...EMPTY, hasFailed: true };

export function useFormList<Item>(options: FormListOptions<Item>): FilledList<Item> {
  const { question } = options;
  const isReady = useDatabaseReady();
  const [list, setList] = useState<FormList<Item>>(question === null ? EMPTY : LOADING);

  const start = useEventCallback((isCurrent: () => boolean) => {
    if (options.isHeld) return;
    setList(question === null ? EMPTY : LOADING);
    if (question === null || !isReady) return;
    const { name, log } = options;
    options.load().then(
      (items) => {
        if (isCurrent()) setList({ ...EMPTY, items });
      },
      (error) => {
        if (!isCurrent()) return;
        if (isDatabaseClosedError(error) && !databaseService.isReady()) {
          log.note(`${name}: database closed, loading when it opens`);
        } else {
          log.warn(`Failed to load ${name}:`, error);
          setList(FAILED);
        }
      },
    );
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what makes it load again
  useEffect(() => {
    let isCurrent = true;
    start(() => isCurrent);
    return () => {
      isCurrent = false;
    };
  }, [question, isReady, start]);

  const fill = useCallback(
    (items: readonly Item[] | null) => setList(items ? { ...EMPTY, items } : FAILED),
    [],
  );
  return { ...list, fill };
}
