// The changes that wait on this device, read while somebody looks at them. Only the answer of the latest read counts.
import { useCallback, useEffect, useState } from 'react';
import { databaseService } from '../../../database/databaseService';
import type { PendingChange } from '../../../database/types';
import { errorMessage } from '../../../services/logger/errorMessage';
import { logger } from '../../../services/logger/logger';
import { BREADCRUMB_ONLY } from '../../../services/logger/logRecord';
import { pushRefusalReasonsFor } from '../../../services/sync/status/pushRefusalReasons';

export interface PendingChangesList {
  /** Undefined while they are read, null when they can't be. */
  readonly rows: readonly PendingChange[] | null | undefined;
  /** Knows the ids of the changes that the server refused for this account. */
  readonly refused: { has(id: string): boolean };
  readonly refresh: () => void;
}

const NONE: ReadonlySet<string> = new Set();

const log = logger.child('PendingChanges');

export function usePendingChangesList(isVisible: boolean): PendingChangesList {
  const [rows, setRows] = useState<readonly PendingChange[] | null>();
  const [refused, setRefused] = useState<PendingChangesList['refused']>(NONE);
  const [reads, setReads] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each refresh is a new read
  useEffect(() => {
    if (!isVisible) return undefined;
    let isCurrent = true;
    const read = async () => {
      setRows(undefined);
      const changes = await readQueue();
      if (!isCurrent) return;
      if (changes) setRefused(pushRefusalReasonsFor(databaseService.connectionGeneration));
      setRows(changes);
    };
    void read();
    return () => {
      isCurrent = false;
    };
  }, [isVisible, reads]);

  const refresh = useCallback(() => setReads((count) => count + 1), []);
  return { rows, refused, refresh };
}

async function readQueue(): Promise<readonly PendingChange[] | null> {
  try {
    return await databaseService.getPendingChanges();
  } catch (error) {
    log.warn(`could not read the pending-change queue: ${errorMessage(error)}`, BREADCRUMB_ONLY);
    return null;
  }
}
