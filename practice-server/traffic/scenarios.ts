// Ready-made troubles that tests ask for most, written as rules.

import type { Rule } from './Rules';

export type ScenarioName =
  'offline' | 'slow' | 'write-gate-closed' | 'access-revoked' | 'conflict' | 'lost-submit-answer';

export interface ScenarioTarget {
  table?: string;
  id?: string;
  /** What another device changes, for "conflict". */
  change?: Record<string, unknown>;
}

const SUBMITTED = { statuscode: 862590008 };
const SLOW_MS = 2_000;

export function scenarioRules(name: ScenarioName, target: ScenarioTarget): Rule[] {
  switch (name) {
    case 'offline':
      // Without a match or a count, the rule meets every request until it is removed.
      return [{ do: { drop: 'before' } }];
    case 'slow':
      return [{ do: { delayMs: SLOW_MS } }];
    case 'write-gate-closed':
      return [{ match: { path: '/api/v1/push' }, do: { status: 403, body: { code: 'not_enrolled' } } }];
    case 'access-revoked':
      return [
        { match: { path: '/api/v1/pull' }, do: { status: 403, body: { code: 'vima_access_revoked' } } },
      ];
    case 'conflict': {
      const { table, id, change = {} } = target;
      if (!table || !id) throw new Error('A conflict needs a table and an id.');
      // The other device's change goes in just before the first matching upsert, which leaves that
      // request's base one step behind. The rule is then used up, so a second attempt isn't
      // disturbed.
      return [{ match: { table, id, op: 'upsert' }, times: 1, do: { change } }];
    }
    case 'lost-submit-answer': {
      // Rules compare columns strictly, so only an upsert that carries this status as a number
      // matches; other writes to the assignment pass.
      const match = { table: 'kvt_encounterassignment', op: 'upsert', row: SUBMITTED } as const;
      // The submit is applied before the connection closes, so the client has to send again what
      // the server already holds.
      return [{ match, times: 1, do: { drop: 'after' } }];
    }
    default:
      throw new Error(`There is no scenario ${name}`);
  }
}
