// The changes that wait on this device, read while somebody looks at them. Only the answer of the latest read counts.
import { useCallback, useEffect, useState } from 'react';
import { databaseService } from '../../../database/databaseService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { listQueuedSignatureUploads } from '../../../services/signing/signatureUploadQueue';
import { listKeptSignatures } from '../../../services/signing/submitWithSignatures';
import { listOwedNoteVersions } from '../../../services/sync/push/signatures/sessionNoteVersionQueue';
import type { QueuedChange } from '../../../services/sync/status/pendingChangeTexts';
import { pushRefusalReasonsFor } from '../../../services/sync/status/pushRefusalReasons';

export interface PendingChangesList {
  /** Undefined while they are read, null when they can't be. */
  readonly rows: readonly QueuedChange[] | null | undefined;
  /** Knows the ids of the changes that the server refused for this account. */
  readonly refused: { has(id: string): boolean };
  readonly refresh: () => void;
}

const NONE: ReadonlySet<string> = new Set();

const log = logger.child('PendingChanges');

/** `count`: how many there are. When it changes, the list is read again without a sign of it. */
export function usePendingChangesList(isVisible: boolean, count: number): PendingChangesList {
  const [rows, setRows] = useState<readonly QueuedChange[] | null>();
  const [refused, setRefused] = useState<PendingChangesList['refused']>(NONE);
  const [reads, setReads] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing is shown until a refresh has read
  useEffect(() => {
    if (isVisible) setRows(undefined);
  }, [isVisible, reads]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each refresh is a new read
  useEffect(() => {
    if (!isVisible) return undefined;
    let isCurrent = true;
    const read = async () => {
      const changes = await readQueue();
      if (!isCurrent) return;
      if (changes) setRefused(pushRefusalReasonsFor(databaseService.connectionGeneration));
      setRows(changes);
    };
    void read();
    return () => {
      isCurrent = false;
    };
  }, [isVisible, reads, count]);

  const refresh = useCallback(() => setReads((earlier) => earlier + 1), []);
  return { rows, refused, refresh };
}

/** Everything that the count of unsynced work counts: drawings of signatures and signed notes are sent apart. */
async function readQueue(): Promise<readonly QueuedChange[] | null> {
  try {
    const changes: readonly QueuedChange[] = await databaseService.getPendingChanges();
    const sentApart = [
      ...(await listQueuedSignatureUploads()),
      ...(await listKeptSignatures()),
      ...(await listOwedNoteVersions()),
    ];
    if (sentApart.length === 0) return changes;
    return [...changes, ...sentApart].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt));
  } catch (error) {
    log.note(`could not read the pending-change queue: ${errorMessage(error)}`);
    return null;
  }
}
