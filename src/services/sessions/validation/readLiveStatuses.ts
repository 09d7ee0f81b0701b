// Reads what the server says of some sessions now, together with what this device held before and after the question, and
// tells for which sessions the answer can be used.
import { isE2eSyncDisabled } from '../../../config/e2eMode';
import { isGuid } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { chunkIds, readServerRecords, recordEntries } from '../../sync/push/rows/readServerRecords';
import {
  type DirtyColumns,
  joinSnapshots,
  type RowsById,
  readLocalRows,
  takeLocalSnapshot,
} from './localSessionRows';
import { idOf, type ServerStatus, SessionComparison, type SkippedSession } from './SessionComparison';
import {
  ASSIGNMENT_READ_FIELDS,
  askedOf,
  ENCOUNTER_READ_FIELDS,
  ENCOUNTERS,
  SESSIONS,
  type ServerRow,
} from './validationFields';

/**
 * An id in queriedOkIds but not in returnedIds is one that the server answered without. An asked
 * id in neither belonged to a failed batch, so its absence proves nothing.
 */
export interface LiveRead {
  /** The server was asked. */
  readonly attempted: boolean;
  readonly statuses: readonly ServerStatus[];
  /** Sessions that the server answered for, and those of them that it holds. */
  readonly queriedOkIds: ReadonlySet<string>;
  readonly returnedIds: ReadonlySet<string>;
  readonly skipped: ReadonlyMap<string, SkippedSession>;
  /**
   * Taken before the server is asked, so a change made during the request is not in it. The keys
   * are in lower case, unlike those of returnedIds.
   */
  readonly assignmentsDirtyAtRead: DirtyColumns;
  /** Sessions that have been changed here, or changed while the server was asked. */
  readonly localChangeAtReadIds: ReadonlySet<string>;
  readonly remoteFields: ReadonlyMap<string, ServerRow>;
  /** Sessions that followed the server. */
  readonly convergedIds: ReadonlySet<string>;
  /**
   * True as soon as one batch of sessions or encounters failed; rows of the other batches are
   * still used.
   */
  readonly readFailed: boolean;
  /** A read of sessions failed, and no failure was an answer. */
  readonly assignmentReadUnanswered: boolean;
}

interface ServerSessions {
  readonly rows: ReadonlyMap<string, ServerRow>;
  readonly queriedOkIds: ReadonlySet<string>;
  readonly readFailed: boolean;
  readonly assignmentReadUnanswered: boolean;
}

const log = logger.child('OnlineValidationStatusService');
/** Since when the server has answered without any row; one line is logged for the whole time. */
let zeroRowsSince: number | null = null;

/**
 * Also the defaults that every attempted read starts from. Its sets and maps are then shared
 * between results, so nobody may add to them.
 */
const NOT_ATTEMPTED: LiveRead = {
  attempted: false,
  statuses: [],
  queriedOkIds: new Set(),
  returnedIds: new Set(),
  skipped: new Map(),
  assignmentsDirtyAtRead: new Map(),
  localChangeAtReadIds: new Set(),
  remoteFields: new Map(),
  convergedIds: new Set(),
  readFailed: false,
  assignmentReadUnanswered: false,
};

/**
 * Ends the time without a log line, so the next empty answer counts as the first again and is
 * logged.
 */
export function forgetEmptyAnswers(): void {
  zeroRowsSince = null;
}

/** Rejects only when the connection goes that it began on. */
export async function readLiveStatuses(
  sessionIds: readonly string[],
  checkGeneration: () => void,
  quiet = false,
): Promise<LiveRead> {
  const ids = sessionIds.filter(isGuid);
  if (isE2eSyncDisabled() || sessionIds.length === 0) return NOT_ATTEMPTED;
  if (ids.length < sessionIds.length) {
    log.warn(`[OVSS] dropping ${sessionIds.length - ids.length} malformed ID(s) that would 400 the batch`);
  }
  if (ids.length === 0) return NOT_ATTEMPTED;

  // Must come before the request: a change made here while the server answers shows only against
  // rows read earlier.
  const sessionsBefore = await takeLocalSnapshot(SESSIONS, ids);
  let encountersBefore = await takeLocalSnapshot(ENCOUNTERS, encounterIdsOf(sessionsBefore.rows));
  const server = await readServerSessions(ids, quiet);
  // Checked after each wait for the server, so that an answer to a connection that is gone is
  // dropped before it is used.
  checkGeneration();
  const read = {
    ...NOT_ATTEMPTED,
    ...server,
    attempted: true,
    returnedIds: new Set(server.rows.keys()),
    remoteFields: server.rows,
    assignmentsDirtyAtRead: sessionsBefore.dirty,
  };
  // Without rows there is nothing to compare, and the empty defaults stand. Only an answered batch
  // makes this an empty answer; when all batches failed, the time without rows doesn't begin.
  if (server.rows.size === 0) {
    noteEmptyAnswer(server.queriedOkIds.size > 0);
    return read;
  }
  noteRowsCameBack();

  const encounterIds = [
    ...new Set([...server.rows.values()].flatMap((row) => idOf(row.kvt_encounter) ?? [])),
  ];
  // The server can link a session to another encounter than the local row does. Such an encounter
  // needs its snapshot now, before the server is asked about it.
  const unseen = encounterIds.filter((id) => !encountersBefore.rows.has(id));
  if (unseen.length > 0) {
    encountersBefore = joinSnapshots(encountersBefore, await takeLocalSnapshot(ENCOUNTERS, unseen));
  }
  const encounters = await readServerEncounters(encounterIds, quiet);
  checkGeneration();
  const readAt = Date.now();
  // The first argument holds the rows from before the questions, the second those from after both
  // answers. Reading the second any earlier would miss changes made during the encounter request.
  const comparison = new SessionComparison(
    { sessions: sessionsBefore, encounters: encountersBefore },
    {
      sessions: await readLocalRows(SESSIONS, server.rows.keys()),
      encounters: await readLocalRows(ENCOUNTERS, encounterIds),
    },
    encounters.rows,
    readAt,
    checkGeneration,
  );
  // Rows are added one after the other, and the results are taken out only when the last is in.
  for (const [id, row] of server.rows) await comparison.add(id, row);
  const { statuses, skipped, localChangeAtReadIds, convergedIds } = comparison;
  return {
    ...read,
    statuses,
    skipped,
    localChangeAtReadIds,
    convergedIds,
    readFailed: server.readFailed || encounters.readFailed,
  };
}

// --- The server's rows ----------------------------------------------------------------------------

async function readServerSessions(ids: readonly string[], quiet: boolean): Promise<ServerSessions> {
  // Kept, because an answer is matched to the ids it was asked for by its place in this list.
  const batches = chunkIds(ids);
  let hasStatus = false;
  const noteFailure = (status: number | undefined) => {
    hasStatus ||= status !== undefined;
  };
  const answers = await readServerRecords(
    SESSIONS,
    askedOf(ASSIGNMENT_READ_FIELDS).map(({ field }) => field),
    batches,
    '[OVSS]',
    quiet,
    noteFailure,
  );
  const rows = new Map<string, ServerRow>();
  const queriedOkIds = new Set<string>();
  for (const [index, answer] of answers.entries()) {
    // The ids of a failed batch stay out of queriedOkIds, or they would pass for sessions that the
    // server doesn't have.
    if (!answer) continue;
    const asked = batches[index] ?? [];
    for (const id of asked) queriedOkIds.add(id);
    for (const [id, row] of recordEntries(answer)) {
      // The key takes the caller's spelling: asked for 'AB12' and answered with 'ab12', the row is
      // stored under 'AB12'. Callers can then look it up with their own id.
      rows.set(asked.find((askedId) => askedId.toLowerCase() === id.toLowerCase()) ?? id, row);
    }
  }
  const readFailed = answers.includes(null);
  // One failure with a status is enough to count as answered: if one batch fails with 400 and
  // another without any status, readFailed is true and this is false.
  return { rows, queriedOkIds, readFailed, assignmentReadUnanswered: readFailed && !hasStatus };
}

/** By id in lower case. */
async function readServerEncounters(
  ids: readonly string[],
  quiet: boolean,
): Promise<{ rows: ReadonlyMap<string, ServerRow>; readFailed: boolean }> {
  // No failure callback is given here, so a failed encounter read shows in readFailed but never in
  // assignmentReadUnanswered.
  const answers = await readServerRecords(
    ENCOUNTERS,
    ENCOUNTER_READ_FIELDS.map(({ field }) => field),
    chunkIds(ids),
    '[OVSS]',
    quiet,
  );
  const entries = answers.flatMap((answer) => (answer ? recordEntries(answer) : []));
  return {
    rows: new Map(entries.map(([id, row]) => [id.toLowerCase(), row])),
    readFailed: answers.includes(null),
  };
}

/**
 * Local rows name the column kvt_encounter_id, while the server's rows have kvt_encounter.
 * Sessions without an encounter drop out, and a shared encounter is listed once.
 */
const encounterIdsOf = (sessions: RowsById): string[] => [
  ...new Set([...sessions.values()].flatMap((row) => idOf(row.kvt_encounter_id) ?? [])),
];

function noteEmptyAnswer(isAnswered: boolean): void {
  // Later empty answers keep the first moment, so the logged duration covers the whole time.
  if (!isAnswered || zeroRowsSince !== null) return;
  zeroRowsSince = Date.now();
  log.info('[OVSS] the server answers without any of the asked sessions');
}

function noteRowsCameBack(): void {
  if (zeroRowsSince === null) return;
  const seconds = Math.round((Date.now() - zeroRowsSince) / 1000);
  log.info(`[OVSS] sessions came back after ${seconds}s of empty answers`);
  zeroRowsSince = null;
}
