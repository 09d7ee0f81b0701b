// Reading rows: the streamed pull of whole tables, and one row at a time.

import { type PracticeWorld, PULL_OVERLAP_MS } from '../PracticeWorld';
import { type Organisation, type Row, wireRow, wireValue } from '../store/Organisation';
import { PULLED_TABLES, TABLES, tableNamed, wireColumnsOf } from '../store/tables';
import type { AppliedRule } from '../traffic/Rules';
import { monthsWindow, type RowFilter, WINDOWED_TABLES } from './monthsWindow';
import { type PracticeApp, type PracticeContext, platformOrganisation, Refusal } from './PracticeApi';

/**
 * A table of 600 rows is sent as lines of 250, 250 and 100 rows.
 */
const ROWS_PER_LINE = 250;
/**
 * A threshold, not a limit: the line that crosses it is still added whole to the chunk.
 */
const CHUNK_CHARS = 65_536;
const BREAK_DELAY_MS = 250;

/** Tables that a pull always answers whole. */
const WHOLE_TABLES = new Set(['kvt_clientfieldsection', 'kvt_clientfielddefinition', 'kvt_clientfieldvalue']);

/**
 * Sent as `s` on the closing line of the table; a table not listed here has no `s`.
 */
const SCOPE_REVISIONS: Readonly<Record<string, number>> = {
  contact: 2,
  msemr_coverage: 1,
  kvtemr_insuranceplan: 1,
  account: 1,
  kvt_insuranceplanbillingrequirement: 1,
  msemr_careteam: 1,
  msemr_careteamparticipant: 1,
  msemr_practitionerrole: 1,
  msemr_practitionerrolecode: 1,
  kvtemr_codesystem: 1,
  kvtemr_codesystemconcept: 1,
  msemr_codeableconcept: 1,
  msemr_plandefinitiongoal: 1,
  msemr_plandefinitiongoaltarget: 1,
  msemr_location: 1,
};

interface PullRequest {
  tables: readonly string[];
  since: number;
  includeDeleted: boolean;
  /** Chooses the rows of the months that were asked for; null sends the rows of all months. */
  inMonths: RowFilter | null;
}

/**
 * Answers a pull as a stream of JSON lines. `readPullRequest` checks the query, `pullLines`
 * produces the lines one by one, and `streamOf` packs them into chunks as the reader takes them.
 * Rules that apply to the request can make a table fail or cut the connection.
 */
export function addPullRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.get('/api/v1/pull', (c) => {
    const organisation = platformOrganisation(c, world);
    if (!c.req.header('Accept')?.includes('application/x-ndjson')) {
      c.get('report')('header', 'A pull accepts application/x-ndjson');
    }
    // The query is checked here at once, while a refusal can still set the status. The generator
    // itself reads no row until the stream asks for its first line.
    const lines = pullLines(organisation, readPullRequest(c, world, organisation), c.get('rules'));
    const cutAfter = c.get('rules').find((rule) => typeof rule.do.cutAfterLines === 'number')
      ?.do.cutAfterLines;
    const { socket } = c.env.incoming;
    // Destroying the socket leaves the response unfinished, so the client sees a broken connection
    // and not a short but complete answer.
    const body = streamOf(lines, cutAfter ?? null, () => socket.destroy());
    return c.body(body, 200, { 'Content-Type': 'application/x-ndjson' });
  });

  app.get('/api/v1/pull/:table/:id', (c) => {
    const organisation = platformOrganisation(c, world);
    const { table, id } = c.req.param();
    // Wider than the pull: a single row may come from whichever table is in `TABLES`, not just
    // from the pulled ones.
    if (!TABLES.has(table)) {
      c.get('report')('path', `There is no table ${table}`);
      throw new Refusal(404, { code: 'unknown_table' });
    }
    // A deleted one says so.
    const row = organisation.rows(table).get(id.toLowerCase());
    if (!row) throw new Refusal(404, { code: 'not_found' });
    return c.json(wireRow(table, row));
  });
}

function readPullRequest(c: PracticeContext, world: PracticeWorld, organisation: Organisation): PullRequest {
  const tables = c.req.query('tables')?.split(',') ?? PULLED_TABLES;
  // One unknown name refuses the whole pull, before a line is sent.
  const unknown = tables.filter((table) => !PULLED_TABLES.includes(table));
  if (unknown.length) {
    c.get('report')('value', `Unknown pull entities ${unknown.join(', ')}`);
    throw new Refusal(404, {
      code: 'unknown_entities',
      title: `Unknown pull entities: ${unknown.join(', ')}`,
    });
  }
  const since = c.req.query('modifiedSince');
  // No date means time zero, so a first pull gets rows of any age.
  const sinceTime = since ? Date.parse(since) : 0;
  if (Number.isNaN(sinceTime)) {
    c.get('report')('value', `modifiedSince is no date: ${since}`);
    throw new Refusal(400, { code: 'invalid_modified_since' });
  }
  const months = Number(c.req.query('monthsOfData') ?? 6);
  const upTo = Number(c.req.query('monthsOfDataUpTo') ?? 0);
  // The start is moved back by the overlap, so rows changed shortly before the given time are sent
  // again and a device has to accept repeats. An upper month of 0, the default, leaves the
  // window's near end open.
  return {
    tables,
    since: sinceTime - PULL_OVERLAP_MS,
    includeDeleted: c.req.query('includeDeleted') === 'true',
    inMonths: world.limitsMonths
      ? monthsWindow(organisation, world.clock.monthsAgo(months), upTo ? world.clock.monthsAgo(upTo) : null)
      : null,
  };
}

function* pullLines(
  organisation: Organisation,
  request: PullRequest,
  rules: readonly AppliedRule[],
): Generator<string> {
  const line = (content: object) => `${JSON.stringify(content)}\n`;
  for (const t of request.tables) {
    // A table that a rule makes fail gets just this error line, without columns or a closing line,
    // and the pull goes on with the next table.
    if (rules.some((rule) => rule.do.pullError === t)) {
      yield line({ t, error: 'The table could not be read.' });
      continue;
    }
    // The rows carry values without names, so the header and each row must use this same list in
    // the same order.
    const columns = wireColumnsOf(tableNamed(t));
    yield line({ t, c: columns });
    const windowed = request.inMonths !== null && WINDOWED_TABLES.has(t);
    // Tables that are always sent whole ignore the date, though their deleted rows still need
    // `includeDeleted`.
    const since = WHOLE_TABLES.has(t) ? Number.NEGATIVE_INFINITY : request.since;
    let count = 0;
    let batch: Row[] = [];
    // Reads `batch` when it is called, so it has to run before the batch is replaced by an empty
    // one.
    const flush = () => line({ t, v: batch.map((row) => columns.map((column) => wireValue(row, column))) });
    for (const row of organisation.rows(t).values()) {
      if (row.updatedAt < since || (row.deleted && !request.includeDeleted)) continue;
      if (windowed && !request.inMonths?.(t, row)) continue;
      batch.push(row);
      count += 1;
      if (batch.length === ROWS_PER_LINE) {
        yield flush();
        batch = [];
      }
    }
    // Sends the remainder. A table without matching rows has no `v` line, only its header and a
    // closing line with count 0.
    if (batch.length) yield flush();
    const revision = SCOPE_REVISIONS[t];
    // The count covers all batches of the table, so a reader can compare it with what arrived.
    // Spreading undefined or false adds nothing, which keeps `s` and `w` out where they don't
    // apply.
    yield line({ t, done: true, count, ...(revision && { s: revision }), ...(windowed && { w: true }) });
  }
}

/** Sends the lines as fast as they are read; after `cutAfter` lines the connection breaks. */
function streamOf(lines: Generator<string>, cutAfter: number | null, breakOff: () => void) {
  const encoder = new TextEncoder();
  let sent = 0;
  return new ReadableStream<Uint8Array>({
    // The stream calls this when its reader wants more, so a slow reader also slows the reading of
    // rows.
    pull(controller) {
      let chunk = '';
      // With `cutAfter` 3 the loop stops after the third line, however short the chunk is. Null
      // never equals the number of lines sent, so such a pull runs to its end.
      while (chunk.length < CHUNK_CHARS && sent !== cutAfter) {
        const next = lines.next();
        if (next.done) {
          if (chunk) controller.enqueue(encoder.encode(chunk));
          controller.close();
          return;
        }
        chunk += next.value;
        sent += 1;
      }
      if (chunk) controller.enqueue(encoder.encode(chunk));
      // The lines before the break must reach the reader.
      if (sent === cutAfter) setTimeout(breakOff, BREAK_DELAY_MS);
    },
  });
}
