// Session writes that no screen waits for. Every later read of sessions does, and so does a closing account or window: the
// user has seen them done.
import { logger } from '../../ground/logger/logger';
import type { QueuedWriter } from '../../queries/queuedWrites';
import {
  type EncounterAssignment,
  rewriteSession,
  type SessionFields,
} from '../../queries/sessions/sessions';
import { runSessionWrite } from '../../services/sessions/runSessionWrite';
import { isClosedAssignment } from '../../services/sessions/status/sessionStatusRules';
import { isValidatingStatus, toAssignmentStatusName } from '../../shared/text/optionLabels';

const log = logger.child('SessionsStore');

export function runTrackedSessionWrite(name: string, write: () => Promise<void>): void {
  runSessionWrite(write, { shownAs: 'done' }).catch((error) => log.warn(`${name} DB write failed:`, error));
}

/** The server takes no changes of a session while it validates it: the session then asks to be validated anew. */
export async function writeStatusChange(
  id: string,
  fieldsFor: (session: EncounterAssignment, tx: QueuedWriter) => SessionFields | Promise<SessionFields>,
  beforeWrite: () => void,
): Promise<void> {
  await rewriteSession(id, async (session, tx) => {
    beforeWrite();
    if (!session) return null;
    const { statuscode, validationStatus } = session;
    // A canceled one can be brought back.
    const isCanceled = toAssignmentStatusName(statuscode) === 'Canceled';
    if (!isCanceled && isClosedAssignment(statuscode)) throw new Error('the session is closed already');
    const fields = await fieldsFor(session, tx);
    return {
      fields: isValidatingStatus(validationStatus) ? { ...fields, kvt_validationstatus: 'Pending' } : fields,
    };
  });
}
