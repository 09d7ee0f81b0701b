// What the user reads when somebody else's signature was there first.

import { formatDateAtTime } from '../time/dates';

export interface Cosigner {
  name?: string | null;
  /** When the server took the signature. */
  on?: string | null;
}

export function alreadyCosignedMessage(cosigner: Cosigner | null | undefined): string {
  const signedAt = formatDateAtTime(cosigner?.on);
  const who = cosigner?.name || 'Another BCBA';
  const when = cosigner?.name && signedAt ? ` on ${signedAt}` : '';
  return `Your co-signature wasn’t saved. ${who} already co-signed this note${when}.`;
}

export const alreadySignedMessage = (): string =>
  'This caregiver signature wasn’t saved. A caregiver signature was already recorded for this note.';

/** How a notice about signatures is shown; null for any other text. */
export function deliveryNoticeVariant(text: string): 'success' | 'error' | null {
  if (text.startsWith('Signatures sent')) return 'success';
  return text.startsWith('Signatures not accepted') ? 'error' : null;
}
