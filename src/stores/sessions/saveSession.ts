// Saves what the scheduling form holds, and hands sessions in. Whatever keeps a session from being saved rejects, so that
// the form stays open with its values.
import { addDays, isSameDay, set } from 'date-fns';
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { logger } from '../../ground/logger/logger';
import { getRecordById } from '../../queries/records';
import { getAssignmentById } from '../../queries/sessions/sessions';
import { createEncounterService } from '../../services/sessions/editing/createEncounterService';
import { editEncounterService } from '../../services/sessions/editing/editEncounterService';
import { floorToMinute } from '../../services/sessions/editing/sessionTimes';
import { UnknownLocationError } from '../../services/sessions/location/LocationGuard';
import {
  awaitLocationCaptures,
  isCapturingLocation,
} from '../../services/sessions/location/locationCaptures';
import {
  SUBMIT_ERROR_PREFIX,
  SubmitEncounterService,
} from '../../services/sessions/submit/SubmitEncounterService';
import { onlineValidationStatusService } from '../../services/sessions/validation/OnlineValidationStatusService';
import { SyncCancelledError } from '../../shared/calls/SyncCancelledError';
import type { SessionForm, SessionsStore } from './SessionsState';
import { changeSession } from './sessionsMemory';

/**
 * Used when the row of an edited session isn't found or holds no encounter id as text, without
 * which the edit has nothing to write to.
 */
const MISSING_DETAILS_TEXT =
  'This session’s details are missing on this device. Please sync the app and try again.';

const MOVED_TIMES_TEXT =
  'The visit’s times have just been set to when it really took place. Please check them and tap Submit again.';

const log = logger.child('SessionsStore');

/**
 * The visit is settled before the try block, so a refusal over moved times rejects without a
 * reload. A failure of the submit itself reloads the list and is then rethrown.
 */
export async function submitSession(store: SessionsStore, id: string, isOnline = false): Promise<void> {
  await settleVisit(id);
  try {
    await SubmitEncounterService.submit({ encounterServiceId: id, isOnline });
  } catch (error) {
    // A load may have read the session while it was being submitted.
    void store.getState().loadSessions();
    throw error;
  }
  // Reached only when the submit has resolved. The shown session is patched here, without another
  // read.
  changeSession(store, id, { status: 'submitted', validationStatus: 'Passed' });
}

/** The place of a visit may still be looked for, and then move its times: nobody submits others than those shown. */
async function settleVisit(id: string): Promise<void> {
  if (!isCapturingLocation(id)) return;
  // Both ends as one text, to be compared before and after the wait. A session that isn't found
  // gives "undefined undefined" both times and so counts as unmoved.
  const readPeriod = async () => {
    const session = await getAssignmentById(id);
    return `${session?.periodStart} ${session?.periodEnd}`;
  };
  // Taken before the first read and called after the wait: the open database may be another one by
  // then, and its row must not be compared.
  const assertSameAccount = guardCurrentConnectionGeneration();
  const shown = await readPeriod();
  await awaitLocationCaptures(id);
  assertSameAccount();
  // With an end of 13:15 before the wait and 13:20 after it, the submit is refused. The next tap
  // finds no capture running, returns early above and goes through.
  if ((await readPeriod()) !== shown) throw new Error(`${SUBMIT_ERROR_PREFIX}${MOVED_TIMES_TEXT}`);
}

export async function createSession(store: SessionsStore, form: SessionForm): Promise<string> {
  const id = await reportingFailure('createSession', () =>
    createEncounterService.create({
      ...timesOf(form),
      isBCBASupervisionViaTelecare: form.isTelecare ?? false,
      episodeOfCareId: '',
      carePlanActivityId: form.serviceId ?? '',
      locationId: form.locationId ?? '',
      practitionerId: form.practitionerId ?? '',
      driveTimeRoute: form.driveTimeRoute,
    }),
  );
  await store.getState().loadSessions();
  return id;
}

export async function updateSession(store: SessionsStore, id: string, form: SessionForm): Promise<void> {
  // Taken before the row is read and handed on to the edit, so that reading and writing are held
  // to the same connection.
  const check = guardCurrentConnectionGeneration();
  await reportingFailure('updateSession', async () => {
    const row = await getRecordById('kvt_encounterassignment', id);
    if (typeof row?.kvt_encounter_id !== 'string') throw new Error(MISSING_DETAILS_TEXT);
    const edit = {
      ...timesOf(form),
      sessionId: id,
      encounterId: row.kvt_encounter_id,
      isBCBASupervisionViaTelecare: form.isTelecare ?? false,
      locationId: form.locationId ?? '',
      carePlanActivityId: form.serviceId ?? '',
      driveTimeRoute: form.driveTimeRoute,
      shown: form.shown,
    };
    await editEncounterService.edit(edit, check);
  });
  // Not reached when the edit rejects, so an unsaved form asks for no new verdict.
  onlineValidationStatusService.enqueue(id);
  const { inProgressSession, loadSessions, loadInProgressSession } = store.getState();
  // For a session that isn't running the second entry is plain false or undefined, which
  // Promise.all accepts like a finished promise.
  await Promise.all([loadSessions(), inProgressSession?.id === id && loadInProgressSession()]);
}

function timesOf({ date, startTime, endTime }: SessionForm): { startTimeLocal: Date; endTimeLocal: Date } {
  // In the hour that comes twice when clocks go back, only the times themselves tell which one is meant.
  if (isSameDay(startTime, date) && startTime < endTime && endTime <= addDays(startTime, 1)) {
    // These are real instants on the chosen day, at most a day apart, so they are kept and only
    // cut to the minute.
    return { startTimeLocal: floorToMinute(startTime), endTimeLocal: floorToMinute(endTime) };
  }
  const onDay = (time: Date) =>
    set(date, { hours: time.getHours(), minutes: time.getMinutes(), seconds: 0, milliseconds: 0 });
  const start = onDay(startTime);
  const end = onDay(endTime);
  // From 23:00 to 01:00 the end lies before the start and moves to the next day, which gives 120
  // minutes. Equal times give a whole day.
  return { startTimeLocal: start, endTimeLocal: end > start ? end : addDays(end, 1) };
}

/** The form tells the user; a place that can't be used and a closing account are no faults. */
async function reportingFailure<T>(name: string, save: () => Promise<T>): Promise<T> {
  try {
    // The await matters: without it a rejection would pass by the catch below and not be logged.
    return await save();
  } catch (error) {
    const isExpected = error instanceof UnknownLocationError || error instanceof SyncCancelledError;
    if (!isExpected) log.warn(`${name} error:`, error);
    throw error;
  }
}
