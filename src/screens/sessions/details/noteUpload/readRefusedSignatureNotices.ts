// Which of a session's refused signatures the signed-in user has to know of, in words. Those of a supervisor concern only the
// one who signed, and only until they sign anew.

import {
  CAREGIVER_LIVE_SIGNATURE,
  SERVICE_PROVIDER_LIVE_SIGNATURE,
  SUPERVISING_BCBA_LIVE_SIGNATURE,
} from '../../../../services/signing/signatureNames';
import {
  hasLaterActiveSignature,
  listRefusedSignatures,
  type RefusedSignature,
} from '../../../../services/signing/signatureRecords';
import { refusedSignatureMessage } from '../../../../services/signing/signatureRefusals';
import { idsEqual } from '../../../../shared/ids/idsEqual';

/** Rejects when they can't be read. */
export async function readRefusedSignatureNotices(
  sessionId: string,
  userId: string | null,
): Promise<string[]> {
  const refusals = await listRefusedSignatures(sessionId);
  const texts = await Promise.all(
    refusals.map(async (refusal) => {
      const label = await labelOf(refusal, userId);
      return label && refusedSignatureMessage(label, refusal.code);
    }),
  );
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
      const isOwn = refusal.code === 'self_supervision_refused' && idsEqual(refusal.actorId, userId);
      return isOwn && !(await hasLaterActiveSignature(refusal)) ? 'The supervisor signature' : null;
    }
    default:
      return null;
  }
}
