// Which of a session's refused signatures the signed-in user has to know of, in words. A refusal counts until the same kind of
// signature was given anew; that of a supervisor concerns only the one who signed.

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
      const label = labelOf(refusal, userId);
      if (!label || (await hasLaterActiveSignature(refusal))) return null;
      return refusedSignatureMessage(label, refusal.code);
    }),
  );
  return [...new Set(texts.filter((text) => text !== null))];
}

/** Null for a refusal that is not this user's to deal with. */
function labelOf({ name, code, actorId }: RefusedSignature, userId: string | null): string | null {
  switch (name) {
    case SERVICE_PROVIDER_LIVE_SIGNATURE:
      return 'The service provider signature';
    case CAREGIVER_LIVE_SIGNATURE:
      return 'The caregiver signature';
    case SUPERVISING_BCBA_LIVE_SIGNATURE: {
      const isOwn = code === 'self_supervision_refused' && idsEqual(actorId, userId);
      return isOwn ? 'The supervisor signature' : null;
    }
    default:
      return null;
  }
}
