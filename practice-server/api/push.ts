// Writing rows through the platform: one line for each change, answered line by line.

import type { PracticeWorld } from '../PracticeWorld';
import { type Organisation, versionOf, wireRow } from '../store/Organisation';
import { TABLES } from '../store/tables';
import type { WriteResult } from '../store/writeRow';
import { type AppliedRule, changeMatches } from '../traffic/Rules';
import {
  bearerOf,
  type PracticeApp,
  type PracticeContext,
  platformOrganisation,
  Refusal,
} from './PracticeApi';

/**
 * The limit counts lines of the body: 200 pass, and 201 refuse the whole push before any line is
 * parsed.
 */
const MAX_LINES = 200;
/**
 * Matches lower case only, so readLines lowers an id before testing it.
 */
const GUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/**
 * readLines checks t, op and id; base and row are passed on unchecked.
 */
interface PushLine {
  t: string;
  op: 'upsert' | 'delete';
  id: string;
  base?: string | null;
  row?: Record<string, unknown>;
}

/**
 * readLines checks the whole body before the first write, so one malformed line refuses the push
 * with nothing stored. After that the lines are handled in the order sent, each with its own
 * answer, and a conflict on one does not stop the next.
 */
export function addPushRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.post('/api/v1/push', async (c) => {
    const organisation = platformOrganisation(c, world);
    const lines = readLines(c, await c.req.text());
    const { signInId } = bearerOf(c);
    const answers = lines.map((change) => {
      const { t, id } = change;
      // The first matching rule that carries a result answers in place of the store: the line gets
      // no version check and is not written.
      const rule = c
        .get('rules')
        .find(({ match, do: effect }) => effect.result && matchesLine(match, change));
      if (rule) return { t, id, ...ruledResult(rule, organisation, change) };
      const base = versionOf(change.base);
      world.answeredVersions.check(signInId, t, id, base, c.get('report'));
      // Null values mean a delete, while an upsert without a row becomes a write of no columns.
      const values = change.op === 'delete' ? null : (change.row ?? {});
      const result = world.write(organisation, { table: t, id, values, base }, c.get('report'));
      // An upsert without a base over an existing row is answered, but its version is not
      // remembered for this sign-in. The others are queued in onAnswered instead of being
      // remembered here.
      if (result.kind === 'written' && (base !== null || result.created)) {
        const { version } = result.row;
        c.get('onAnswered').push(() => world.answeredVersions.remember(signInId, t, id, version));
      }
      return { t, id, ...lineResult(t, result) };
    });
    // The done line closes the answer, so three changes give four lines.
    const text = [...answers, { done: true }].map((answer) => JSON.stringify(answer)).join('\n');
    return c.body(text, 200, { 'Content-Type': 'application/x-ndjson' });
  });
}

/**
 * Wrong headers are only reported and reading goes on; a bad body is reported and also refused
 * with 400.
 */
function readLines(c: PracticeContext, body: string): PushLine[] {
  const report = c.get('report');
  if (!c.req.header('Content-Type')?.includes('application/x-ndjson')) {
    report('header', 'A push is sent as application/x-ndjson');
  }
  if (c.req.header('X-Brevan-Support-Session'))
    report('header', 'Nothing may be written in a support session');
  const refuse = (detail: string) => {
    report('body', detail);
    return new Refusal(400, { code: 'invalid_push', title: detail });
  };
  // A line break at the end of the body yields an empty last line, which does not parse and so
  // refuses the push.
  const lines = body.split('\n');
  if (lines.length > MAX_LINES) throw refuse(`A push holds at most ${MAX_LINES} lines`);
  return lines.map((text, index) => {
    let line: Partial<PushLine> | null = null;
    try {
      line = JSON.parse(text);
    } catch {
      // Refused below.
    }
    const id = line?.id?.toLowerCase() ?? '';
    if (!line?.t || !TABLES.has(line.t) || !GUID.test(id)) {
      throw refuse(`Line ${index + 1} names no row of a known table`);
    }
    if (line.op !== 'upsert' && line.op !== 'delete')
      throw refuse(`Line ${index + 1} has no known operation`);
    // The lowered id comes after the spread so that it replaces the one sent.
    return { ...line, id } as PushLine;
  });
}

const matchesLine = (match: AppliedRule['match'], { t, id, op, row }: PushLine) =>
  changeMatches(match ?? {}, { table: t, id, op, row: row ?? {} });

/**
 * A rule may ask for a conflict without giving a row; the stored row is then filled in. If there
 * is none, the result goes out as the rule has it.
 */
function ruledResult(rule: AppliedRule, organisation: Organisation, { t, id }: PushLine): object {
  const result = rule.do.result ?? {};
  const current = result.conflict && !result.row ? organisation.find(t, id) : undefined;
  return current ? { ...result, row: wireRow(t, current) } : result;
}

function lineResult(table: string, result: WriteResult): object {
  switch (result.kind) {
    case 'written':
      // Versions leave as text, here and in the record service.
      return { ok: true, version: String(result.row.version) };
    case 'deleted':
      return { ok: true };
    case 'conflict':
      return { conflict: true, row: wireRow(table, result.row) };
    case 'submittedSession':
      return { refused: 'submitted_session' };
    case 'missing':
      return { missing: { t: result.t, id: result.id } };
    case 'invalid':
      return { error: result.message, code: 'invalid_change' };
  }
}
