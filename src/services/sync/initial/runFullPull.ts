// One streamed pull of whole tables into a database that is being built.

import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { noteServerDate } from '../../../ground/platform/serverClock';
import { bearerHeaders } from '../../auth/credentials/bearerHeaders';
import { assertBearerMatchesCycle } from '../../auth/identity/cycleSubject';
import { AccessTokenUnavailableError } from '../../auth/identity/identityErrors';
import { auth0Service } from '../../auth/provider/auth0Service';
import { createStreamStats, ndjsonStream } from '../../http/ndjsonStream';
import { noteLandedPull } from '../cycle/pullCounters';
import { primePull } from '../pull/primePull';
import { awaitUnlessCut, requireSomeCompleted } from '../status/pullCuts';
import { warnUnservedTables } from '../status/warnUnservedTables';
import type { BeforeWriteCheck } from '../syncParts';
import { FullPullIntake, type FullPullProgress } from './FullPullIntake';

export interface FullPullOptions extends FullPullProgress {
  /** Every table when none is named. */
  tables?: readonly string[];
  months: number;
  signal: AbortSignal;
  /** Throws once the database that is being built is closed or replaced. */
  assertCurrentDatabase: BeforeWriteCheck;
}

export interface FullPullResult {
  /** Rows written of each completed table. */
  rows: ReadonlyMap<string, number>;
  completed: ReadonlySet<string>;
  /** The server limited them to the window of months. */
  windowed: ReadonlySet<string>;
  /** Why the server failed a table. */
  failures: ReadonlyMap<string, string>;
  /** Asked for and never mentioned. */
  unserved: ReadonlySet<string>;
  advertisedColumns: ReadonlyMap<string, readonly string[]>;
  scopeRevisions: ReadonlyMap<string, number>;
  /** The stream ended early, after some tables had completed. */
  cutBy?: Error;
}

const CONTEXT = 'full sync';
/** Nobody watches over a first download, and people can't start it anew. */
const MAX_SILENCE_MS = 5 * 60_000;

const log = logger.child('fullSyncPull');

export async function runFullPull(options: FullPullOptions): Promise<FullPullResult> {
  const { tables = [], signal } = options;
  noteLandedPull();
  const headers = await requestHeaders(signal);
  const { states } = await primePull(tables);
  const intake = new FullPullIntake(states, tables.length === 0, options.assertCurrentDatabase, options);
  const stats = createStreamStats();
  const startedAt = performance.now();
  const stream = ndjsonStream({
    url: `${getBrevanApiBaseUrl()}/api/v1/pull?${fullPullQuery(options)}`,
    headers,
    onHeaders: (headers) => {
      if (intake.mentioned.size > 0) noteServerDate(headers.get('Date'));
    },
    onLine: intake.onLine,
    backpressure: intake.backpressure,
    signal,
    maxSilenceMs: MAX_SILENCE_MS,
    stats,
    requireLines: tables.length === 0,
  });
  let failure: Error | null;
  try {
    failure = await awaitUnlessCut(stream, true, signal);
  } finally {
    // Also after a failure: the next attempt must not race the writes of this one.
    await intake.finish();
  }
  log.info(
    `[ingest-breakdown] total=${ms(performance.now() - startedAt)} reading=${ms(stats.pumpMs)} ` +
      `waiting=${ms(stats.idleMs)} chars=${stats.chars} pieces=${stats.events}`,
  );
  const { completed, mentioned, lines, rows, windowed, failures, advertisedColumns, scopeRevisions } = intake;
  const unreadable = lines.finish(new Map(), true);
  // A proxy may end what it cuts off as if it were whole: what has not come by then is not missing on the server.
  const isOpen = (table: string) => mentioned.has(table) && !completed.has(table) && !failures.has(table);
  if (!unreadable && [...states.keys()].some(isOpen)) {
    failure ??= new Error(`${CONTEXT}: the answer ended in the midst of a table`);
  }
  const cutBy = failure ? requireSomeCompleted(failure, completed) : unreadable;
  const unserved = new Set(
    failure ? [] : [...states.keys()].filter((table) => !mentioned.has(table) && !lines.isHeld(table)),
  );
  warnUnservedTables(log, unserved);
  return {
    rows,
    completed,
    windowed,
    failures,
    unserved,
    advertisedColumns,
    scopeRevisions,
    ...(cutBy && { cutBy }),
  };
}

async function requestHeaders(signal: AbortSignal): Promise<Record<string, string>> {
  const token = await auth0Service.getAccessToken({ throwIfTransient: true });
  if (!token) throw new AccessTokenUnavailableError(CONTEXT);
  assertBearerMatchesCycle(signal, token);
  const orgId = getBrevanPullOrgId();
  if (!orgId) throw new Error(`${CONTEXT}: no org id for the selected environment — refusing to sync`);
  return bearerHeaders(token, {
    dbSchemaVersion: true,
    extra: { Accept: 'application/x-ndjson', 'X-Brevan-Org-Id': orgId },
  });
}

function fullPullQuery({ months, tables = [] }: FullPullOptions): string {
  const parameters = [`monthsOfData=${months}`, 'includeDeleted=false'];
  if (tables.length > 0) parameters.push(`tables=${encodeURIComponent(tables.join(','))}`);
  return parameters.join('&');
}

const ms = (value: number): string => `${Math.round(value)}ms`;
