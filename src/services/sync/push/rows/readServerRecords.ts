// Reads chosen columns of server rows by their ids, in batches, by whichever way the environment uses. A batch that
// fails gives null and never rejects: the caller decides what not knowing means.

import { errorMessage } from '../../../../ground/logger/errorMessage';
import { logger } from '../../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { chunked } from '../../../../shared/chunked';
import { apiClient } from '../../../api/apiClient';
import { assertNotEmpty } from '../../../http/refuseForeignAnswers';
import { httpStatusOf, isNoResponseError, isSignInNeededError } from '../../../http/requestErrors';
import { fetchPullRecord } from '../../pull/requests/fetchPullRecord';
import { isDeletedRow, readTableRows } from '../../pull/requests/fetchReferencedRows';
import { pullScopeHeaders } from '../../pull/requests/pullScope';
import { createLimiter } from '../order/createLimiter';
import { brevanPushOrgIdIfEnabled } from '../platform/brevanPushRoute';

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
  const answer = await apiClient.post<RecordGetAnswer | ''>('/api/record/get', request, {
    timeout: READ_TIMEOUT_MS,
    readsOnly: true,
  });
  if (answer.data === '') {
    // The server may have nothing to say of rows that nobody has. Only its list tells that from an answer in its place:
    // whoever asks would take all of them for gone.
    const rows = await readTableRows(table, ids, { timeout: READ_TIMEOUT_MS, headers: pullScopeHeaders() });
    if (!rows.every(isDeletedRow)) assertNotEmpty(answer);
  }
  return answer.data || {};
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
      const values = fields.map((field) => [field, row[field] ?? row[`${field}_id`] ?? null]);
      answer[String(row.id ?? id)] = { ...Object.fromEntries(values), version: row.version ?? null };
    } catch (error) {
      hasFailed = true;
      throw error;
    }
  };
  await Promise.all(ids.map((id) => platformReads(() => readOne(id))));
  return answer;
}

/** Every read of a record through the platform is a request of its own: few run at once, the others wait in turn. */
const platformReads = createLimiter(MAX_PLATFORM_READS);
