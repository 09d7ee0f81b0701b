// Whether the scores of a target meet a rule. A rule counts windows, sessions or whole days, from the newest back: its
// last `count` windows must all satisfy it, however long ago they were.
import { isProviderMinimum, type RuleCriteria } from '../phases/phaseRules';

/** One scored session of a target, or one entry made without a session. */
export interface SessionScore {
  /** The session's id; of a manual entry the observation's. */
  readonly sessionId: string;
  /** ISO-8601, UTC. */
  readonly start: string;
  /** The calendar day of the data, "YYYY-MM-DD". */
  readonly day: string;
  /** Ids of the providers in lower case. */
  readonly performers: readonly string[];
  readonly trials: number;
  readonly correct: number;
  /** Of a manual entry that has a percentage and no trials. */
  readonly percent?: number;
  readonly manual?: true;
}

export interface PhaseRuleWindow {
  /** Milliseconds: the latest start of its entries. */
  readonly start: number;
  readonly percent: number;
  readonly performers: readonly string[];
  readonly sessions: readonly SessionScore[];
}

export function isPhaseRuleMet(rule: RuleCriteria, sessions: readonly SessionScore[]): boolean {
  if (rule.count < 1 || !isProviderMinimum(rule.minimumProviders)) return false;
  const windows = countedWindows(rule, sessions);
  if (windows.length < rule.count) return false;
  const isSatisfied = ({ percent }: PhaseRuleWindow) =>
    rule.comparison === 'below' ? percent < rule.score : percent >= rule.score;
  if (!windows.every(isSatisfied)) return false;
  const providers = new Set(windows.flatMap(({ performers }) => performers.map((id) => id.toLowerCase())));
  return providers.size >= (rule.minimumProviders ?? 0);
}

/** The time of the data with which the rule first became met; null when it never was. */
export function phaseRuleMetAt(rule: RuleCriteria, sessions: readonly SessionScore[]): string | null {
  const timed = withDataTimes(sessions);
  const times = [...new Set(timed.map(({ time }) => time))].sort((first, second) => first - second);
  const metAt = times.find((time) => isPhaseRuleMet(rule, entriesUntil(timed, time)));
  return metAt === undefined ? null : new Date(metAt).toISOString();
}

/** What the rule counted when the given session was the newest; nothing for an unknown session. */
export function phaseRuleCountedSessions(
  rule: RuleCriteria,
  sessions: readonly SessionScore[],
  sessionId: string,
): SessionScore[] {
  const timed = withDataTimes(sessions);
  const wanted = sessionId.toLowerCase();
  const found = timed.find(({ entry }) => entry.sessionId.toLowerCase() === wanted);
  return found ? countedSessions(rule, entriesUntil(timed, found.time)) : [];
}

export function countedSessions(rule: RuleCriteria, sessions: readonly SessionScore[]): SessionScore[] {
  return countedWindows(rule, sessions).flatMap((window) => window.sessions);
}

/** The newest windows, as many as the rule asks for, the newest first. */
function countedWindows(rule: RuleCriteria, sessions: readonly SessionScore[]): PhaseRuleWindow[] {
  const days = new Map<string, SessionScore[]>();
  for (const session of sessions) {
    if (session.trials <= 0 && session.percent === undefined) continue;
    days.set(session.day, [...(days.get(session.day) ?? []), session]);
  }
  return [...days.values()]
    .flatMap((entries) => {
      // A manual entry often repeats what a session of that day recorded: together they count once.
      const mixesManual = entries.some(({ manual }) => manual) && entries.some(({ manual }) => !manual);
      return rule.basis === 'days' || mixesManual ? [entries] : entries.map((entry) => [entry]);
    })
    .map(
      (entries): PhaseRuleWindow => ({
        start: Math.max(...entries.map(startOf)),
        percent: countedPercent(entries),
        performers: entries.flatMap(({ performers }) => performers),
        sessions: entries,
      }),
    )
    .sort((first, second) => second.start - first.start)
    .slice(0, rule.count);
}

/** Never rounded up. The trials of all entries are one score; each recorded percentage is one beside it. */
export function countedPercent(entries: readonly SessionScore[]): number {
  const scores = entries.flatMap(({ percent }) => percent ?? []);
  const counted = entries.filter(({ percent }) => percent === undefined);
  if (counted.length > 0) {
    const trials = sumOf(counted, (entry) => entry.trials);
    const correct = sumOf(counted, (entry) => entry.correct);
    scores.push(
      trials <= 0 ? (correct > trials ? 100 : 0) : Math.min(100, Math.floor((100 * correct) / trials)),
    );
  }
  return Math.floor(sumOf(scores, (score) => score) / scores.length);
}

interface TimedEntry {
  readonly entry: SessionScore;
  /** Milliseconds. A manual entry belongs to the last session of its day. */
  readonly time: number;
}

function withDataTimes(sessions: readonly SessionScore[]): TimedEntry[] {
  const lastStarts = new Map<string, number>();
  for (const entry of sessions) {
    if (!entry.manual) lastStarts.set(entry.day, Math.max(startOf(entry), lastStarts.get(entry.day) ?? 0));
  }
  return sessions.map((entry) => ({
    entry,
    time: (entry.manual && lastStarts.get(entry.day)) || startOf(entry),
  }));
}

const entriesUntil = (timed: readonly TimedEntry[], time: number): SessionScore[] =>
  timed.filter((candidate) => candidate.time <= time).map(({ entry }) => entry);

export const startOf = ({ start }: SessionScore): number => Date.parse(start);

function sumOf<Item>(items: readonly Item[], numberOf: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + numberOf(item), 0);
}
