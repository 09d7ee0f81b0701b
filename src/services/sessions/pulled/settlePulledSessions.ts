// What the server says of today's sessions may end the one that runs on this device, or let one run here again.
import type { SqlExecutor } from '../../../database/base/types';
import { sessionLeftHereKey } from '../../../database/tables/InProgressAdoption';
import { IN_PROGRESS_SESSION, LocalVariables } from '../../../database/tables/localVariables';
import { logger } from '../../../ground/logger/logger';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { type StoredOption, toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { toLocalDateOnly } from '../../../shared/time/dates';
import { hasSessionEnded } from '../status/sessionStatusRules';
import { pauseStopwatches } from '../stopwatchStorage';
import { tellOfUnsavedTimings } from './tellOfUnsavedTimings';

const log = logger.child('inProgressAdoption');

/** Follows what the server says of today's sessions with the markers of this device. */
export async function settlePulledSessions(
  db: SqlExecutor,
  rows: readonly Record<string, unknown>[],
  trackedSessionId: string | null,
  userId: string | null,
): Promise<void> {
  const variables = new LocalVariables(db);
  const running = await variables.getLocalVariable(IN_PROGRESS_SESSION).catch(() => null);
  for (const row of rows) {
    const session = readPulledSession(row);
    const isTracked = idsEqual(session.id, trackedSessionId);
    // The session may have been given to a colleague, who has ended it.
    const isRunning = running !== null && idsEqual(session.id, running);
    const isOwn = idsEqual(session.practitionerId, userId);
    if (!(isRunning || isTracked || isOwn)) continue;
    // A device may hear only on a later day that the session which runs on it was ended.
    if (!isRunning && toLocalDateOnly(session.periodStart) !== today()) continue;
    try {
      if (session.status === 'Scheduled') {
        await variables.deleteLocalVariable(sessionLeftHereKey(session.id));
      } else if (hasStoppedRunning(session, isTracked)) {
        // A canceled session may be brought back.
        void (session.status === 'Canceled' ? pauseStopwatches : tellOfUnsavedTimings)(session.id);
        if (isRunning) await variables.clearInProgressSessionId(running);
      }
    } catch (error) {
      log.warn('could not settle a pulled session', { sessionId: session.id }, error);
    }
  }
}

interface PulledSession {
  readonly id: string;
  readonly status: string | null;
  readonly practitionerId: string;
  readonly periodStart: string;
  readonly hasEnded: boolean;
}

/** The server may still hold the status from before a session was started here, which then has no end. */
function hasStoppedRunning({ status, hasEnded }: PulledSession, isTracked: boolean): boolean {
  if (!hasSessionEnded(status)) return false;
  if (status !== 'Incomplete' && status !== 'ReadytoSubmit') return true;
  return hasEnded && !isTracked;
}

function readPulledSession(row: Record<string, unknown>): PulledSession {
  const fields = new Map(Object.entries(row).map(([column, value]) => [column.toLowerCase(), value]));
  const text = (column: string) => String(fields.get(column) ?? '');
  return {
    id: text('id'),
    status: toAssignmentStatusName(fields.get('statuscode') as StoredOption),
    practitionerId: text('kvt_encounterpractitioner_id'),
    periodStart: text('kvt_periodstart'),
    hasEnded: text('kvt_actualperiodend') !== '',
  };
}

const today = () => formatDateKey(new Date());
