// Writes of sessions: planning, moving, starting, ending, canceling and signing them.

import { createEncounterService } from '../../../src/services/sessions/editing/createEncounterService';
import { editEncounterService } from '../../../src/services/sessions/editing/editEncounterService';
import { readDate, replannedFields } from '../../../src/services/sessions/editing/sessionPeriod';
import { EndObservationsService } from '../../../src/services/sessions/ending/EndObservationsService';
import { EndSessionService } from '../../../src/services/sessions/ending/EndSessionService';
import { storeStartPlace } from '../../../src/services/sessions/start/storeStartPlace';
import { writeSessionStart } from '../../../src/services/sessions/start/writeSessionStart';
import { pushEndedSessionQueue } from '../../../src/services/sessions/submit/pushSessionQueue';
import { recordCaregiverSignature } from '../../../src/services/signing/recordSignatures';
import { MILEAGE_SOURCE_CODES } from '../../../src/shared/sessions/driveTime';
import { writeStatusChange } from '../../../src/stores/sessions/trackedWrites';
import type { Scene, WriterCalls } from './Scene';

/**
 * Builds arguments for the functions that plan, change, start, end, cancel and sign sessions, and
 * calls them. An entry that works on a stored session draws one in the status its step requires:
 * planned for editing, starting and canceling, running for ending. The entries thus depend on each
 * other's results, since a session can only be ended here once one is in progress. New times come
 * from `freeTime`, far enough ahead to spread the sessions out.
 */
const HOUR_MS = 3_600_000;
/**
 * Stands in where a writer wants a check to run before it writes; it does nothing and never stops
 * the write.
 */
const NO_CHECK = () => undefined;
/**
 * Both conditions use the alias `s` from the query of `scene.session`, which adds them to its own
 * limits: an open status and the signed-in person.
 */
const IS_RUNNING = "s.statuscode = 'InProgress'";
const IS_PLANNED = "s.statuscode = 'Scheduled'";

export const SESSION_CALLS: WriterCalls = {
  async 'createEncounterService.create'(scene) {
    // The episode of care is read from the care plan of the activity, so the two ids passed on
    // always belong together.
    const activity = await scene.row<{ id: string; episodeOfCareId: string }>(
      `SELECT activity.id, cp.msemr_EpisodeOfCare_id AS episodeOfCareId FROM msemr_careplanactivity activity
       JOIN msemr_careplan cp ON cp.id = activity.msemr_careplan_id ORDER BY activity.id`,
    );
    // Drawn even when the flag below then leaves the route out. The end place comes from the same
    // list as the start place and may be equal to it.
    const drive = { endLocationId: await location(scene), mileage: scene.number() };
    await createEncounterService.create({
      ...freeTime(scene),
      isBCBASupervisionViaTelecare: scene.flag(),
      episodeOfCareId: activity.episodeOfCareId,
      carePlanActivityId: activity.id,
      locationId: await location(scene),
      practitionerId: scene.userId,
      driveTimeRoute: scene.flag() ? { ...drive, mileageSource: MILEAGE_SOURCE_CODES.manual } : null,
    });
  },
  async 'editEncounterService.edit'(scene) {
    // The activity stays that of the session; only times, place, telecare and route change.
    // Without a new route 'leave' is passed, whereas a new session gets null.
    const { id: sessionId, encounterId, activityId } = await scene.session(IS_PLANNED);
    const drive = { endLocationId: await location(scene), mileage: scene.number() };
    await editEncounterService.edit({
      ...freeTime(scene),
      sessionId,
      encounterId,
      isBCBASupervisionViaTelecare: scene.flag(),
      locationId: await location(scene),
      carePlanActivityId: activityId,
      driveTimeRoute: scene.flag() ? { ...drive, mileageSource: MILEAGE_SOURCE_CODES.manual } : 'leave',
    });
  },
  async writeSessionStart(scene) {
    const { id, startsAt } = await scene.session(IS_PLANNED);
    // Starts at the planned time, or at the present time if that cannot be read.
    await writeSessionStart(id, readDate(startsAt) ?? new Date(), NO_CHECK);
  },
  async storeStartPlace(scene) {
    const { id: sessionId } = await scene.session(IS_RUNNING);
    const position = { latitude: scene.number() + 0.123_456, longitude: -scene.number() - 0.654_321 };
    await storeStartPlace({ sessionId, startedAt: null, position, beforeWrite: NO_CHECK });
  },
  async 'EndSessionService.endSession'(scene) {
    const { id: encounterAssignmentId, startsAt } = await scene.session(IS_RUNNING);
    const session = { isDirectTreatmentSession: true, hasSessionNote: scene.flag() };
    // The end follows from the stored start, not from the clock: a session from 14:00 ends at
    // 14:30 whenever the call runs.
    const endedAt = halfAnHourAfter(startsAt);
    await EndSessionService.endSession({ encounterAssignmentId, endedAt, ...session });
    // The sync that follows has begun after this.
    await pushEndedSessionQueue(encounterAssignmentId);
  },
  async 'EndObservationsService.endObservations'(scene) {
    const { id: encounterServiceId, startsAt } = await scene.session(IS_RUNNING);
    await EndObservationsService.endObservations({ encounterServiceId, endedAt: halfAnHourAfter(startsAt) });
  },
  async 'writeStatusChange to cancel'(scene) {
    const fields = { statuscode: 'Canceled', kvt_cancellationreason: 'StudentAbsence' };
    // The fields are given as a function of the session. This one ignores its argument, while
    // planning anew reads it.
    await writeStatusChange((await scene.session(IS_PLANNED)).id, () => fields, NO_CHECK);
  },
  async 'writeStatusChange to plan anew'(scene) {
    // Queried directly because `scene.session` only finds open sessions, and 'Canceled' is not
    // among its statuses. The query does not ask whose session it is.
    const id = await scene.id(
      "SELECT id FROM kvt_encounterassignment WHERE statuscode = 'Canceled' ORDER BY id",
    );
    const scheduled = { statuscode: 'Scheduled', kvt_cancellationreason: null };
    // The reason is cleared along with the status. The replanned fields are spread last, so they
    // would win over a field of the same name.
    await writeStatusChange(id, (session) => ({ ...scheduled, ...replannedFields(session) }), NO_CHECK);
  },
  async recordCaregiverSignature(scene) {
    // Any open session can be signed here, including one that has not started.
    const { id: encounterAssignmentId } = await scene.session();
    const drawing = { paths: ['M0 0L10 10'], canvasWidth: 100, canvasHeight: 50 };
    const signer = { contactId: null, signerName: scene.text() };
    await recordCaregiverSignature({ ...drawing, ...signer, encounterAssignmentId, noteVersion: '1' });
  },
};

const location = (scene: Scene): Promise<string> => scene.id('SELECT id FROM msemr_location ORDER BY id');

/**
 * Half of HOUR_MS is 1,800,000 ms. If the time cannot be read, it counts from now.
 */
const halfAnHourAfter = (time: string): Date =>
  new Date((readDate(time)?.getTime() ?? Date.now()) + HOUR_MS / 2);

/** In the next months, at any hour: sessions of one person must not overlap. */
function freeTime(scene: Scene): { startTimeLocal: Date; endTimeLocal: Date } {
  const start = new Date();
  // Between 10 and 69 days ahead; `setDate` carries a day past the end of the month into the next
  // one.
  start.setDate(start.getDate() + 10 + scene.random.below(60));
  // Full hours from 8 to 17 in local time, so the last session ends at 18:00. With 60 days this
  // makes 600 possible slots.
  start.setHours(8 + scene.random.below(10), 0, 0, 0);
  return { startTimeLocal: start, endTimeLocal: new Date(start.getTime() + HOUR_MS) };
}
