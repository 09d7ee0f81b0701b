// Reads one row as the server holds it now, by whichever way the environment's changes take.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { isGuid } from '../../../../ground/ids/ids';
import { fetchPullRecord } from '../../pull/requests/fetchPullRecord';
import { isDeletedRow, readTableRows } from '../../pull/requests/fetchReferencedRows';
import { pullScopeHeaders } from '../../pull/requests/pullScope';
import { createLimiter } from '../order/createLimiter';
import { brevanPushOrgId } from '../platform/brevanPushRoute';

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
  const rows = await readTableRows(table, [id], { signal, headers: pullScopeHeaders() });
  return rows.find((row) => String(row.id).toLowerCase() === id.toLowerCase()) ?? null;
}
