// Reads one row as the server holds it now, by whichever way the environment's changes take.

import type { ServerRecord } from '../../../database/serverRowWriter';
import { isGuid } from '../../../shared/ids';
import { apiClient } from '../../api/apiClient';
import { fetchPullRecord } from '../pull/fetchPullRecord';
import { isDeletedRow } from '../pull/fetchReferencedRows';
import { pullScopeHeaders } from '../pull/pullScope';
import { brevanPushOrgId } from './brevanPushRoute';
import { createLimiter } from './createLimiter';

/** A session that was submitted elsewhere has all of its queued rows refused at once, and each asks for its copy. */
const serverReads = createLimiter(8);

/** The live row; null when there is none. */
export async function readServerCopy(
  table: string,
  id: string,
  signal?: AbortSignal,
): Promise<ServerRecord | null> {
  const row = await readServerRow(table, id, signal);
  return row && !isDeletedRow(row) ? row : null;
}

/** Also a row that the server marks as deleted. */
export async function readServerRow(
  table: string,
  id: string,
  signal?: AbortSignal,
): Promise<ServerRecord | null> {
  return isGuid(id) ? serverReads(() => requestRow(table, id, signal)) : null;
}

async function requestRow(table: string, id: string, signal?: AbortSignal): Promise<ServerRecord | null> {
  const orgId = brevanPushOrgId();
  if (orgId !== null) return fetchPullRecord(table, id, orgId, { signal });
  const { data } = await apiClient.get<{ value?: ServerRecord[] } | ServerRecord[]>(
    `/tables/${table}?$filter=${encodeURIComponent(`id eq ${id}`)}&__includeDeleted=true`,
    { signal, headers: pullScopeHeaders() },
  );
  const rows = Array.isArray(data) ? data : (data?.value ?? []);
  return rows.find((row) => String(row.id).toLowerCase() === id.toLowerCase()) ?? null;
}
