import { IN_ID_LIST, idList } from '../../database/base/idList';
import { logger } from '../../ground/logger/logger';
import { readSessionRows } from '../../services/sessions/list/readSessionRows';
import type { SignatureQueueRow } from './HomeDashboardState';

export type SignatureQueueNames = Pick<SignatureQueueRow, 'patientName' | 'providerName' | 'serviceName'>;

const NO_NAMES: SignatureQueueNames = { patientName: null, providerName: null, serviceName: null };

const log = logger.child('SupervisorSignatureQueue');

/** Tells the names of a session, as far as this device knows them. Never rejects. */
export async function lookupSignatureQueueNames(
  sessionIds: readonly string[],
): Promise<(sessionId: string) => SignatureQueueNames> {
  const names = new Map<string, SignatureQueueNames>();
  try {
    // The platform and the local rows may write an id in different letter cases.
    const ids = sessionIds.flatMap((id) => [id, id.toLowerCase(), id.toUpperCase()]);
    const rows =
      ids.length > 0 ? await readSessionRows(` AND ea.id ${IN_ID_LIST}`, [idList(new Set(ids))]) : [];
    for (const { id, patientName, providerName, serviceName } of rows) {
      names.set(id.toLowerCase(), { patientName, providerName, serviceName });
    }
  } catch (error) {
    log.note('Signature queue names lookup failed:', error);
  }
  return (sessionId) => names.get(sessionId.toLowerCase()) ?? NO_NAMES;
}
