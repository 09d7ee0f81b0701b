// What the server answers to a signature, on either way that it can take, in one vocabulary. Only codes that are known
// to be final refuse: anything else is tried again.

import type { Cosigner } from '../../../../shared/sessions/signatureNotices';
import { odataInnerErrorOf } from '../../../http/odataErrors';
import { httpStatusOf, isRetryableRequestError, odataErrorOf } from '../../../http/requestErrors';

/**
 * `attestationOutcome` acts on this union. `cosigner` comes only with `already_cosigned`, and
 * `transient` decides whether a retry counts as a failed attempt.
 */
export type AttestationOutcome =
  | { outcome: 'recorded' }
  | { outcome: 'refused'; status: number; code: string; cosigner?: Cosigner }
  | { outcome: 'retry'; status: number | null; code: string | null; transient: boolean };

export type AttestationRefusal = Extract<AttestationOutcome, { outcome: 'refused' }>;

/**
 * These refuse only together with HTTP 403, and the conflict codes only with 409. The same code
 * under another status is tried again.
 */
const ATTESTATION_FORBIDDEN_CODES: readonly string[] = [
  'attestation_refused',
  'self_supervision_refused',
  'caller_identity_ambiguous',
];
const ATTESTATION_CONFLICT_CODES: readonly string[] = [
  'note_version_changed',
  'note_not_submitted',
  'attestation_id_conflict',
  'already_signed',
];
/**
 * A code goes into logs and traces, so it must look like one: `already_signed` passes, while
 * `Already signed` is read as no code.
 */
const CODE = /^[a-z_]{1,64}$/;
const MAX_NAME = 200;
const MAX_TIME = 64;

export function recordedOutcome(attestationId: string, status: number, body: unknown): AttestationOutcome {
  const { id, status: state } = fieldsOf(body);
  // A success status alone is not enough: the body must name this very signature, in whatever
  // letter case, and a recorded state. A 200 with an empty body becomes a retry that counts as an
  // attempt.
  const isRecorded =
    (status === 200 || status === 201) &&
    typeof id === 'string' &&
    id.toLowerCase() === attestationId.toLowerCase() &&
    (state === 'recorded' || state === 'already_recorded');
  return isRecorded ? { outcome: 'recorded' } : { outcome: 'retry', status, code: null, transient: false };
}

export function failedOutcome(error: unknown): AttestationOutcome {
  const status = httpStatusOf(error) ?? null;
  const body = fieldsOf((error as { response?: { data?: unknown } }).response?.data);
  const code = typeof body.code === 'string' && CODE.test(body.code) ? body.code : null;
  const refused = (refusedCode: string): AttestationRefusal => ({
    outcome: 'refused',
    status: status ?? 0,
    code: refusedCode,
  });
  // A 400 is final even without a readable code. `attestation_invalid` is also what
  // `correctedTime` looks for before it sends the record once more with another signing time.
  if (status === 400) return refused(code === 'caregiver_required' ? code : 'attestation_invalid');
  if (code !== null) {
    if (status === 403 && ATTESTATION_FORBIDDEN_CODES.includes(code)) return refused(code);
    // Kept apart from the conflict codes because this refusal also carries who co-signed.
    if (status === 409 && code === 'already_cosigned')
      return { ...refused(code), cosigner: cosignerOf(body) };
    if (status === 409 && ATTESTATION_CONFLICT_CODES.includes(code)) return refused(code);
  }
  // A missing table on the server counts as a failed attempt even when the status itself would
  // pass as retryable.
  const transient = code !== 'attestation_table_unavailable' && isRetryableRequestError(error);
  return { outcome: 'retry', status, code, transient };
}

/** Null when the record API failed for another reason than the signature. */
export function attestationRefusalFromOstrelError(error: unknown): AttestationRefusal | null {
  const status = httpStatusOf(error);
  const messages = [odataInnerErrorOf(error).message, odataErrorOf(error)?.message];
  // Status and message must belong together: a 403 that says `attestation_id_conflict` gives null,
  // and so does either status with another message.
  const refusal = [
    { status: 403, code: 'attestation_write_refused' },
    { status: 400, code: 'attestation_id_conflict' },
  ].find((known) => known.status === status && messages.includes(known.code));
  return refusal ? { outcome: 'refused', ...refusal } : null;
}

function cosignerOf({ cosignerName, cosignedOn }: Record<string, unknown>): Cosigner {
  const name = trimmed(cosignerName, MAX_NAME);
  const on = trimmed(cosignedOn, MAX_TIME);
  // An unreadable date is dropped by itself; the name stays.
  return { name, on: on !== null && !Number.isNaN(Date.parse(on)) ? on : null };
}

function trimmed(value: unknown, maxLength: number): string | null {
  const text = typeof value === 'string' ? value.trim() : '';
  // Text that is too long is dropped whole, not cut: 200 characters after trimming are kept, 201
  // give null.
  return text !== '' && text.length <= maxLength ? text : null;
}

const fieldsOf = (body: unknown): Record<string, unknown> =>
  typeof body === 'object' && body !== null ? (body as Record<string, unknown>) : {};
