// Asks the server how many records a download of history would bring, and estimates how long it would take.
import { apiClient } from '../../../services/api/apiClient';
import { pullScopeHeaders } from '../../../services/sync/pull/requests/pullScope';

/**
 * The hook passes a copy of `tables` on to the download, and the estimate below uses all three
 * values.
 */
export interface SyncCount {
  readonly total: number;
  /** Number of records by table. */
  readonly tables: Readonly<Record<string, number>>;
  /** How long the answer took. */
  readonly rttMs: number;
}

const TIMEOUT_MS = 60_000;
const RECORDS_PER_SECOND = 200;
const START_SECONDS = 5;

/** `fromDate` as "YYYY-MM-DD". */
export async function fetchSyncCount(fromDate: string, signal: AbortSignal): Promise<SyncCount> {
  // Timed around the whole request, so `rttMs` includes the server's counting as well as the
  // network.
  const startedAt = Date.now();
  const { data } = await apiClient.get<Record<string, unknown> | null>(
    `/api/synccount?fromDate=${encodeURIComponent(fromDate)}&includeDeleted=true`,
    { signal, timeout: TIMEOUT_MS, headers: pullScopeHeaders(fromDate) },
  );
  const rttMs = Date.now() - startedAt;
  // Either spelling is accepted. `??` lets a total of 0 through as a valid answer, while an empty
  // body ends in the error below.
  const total = data?.Total ?? data?.total;
  if (!isFiniteNumber(total)) throw new Error('Unexpected /api/synccount response: missing total');
  // A count that is not a finite number drops its table without failing the whole answer.
  const tables = Object.entries(data?.Tables ?? data?.tables ?? {}).filter(([, count]) =>
    isFiniteNumber(count),
  );
  return { total, tables: Object.fromEntries(tables), rttMs };
}

/**
 * Adds a fixed start, one round trip for each table with records, and the records at the assumed
 * rate. 1234 records in 3 filled tables at 400 ms give 5 + 1.2 + 6.17, about 12.4 seconds.
 */
export function estimateSyncSeconds({ total, tables, rttMs }: SyncCount): number {
  const filledTables = Object.values(tables).filter((count) => count > 0).length;
  return START_SECONDS + (filledTables * rttMs) / 1000 + total / RECORDS_PER_SECOND;
}

/**
 * The unit is chosen after rounding to minutes, so 3570 seconds, or 59.5 minutes, become "about 1
 * hour" and not "about 60 minutes".
 */
export function formatApproxDuration(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  if (whole < 60) return 'less than a minute';
  const minutes = Math.round(whole / 60);
  if (minutes < 60) return `about ${minutes} minute${minutes === 1 ? '' : 's'}`;
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  return `about ${hours} hour${hours === 1 ? '' : 's'}${rest > 0 ? ` ${rest} min` : ''}`;
}

const isFiniteNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value);
