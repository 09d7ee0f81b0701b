// Settles the statuses that rows leave open, for a whole list at once: from the data recorded for each session and from
// its day. Changes the given sessions in place.
import {
  getObservationDataForEncounters,
  type SessionObservationData,
} from '../../../queries/sessions/sessionDataState';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { isValidationError } from '../../../shared/text/optionLabels';
import type { Session } from '../list/Session';
import { presentReadyToSubmitStatus } from './deriveSessionStatus';
import { noteCompleteness, statusFromData } from './noteCompleteness';
import { reportServiceChainGaps } from './serviceChain';

const PIPELINE_KEPT_STATUSES: readonly SessionStatus[] = [
  'in-progress',
  'declined',
  'canceled',
  'submitted',
  'pending-validation',
  'validating',
  // The organisation has withdrawn the session: nobody owes data for it.
  'inactive',
  'draft',
];

export interface StatusPipelineOptions {
  /** For lists that show no notes: only the notes on which a status depends are read, and none is handed on. */
  readonly statusesOnly?: boolean;
}

/** Rejects when the sessions' data can't be read. */
export async function runStatusPipeline(
  sessions: readonly Session[],
  { statusesOnly = false }: StatusPipelineOptions = {},
): Promise<void> {
  if (sessions.length === 0) return;
  void reportServiceChainGaps(sessions);
  const open = new Set(sessions.filter(needsDeriving));
  const openIds = [...open].map(({ id }) => id);
  const data = await getObservationDataForEncounters(
    statusesOnly ? openIds : sessions.map(({ id }) => id),
    openIds,
  );
  for (const session of sessions) {
    const recorded = data.get(session.id);
    if (open.has(session)) {
      const completeness = noteCompleteness(session.class, recorded);
      const { status, reason } = statusFromData(session.startDate, completeness, isTouched(session));
      session.status = presentReadyToSubmitStatus(status, session.validationStatus);
      if (reason) session.incompleteReason = reason;
      else delete session.incompleteReason;
    }
    if (!statusesOnly) Object.assign(session, recordedNote(recorded));
  }
}

/** The session's note as it is stored: another device may have changed it. */
export const recordedNote = (
  data: SessionObservationData | undefined,
): Pick<Session, 'narrativeText' | 'narrativeJson'> => ({
  narrativeText: data?.narrativeText ?? undefined,
  narrativeJson: data?.narrativeJson ?? undefined,
});

function needsDeriving({ serviceChainGap, status, validationStatus }: Session): boolean {
  // Without its service nothing tells which data the session needs.
  if (serviceChainGap) return false;
  if (!PIPELINE_KEPT_STATUSES.includes(status)) return true;
  return status === 'pending-validation' && (!validationStatus || isValidationError(validationStatus));
}

const isTouched = ({ assignmentStatus, status }: Session): boolean =>
  assignmentStatus === 'Incomplete' || assignmentStatus === 'ReadytoSubmit' || status === 'in-progress';
