// Time limits, local database names and versions, and display patterns that several parts of the
// interface share. Storage names are in storageKeys, clinical ids in the clinical modules.

// --- Requests and sync ------------------------------------------------------------------------

export const API_REQUEST_TIMEOUT_MS = 30_000;
export const CONNECTIVITY_PROBE_TIMEOUT_MS = 5_000;
export const REPORT_EXPORT_TIMEOUT_MS = 60_000;

export const SYNC_INTERVAL_MS = 10 * 60_000;
/** The saved pull watermark lies this far before the pull's start, so that clocks may differ a little. */
export const SYNC_BUFFER_SECONDS = 30;
export const SYNC_MAX_RETRIES = 3;
export const SYNC_RETRY_DELAY_MS = 30_000;
/** Failed push attempts after which a pending change is parked. */
export const PUSH_ATTEMPT_PARK_THRESHOLD = 10;
/** Hard limit of one sync run, and the age after which its claim on a pending change may be taken over. */
export const SYNC_HARD_TIMEOUT_MS = 15 * 60_000;
/** A timer later than this was held up by a suspended application. */
export const WATCHDOG_LATE_GRACE_MS = 60_000;
export const SYNC_STALE_THRESHOLD_MS = 24 * 60 * 60_000;
export const SYNC_STALE_CHECK_INTERVAL_MS = 60_000;
export const FOREGROUND_SYNC_MIN_INTERVAL_MS = 60_000;

export const SEARCH_DEBOUNCE_MS = 300;

// --- Local database ---------------------------------------------------------------------------

/** The single database from before there was one file per account. */
export const DB_NAME = 'vimalocalstore.db';
/**
 * Names of the older shared database, in the order in which they are looked for.
 * For callers outside this program.
 */
export const LEGACY_SHARED_DB_NAMES = [DB_NAME, 'brevanvima.db'] as const;
/** The server schema version that requests declare in `DbSchemaVersion`. */
export const OSTREL_DB_SCHEMA_VERSION = '10';
/** The entity tag of a record that never had a server version. */
export const DEFAULT_ETAG_VERSION = 'W/"JzAwMDAwMDAwJw=="';

// --- Display ----------------------------------------------------------------------------------

export const DATE_FORMAT = 'M/dd/yy';
export const TIME_FORMAT = 'h:mm a';
export const DATE_TIME_FORMAT = 'M/dd/yy h:mm a';
export const LONG_DATE_FORMAT = 'EEEE, MMMM d, yyyy';
export const MEDIUM_DATE_FORMAT = 'MMM d, yyyy';

/** Height of a day's header in the sessions list. */
export const SECTION_HEADER_H = 40;
export const MINIMUM_SESSION_NOTES_CHARACTERS = 100;
/** Stands in for a learner without a known name; name formatting treats it as no name. */
export const UNKNOWN_PATIENT_NAME = 'Unknown Patient';

// --- Graph reports ----------------------------------------------------------------------------

export type GraphOrientation = 'Portrait' | 'Landscape';

export interface GraphLayout {
  graphsPerPage: number;
  orientation: GraphOrientation;
}

export const DEFAULT_GRAPH_LAYOUT: Readonly<GraphLayout> = {
  graphsPerPage: 6,
  orientation: 'Portrait',
};

export const GRAPHS_PER_PAGE_OPTIONS: Readonly<Record<GraphOrientation, readonly number[]>> = {
  Portrait: [1, 3, 4, 6, 8],
  Landscape: [1, 2, 3, 6],
};
