// The two queues of notes that wait for a signature: as the platform lists them, without those that were signed on this
// device already, and with the names and refusals that only this device knows.
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import {
  CAREGIVER_LIVE_SIGNATURE,
  SUPERVISING_BCBA_LIVE_SIGNATURE,
  signatureKey,
} from '../../services/signing/signatureNames';
import {
  hasLaterActiveSignature,
  isSignedLocally,
  listRefusedSignatures,
  localCaregiverSignatures,
  localSupervisorSignatureKeys,
  type RefusedSignature,
} from '../../services/signing/signatureRecords';
import {
  CaregiverQueueUnavailableError,
  type SignatureRequest,
  supervisorSignatureService,
} from '../../services/signing/supervisorSignatureService';
import { useAuthStore } from '../auth/useAuthStore';
import type { SignatureQueue } from './HomeDashboardState';
import { lookupSignatureQueueNames } from './lookupSignatureQueueNames';

/** The server can't tell for the moment. */
export interface UnavailableQueue {
  /** How long it asks to wait; 0 when it doesn't say. */
  readonly retryAfterMs: number;
}

const supervisorLog = logger.child('SupervisorSignatureQueue');
const caregiverLog = logger.child('CaregiverSignatureQueue');

const signedInUser = (): string | null => (databaseService.isReady() ? useAuthStore.getState().userId : null);

/** Null when it can't be read. */
export async function readSupervisorQueue(): Promise<SignatureQueue | null> {
  const userId = signedInUser();
  if (!userId) return null;
  try {
    const [requests, signedHere] = await Promise.all([
      supervisorSignatureService.fetchSupervisorSignatures(),
      localSupervisorSignatureKeys(userId),
    ]);
    const open = requests.filter(
      ({ encounterServiceId, noteVersion }) => !signedHere.has(signatureKey(encounterServiceId, noteVersion)),
    );
    const isOwn = ({ name, actorId }: RefusedSignature) =>
      name === SUPERVISING_BCBA_LIVE_SIGNATURE && actorId?.toLowerCase() === userId.toLowerCase();
    return await describe(open, isOwn);
  } catch (error) {
    supervisorLog.note('Supervisor signature queue load failed:', error);
    return null;
  }
}

/** Null when it can't be read. */
export async function readCaregiverQueue(): Promise<SignatureQueue | UnavailableQueue | null> {
  if (!signedInUser()) return null;
  try {
    const [requests, signedHere] = await Promise.all([
      supervisorSignatureService.fetchCaregiverSignatures(),
      localCaregiverSignatures(),
    ]);
    const open = requests.filter((request) => !isSignedLocally(signedHere, request));
    const isCaregivers = ({ name }: RefusedSignature) => name === CAREGIVER_LIVE_SIGNATURE;
    return await describe(open, isCaregivers);
  } catch (error) {
    if (error instanceof CaregiverQueueUnavailableError) return { retryAfterMs: error.retryAfterMs };
    caregiverLog.note('Caregiver signature queue load failed:', error);
    return null;
  }
}

async function describe(
  requests: readonly SignatureRequest[],
  isOfQueue: (refused: RefusedSignature) => boolean,
): Promise<SignatureQueue> {
  if (requests.length === 0) return [];
  const ids = [...new Set(requests.map(({ encounterServiceId }) => encounterServiceId.toLowerCase()))];
  const [namesOf, refusals] = await Promise.all([lookupSignatureQueueNames(ids), listRefusedSignatures()]);
  const codes = new Map<string, string | null>();
  for (const refused of refusals.filter(isOfQueue)) {
    const sessionId = refused.encounterAssignmentId.toLowerCase();
    // The newest refusal of a session comes first, and counts.
    if (!ids.includes(sessionId) || codes.has(sessionId)) continue;
    // Signed again since, it needs nobody's attention any more.
    codes.set(sessionId, (await hasLaterActiveSignature(refused)) ? null : refused.code);
  }
  return requests.map((request) => ({
    ...request,
    ...namesOf(request.encounterServiceId),
    refusalCode: codes.get(request.encounterServiceId.toLowerCase()) || null,
  }));
}
