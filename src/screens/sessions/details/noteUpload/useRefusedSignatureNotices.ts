// Tells which signatures of a session the server did not accept, and looks again after every sync.
import { useCallback, useEffect, useRef, useState } from 'react';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { logger } from '../../../../ground/logger/logger';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { readRefusedSignatureNotices } from './readRefusedSignatureNotices';

const log = logger.child('useRefusedSignatureNotices');

export function useRefusedSignatureNotices(encounterAssignmentId: string): readonly string[] {
  const userId = useAuthStore((state) => state.userId);
  const [notices, setNotices] = useState<readonly string[]>([]);
  // Number of the newest read. A read that no longer holds this number when it ends must not touch
  // the state.
  const lastRead = useRef(0);

  const read = useCallback(async () => {
    lastRead.current += 1;
    const id = lastRead.current;
    try {
      const current = await readRefusedSignatureNotices(encounterAssignmentId, userId);
      // Reads can end out of order: if read 1 ends after read 2 has begun, 1 is not 2 and its
      // result is dropped.
      if (id === lastRead.current) setNotices(current);
    } catch (error) {
      // A failed read leaves the notices shown before as they are.
      log.note('refused signatures read failed', error);
    }
  }, [encounterAssignmentId, userId]);

  useEffect(() => {
    void read();
    return () => {
      // Counting on without a new read makes the one under way outdated, so nothing is set after
      // unmounting or for the session or user before.
      lastRead.current += 1;
    };
  }, [read]);
  // Shares the counter with the effect, so a read after a sync replaces one that is still running.
  useOnSyncLanded(() => void read());
  return notices;
}
