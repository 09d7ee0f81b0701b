// Fills the form from a stored session, with the lists that its fields offer on that day. What a list no longer offers is
// shown as the session has it, a place aside: that has to be chosen again.
import { databaseService } from '../../../../database/databaseService';
import { getLearnersByDate } from '../../../../queries/learners/learners';
import { getLocationsByLearner } from '../../../../queries/learners/locations';
import { getServicesByLearnerAndDate } from '../../../../queries/learners/services';
import {
  fetchDriveTimeLocations,
  fetchDriveTimeRoute,
  type StoredDriveTimeRoute,
} from '../../../../queries/sessions/driveTime';
import { encounterServiceHasObservations } from '../../../../queries/sessions/sessionDataState';
import {
  getSessionEditMetadata,
  getSessionForEdit,
  type SessionEditMetadata,
  type SessionForEdit,
} from '../../../../queries/sessions/sessions';
import type { ShownDetails } from '../../../../services/sessions/editing/editEncounterService';
import { floorToMinute, wholeMinutesBetween } from '../../../../services/sessions/editing/sessionTimes';
import type { SessionEditRules } from '../../../../services/sessions/editing/validateSession';
import { awaitSessionWrites } from '../../../../services/sessions/list/readSessionRows';
import type { Session } from '../../../../services/sessions/list/Session';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { formatDateKey } from '../../../../shared/time/calendarDates';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { FormLearner, FormLocation, ServicePickerItem } from './formItems';
import { log } from './formLog';
import { endAfter, type FormValues } from './formValues';

export interface StoredForm {
  /**
   * Leaves out `keepsTimes` and `isDirty`, which tell of the form's use and not of the session.
   */
  readonly values: Pick<
    FormValues,
    | 'date'
    | 'learner'
    | 'service'
    | 'location'
    | 'startTime'
    | 'endTime'
    | 'isTelecare'
    | 'isLocationUnavailable'
  >;
  /** Null for a list that could not be read. */
  readonly learners: readonly FormLearner[] | null;
  readonly services: readonly ServicePickerItem[] | null;
  /**
   * The learner's own locations, even for a drive: the places of a drive serve here only to find
   * the chosen one.
   */
  readonly locations: readonly FormLocation[] | null;
  /** Null for a session without one, and when it can't be read. */
  readonly route: StoredDriveTimeRoute | null;
  readonly rules: SessionEditRules & Pick<SessionEditMetadata, 'hasEpisodeOfCare'>;
  /** What a save compares the form with. */
  readonly shown: ShownDetails;
}

/**
 * A `patientName` with this value counts as no name, so the listed one may replace it.
 */
const UNKNOWN_NAME = 'Unknown';
const DAY_MINUTES = 24 * 60;

/** Null for a session that isn't on this device. */
export async function readStoredForm(sessionId: string, userId: string | null): Promise<StoredForm | null> {
  // Has to come before the reads below, so that they start only once this has settled.
  await awaitSessionWrites();
  // The arguments are evaluated in turn, so the store is asked only after the stored session has
  // been read.
  const session = withListedLearner(
    await getSessionForEdit(sessionId),
    useSessionsStore.getState().getSessionById(sessionId),
  );
  if (!session) return null;
  const { patientId, episodeOfCareId } = session;
  const startTime = session.startDate ? new Date(session.startDate) : null;
  // Null without a start; the learner and service lists are then empty without a query.
  const day = startTime && formatDateKey(startTime);

  // The reads don't depend on each other and run together. A list that fails becomes null through
  // `readList`, while a rejection of one of the last three rejects the whole call. A missing day,
  // episode of care or learner gives an empty list, not null, as nothing failed.
  const [learners, services, locations, route, hasData, metadata] = await Promise.all([
    readList('learner', async () => (day ? getLearnersByDate(day, userId ?? '') : [])),
    readList('service', async () =>
      day && episodeOfCareId ? getServicesByLearnerAndDate(episodeOfCareId, day, userId) : [],
    ),
    readList('location', async () => (patientId ? getLocationsByLearner(patientId, session.locationId) : [])),
    fetchDriveTimeRoute(sessionId),
    encounterServiceHasObservations(sessionId),
    getSessionEditMetadata(sessionId),
  ]);
  // A route counts as a drive when it is marked as one or has an end location. Its places need its
  // start location, so they can be read only after the reads above.
  const drive = route?.isDriveTime || route?.endLocationId ? route : null;
  const places = drive
    ? await readList('Drive Time location', () => fetchDriveTimeLocations(drive.startLocationId))
    : locations;
  // A drive begins where the session itself says; shown from elsewhere, a save would move it and drop its miles.
  const place = drive?.startLocationId
    ? { locationId: drive.startLocationId, locationName: drive.startLocationName }
    : session;
  // An unread list may pass as empty here, because the session's own service is the fallback in
  // both cases. `locationOf` gets the null itself: there a failed read and a missing place lead to
  // different results.
  const service = serviceOf(session, services ?? []);
  // Only the id and name of the place are replaced; the learner stays that of the session, which
  // `locationOf` needs for its decision.
  const chosenPlace = locationOf({ ...session, ...place }, places);
  return {
    values: {
      date: startTime,
      learner: learnerOf(session, learners ?? []),
      service,
      ...chosenPlace,
      startTime,
      endTime: startTime && endTimeOf(session, startTime),
      isTelecare: session.isTelecare,
    },
    learners,
    services,
    locations,
    route,
    rules: {
      ...metadata,
      encounterHasData: hasData,
      originalStartDate: session.startDate,
      originalLearnerId: patientId,
    },
    shown: {
      startTimeLocal: startTime && floorToMinute(startTime),
      endTimeLocal: session.endDate ? floorToMinute(new Date(session.endDate)) : null,
      isBCBASupervisionViaTelecare: session.isTelecare,
      locationId: chosenPlace.location?.id ?? '',
      carePlanActivityId: service?.id ?? '',
    },
  };
}

/** The list of sessions may know the learner of a session whose own data lack the way to them. */
function withListedLearner(stored: SessionForEdit | null, listed: Session | null): SessionForEdit | null {
  // Nothing to add when the stored session has its learner or the list has none; a null session
  // then stays null.
  if (stored?.patientId || !listed?.patientId) return stored;
  const { patientId, patientName, patientFirstName = null, patientLastName = null } = listed;
  if (stored) {
    // Stored data win and the list only fills gaps: a first name that is there stays, and a
    // missing one is taken over.
    return {
      ...stored,
      patientId,
      patientName: stored.patientName === UNKNOWN_NAME ? patientName : stored.patientName,
      patientFirstName: stored.patientFirstName ?? patientFirstName,
      patientLastName: stored.patientLastName ?? patientLastName,
    };
  }
  // Without stored data, a session is made up from its row in the list. As its service ids are
  // null, `serviceOf` finds no match and falls back on the name, and with a null `locationId` the
  // place stays empty without counting as unavailable.
  return {
    patientId,
    patientName,
    patientFirstName,
    patientLastName,
    startDate: listed.startDate,
    endDate: listed.endDate ?? null,
    locationId: null,
    locationName: listed.locationName ?? null,
    serviceId: null,
    serviceName: listed.serviceName ?? null,
    serviceType: null,
    episodeOfCareId: null,
    carePlanActivityId: null,
    isTelecare: listed.isTelecare,
  };
}

/**
 * Keeps one failing list from failing the whole form. It takes a function, not a promise, so that
 * an error thrown while the read is being started is caught too.
 */
async function readList<Item>(
  kind: string,
  read: () => Promise<readonly Item[]>,
): Promise<readonly Item[] | null> {
  try {
    // The await matters: without it a rejection would leave this function uncaught.
    return await read();
  } catch (error) {
    // A failure while the database isn't ready is only noted, without the error; with a ready one
    // it is a warning.
    if (databaseService.isReady()) log.warn(`Prefill ${kind} list failed:`, error);
    else log.note(`Prefill ${kind} list: database closed`);
    return null;
  }
}

function learnerOf(session: SessionForEdit, learners: readonly FormLearner[]): FormLearner | null {
  const { patientId, episodeOfCareId } = session;
  if (!patientId) return null;
  const listed = learners.filter(({ id }) => idsEqual(id, patientId));
  // The row with the session's episode of care comes first, then any row of the learner, then the
  // session's own data. If the list has the episodes "first" and "second", a session of "second"
  // gets that row, but one of an unlisted "third" gets the row of "first".
  return (
    listed.find((learner) => idsEqual(learner.episodeOfCareId, episodeOfCareId)) ??
    listed[0] ?? {
      id: patientId,
      name: session.patientName,
      firstName: session.patientFirstName,
      lastName: session.patientLastName,
      episodeOfCareId,
    }
  );
}

function serviceOf(
  session: SessionForEdit,
  services: readonly ServicePickerItem[],
): ServicePickerItem | null {
  const { carePlanActivityId, serviceId, serviceName, serviceType } = session;
  // Another assignment of the same service is another authorization: only a session without one may take it.
  const isOfSession = ({ id, healthcareServiceId }: ServicePickerItem) =>
    carePlanActivityId
      ? id === carePlanActivityId
      : serviceId !== null && (id === serviceId || healthcareServiceId === serviceId);
  // A session with an assignment matches by that id alone, even if another item has the same
  // service. Without one, the service id may match either id of an item, and a null service id
  // matches nothing.
  const listed = services.find(isOfSession);
  if (listed) return listed;
  // The first id that isn't empty is used; with only a name, the name stands in as the id so that
  // the field can still show the service.
  const id = carePlanActivityId || serviceId || serviceName;
  return id ? { id, name: serviceName ?? '', serviceType: serviceType ?? '' } : null;
}

function locationOf(
  { locationId, locationName, patientId }: SessionForEdit,
  places: readonly FormLocation[] | null,
): Pick<FormValues, 'location' | 'isLocationUnavailable'> {
  const listed = places?.find(({ id }) => id === locationId);
  if (listed || !locationId) return { location: listed ?? null, isLocationUnavailable: false };
  // A place is called unavailable only when its list was read and the learner is known. After a
  // failed read its absence proves nothing, so the session's own place is shown instead.
  if (places && patientId) return { location: null, isLocationUnavailable: true };
  return { location: { id: locationId, name: locationName ?? '' }, isLocationUnavailable: false };
}

/** A session that seems to last longer than a day keeps only the clock time of its end. */
function endTimeOf({ endDate }: SessionForEdit, start: Date): Date | null {
  if (!endDate) return null;
  const end = new Date(endDate);
  // From 9:00 on 4 March to 10:00 on 6 March is 2940 minutes, more than 1440, so the end becomes
  // 10:00 on 4 March. An end exactly a day later stays as stored.
  return wholeMinutesBetween(start, end) > DAY_MINUTES ? endAfter(start, end) : end;
}
