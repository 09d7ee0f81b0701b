// Moves a session: its encounter and the practitioner's part in it change together or not at all. Only what the user changed
// is written. Whatever keeps the change from being written rejects.
import { endOfToday, startOfToday } from 'date-fns';
import { SESSION_SERVICE_TYPE_CODES } from '../../../config/optionSets';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { formatDate, formatTime } from '../../../ground/dates/formatDates';
import { changeAndSend, type QueuedWriter, type RowFields, updateRow } from '../../../queries/queuedWrites';
import {
  encounterServiceHasObservations,
  isSessionRecorded,
} from '../../../queries/sessions/sessionDataState';
import { type EncounterAssignment, getAssignmentById } from '../../../queries/sessions/sessions';
import { changedFields } from '../../../shared/edits/mergeEdit';
import { type DriveTimeRouteInput, driveTimeRouteFields } from '../../../shared/sessions/driveTime';
import { isValidationPassed, optionLabel, toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { toLocalDateOnly, toSqlUtcDateTime } from '../../../shared/time/dates';
import { moveObservations } from '../../observations/persistence/summaryObservation';
import { scoreSessionRates } from '../ending/scoreSessionRates';
import { assertLocationAvailable } from '../location/LocationGuard';
import { runSessionWrite } from '../runSessionWrite';
import { pauseStopwatches } from '../stopwatchStorage';
import { telehealthSupervision } from './createEncounterService';
import { readPlannedService } from './plannedService';
import { readDate, replannedFields } from './sessionPeriod';
import { assertSessionTimes, floorToMinute, wholeMinutesBetween } from './sessionTimes';
import { recordTimeEdit } from './TimeEditOutcomes';

/** What the form holds of a session. */
export interface SessionDetails {
  startTimeLocal: Date;
  endTimeLocal: Date;
  isBCBASupervisionViaTelecare: boolean;
  locationId: string;
  carePlanActivityId: string;
}

/** A stored session may lack its times. */
export interface ShownDetails extends Omit<SessionDetails, 'startTimeLocal' | 'endTimeLocal'> {
  startTimeLocal: Date | null;
  endTimeLocal: Date | null;
}

export interface SessionEdit extends SessionDetails {
  sessionId: string;
  encounterId: string;
  driveTimeRoute?: DriveTimeRouteInput;
  /** What the form was filled from. Without it everything counts as changed. */
  shown?: ShownDetails;
}

const DEACTIVATED_TEXT = 'This session was deactivated by your organization and can’t be changed any more.';
const CLOSED_TEXTS: Readonly<Record<string, string>> = {
  Submitted: 'This session has already been submitted and can’t be changed any more.',
  Canceled: 'This session has been canceled. Reschedule it before you change it.',
  Inactive: DEACTIVATED_TEXT,
  PendingDelete: DEACTIVATED_TEXT,
};
const RUNNING_TEXT = 'This session is in progress and has data. End it before you move it to another day.';
const DATA_TEXT =
  'Data were recorded in this session in the meantime. Open it again to see what can still be changed.';

export const editEncounterService = {
  /** The check throws once the edit must not be written any more. */
  edit(edit: SessionEdit, check: () => void = guardCurrentConnectionGeneration()): Promise<void> {
    return runSessionWrite(() => writeEdit(edit, check));
  },
};

async function writeEdit(edit: SessionEdit, check: () => void): Promise<void> {
  const changes = changesOf(edit);
  const times = 'startTimeLocal' in changes || 'endTimeLocal' in changes ? timesOf(edit) : null;
  if (times) await assertSessionTimes(edit.startTimeLocal, edit.endTimeLocal);
  if ('locationId' in changes) await assertLocationAvailable(edit.locationId, edit.encounterId);
  const before = await changeAndSend(async (tx) => {
    check();
    const session = await readEditable(edit.sessionId);
    if (times) assertSameTimes(session, edit.shown);
    await assertFitsData(session, edit, changes);
    await writeFields(tx, edit, session, changes, times);
    return session;
  });
  if (times) await followNewTimes(before, times);
}

/** Another device may have closed the session while the form was open. */
async function readEditable(sessionId: string): Promise<EncounterAssignment> {
  const session = await getAssignmentById(sessionId);
  if (!session) throw new Error(`EncounterService not found for id "${sessionId}"`);
  const closedText = CLOSED_TEXTS[toAssignmentStatusName(session.statuscode) ?? ''];
  if (closedText) throw new Error(closedText);
  return session;
}

function changesOf({ shown, ...edit }: SessionEdit): Partial<SessionDetails> {
  const { startTimeLocal, endTimeLocal, isBCBASupervisionViaTelecare, locationId, carePlanActivityId } = edit;
  const details = { isBCBASupervisionViaTelecare, locationId, carePlanActivityId };
  const edited = { startTimeLocal, endTimeLocal, ...details };
  return shown ? (changedFields<ShownDetails>(shown, edited) as Partial<SessionDetails>) : edited;
}

const timesOf = ({ startTimeLocal, endTimeLocal }: SessionEdit) => ({
  start: toSqlUtcDateTime(startTimeLocal),
  end: toSqlUtcDateTime(endTimeLocal),
  duration: wholeMinutesBetween(startTimeLocal, endTimeLocal),
});

type EditedTimes = ReturnType<typeof timesOf>;

/** Start and end are one thing: a new length for the old start would take back that somebody else has moved the session. */
function assertSameTimes({ periodStart, periodEnd }: EncounterAssignment, shown?: ShownDetails): void {
  const isMoved = (stored: string | null, before: Date | null | undefined) => {
    const now = readDate(stored);
    return now && before && floorToMinute(now).getTime() !== floorToMinute(before).getTime();
  };
  if (!periodStart || !periodEnd) return;
  if (!isMoved(periodStart, shown?.startTimeLocal) && !isMoved(periodEnd, shown?.endTimeLocal)) return;
  throw new Error(
    `This session was moved in the meantime, to ${formatDate(periodStart)}, ${formatTime(periodStart)} – ` +
      `${formatTime(periodEnd)}. Open it again to change its times.`,
  );
}

/**
 * The form offers neither another service, which may be another learner's, nor a day to come for a session that has data; but
 * these may be newer than the form.
 */
async function assertFitsData(
  session: EncounterAssignment,
  { shown, startTimeLocal }: SessionEdit,
  changes: Partial<SessionDetails>,
): Promise<void> {
  const isPutOff = 'startTimeLocal' in changes && startTimeLocal > endOfToday() && !isRunning(session);
  if (!shown || !('carePlanActivityId' in changes || isPutOff)) return;
  if (await encounterServiceHasObservations(session.id)) throw new Error(DATA_TEXT);
}

async function writeFields(
  tx: QueuedWriter,
  edit: SessionEdit,
  session: EncounterAssignment,
  changes: Partial<SessionDetails>,
  times: EditedTimes | null,
): Promise<void> {
  const { sessionId, encounterId, carePlanActivityId, driveTimeRoute } = edit;
  const locationId = edit.locationId || null;
  const service = 'carePlanActivityId' in changes ? await readNewService(session, carePlanActivityId) : null;
  const encounterFields: RowFields = {
    ...('locationId' in changes && { kvt_location_id: locationId }),
    ...(times && {
      msemr_periodstart: times.start,
      kvtemr_periodend: times.end,
      kvtemr_duration: times.duration,
    }),
    ...(service?.healthcareServiceId && { kvt_form_service_id: service.healthcareServiceId }),
  };
  const sessionFields: RowFields = {
    ...(times && hasOtherDay(session, times) && (await unstartedFields(session, edit.startTimeLocal))),
    ...(times && {
      kvt_periodstart: times.start,
      kvt_periodend: times.end,
      kvt_duration: times.duration,
      kvt_scheduledperiodstart: null,
      kvt_scheduledperiodend: null,
    }),
    ...('isBCBASupervisionViaTelecare' in changes && {
      kvt_bcbasupervisionviatelehealth: telehealthSupervision(edit.isBCBASupervisionViaTelecare),
    }),
    ...(service && {
      kvt_careplanactivity_id: carePlanActivityId,
      kvt_authorizationservice_id: service.authorizationServiceId,
    }),
    ...driveTimeRouteFields(locationId, driveTimeRoute),
  };
  const isUnchanged = Object.keys({ ...encounterFields, ...sessionFields }).length === 0;
  // One that was refused is judged again, as what it was refused for may have changed.
  if (isUnchanged && isValidationPassed(session.validationStatus)) return;
  if (Object.keys(encounterFields).length > 0) {
    const hasEncounter = await updateRow(tx, 'msemr_encounter', encounterId, encounterFields);
    if (!hasEncounter) throw new Error(`Encounter not found for id "${encounterId}"`);
  }
  await updateRow(tx, 'kvt_encounterassignment', sessionId, {
    ...sessionFields,
    kvt_validationstatus: 'Pending',
  });
  if (times && hasOtherDay(session, times)) {
    const move = { fromIso: session.periodStart, toIso: edit.startTimeLocal.toISOString() };
    await moveObservations(tx, sessionId, move);
  }
}

/** The form may name the service of an older session by something else than an activity: that service stays. */
async function readNewService({ serviceType }: EncounterAssignment, carePlanActivityId: string) {
  const isAssignment = optionLabel(serviceType, SESSION_SERVICE_TYPE_CODES) === 'Assignment';
  return isAssignment && carePlanActivityId ? readPlannedService(carePlanActivityId) : null;
}

// --- Another day ------------------------------------------------------------------------------------

const hasOtherDay = ({ periodStart }: EncounterAssignment, { start }: EditedTimes): boolean =>
  toLocalDateOnly(start) !== toLocalDateOnly(periodStart);

const isRunning = ({ statuscode }: EncounterAssignment): boolean =>
  toAssignmentStatusName(statuscode) === 'InProgress';

/**
 * A session that has begun can't take place on another day: it is planned anew for that one. So is one that was ended with
 * nothing done in it, when the new day is still to come.
 */
async function unstartedFields(session: EncounterAssignment, newStart: Date): Promise<RowFields> {
  const isEnded = toAssignmentStatusName(session.statuscode) === 'Incomplete';
  const canBeHeld = isEnded && newStart >= startOfToday();
  if (!isRunning(session) && !canBeHeld) return {};
  if (!(await isSessionRecorded(session.id))) return { ...replannedFields(session), statuscode: 'Scheduled' };
  if (isEnded) return {};
  throw new Error(RUNNING_TEXT);
}

async function followNewTimes(before: EncounterAssignment, times: EditedTimes): Promise<void> {
  const { id, periodStart: start, periodEnd: end, duration } = before;
  if (isRunning(before) && hasOtherDay(before, times)) {
    await databaseService.clearInProgressSessionId(id);
    await pauseStopwatches(id);
  }
  await recordTimeEdit(id, { start, end, duration }, times);
  if (times.duration !== duration) await scoreSessionRates(id);
}
