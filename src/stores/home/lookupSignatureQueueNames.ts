import { logger } from '../../ground/logger/logger';
import { readSessionNames, type SessionNames } from '../../queries/sessions/sessionNames';

const NO_NAMES: SessionNames = { patientName: null, providerName: null, serviceName: null };

const log = logger.child('SupervisorSignatureQueue');

/** Tells the names of a session, as far as this device knows them. Never rejects. */
export async function lookupSignatureQueueNames(
  sessionIds: readonly string[],
): Promise<(sessionId: string) => SessionNames> {
  try {
    const names = await readSessionNames(sessionIds);
    return (sessionId) => names.get(sessionId.toLowerCase()) ?? NO_NAMES;
  } catch (error) {
    log.note('Signature queue names lookup failed:', error);
    return () => NO_NAMES;
  }
}
