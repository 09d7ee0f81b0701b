// What a request reads or writes, table by table, so that rules can name a table or a row instead
// of the path and body that carry it.

export interface RequestChange {
  table: string;
  id: string | null;
  op: 'upsert' | 'delete' | 'read';
  row: Record<string, unknown>;
}

/**
 * A request that fits none of the forms below gives an empty list, so a rule that names a table,
 * id, op or row never meets it.
 */
export function requestChanges(method: string, url: URL, body: string): RequestChange[] {
  const path = url.pathname;
  if (path === '/api/v1/push') return pushLines(body);
  // The id is optional and must have 36 characters; without a match both names are undefined.
  const [, table, id] =
    /^\/(?:record\/\w+\/tables|api\/v1\/pull)\/([a-z]+_?\w*)(?:\/([0-9a-f-]{36}))?$/i.exec(path) ?? [];
  if (table && (path.includes('/tables/') || id)) {
    const values = method === 'POST' || method === 'PATCH' ? parseObject(body) : {};
    const op = method === 'GET' ? 'read' : method === 'DELETE' ? 'delete' : 'upsert';
    // An id in the path wins over one in the body, and it is null when neither has one. Ids are
    // put in lower case because rules compare them that way.
    return [
      {
        table,
        id: (id ?? (values.id as string) ?? null)?.toLowerCase() ?? null,
        op,
        row: values,
      },
    ];
  }
  if (path === '/api/v1/pull') {
    const tables = url.searchParams.get('tables')?.split(',') ?? [];
    // These reads carry no id, so a rule that names one doesn't match them.
    return tables.map((table) => ({ table, id: null, op: 'read', row: {} }));
  }
  if (/^\/record\/\w+\/api\/record\//.test(path)) return batchRecords(parseObject(body));
  return [];
}

function pushLines(body: string): RequestChange[] {
  return body.split('\n').flatMap((line) => {
    const change = parseObject(line);
    // Drops blank and unreadable lines one by one, since they parse to an empty object; the other
    // lines of the push still count.
    if (typeof change.t !== 'string' || typeof change.id !== 'string') return [];
    const row = (change.row ?? {}) as Record<string, unknown>;
    return [
      { table: change.t, id: change.id.toLowerCase(), op: change.op === 'delete' ? 'delete' : 'upsert', row },
    ];
  });
}

function batchRecords(body: Record<string, unknown>): RequestChange[] {
  const table = String(body.EntityLogicalName);
  // A list of ids means reads; otherwise each record is an upsert, with its id in Item1 and its
  // columns in Item2.
  if (Array.isArray(body.EntityIds)) {
    return body.EntityIds.map((id) => ({ table, id: String(id).toLowerCase(), op: 'read', row: {} }));
  }
  const records = Array.isArray(body.Records) ? body.Records : [];
  return records.map((record) => ({
    table,
    id: String(record?.Item1).toLowerCase(),
    op: 'upsert',
    row: record?.Item2 ?? {},
  }));
}

function parseObject(text: string): Record<string, unknown> {
  try {
    const value = JSON.parse(text);
    // Callers read properties without checking, so null, arrays and plain values become an empty
    // object, just like text that doesn't parse.
    return value && typeof value === 'object' && !Array.isArray(value) ? value : {};
  } catch {
    return {};
  }
}
