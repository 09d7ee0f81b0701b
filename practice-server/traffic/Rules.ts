// Faults on demand: rules that name requests and what happens to them. A rule that a request meets
// counts once for it, however many of its changes match.

import type { RequestChange } from './requestChanges';

export interface RuleMatch {
  method?: string | null;
  /** The whole path, or its beginning followed by "*". */
  path?: string | null;
  table?: string | null;
  id?: string | null;
  op?: 'upsert' | 'delete' | 'read' | null;
  /** Columns that the written row must carry with these values. */
  row?: Record<string, unknown> | null;
  /** Only this request among those that match, counted from 1, and the ones after it. */
  nth?: number | null;
}

export interface RuleEffect {
  delayMs?: number | null;
  /** Closes the connection before or after the request is applied. */
  drop?: 'before' | 'after' | null;
  /** Answers 200 with nothing to what the server has taken. */
  emptyAnswer?: boolean | null;
  /** Replaces the whole answer; the request is not applied. */
  status?: number | null;
  headers?: Record<string, string> | null;
  body?: unknown;
  /** Answers the matching lines of a push with this in place of applying them. */
  result?: Record<string, unknown> | null;
  /** Columns that another device changes in the named row just before the request is applied. */
  change?: Record<string, unknown> | null;
  /** Breaks a pull off after this many lines. */
  cutAfterLines?: number | null;
  /** Table that a pull answers with an error line. */
  pullError?: string | null;
  /** Keeps the answer back until the rule is removed. */
  hold?: boolean | null;
}

export interface Rule {
  match?: RuleMatch;
  /** How many requests it applies to; every matching one when absent. */
  times?: number | null;
  do: RuleEffect;
}

interface ActiveRule extends Rule {
  id: string;
  seen: number;
  applied: number;
  removed: Promise<void>;
  remove: () => void;
}

export type AppliedRule = Pick<ActiveRule, 'id' | 'match' | 'do' | 'removed'>;

export class Rules {
  private active: ActiveRule[] = [];
  private lastId = 0;

  add(rule: Rule): string {
    const id = `rule-${++this.lastId}`;
    let remove = () => {};
    const removed = new Promise<void>((resolve) => {
      remove = resolve;
    });
    this.active.push({ ...rule, id, seen: 0, applied: 0, removed, remove });
    return id;
  }

  /** Removes one rule, or all of them, and lets go of the answers that it held back. */
  remove(id?: string): void {
    for (const rule of this.active) if (!id || rule.id === id) rule.remove();
    this.active = this.active.filter((rule) => id && rule.id !== id);
  }

  list(): (Rule & { id: string; applied: number })[] {
    return this.active.map(({ id, match, times, do: effect, applied }) => ({
      id,
      match,
      times,
      do: effect,
      applied,
    }));
  }

  /** The rules that apply to a request; each use counts. */
  take(method: string, path: string, changes: readonly RequestChange[]): AppliedRule[] {
    return this.active.filter((rule) => {
      const match = rule.match ?? {};
      if (match.method && match.method !== method) return false;
      if (match.path && !pathMatches(match.path, path)) return false;
      if (namesChange(match) && !changes.some((change) => changeMatches(match, change))) return false;
      rule.seen += 1;
      if (rule.seen < (match.nth ?? 1) || rule.applied >= (rule.times ?? Number.POSITIVE_INFINITY))
        return false;
      rule.applied += 1;
      return true;
    });
  }
}

const pathMatches = (pattern: string, path: string) =>
  pattern.endsWith('*') ? path.startsWith(pattern.slice(0, -1)) : path === pattern;

const namesChange = (match: RuleMatch) => Boolean(match.table || match.id || match.op || match.row);

export function changeMatches(match: RuleMatch, change: RequestChange): boolean {
  if (match.table && match.table !== change.table) return false;
  if (match.id && match.id.toLowerCase() !== change.id) return false;
  if (match.op && match.op !== change.op) return false;
  return Object.entries(match.row ?? {}).every(([column, value]) => change.row[column] === value);
}
