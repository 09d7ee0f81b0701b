// Tells the clinician which signatures of a session the server did not accept. Those of a supervisor concern only the one
// who signed, and only until they sign anew.
import { useCallback, useEffect, useRef, useState } from 'react';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { logger } from '../../../services/logger/logger';
import { BREADCRUMB_ONLY } from '../../../services/logger/logRecord';
import {
  hasLaterActiveSignature,
  listRefusedSignatures,
  type RefusedSignature,
} from '../../../services/session/signatures/signatureRecords';
import { refusedSignatureMessage } from '../../../services/session/signatures/signatureRefusals';
import {
  CAREGIVER_LIVE_SIGNATURE,
  SERVICE_PROVIDER_LIVE_SIGNATURE,
  SUPERVISING_BCBA_LIVE_SIGNATURE,
} from '../../../services/session/signatures/signatureTexts';
import { idsEqual } from '../../../shared/measures';
import { useAuthStore } from '../../../stores/auth/useAuthStore';

const log = logger.child('useRefusedSignatureNotices');

/**
 * Reads the refusals when the screen opens, when session or user changes, and after each landed
 * sync. The list is empty until the first read ends, so empty does not yet mean that all
 * signatures were accepted.
 */
export function useRefusedSignatureNotices(encounterAssignmentId: string): readonly string[] {
  const userId = useAuthStore((state) => state.userId);
  const [notices, setNotices] = useState<readonly string[]>([]);
  // The number of the latest read. Reads can overlap, and only the one that still holds this
  // number may set the notices.
  const lastRead = useRef(0);

  const read = useCallback(async () => {
    lastRead.current += 1;
    const id = lastRead.current;
    try {
      const current = await readNotices(encounterAssignmentId, userId);
      // If read 1 ends after read 2 has begun, its number no longer matches and its result is
      // dropped, so older data cannot replace newer.
      if (id === lastRead.current) setNotices(current);
    } catch (error) {
      // A failed read leaves the notices as they are; the next landed sync tries again.
      log.warn('refused signatures read failed', error, BREADCRUMB_ONLY);
    }
  }, [encounterAssignmentId, userId]);

  useEffect(() => {
    void read();
    return () => {
      // Raising the number makes a read that is still under way stale, so it sets nothing after
      // unmounting or for the former session.
      lastRead.current += 1;
    };
  }, [read]);
  useOnSyncLanded(() => void read());
  return notices;
}

async function readNotices(sessionId: string, userId: string | null): Promise<string[]> {
  const refusals = await listRefusedSignatures(sessionId);
  // The labels are looked up side by side, yet Promise.all keeps the order of the refusals.
  const texts = await Promise.all(
    refusals.map(async (refusal) => {
      const label = await labelOf(refusal, userId);
      // A null label passes through as null and is filtered out below.
      return label && refusedSignatureMessage(label, refusal.code);
    }),
  );
  // Two refusals of the same kind of signature with the same code give the same text, which is
  // shown once, at its first place.
  return [...new Set(texts.filter((text) => text !== null))];
}

/** Null for a refusal that is not this user's to deal with. */
async function labelOf(refusal: RefusedSignature, userId: string | null): Promise<string | null> {
  switch (refusal.name) {
    case SERVICE_PROVIDER_LIVE_SIGNATURE:
      return 'The service provider signature';
    case CAREGIVER_LIVE_SIGNATURE:
      return 'The caregiver signature';
    case SUPERVISING_BCBA_LIVE_SIGNATURE: {
      // Both must hold: this particular refusal code, and the current user as the one who signed.
      // Other supervisor refusals yield no notice here.
      const isOwn = refusal.code === 'self_supervision_refused' && idsEqual(refusal.actorId, userId);
      // The lookup for a later signature runs only for the user's own refusal. Once an active one
      // follows, the notice is dropped.
      return isOwn && !(await hasLaterActiveSignature(refusal)) ? 'The supervisor signature' : null;
    }
    // A signature name not listed above gives no notice rather than an error.
    default:
      return null;
  }
}
