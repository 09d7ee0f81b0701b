// Schedules a single session: its encounter and the practitioner's part in it, written whole or not at all. Whatever
// keeps the session from being written rejects.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { generateId } from '../../../ground/ids/ids';
import { changeAndSend, insertRow } from '../../../queries/queuedWrites';
import { type DriveTimeRouteInput, driveTimeRouteFields } from '../../../shared/sessions/driveTime';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { assertLocationAvailable } from '../location/LocationGuard';
import { runSessionWrite } from '../runSessionWrite';
import { readPlannedService } from './plannedService';
import { assertSessionTimes, wholeMinutesBetween } from './sessionTimes';

export interface NewSession {
  startTimeLocal: Date;
  endTimeLocal: Date;
  isBCBASupervisionViaTelecare: boolean;
  episodeOfCareId: string;
  carePlanActivityId: string;
  locationId: string;
  practitionerId: string;
  driveTimeRoute?: DriveTimeRouteInput;
}

export const createEncounterService = {
  /** Gives the new session's id. */
  create(session: NewSession): Promise<string> {
    // Taken at the call, before the first wait, and called inside the write: a session that was
    // entered on one connection must not be written on a later one, however long the checks take.
    const guard = guardCurrentConnectionGeneration();
    return runSessionWrite(async () => {
      // Both checks reject ahead of the write, so a session with wrong times or an unknown place
      // leaves no row and nothing queued.
      await assertSessionTimes(session.startTimeLocal, session.endTimeLocal);
      await assertLocationAvailable(session.locationId);
      return insertSession(session, guard);
    });
  },
};

async function insertSession(session: NewSession, guard: () => void): Promise<string> {
  const service = await readPlannedService(session.carePlanActivityId);
  // Only the activity leads to the learner: without it no list would ever show the session.
  if (!service)
    throw new Error(`createEncounterService: no care plan activity "${session.carePlanActivityId}"`);

  // Both ids are made up front, as the assignment has to name its encounter within the same write.
  const encounterId = generateId();
  const assignmentId = generateId();
  // An empty choice is stored as null, here and in the drive time fields that take the same value.
  const locationId = session.locationId || null;
  // Both rows get the same values, so they agree on the period: 10:00 to 11:30 UTC gives
  // '2026-03-02 10:00:00' as start and 90 minutes in each.
  const start = toSqlUtcDateTime(session.startTimeLocal);
  const end = toSqlUtcDateTime(session.endTimeLocal);
  const duration = wholeMinutesBetween(session.startTimeLocal, session.endTimeLocal);
  await changeAndSend(async (tx) => {
    guard();
    // The encounter goes first because the assignment points to it; the writes are queued in the
    // same order.
    await insertRow(tx, 'msemr_encounter', encounterId, {
      kvt_location_id: locationId,
      msemr_periodstart: start,
      kvtemr_periodend: end,
      kvtemr_duration: duration,
      kvt_form_service_id: service.healthcareServiceId,
      kvt_scheduletype: 'SingleEncounter',
    });
    await insertRow(tx, 'kvt_encounterassignment', assignmentId, {
      kvt_encounter_id: encounterId,
      kvt_servicetype: 'Assignment',
      kvt_periodstart: start,
      kvt_periodend: end,
      kvt_duration: duration,
      kvt_encounterpractitioner_id: session.practitionerId || null,
      kvt_careplanactivity_id: session.carePlanActivityId,
      kvt_authorizationservice_id: service.authorizationServiceId,
      kvt_bcbasupervisionviatelehealth: telehealthSupervision(session.isBCBASupervisionViaTelecare),
      kvt_validationstatus: 'Pending',
      statuscode: 'Scheduled',
      ...driveTimeRouteFields(locationId, session.driveTimeRoute),
    });
  });
  // The app's session id is the assignment's. The encounter has an id of its own, which an edit
  // must be given as encounterId.
  return assignmentId;
}

/** Unknown where the organisation doesn't use telehealth. */
export const telehealthSupervision = (isViaTelecare: boolean): boolean | null =>
  featureFlagService.isEnabled('enableTelecareSession') ? isViaTelecare : null;
