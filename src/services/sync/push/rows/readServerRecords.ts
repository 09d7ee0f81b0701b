// Reads chosen columns of server rows by their ids, in batches, by whichever way the environment uses. A batch that
// fails gives null and never rejects: the caller decides what not knowing means.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { chunked } from '../../../../shared/chunked';
import { apiClient } from '../../../api/apiClient';
import { httpStatusOf, isNoResponseError, isSignInNeededError } from '../../../http/requestErrors';
import { fetchPullRecord } from '../../pull/requests/fetchPullRecord';
import { isDeletedRow, readTableRows } from '../../pull/requests/fetchReferencedRows';
import { pullScopeHeaders } from '../../pull/requests/pullScope';
import { createLimiter } from '../order/createLimiter';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';
import { isQuestionRefused } from '../refusals/pushVerdict';

/** By record id, in any letter case: the asked columns and `version`. */
export type RecordGetAnswer = Record<string, Record<string, unknown>>;

export const RECORD_GET_BATCH_SIZE = 20;

const REQUEST_TYPE =
  'Brevan.Fendrix.Common.RequestPayloads.DynamicsRecords.GetRecordsRequest, Brevan.Fendrix.Common';
const READ_TIMEOUT_MS = 10_000;
const BATCHES_AT_ONCE = 5;
const MAX_PLATFORM_READS = 3;

const log = logger.child('OstrelRecordGet');

export const chunkIds = (ids: readonly string[]): string[][] => chunked(ids, RECORD_GET_BATCH_SIZE);

/** The rows of an answer. */
export function recordEntries(answer: RecordGetAnswer): [id: string, row: Record<string, unknown>][] {
  return Object.entries(answer).filter(
    ([id, row]) => id !== '$type' && typeof row === 'object' && row !== null,
  );
}

export function isInactiveStatecode(value: unknown): boolean {
  if (typeof value === 'number') return value !== 0;
  return typeof value === 'string' && (/^\d+$/.test(value) ? Number(value) !== 0 : /^inactive$/i.test(value));
}

export async function readServerRecords(
  table: string,
  fields: readonly string[],
  idBatches: readonly (readonly string[])[],
  logPrefix: string,
  quiet = false,
  onFailure?: (status: number | undefined) => void,
): Promise<(RecordGetAnswer | null)[]> {
  const read = async (ids: readonly string[]): Promise<RecordGetAnswer | null> => {
    try {
      const orgId = brevanPushOrgIdIfEnabled();
      return await (orgId === null
        ? readThroughRecordApi(table, fields, ids)
        : readThroughPlatform(table, fields, ids, orgId));
    } catch (error) {
      const status = httpStatusOf(error);
      log.warn(
        `${logPrefix} ${table} batch poll failed for ${ids.length} ID(s) — skipping this batch`,
        { status, message: errorMessage(error) },
        quiet || isNoResponseError(error) || isSignInNeededError(error) ? BREADCRUMB_ONLY : {},
      );
      onFailure?.(status);
      return null;
    }
  };
  const answers: (RecordGetAnswer | null)[] = [];
  const atOnce = brevanPushOrgIdIfEnabled() === null ? BATCHES_AT_ONCE : 1;
  for (const group of chunked(idBatches, atOnce)) answers.push(...(await Promise.all(group.map(read))));
  return answers;
}

async function readThroughRecordApi(
  table: string,
  fields: readonly string[],
  ids: readonly string[],
): Promise<RecordGetAnswer> {
  const request = {
    $type: REQUEST_TYPE,
    EntityLogicalName: table,
    EntityIds: ids,
    FieldsToGet: fields,
  };
  const answer = await apiClient.post<unknown>('/api/record/get', request, {
    timeout: READ_TIMEOUT_MS,
    readsOnly: true,
  });
  const records = { ...(answer.data as RecordGetAnswer | null) };
  const named = new Set(recordEntries(records).map(([id]) => id.toLowerCase()));
  const unnamed = ids.filter((id) => !named.has(id.toLowerCase()));
  const rows = unnamed.length > 0 ? await readListedRows(table, unnamed) : [];
  return { ...records, ...Object.fromEntries(rows.map((row) => [String(row.id), recordOf(row, fields)])) };
}

/**
 * The server leaves out rows that nobody has, and somebody on the way may answer in its place: whoever asks would take all of
 * them for gone. The server's list tells; where it refuses that, its first word has to do.
 */
async function readListedRows(table: string, ids: readonly string[]): Promise<ServerRecord[]> {
  try {
    const rows = await readTableRows(table, ids, { timeout: READ_TIMEOUT_MS, headers: pullScopeHeaders() });
    return rows.filter((row) => !isDeletedRow(row));
  } catch (error) {
    if (isQuestionRefused(error)) return [];
    throw error;
  }
}

async function readThroughPlatform(
  table: string,
  fields: readonly string[],
  ids: readonly string[],
  orgId: string,
): Promise<RecordGetAnswer> {
  const answer: RecordGetAnswer = {};
  let hasFailed = false;
  const readOne = async (id: string) => {
    if (hasFailed) return;
    try {
      const row = await fetchPullRecord(table, id, orgId, { timeout: READ_TIMEOUT_MS });
      if (!row || row.deleted === true) return;
      answer[String(row.id ?? id)] = recordOf(row, fields);
    } catch (error) {
      hasFailed = true;
      throw error;
    }
  };
  await Promise.all(ids.map((id) => platformReads(() => readOne(id))));
  return answer;
}

function recordOf(row: ServerRecord, fields: readonly string[]): Record<string, unknown> {
  const values = fields.map((field) => [field, row[field] ?? row[`${field}_id`] ?? null]);
  return { ...Object.fromEntries(values), version: row.version ?? null };
}

/** Every read of a record through the platform is a request of its own: few run at once, the others wait in turn. */
const platformReads = createLimiter(MAX_PLATFORM_READS);
