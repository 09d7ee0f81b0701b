// Stores drawn signatures. Each is a record that says who signed what and when, with its drawing waiting for the upload.
// Record, drawing, and the change that brings the record to the server are written together or not at all.
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';
import { presentTime } from '../../ground/platform/serverClock';
import { changeAndSend, insertRow, inTransaction, type QueuedWriter } from '../../queries/queuedWrites';
import { requireLoggedInUserId } from '../../queries/signedInUser';
import { type SignatureDrawing, signatureSvgFromPaths } from '../../shared/sessions/signatureSvgFromPaths';
import { encodeCaptureContext, type SignatureCaptureContext } from '../sync/push/signatures/captureContext';
import {
  buildSignaturePayload,
  CAREGIVER_LIVE_SIGNATURE,
  SERVICE_PROVIDER_LIVE_SIGNATURE,
  SUPERVISING_BCBA_LIVE_SIGNATURE,
} from './signatureNames';

/**
 * Turns finished drawings into attestation records. The exported functions, one for the submit,
 * one for a supervisor and one for a caregiver, describe each signature as an Attestation and hand
 * it to writeAttestations. That looks up the shared concept ids, then writes each record and its
 * queue row in one transaction. Each path takes its connection guard before its first await, and
 * the guard runs inside the transaction, so signatures begun on one connection aren't written on
 * another. The submit only stores them, while the other two use the writer that also sends.
 */
export interface DrawnSignature extends SignatureDrawing {
  /** When the drawing was finished; now when that isn't known. */
  readonly savedAtIso?: string | null;
}

export interface CaregiverSigner {
  readonly contactId: string | null;
  readonly signerName: string | null;
  readonly capture?: SignatureCaptureContext | null;
}

/** The signatures that are drawn before a submit. */
export interface DrawnSignatures {
  readonly provider?: DrawnSignature | null;
  readonly caregiver?: (DrawnSignature & CaregiverSigner) | null;
}

/** The note as the signer saw it. */
interface SignedNote {
  readonly encounterAssignmentId: string;
  readonly noteVersion: string;
}

interface Attestation {
  readonly drawing: DrawnSignature;
  readonly name: string;
  readonly sessionId: string;
  readonly actorId: string | null;
  readonly noteVersion: string | null;
  readonly payload: string;
  readonly capture?: SignatureCaptureContext | null;
}

/** Gives the ids of the new records. `keptVariable`: the local variable that held the signatures until now. */
export async function recordSubmitSignatures(
  sessionId: string,
  { provider, caregiver }: DrawnSignatures,
  keptVariable?: string,
): Promise<string[]> {
  const guard = guardCurrentConnectionGeneration();
  const attestations: Attestation[] = [];
  if (provider) {
    // Asked for only when there is a provider signature, so a submit with just a caregiver's
    // doesn't depend on it here.
    const actorId = requireLoggedInUserId('signature');
    attestations.push({
      drawing: provider,
      name: SERVICE_PROVIDER_LIVE_SIGNATURE,
      sessionId,
      actorId,
      noteVersion: null,
      payload: buildSignaturePayload('ServiceProvider', await readNameOf(actorId)),
    });
  }
  // Without a note version, localCaregiverSignatures matches this signature by session and time
  // instead of by version.
  if (caregiver) attestations.push(caregiverAttestation(sessionId, null, caregiver));
  // Whoever has submitted the session sends them.
  return writeAttestations(attestations, inTransaction, guard, keptVariable);
}

/**
 * The note version ties the co-signature to the text the supervisor saw.
 * localSupervisorSignatureKeys later finds it by that version and the actor's id, so a newer
 * version of the note doesn't count as signed.
 */
export async function recordSupervisorCosignature(
  signature: DrawnSignature & SignedNote & { readonly supervisorId: string },
): Promise<void> {
  const guard = guardCurrentConnectionGeneration();
  const signerName = await readNameOf(requireLoggedInUserId('signature'));
  const attestation: Attestation = {
    drawing: signature,
    name: SUPERVISING_BCBA_LIVE_SIGNATURE,
    sessionId: signature.encounterAssignmentId,
    actorId: signature.supervisorId,
    noteVersion: signature.noteVersion,
    payload: buildSignaturePayload('SupervisingBcba', signerName),
  };
  await writeAttestations([attestation], changeAndSend, guard);
}

export async function recordCaregiverSignature(
  signature: DrawnSignature & SignedNote & CaregiverSigner,
): Promise<void> {
  const { encounterAssignmentId, noteVersion } = signature;
  const attestation = caregiverAttestation(encounterAssignmentId, noteVersion, signature);
  // The guard is created as an argument, before writeAttestations starts its own reads, so it
  // covers the time those take.
  await writeAttestations([attestation], changeAndSend, guardCurrentConnectionGeneration());
}

/**
 * Shared by the submit and the later signing, which differ only in the note version. A null
 * contactId is stored as a null actor, and the payload still carries the signer's name.
 */
function caregiverAttestation(
  sessionId: string,
  noteVersion: string | null,
  signature: DrawnSignature & CaregiverSigner,
): Attestation {
  return {
    drawing: signature,
    name: CAREGIVER_LIVE_SIGNATURE,
    sessionId,
    actorId: signature.contactId,
    noteVersion,
    payload: buildSignaturePayload('ParentGuardian', signature.signerName),
    capture: signature.capture,
  };
}

async function writeAttestations(
  attestations: readonly Attestation[],
  write: typeof inTransaction,
  guard: () => void,
  keptVariable?: string,
): Promise<string[]> {
  // A kept variable alone is reason enough to go on: a submit without signatures must still delete
  // it. The result is then an empty list of ids.
  if (attestations.length === 0 && !keptVariable) return [];
  // Read before the transaction opens. A concept that isn't found gives null, and the signature is
  // stored all the same.
  const [actionTypeId, methodId] = await Promise.all([
    findConcept('Attestation-Action-Signed'),
    findConcept('Attestation-Method-HandDrawn'),
  ]);
  return write(async (tx) => {
    // Runs before the first write, so if it throws, no record is stored and the kept variable
    // survives.
    guard();
    const ids: string[] = [];
    for (const attestation of attestations) {
      const concepts = { kvt_actiontype_id: actionTypeId, kvt_method_id: methodId };
      ids.push(await writeAttestation(tx, attestation, concepts));
    }
    // Deleted in the same transaction as the inserts: if one of them fails, the variable still
    // holds the signatures.
    if (keptVariable)
      await tx.executeSql('DELETE FROM AppLocalVariable WHERE variable_name = ?', [keptVariable]);
    return ids;
  });
}

async function writeAttestation(
  tx: QueuedWriter,
  { drawing, name, sessionId, actorId, noteVersion, payload, capture }: Attestation,
  concepts: Record<string, string | null>,
): Promise<string> {
  // The record and its queue row share this id. Through it the upload queue sees whether the
  // record's own change is still pending, and holds the drawing back until then.
  const id = generateId();
  const now = presentTime().toISOString();
  await insertRow(tx, 'kvt_attestation', id, {
    kvt_name: name,
    kvt_regardingobjectid: sessionId,
    kvt_actorid: actorId,
    ...concepts,
    // With its zone: the push sends this text as it stands.
    kvt_occurredon: drawing.savedAtIso || now,
    kvt_recordversion: noteVersion,
    kvt_payload: payload,
    kvt_status: 'Active',
    captureContext: capture ? encodeCaptureContext(capture) : null,
  });
  // Zero attempts and no time make the drawing due as soon as its record is no longer among the
  // pending changes.
  await tx.executeSql(
    'INSERT INTO signature_upload_queue (attestationId, svg, attempts, nextAttemptAt, createdAt) VALUES (?, ?, 0, NULL, ?)',
    [id, signatureSvgFromPaths(drawing), now],
  );
  return id;
}

/**
 * A match on the code goes before a match on the name: the comparison gives 0 for an equal code
 * and 1 otherwise, and the lowest id settles ties. COALESCE turns a missing code into a plain
 * mismatch; without it the comparison would be null.
 */
async function findConcept(code: string): Promise<string | null> {
  const [concept] = await databaseService.executeSql<{ id: string }>(
    `SELECT id FROM msemr_codeableconcept WHERE msemr_code = ? OR msemr_name = ?
     ORDER BY COALESCE(msemr_code, '') <> ?, id LIMIT 1`,
    [code, code, code],
  );
  return concept?.id ?? null;
}

/**
 * First and last name are joined and trimmed, so 'Ana' with no last name gives 'Ana'. When both
 * are blank, NULLIF makes the result null and fullname is used. An unknown contact gives null,
 * which the payload keeps as a null signerName.
 */
async function readNameOf(contactId: string): Promise<string | null> {
  const [contact] = await databaseService.executeSql<{ name: string | null }>(
    `SELECT COALESCE(NULLIF(TRIM(COALESCE(firstname, '') || ' ' || COALESCE(lastname, '')), ''), fullname) AS name
     FROM contact WHERE lower(id) = lower(?)`,
    [contactId],
  );
  return contact?.name ?? null;
}
