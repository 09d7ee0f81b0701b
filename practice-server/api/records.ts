// Reading and writing rows through the record service of an organisation: one row of a table at a
// time, and batches for a submit.

import type { PracticeWorld } from '../PracticeWorld';
import { etagOf, type Organisation, type Row, versionOf, wireRow } from '../store/Organisation';
import { TABLES } from '../store/tables';
import type { WriteResult } from '../store/writeRow';
import {
  bearerOf,
  jsonBody,
  type PracticeApp,
  type PracticeContext,
  Refusal,
  recordOrganisation,
} from './PracticeApi';

/**
 * A request with other values is reported, yet it is still carried out.
 */
const CLIENT_HEADERS = { 'ZUMO-API-VERSION': '2.0.0', DbSchemaVersion: '10' };
/**
 * A read of more rows is reported, but all of them are still looked up.
 */
const MAX_READ_IDS = 20;
const BIND_SUFFIX = '@odata.bind';

/**
 * The routes for a single table in the path begin with target, which checks headers, then the
 * organisation, then the table. Outcomes of world.write pass through writtenRow, which either
 * hands back the row or throws the refusal that ends the request, so the code after it deals with
 * success alone.
 */
export function addRecordRoutes(app: PracticeApp, world: PracticeWorld): void {
  const checkHeaders = (c: PracticeContext) => {
    for (const [name, value] of Object.entries(CLIENT_HEADERS)) {
      if (c.req.header(name) !== value) c.get('report')('header', `${name} must be ${value}`);
    }
    if (c.req.header('X-Brevan-Org-Id')) c.get('report')('header', 'X-Brevan-Org-Id does not belong here');
  };
  const target = (c: PracticeContext) => {
    checkHeaders(c);
    return { organisation: recordOrganisation(c, world), table: knownTable(c, c.req.param('table')) };
  };

  app.get('/record/:org/tables/:table', (c) => {
    const { organisation, table } = target(c);
    // The filter is searched, not parsed: each "id eq" term gives one id, with or without quotes,
    // and other conditions have no effect. Two such terms joined by "or" give two ids; a filter
    // without one gives an empty answer.
    const ids = [...(c.req.query('$filter') ?? '').matchAll(/id eq '?([0-9a-f-]{36})'?/gi)].map(
      ([, id = '']) => id,
    );
    const withDeleted = c.req.query('__includeDeleted') === 'true';
    // Ids without a row fall out here, because flatMap drops the empty list. The rest keep the
    // order of the filter.
    const rows = ids.flatMap((id) => organisation.rows(table).get(id.toLowerCase()) ?? []);
    const value = rows.filter((row) => withDeleted || !row.deleted).map((row) => recordRow(table, row));
    // With savesWords set, a column that is null is left out of the answer instead of being sent
    // as null.
    return c.json({ value: world.savesWords ? value.map(withoutEmptyColumns) : value });
  });

  app.post('/record/:org/tables/:table', async (c) => {
    const { organisation, table } = target(c);
    const values = await jsonBody(c);
    if (typeof values.id !== 'string') {
      c.get('report')('body', 'A new row needs an id');
      throw recordError(400, 'id is required');
    }
    // The refusal carries the existing row with its etag, so the caller learns which version is
    // already there.
    const existing = organisation.find(table, values.id);
    if (existing) throw new Refusal(409, recordRow(table, existing));
    const result = world.write(organisation, { table, id: values.id, values, base: null }, c.get('report'));
    return c.json(recordRow(table, writtenRow(table, result)), 201);
  });

  app.patch('/record/:org/tables/:table/:id', async (c) => {
    const { organisation, table } = target(c);
    const values = await jsonBody(c);
    const id = c.req.param('id').toLowerCase();
    // The row is looked for before the tag, so a change to an unknown row answers 404 even when
    // If-Match is missing too.
    if (!organisation.find(table, id)) throw recordError(404, 'The item does not exist');
    const tag = c.req.header('If-Match');
    if (!tag) {
      c.get('report')('header', 'A change needs If-Match');
      throw recordError(428, 'If-Match is required');
    }
    // The tag is turned back into the version that etagOf put into it; this base goes both to the
    // check of answered versions and to the write.
    const base = versionOf(tag);
    const { signInId } = bearerOf(c);
    world.answeredVersions.check(signInId, table, id, base, c.get('report'));
    const row = writtenRow(table, world.write(organisation, { table, id, values, base }, c.get('report')));
    // The version queued is that of the row just written, so the next change can name it as its
    // base.
    c.get('onAnswered').push(() => world.answeredVersions.remember(signInId, table, row.id, row.version));
    return c.json(recordRow(table, row));
  });

  app.delete('/record/:org/tables/:table/:id', (c) => {
    const { organisation, table } = target(c);
    // Null values ask world.write for a delete. If-Match is not read on this route, so the base is
    // null.
    const change = { table, id: c.req.param('id'), values: null, base: null };
    const result = world.write(organisation, change, c.get('report'));
    // Called only for the refusal it throws; its row is not needed.
    if (result.kind !== 'deleted') writtenRow(table, result);
    return c.body(null, 204);
  });

  // Whether rows are only changed or may be created, the answer is the same.
  const writeBatch = async (c: PracticeContext) => {
    checkHeaders(c);
    const organisation = recordOrganisation(c, world);
    const body = await jsonBody(c);
    const table = knownTable(c, body.EntityLogicalName);
    const versions: Record<string, string> = {};
    // Records are written one after the other. The first outcome that is not a written row throws,
    // so the later records are not reached and no versions are answered.
    for (const { Item1: id, Item2: item } of body.Records as {
      Item1: string;
      Item2: Record<string, unknown>;
    }[]) {
      const values = readBindings(table, item);
      const result = world.write(organisation, { table, id, values, base: null }, c.get('report'));
      // Keyed by the id exactly as the caller sent it, with the version as text.
      versions[id] = String(writtenRow(table, result).version);
    }
    return c.json(versions);
  };
  app.post('/record/:org/api/record/update', writeBatch);
  app.post('/record/:org/api/record/upsert', writeBatch);

  app.post('/record/:org/api/record/get', async (c) => {
    checkHeaders(c);
    const organisation = recordOrganisation(c, world);
    const body = await jsonBody(c);
    const table = knownTable(c, body.EntityLogicalName);
    const ids = body.EntityIds as string[];
    if (ids.length > MAX_READ_IDS) c.get('report')('body', `At most ${MAX_READ_IDS} rows are read at once`);
    // An id without a row has no key in the answer; it is neither null nor an error.
    return c.json(
      Object.fromEntries(
        ids.flatMap((id) => readFields(organisation, table, id, body.FieldsToGet as string[])),
      ),
    );
  });
}

/**
 * Takes an unknown value because the name may come from a request body; anything but the text of a
 * known table is reported and refused with 404.
 */
function knownTable(c: PracticeContext, name: unknown): string {
  if (typeof name === 'string' && TABLES.has(name)) return name;
  c.get('report')('path', `There is no table ${name}`);
  throw recordError(404, `There is no table ${name}`);
}

/**
 * The tag is made from the row's version, and versionOf reads it back when a later change sends it
 * as If-Match.
 */
const recordRow = (table: string, row: Row) => ({
  ...wireRow(table, row),
  '@odata.etag': etagOf(row.version),
});

/**
 * Only null is dropped; false, 0 and empty text stay.
 */
const withoutEmptyColumns = (row: object) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null));

/** The row of a successful write; every other outcome ends the request. */
function writtenRow(table: string, result: WriteResult): Row {
  switch (result.kind) {
    case 'written':
      return result.row;
    // The refusal includes the row from the store, so the caller can see what its change collided
    // with.
    case 'conflict':
      throw new Refusal(412, recordRow(table, result.row));
    case 'submittedSession':
      throw recordError(412, 'Submitted Session');
    // The error is JSON inside a text: the word Details, a space, then an object with code and
    // message. A caller that wants the code has to cut it out of the message.
    case 'missing': {
      const message = `Entity '${result.t}' With Id = ${result.id} Does Not Exist`;
      throw recordError(400, `Details ${JSON.stringify({ error: { code: '0x80040217', message } })}`);
    }
    case 'invalid':
      throw recordError(400, result.message);
    // A plain Error and not a Refusal, since the callers that reach this pass values, and the
    // delete route sorts out this outcome beforehand.
    case 'deleted':
      throw new Error('A delete writes no row');
  }
}

/**
 * The outer message is the same for each error; the reason stands in innererror.
 */
const recordError = (status: number, message: string) =>
  new Refusal(status, { error: { message: 'An error has occurred.', innererror: { message } } });

/** Turns `kvt_Encounter@odata.bind: /msemr_encounters(id)` into the lookup column with the id. */
function readBindings(table: string, item: Record<string, unknown>): Record<string, unknown> {
  const columns = TABLES.get(table)?.columns;
  const entries = Object.entries(item).flatMap(([name, value]): [string, unknown][] => {
    // The key column is dropped because the id already travels beside the item, as Item1.
    if (name === `${table}id`) return [];
    if (!name.endsWith(BIND_SUFFIX)) return [[name, value]];
    const column = name.slice(0, -BIND_SUFFIX.length).toLowerCase();
    // Takes the text in the closing parentheses. A value without them, such as null, gives null
    // and so empties the lookup.
    const id = /\(([^)]*)\)$/.exec(String(value))?.[1] ?? null;
    return [[columns?.has(column) ? column : `${column}_id`, id]];
  });
  return Object.fromEntries(entries);
}

/**
 * Gives a list of one pair or none, so that the caller's flatMap can skip rows that do not exist.
 */
function readFields(
  organisation: Organisation,
  table: string,
  id: string,
  fields: string[],
): [string, object][] {
  const row = organisation.find(table, id);
  if (!row) return [];
  const columns = TABLES.get(table)?.columns;
  // The answer keeps the spelling the caller asked with, while the lookup uses the lower-case
  // column or its _id form. A column without a value is answered as null.
  const values = fields.map((field) => {
    const column = field.toLowerCase();
    return [field, row.values[columns?.has(column) ? column : `${column}_id`] ?? null];
  });
  // The version is added last and so wins over a requested field of the same name.
  return [[id, { ...Object.fromEntries(values), version: String(row.version) }]];
}
