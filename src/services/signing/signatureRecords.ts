// How far the signatures of this device have got: on their way, taken, or refused; and which notes are signed here
// already, so that nobody is asked to sign twice while the server doesn't know yet.
import { PUSH_ATTEMPT_PARK_THRESHOLD } from '../../config/constants';
import { IN_ID_LIST, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { parseUtcMs, sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { CAREGIVER_LIVE_SIGNATURE, SUPERVISING_BCBA_LIVE_SIGNATURE, signatureKey } from './signatureNames';

export type SignatureDeliveryState = 'refused' | 'pending' | 'delivered';

export interface RefusedSignature {
  readonly encounterAssignmentId: string;
  readonly name: string;
  readonly actorId: string | null;
  readonly code: string;
  readonly occurredOn: string | null;
}

export interface LocalCaregiverSignatures {
  /** Keys of the note versions that are signed. */
  readonly versioned: ReadonlySet<string>;
  /** By session in lower case: when its newest signature was stored that waits to be sent. */
  readonly atSubmit: ReadonlyMap<string, string>;
}

const IS_ACTIVE = "lower(COALESCE(a.kvt_status, 'active')) = 'active'";

const QUEUED_CHANGE_JOIN = `LEFT JOIN __pending_changes change
  ON change.tableName = 'kvt_attestation' AND change.recordId = a.id`;

export async function signatureDeliveryState(
  attestationIds: readonly string[],
): Promise<SignatureDeliveryState> {
  if (attestationIds.length === 0) return 'delivered';
  const ids = idList(attestationIds);
  const [state] = await databaseService.executeSql<{ refused: number; pending: number }>(
    `SELECT EXISTS (SELECT 1 FROM signature_upload_queue
         WHERE attestationId ${IN_ID_LIST} AND refusedAt IS NOT NULL) AS refused,
       EXISTS (SELECT 1 FROM signature_upload_queue WHERE attestationId ${IN_ID_LIST}) OR EXISTS (
         SELECT 1 FROM __pending_changes
         WHERE tableName = 'kvt_attestation' AND recordId ${IN_ID_LIST}) AS pending`,
    [ids, ids, ids],
  );
  if (state?.refused) return 'refused';
  return state?.pending ? 'pending' : 'delivered';
}

/** The newest first; of one session when it is given. */
export function listRefusedSignatures(sessionId?: string): Promise<RefusedSignature[]> {
  return databaseService.executeSql<RefusedSignature>(
    `SELECT a.kvt_regardingobjectid AS encounterAssignmentId, a.kvt_name AS name, a.kvt_actorid AS actorId,
       upload.refusalCode AS code, a.kvt_occurredon AS occurredOn
     FROM signature_upload_queue upload JOIN kvt_attestation a ON a.id = upload.attestationId
     WHERE upload.refusalCode IS NOT NULL AND upload.refusedAt IS NOT NULL
       ${sessionId ? 'AND lower(a.kvt_regardingobjectid) = lower(?)' : ''}
     ORDER BY ${sqlNormalizedDateTimeExpr('a.kvt_occurredon')} DESC, a.id`,
    sessionId ? [sessionId] : [],
  );
}

/** Whether the same kind of signature was given again afterwards, and not refused. */
export async function hasLaterActiveSignature({
  encounterAssignmentId,
  name,
  occurredOn,
}: Pick<RefusedSignature, 'encounterAssignmentId' | 'name' | 'occurredOn'>): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM kvt_attestation a LEFT JOIN signature_upload_queue upload ON upload.attestationId = a.id
     WHERE lower(a.kvt_regardingobjectid) = lower(?) AND a.kvt_name = ? AND ${IS_ACTIVE} AND upload.refusedAt IS NULL
       AND ${sqlNormalizedDateTimeExpr('a.kvt_occurredon')} > ${sqlNormalizedDateTimeExpr("COALESCE(?, '')")}
     LIMIT 1`,
    [encounterAssignmentId, name, occurredOn],
  );
  return rows.length > 0;
}

export async function localSupervisorSignatureKeys(userId: string): Promise<Set<string>> {
  return readVersionedKeys(SUPERVISING_BCBA_LIVE_SIGNATURE, 'AND lower(a.kvt_actorid) = lower(?)', [userId]);
}

export async function localCaregiverSignatures(): Promise<LocalCaregiverSignatures> {
  const [versioned, unsent] = await Promise.all([
    readVersionedKeys(CAREGIVER_LIVE_SIGNATURE),
    databaseService.executeSql<{ sessionId: string; createdAt: string }>(
      `SELECT lower(a.kvt_regardingobjectid) AS sessionId, MAX(a.CreatedAt) AS createdAt
       FROM kvt_attestation a JOIN __pending_changes change
         ON change.tableName = 'kvt_attestation' AND change.recordId = a.id
       WHERE a.kvt_name = ? AND ${IS_ACTIVE} AND COALESCE(a.kvt_recordversion, '') = ''
       GROUP BY lower(a.kvt_regardingobjectid)`,
      [CAREGIVER_LIVE_SIGNATURE],
    ),
  ]);
  return { versioned, atSubmit: new Map(unsent.map(({ sessionId, createdAt }) => [sessionId, createdAt])) };
}

/** Whether a signature that the server asks for was given on this device. */
export function isSignedLocally(
  local: LocalCaregiverSignatures,
  row: {
    readonly encounterServiceId: string;
    readonly noteVersion: string;
    readonly submittedOn: string | null;
  },
): boolean {
  if (local.versioned.has(signatureKey(row.encounterServiceId, row.noteVersion))) return true;
  const signedAt = local.atSubmit.get(row.encounterServiceId.toLowerCase());
  if (!signedAt) return false;
  return !row.submittedOn || wholeSeconds(signedAt) >= wholeSeconds(row.submittedOn);
}

const wholeSeconds = (time: string) => Math.floor(parseUtcMs(time) / 1000);

/** A signature that the push has given up on without an answer doesn't count: it has to be asked for again. */
async function readVersionedKeys(name: string, condition = '', params: string[] = []): Promise<Set<string>> {
  const rows = await databaseService.executeSql<{ sessionId: string; noteVersion: string }>(
    `SELECT a.kvt_regardingobjectid AS sessionId, a.kvt_recordversion AS noteVersion
     FROM kvt_attestation a ${QUEUED_CHANGE_JOIN}
     LEFT JOIN signature_upload_queue upload ON upload.attestationId = a.id
     WHERE a.kvt_name = ? AND ${IS_ACTIVE} AND COALESCE(a.kvt_recordversion, '') <> '' AND upload.refusedAt IS NULL
       AND (COALESCE(change.attempts, 0) < ${PUSH_ATTEMPT_PARK_THRESHOLD} OR upload.refusalCode IS NOT NULL)
       ${condition}`,
    [name, ...params],
  );
  return new Set(rows.map(({ sessionId, noteVersion }) => signatureKey(sessionId, noteVersion)));
}
