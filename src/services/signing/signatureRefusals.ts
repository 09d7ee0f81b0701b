// Why the organisation's server did not accept a signature, in words for the person who signed.

const CONTACT_SUPPORT = 'Contact support.';

/**
 * The keys matter as much as the texts: the list of known codes is taken from them. An entry that
 * only says to contact support therefore still makes its code a recognised refusal, and removing
 * it would change what isSignatureRefusalCode accepts.
 */
export const SIGNATURE_REFUSAL_REASONS: Readonly<Record<string, string>> = {
  attestation_invalid: CONTACT_SUPPORT,
  caregiver_required: 'It didn’t say which of the client’s caregivers signed. Contact support.',
  attestation_refused: 'You can’t sign this session’s note.',
  self_supervision_refused:
    'You can’t co-sign a note for a session you provided, and your email is on this session’s provider record. ' +
    'Another BCBA must sign it, or ask an administrator to fix the record if it isn’t yours.',
  caller_identity_ambiguous:
    'Your email is on more than one provider record. Ask an administrator to fix the duplicate.',
  note_version_changed: 'The note was submitted again after you signed. Sign the current version.',
  note_not_submitted: CONTACT_SUPPORT,
  attestation_id_conflict: 'Ask your office if it needs to be signed again.',
  already_cosigned: 'Another BCBA already co-signed this note.',
  already_signed: 'A caregiver signature was already recorded for this note.',
  attestation_write_refused: CONTACT_SUPPORT,
};

export const SIGNATURE_REFUSAL_CODES: readonly string[] = Object.keys(SIGNATURE_REFUSAL_REASONS);

/** For the signature screens, when a client has caregivers on file and none was chosen. */
export const CHOOSE_CAREGIVER_TEXT = 'Choose which caregiver signed. This client has caregivers on file.';

/**
 * Looks in the list of own keys, so a string such as 'toString', which any object inherits, isn't
 * taken for a code.
 */
export const isSignatureRefusalCode = (code: unknown): code is string =>
  typeof code === 'string' && SIGNATURE_REFUSAL_CODES.includes(code);

export const refusedSignatureTitle = (label: string, code: string): string =>
  `${label} ${code === 'attestation_id_conflict' ? 'was revoked' : 'wasn’t saved'}`;

/**
 * An unknown code still gives a full message. For the label 'Signature', 'already_cosigned' gives
 * "Signature wasn’t saved. Another BCBA already co-signed this note.", and an unlisted code gives
 * "Signature wasn’t saved. Contact support."
 */
export function refusedSignatureMessage(label: string, code: string): string {
  const reason = isSignatureRefusalCode(code) ? SIGNATURE_REFUSAL_REASONS[code] : CONTACT_SUPPORT;
  return `${refusedSignatureTitle(label, code)}. ${reason}`;
}
