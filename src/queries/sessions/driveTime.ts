// The drives between places that some sessions record: where a drive can lead, and what a session holds of its own.
import { LOCATION_TYPE_CODES } from '../../config/optionSets';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { isDatabaseClosedError } from '../../database/base/openFailures';
import { hasColumns } from '../../database/base/schemaProbes';
import { databaseService } from '../../database/databaseService';
import { envKey } from '../../ground/environment/accountStorageNames';
import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import {
  DRIVE_TIME_SERVICE_SQL,
  type MileageSource,
  parseMileageSource,
} from '../../shared/sessions/driveTime';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sortByText } from '../../shared/text/sortByText';
import { sqlCaseMap } from '../../shared/text/sqlText';
import { sqlNormalizedDateTimeExpr, toSqlComparableDateTime } from '../../shared/time/dates';
import { isActiveOrNewSql } from '../clinicalSql';
import { locationDescriptionSql, type SessionLocation } from '../learners/locations';

/** The drive as the session is stored. */
export interface StoredDriveTimeRoute {
  isDriveTime: boolean;
  /** The session's own place, else that of its encounter. */
  startLocationId: string | null;
  /**
   * The session's own place alone: null when startLocationId was taken from the encounter, so the
   * two together tell a set start from a borrowed one.
   */
  lineStartLocationId: string | null;
  startLocationName: string | null;
  /**
   * Can refer to a place that isn't on this device: the id stays and endLocationName is null.
   */
  endLocationId: string | null;
  endLocationName: string | null;
  /**
   * Null when nothing usable is stored; a stored 0 stays 0.
   */
  mileage: number | null;
  mileageSource: MileageSource | null;
  /** A change of the session still waits to be sent, or for the pull that brings what the server made of it. */
  hasQueuedChange: boolean;
}

export interface DriveTimeLocation extends SessionLocation {
  /** Whose place it is: the organisation's, or the learner of this name. */
  groupLabel: string;
}

/**
 * The query lets a null learner name through only for a place without an owner, so this label
 * never covers up a learner whose name is missing.
 */
const SHARED_LOCATIONS_LABEL = 'Offices and clinics';

const log = logger.child('driveTimeQueries');

/** Offices first, then the places of each learner, as `getLocationsByLearner`. Rejects when the read fails. */
export async function fetchDriveTimeLocations(keptId: string | null = null): Promise<DriveTimeLocation[]> {
  const connection = await databaseService.getDatabase();
  // The column may be absent from the local table, and naming it then would fail the whole query,
  // so NULL is selected in its place.
  const hasSecondLine = await hasColumns(connection, 'msemr_location', ['msemr_addressline2']);
  // keptId lets one place through although it is no longer active, such as one that is already
  // chosen. It lifts only that condition: telecare and places of nameless learners stay out. With
  // null, `l.id = NULL` matches nothing. A place without a type is kept, because COALESCE turns
  // the missing type into text that differs from "Telecare".
  const rows = await databaseService.executeSql<
    SessionLocation & { learnerId: string | null; learnerName: string | null }
  >(
    `SELECT l.id, ${locationDescriptionSql('l')} AS name, l.msemr_addressline1 AS addressLine1,
       ${hasSecondLine ? 'l.msemr_addressline2' : 'NULL'} AS addressLine2, l.msemr_addresscity AS city,
       l.msemr_addressstate AS state, l.msemr_addresspostalcode AS postalCode,
       c.id AS learnerId, c.fullname AS learnerName
     FROM msemr_location l LEFT JOIN contact c ON c.id = NULLIF(l.kvt_patient_id, '')
     WHERE COALESCE(${sqlCaseMap('l.kvt_locationtype', LOCATION_TYPE_CODES)}, '') <> 'Telecare'
       AND (COALESCE(l.kvt_patient_id, '') = '' OR trim(COALESCE(c.fullname, '')) <> '')
       AND (${isActiveOrNewSql('l')} OR l.id = ?)
     ORDER BY l.id`,
    [keptId],
  );
  // The learner's id is the second key, so that the places of two learners with the same name
  // don't mix. Within a group the third key puts places without a name last, since the empty text
  // sorts before "unnamed".
  return sortByText(
    rows,
    ({ learnerName }) => learnerName,
    ({ learnerId }) => learnerId,
    ({ name }) => (name ? '' : 'unnamed'),
    ({ name }) => name,
  ).map(({ learnerId: _learnerId, learnerName, ...location }) => ({
    ...location,
    groupLabel: learnerName ?? SHARED_LOCATIONS_LABEL,
  }));
}

/** Null when the session isn't there or can't be read. */
export async function fetchDriveTimeRoute(sessionId: string): Promise<StoredDriveTimeRoute | null> {
  // Taken before the session is read: if a pull finishes in between, the older time makes the
  // change count as still waiting rather than as already answered.
  const pulledUpTo = preferencesStorage.getString(envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP));
  try {
    // NULLIF turns an empty id into null, so that a session with an empty place still falls back
    // to its encounter. The join of `l_start` repeats the expression of startLocationId; if the
    // two differed, the name could belong to another place than the id. All joins are left joins,
    // so a missing encounter or place doesn't hide the session.
    const [row] = await databaseService.executeSql<
      Omit<StoredDriveTimeRoute, 'isDriveTime' | 'mileage' | 'mileageSource' | 'hasQueuedChange'> & {
        driveTime: unknown;
        miles: unknown;
        source: unknown;
        isNewerThanPull: unknown;
      }
    >(
      `SELECT ${DRIVE_TIME_SERVICE_SQL} AS driveTime,
         COALESCE(NULLIF(ea.kvt_location_id, ''), NULLIF(e.kvt_location_id, '')) AS startLocationId,
         NULLIF(ea.kvt_location_id, '') AS lineStartLocationId, ${locationDescriptionSql('l_start')} AS startLocationName,
         NULLIF(ea.kvt_endlocation_id, '') AS endLocationId, ${locationDescriptionSql('l_end')} AS endLocationName,
         ea.kvt_mileage AS miles, ea.kvt_mileagesource AS source,
         ${sqlNormalizedDateTimeExpr('ea.UpdatedAt')} > ? AS isNewerThanPull
       FROM kvt_encounterassignment ea
       LEFT JOIN msemr_careplanactivity cpa ON cpa.id = ea.kvt_careplanactivity_id
       LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       LEFT JOIN msemr_location l_start
         ON l_start.id = COALESCE(NULLIF(ea.kvt_location_id, ''), NULLIF(e.kvt_location_id, ''))
       LEFT JOIN msemr_location l_end ON l_end.id = NULLIF(ea.kvt_endlocation_id, '')
       WHERE ea.id = ? LIMIT 1`,
      [toSqlComparableDateTime(pulledUpTo), sessionId],
    );
    if (!row) return null;
    // The raw columns are split off here, because they need converting; the rest already has its
    // final form.
    const { driveTime, miles, source, isNewerThanPull, ...route } = row;
    // The queue is asked only when the times don't settle it. A change at 14:00:00 after a pull at
    // 13:59:30 is waiting without a second query; after a pull at 14:00:30 the queue decides.
    return {
      ...route,
      isDriveTime: isTrueLike(driveTime),
      mileage: readMiles(miles),
      mileageSource: parseMileageSource(source),
      hasQueuedChange: isTrueLike(isNewerThanPull) || (await hasQueuedAssignmentChange(sessionId)),
    };
  } catch (error) {
    // A closed database is logged with BREADCRUMB_ONLY, other errors with the default options; the
    // caller gets null in both cases.
    log.warn('fetchDriveTimeRoute failed', error, isDatabaseClosedError(error) ? BREADCRUMB_ONLY : {});
    return null;
  }
}

/** False also when the queue can't be read. */
export async function hasQueuedAssignmentChange(sessionId: string): Promise<boolean> {
  try {
    // Both ids are lowered, since the same id can be written in different cases; one row is enough
    // to answer.
    const rows = await databaseService.executeSql(
      `SELECT 1 FROM __pending_changes
       WHERE tableName = 'kvt_encounterassignment' AND lower(recordId) = lower(?) LIMIT 1`,
      [sessionId],
    );
    return rows.length > 0;
  } catch (error) {
    log.debug('hasQueuedAssignmentChange failed', error);
    return false;
  }
}

/**
 * Number(null) and Number('') are both 0, so these two are sent to NaN first; otherwise a drive
 * without recorded miles would read as one of 0 miles. "12.25" gives 12.25, while "abc" and
 * undefined give null.
 */
function readMiles(value: unknown): number | null {
  const miles = value === null || value === '' ? Number.NaN : Number(value);
  return Number.isFinite(miles) ? miles : null;
}
