// Moves a session: its encounter and the practitioner's part in it change together or not at all. Whatever keeps the
// change from being written rejects.

import { SESSION_SERVICE_TYPE_CODES } from '../../../config/optionSets';
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { runEncounterServicesCommand } from '../../../ground/platform/commandGate';
import { inTransaction, updateRow } from '../../../queries/queuedWrites';
import { type DriveTimeRouteInput, driveTimeRouteFields } from '../../../shared/sessions/driveTime';
import { optionLabel, toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { toLocalDateOnly, toSqlUtcDateTime } from '../../../shared/time/dates';
import { moveObservations } from '../../observations/persistence/summaryObservation';
import { scoreSessionRates } from '../ending/scoreSessionRates';
import { assertLocationAvailable } from '../location/LocationGuard';
import { telehealthSupervision } from './createEncounterService';
import { readPlannedService } from './plannedService';
import { assertSessionTimes, wholeMinutesBetween } from './sessionTimes';
import { recordTimeEdit } from './TimeEditOutcomes';

const SUBMITTED_TEXT = 'This session has already been submitted and can’t be changed any more.';

export interface SessionEdit {
  sessionId: string;
  encounterId: string;
  startTimeLocal: Date;
  endTimeLocal: Date;
  isBCBASupervisionViaTelecare: boolean;
  locationId: string;
  carePlanActivityId: string;
  driveTimeRoute?: DriveTimeRouteInput;
}

export const editEncounterService = {
  /** The check throws once the edit must not be written any more. */
  edit(edit: SessionEdit, check: () => void = guardCurrentConnectionGeneration()): Promise<void> {
    return runEncounterServicesCommand(async () => {
      await assertSessionTimes(edit.startTimeLocal, edit.endTimeLocal);
      await assertLocationAvailable(edit.locationId, edit.encounterId);
      await updateSession(edit, check);
    });
  },
};

async function updateSession(edit: SessionEdit, check: () => void): Promise<void> {
  const session = await databaseService.getAssignmentById(edit.sessionId);
  if (!session) throw new Error(`EncounterService not found for id "${edit.sessionId}"`);
  // Its times were signed, maybe on another device while the form was open.
  if (toAssignmentStatusName(session.statuscode) === 'Submitted') throw new Error(SUBMITTED_TEXT);
  const isAssignment = optionLabel(session.serviceType, SESSION_SERVICE_TYPE_CODES) === 'Assignment';
  // The form may name the service of an older session by something else than an activity: that service stays.
  const service =
    isAssignment && edit.carePlanActivityId ? await readPlannedService(edit.carePlanActivityId) : null;

  const locationId = edit.locationId || null;
  const start = toSqlUtcDateTime(edit.startTimeLocal);
  const end = toSqlUtcDateTime(edit.endTimeLocal);
  const duration = wholeMinutesBetween(edit.startTimeLocal, edit.endTimeLocal);
  await inTransaction(async (tx) => {
    check();
    const hasEncounter = await updateRow(tx, 'msemr_encounter', edit.encounterId, {
      kvt_location_id: locationId,
      msemr_periodstart: start,
      kvtemr_periodend: end,
      kvtemr_duration: duration,
      ...(service?.healthcareServiceId && { kvt_form_service_id: service.healthcareServiceId }),
    });
    if (!hasEncounter) throw new Error(`Encounter not found for id "${edit.encounterId}"`);
    await updateRow(tx, 'kvt_encounterassignment', edit.sessionId, {
      kvt_periodstart: start,
      kvt_periodend: end,
      kvt_duration: duration,
      kvt_scheduledperiodstart: null,
      kvt_scheduledperiodend: null,
      kvt_bcbasupervisionviatelehealth: telehealthSupervision(edit.isBCBASupervisionViaTelecare),
      kvt_validationstatus: 'Pending',
      ...(service && {
        kvt_careplanactivity_id: edit.carePlanActivityId,
        kvt_authorizationservice_id: service.authorizationServiceId,
      }),
      ...driveTimeRouteFields(locationId, edit.driveTimeRoute),
    });
    const hasOtherDay = toLocalDateOnly(start) !== toLocalDateOnly(session.periodStart);
    if (hasOtherDay) {
      const move = { fromIso: session.periodStart, toIso: edit.startTimeLocal.toISOString() };
      await moveObservations(tx, edit.sessionId, move);
    }
  });
  await recordTimeEdit(
    edit.sessionId,
    { start: session.periodStart, end: session.periodEnd, duration: session.duration },
    { start, end, duration },
  );
  if (duration !== session.duration) await scoreSessionRates(edit.sessionId);
}
