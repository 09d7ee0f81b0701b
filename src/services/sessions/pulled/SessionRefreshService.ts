// Reads a session from the server right before its submit, so that nobody signs times that another device has changed
// meanwhile, or submits what was submitted elsewhere or taken back by the organisation. What was changed here and not sent yet
// stays.
import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import type { SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { GUID_PATTERN } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { getRecordById } from '../../../queries/records';
import { type SessionFields, updateEncounterAssignmentLocalOnly } from '../../../queries/sessions/sessions';
import { isOwnSubmit } from '../../../queries/sessions/submitLedger';
import { normalizeEtag } from '../../../shared/ids/entityTags';
import { type StoredOption, toAssignmentStatusName } from '../../../shared/text/optionLabels';
import { normalizeDateValue, parseDateMs } from '../../../shared/time/dates';
import { columnsDecidedWith, columnsOfOneSide } from '../../sync/conflict/propertyGroups';
import { readServerRecords, recordEntries } from '../../sync/push/rows/readServerRecords';
import { isClosedAssignment } from '../status/sessionStatusRules';
import { localValues } from '../validation/convergeStaleLocalRow';
import {
  ASSIGNMENT_READ_FIELDS,
  askedOf,
  differingFields,
  FOLLOWED_FIELDS,
  SESSIONS,
} from '../validation/validationFields';

export interface RemoteSessionChange {
  changed: boolean;
  changedFields: string[];
  /** By another device; an own submit whose answer was lost may go on. */
  isSubmittedElsewhere: boolean;
}

const TIMING_FIELDS = [
  { column: 'kvt_periodstart', label: 'Start time' },
  { column: 'kvt_periodend', label: 'End time' },
  { column: 'kvt_duration', label: 'Duration' },
] as const;
const STATUS_FIELDS = ASSIGNMENT_READ_FIELDS.filter(({ column }) =>
  columnsDecidedWith(SESSIONS, 'statuscode').includes(column),
);
const STATUS_COLUMNS = STATUS_FIELDS.map(({ field }) => field);
/** The organisation's own, which a submit would replace with what this device last knew. */
const DECIDED_FIELDS = ASSIGNMENT_READ_FIELDS.filter(({ column }) =>
  ['kvt_encounterpractitioner_id', 'kvt_validationstatus', 'kvt_form_reasondenied'].includes(column),
);
const TIMING_COLUMNS: readonly string[] = TIMING_FIELDS.map(({ column }) => column);
const OTHER_FIELDS = FOLLOWED_FIELDS.filter(({ column }) => !TIMING_COLUMNS.includes(column));

const log = logger.child('SessionRefreshService');

export const SessionRefreshService = {
  /** Null when the server has no such session or can't be asked. */
  async fetchAndApplyRemoteSession(sessionId: string): Promise<RemoteSessionChange | null> {
    if (!GUID_PATTERN.test(sessionId)) return null;
    const guard = guardCurrentConnectionGeneration();
    const remote = await readRemoteSession(sessionId);
    guard();
    return remote && applyRemoteSession(sessionId, remote, guard);
  },

  /**
   * Takes over nothing but who has the session, the verdict on it, and that it is submitted, canceled or deactivated; what was
   * shown of it stays.
   */
  async applyRemoteClosure(sessionId: string): Promise<void> {
    if (!GUID_PATTERN.test(sessionId)) return;
    const guard = guardCurrentConnectionGeneration();
    const remote = await readRemoteSession(sessionId, [
      ...STATUS_COLUMNS,
      ...DECIDED_FIELDS.map(({ field }) => field),
    ]);
    guard();
    if (!remote) return;
    await databaseService.transaction(async (tx) => {
      guard();
      const isQueued = await readQueuedColumns(sessionId);
      const local = (await getRecordById(SESSIONS, sessionId)) ?? {};
      const fields = differingFields(DECIDED_FIELDS, remote, local).filter(
        ({ field, column }) => remote[field] && !isQueued(column),
      );
      const changes = {
        ...localValues(SESSIONS, { server: remote, fields }),
        ...closureOf(remote, isQueued),
      };
      if (Object.keys(changes).length > 0) await updateEncounterAssignmentLocalOnly(sessionId, changes, tx);
    });
  },
};

async function readRemoteSession(
  sessionId: string,
  columns: readonly string[] = [
    ...TIMING_COLUMNS,
    ...STATUS_COLUMNS,
    ...askedOf(OTHER_FIELDS).map(({ field }) => field),
  ],
): Promise<Record<string, unknown> | null> {
  const [answer] = await readServerRecords(SESSIONS, columns, [[sessionId]], '[session-refresh]', true);
  if (!answer) {
    log.note('fetchAndApplyRemoteSession: server fetch failed');
    return null;
  }
  const entry = recordEntries(answer).find(([id]) => id.toLowerCase() === sessionId.toLowerCase());
  return entry?.[1] ?? null;
}

async function applyRemoteSession(
  sessionId: string,
  remote: Record<string, unknown>,
  guard: () => void,
): Promise<RemoteSessionChange | null> {
  let change: RemoteSessionChange | null = null;
  // Under the write lock: times that are edited meanwhile are queued before or after this, and never overwritten.
  await databaseService.transaction(async (tx) => {
    guard();
    const local = await getRecordById(SESSIONS, sessionId);
    if (!local) return;
    const isQueued = await readQueuedColumns(sessionId);

    const values: Record<string, SqlValue> = {};
    const changedFields: string[] = [];
    for (const { column, label } of TIMING_FIELDS) {
      const value = storedValue(remote[column]);
      // Every session has its times: an answer without a time doesn't take the local one away.
      if (value === null || isQueued(column) || isSameValue(value, local[column] ?? null)) continue;
      values[column] = value;
      changedFields.push(label);
    }
    // With the server's version the submit would replace whatever else others have changed.
    const others = differingFields(OTHER_FIELDS, remote, local).filter(
      ({ field, column }) => field in remote && !isQueued(column),
    );
    Object.assign(values, localValues(SESSIONS, { server: remote, fields: others }));
    const closure = closureOf(remote, isQueued);
    const version = normalizeEtag(remote.version as string | null) ?? (local.version as string | null);
    await updateEncounterAssignmentLocalOnly(sessionId, { ...values, ...closure, version }, tx);
    const isSubmittedElsewhere =
      closure?.statuscode === 'Submitted' && !(await isOwnSubmit(sessionId, closure.kvt_submittedon));
    change = { changed: changedFields.length > 0, changedFields, isSubmittedElsewhere };
  });
  return change;
}

type IsQueued = (column: string) => boolean;

async function readQueuedColumns(sessionId: string): Promise<IsQueued> {
  const queued = await databaseService.getDirtyFieldsMap(SESSIONS, [sessionId]);
  const [dirty] = queued.values();
  return (column) =>
    queued.size > 0 && (!dirty || columnsOfOneSide(SESSIONS, column).some((name) => dirty.has(name)));
}

/** No change that waits here takes a submit back; a cancellation may just have been undone here. */
function closureOf(remote: Record<string, unknown>, isQueued: IsQueued): SessionFields | null {
  const status = toAssignmentStatusName(remote.statuscode as StoredOption);
  if (status === 'Submitted') {
    return { statuscode: status, kvt_submittedon: storedValue(remote.kvt_submittedon) };
  }
  if (!isClosedAssignment(status) || isQueued('statuscode')) return null;
  return localValues(SESSIONS, { server: remote, fields: STATUS_FIELDS });
}

function storedValue(value: unknown): SqlValue {
  if (typeof value === 'string') return normalizeDateValue(value);
  return typeof value === 'number' ? value : null;
}

/** One moment may be stored in two forms, and a number come as text. */
function isSameValue(first: SqlValue, second: SqlValue): boolean {
  if (String(first) === String(second)) return true;
  return (
    typeof first === 'string' && typeof second === 'string' && parseDateMs(first) === parseDateMs(second)
  );
}
