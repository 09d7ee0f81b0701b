/*
 * Checks the phase rules from their configuration to the dated change that follows from them, with
 * plain data and no database. Rules and sessions come from two small builders whose defaults each
 * case overrides, so a case shows only what matters to it. The first half covers configurations,
 * validation, overlaps and wording. The second half asks when a rule is met, which rule wins, and
 * what date and id the resulting change gets. Changing a builder's default shifts the meaning of
 * many cases at once.
 */
import { describe, expect, it, test } from 'vitest';
import { isPhaseRuleMet, phaseRuleMetAt, type SessionScore } from '../counting/countedWindows';
import {
  automaticChangeDate,
  evaluatePhaseRules,
  type PhaseMove,
  phaseChangeHistoryId,
} from './evaluatePhaseRules';
import {
  addProgressionPhase,
  defaultPhaseProgressionConfig,
  describePhaseRule,
  findMasteryRule,
  findOverlappingRules,
  masteryRuleCriteria,
  type PhaseRule,
  phaseProgressionConfigFromRules,
  removeProgressionPhase,
  validatePhaseRule,
} from './phaseRules';

/**
 * Unless changed: from maintenance to mastered at 80% or more in three sessions, with any number
 * of providers.
 */
const rule = (changes: Partial<PhaseRule> = {}): PhaseRule => ({
  id: 'a-rule',
  phase: 'maintenance',
  changeTo: 'mastered',
  comparison: 'atOrAbove',
  score: 80,
  count: 3,
  basis: 'sessions',
  minimumProviders: null,
  ...changes,
});

/** On the day of June at ten o'clock, unless changed. */
const session = (day: number, correct: number, changes: Partial<SessionScore> = {}): SessionScore => {
  // Padded to two digits, so that day 3 gives 2026-06-03 and the dates also sort as text.
  const date = `2026-06-${String(day).padStart(2, '0')}`;
  const start = `${date}T10:00:00.000Z`;
  // With 10 trials, `correct` reads as tens of percent: 8 is 80%. The changes come last and win
  // over every default.
  return { sessionId: `s${day}`, start, day: date, performers: ['ana'], trials: 10, correct, ...changes };
};

describe('configurations', () => {
  it('show at least teaching and mastery, in their order', () => {
    // The only rule names maintenance and mastered; in-progress is added without a rule, while
    // baseline and generalization stay out.
    expect(phaseProgressionConfigFromRules([rule()]).phases).toEqual([
      'in-progress',
      'maintenance',
      'mastered',
    ]);
    expect(phaseProgressionConfigFromRules([])).toMatchObject({ enabled: false, rules: [] });
  });

  it('lose a phase with its rules and take it back into its place', () => {
    const removed = removeProgressionPhase(defaultPhaseProgressionConfig(), 'maintenance');
    // Rules that lead into the removed phase go as well as those that start from it, so a single
    // default rule is left.
    expect(removed.rules.map(({ phase, changeTo }) => [phase, changeTo])).toEqual([
      ['baseline', 'in-progress'],
    ]);
    // The phase returns between its neighbours and not at the end of the list.
    expect(addProgressionPhase(removed, 'maintenance').phases).toEqual([
      'baseline',
      'in-progress',
      'maintenance',
      'mastered',
    ]);
  });

  it('start without overlapping rules', () => {
    expect(findOverlappingRules(defaultPhaseProgressionConfig().rules)).toEqual([]);
  });

  it.each([85, 70])('start with the mastery criteria that the target has: %i%% in 2 sessions', (score) => {
    const { rules, ...config } = defaultPhaseProgressionConfig('target', { score, count: 2 });
    // The criteria handed in must come back out of the mastery rule, whatever other rules the
    // defaults put beside it.
    expect(masteryRuleCriteria({ ...config, rules })).toEqual({ score, count: 2 });
    expect(findOverlappingRules(rules)).toEqual([]);
  });

  it('take the mastery rule of the latest phase', () => {
    // Maintenance comes after in-progress, so 'early' loses although it stands first. 'late' and
    // 'later' share a phase, and there the first in the list is taken.
    const rules = [rule({ id: 'early', phase: 'in-progress' }), rule({ id: 'late' }), rule({ id: 'later' })];
    expect(findMasteryRule(phaseProgressionConfigFromRules(rules))?.id).toBe('late');
  });
});

// NaN has its own case because it is neither below 0 nor above 100, so a plain range check would
// let it through. A count of 2.5 gets the same message as 0. One provider is refused as a minimum;
// no minimum is written as null.
test.each([
  [{ changeTo: 'maintenance' }, 'moves to its own phase'],
  [{ score: 100.5 }, 'score outside 0–100'],
  [{ score: Number.NaN }, 'score outside 0–100'],
  [{ count: 0 }, 'count below 1'],
  [{ count: 2.5 }, 'count below 1'],
  [{ minimumProviders: 1 }, 'provider minimum outside 2–100'],
  [{ minimumProviders: 101 }, 'provider minimum outside 2–100'],
  [{}, null],
] as const)('a rule with %o: %s', (changes, problem) => {
  expect(validatePhaseRule(rule(changes))).toBe(problem);
});

// Two rules overlap when one percentage meets both. 90 meets 'at least 80' and 'at least 90', and
// 79.2 meets 'below 79.5' and 'at least 79'; no number is both below 79.5 and at least 80.
test.each([
  ['atOrAbove', 80, 'below', 80, false],
  ['atOrAbove', 80, 'atOrAbove', 90, true],
  ['below', 79.5, 'atOrAbove', 79, true],
  ['below', 79.5, 'atOrAbove', 80, false],
] as const)('%s %d and %s %d overlap: %s', (comparison, score, otherComparison, otherScore, overlap) => {
  const rules = [rule({ comparison, score }), rule({ comparison: otherComparison, score: otherScore })];
  // `Number` turns the expected true into 1: an overlapping pair is reported once, not once for
  // each rule.
  expect(findOverlappingRules(rules)).toHaveLength(Number(overlap));
  const [first, second] = rules;
  // The same two rules from different phases don't compete, because a target is in one phase at a
  // time.
  expect(findOverlappingRules([first as PhaseRule, { ...(second as PhaseRule), phase: 'baseline' }])).toEqual(
    [],
  );
});

test('rules read as sentences', () => {
  expect(describePhaseRule(rule())).toEqual({
    title: 'Moves ahead to Mastered',
    detail: '80% or higher across 3 consecutive sessions',
  });
  const back = rule({
    changeTo: 'in-progress',
    comparison: 'below',
    count: 1,
    basis: 'days',
    minimumProviders: 2,
  });
  // The direction follows the order of the phases: in-progress lies before maintenance, so the
  // move goes back. A count of 1 reads '1 day', without 'consecutive'.
  expect(describePhaseRule(back)).toEqual({
    title: 'Moves back to Active',
    detail: 'Below 80% in 1 day and at least 2 providers',
  });
});

describe('a rule is met', () => {
  // An entry typed in by hand carries its percentage directly and has no trials to work it out
  // from.
  const manual = (day: number, percent: number) =>
    session(day, 0, { sessionId: `m${day}`, trials: 0, percent, manual: true });

  // Some of the numbers: 8 and 2 correct of 10 each make 10 of 20, or 50%, for the day. An entry
  // of 70% and a session of 80% on one day make 75% and count as one, so they can't satisfy a
  // count of 2. 55 of 69 is about 79.7%, which with 80% gives about 79.9% and must not be rounded
  // up to 80. A session without trials has no percentage and so isn't 'below' anything.
  it.each<[string, Partial<PhaseRule>, SessionScore[], boolean]>([
    ['by as many sessions as it counts', {}, [session(1, 9), session(2, 8), session(3, 9)], true],
    ['not by fewer', {}, [session(1, 9), session(2, 9)], false],
    ['not when one of them fails', { score: 81 }, [session(1, 9), session(2, 8), session(3, 9)], false],
    ['by the newest ones only', { count: 1 }, [session(1, 9), session(2, 7)], false],
    ['by two sessions of one day', { count: 2 }, [session(1, 8), session(1, 8, { sessionId: 'b' })], true],
    [
      'by a day over the trials of all its sessions',
      { count: 1, basis: 'days', score: 50 },
      [session(1, 8), session(1, 2)],
      true,
    ],
    [
      'not by two sessions when it counts days',
      { count: 2, basis: 'days' },
      [session(1, 9), session(1, 9)],
      false,
    ],
    [
      'by an entry and a session of one day together',
      { count: 1, score: 75 },
      [manual(1, 70), session(1, 8)],
      true,
    ],
    ['which then are one', { count: 2, score: 70 }, [manual(1, 70), session(1, 8)], false],
    [
      'not by almost enough: 80 % and 79.7 % of one day',
      { count: 1 },
      [manual(1, 80), session(1, 55, { trials: 69 })],
      false,
    ],
    [
      'not by the very score below which it counts',
      { count: 1, comparison: 'below' },
      [session(1, 8)],
      false,
    ],
    ['by more correct answers than trials', { count: 1, score: 100 }, [session(1, 12)], true],
    [
      'not by sessions without trials',
      { count: 1, comparison: 'below' },
      [session(1, 0, { trials: 0 })],
      false,
    ],
    [
      'not by one provider in two spellings',
      { count: 2, minimumProviders: 2 },
      [session(1, 9), session(2, 9, { performers: ['ANA'] })],
      false,
    ],
    [
      'by two providers',
      { count: 2, minimumProviders: 2 },
      [session(1, 9), session(2, 9, { performers: ['ben'] })],
      true,
    ],
  ])('%s', (_name, changes, sessions, isMet) => {
    expect(isPhaseRuleMet(rule(changes), sessions)).toBe(isMet);
  });

  it('since the first session with which it held', () => {
    const sessions = [session(1, 9), session(2, 9), session(3, 9), session(4, 9)];
    // The rule needs three sessions, so the third one is the moment; the fourth keeps it met but
    // doesn't move the date.
    expect(phaseRuleMetAt(rule(), sessions)).toBe(sessions[2]?.start);
    expect(phaseRuleMetAt(rule(), sessions.slice(0, 2))).toBeNull();
  });
});

describe('the evaluation', () => {
  const evaluate = (rules: PhaseRule[], sessions: SessionScore[], currentPhase = 'maintenance') =>
    evaluatePhaseRules({
      targetId: 't',
      currentPhase,
      config: phaseProgressionConfigFromRules(rules),
      sessions,
    });

  it('follows the rule that was met first, then the smaller id', () => {
    // 'a' needs three sessions and is met on day 3, the other two on day 2. 'a' therefore loses
    // despite the smallest id, and 'B' goes before 'c'. The qualifying sessions are the newest
    // two, s2 and s3, not the two with which the rule was first met.
    const sessions = [session(1, 9), session(2, 9), session(3, 9)];
    const slow = rule({ id: 'a', changeTo: 'in-progress' });
    const fast = rule({ id: 'B', count: 2 });
    const alike = rule({ id: 'c', count: 2, changeTo: 'baseline' });
    expect(evaluate([slow, alike, fast], sessions)).toMatchObject({
      rule: fast,
      from: 'maintenance',
      to: 'mastered',
      qualifyingSessions: [{ sessionId: 's2' }, { sessionId: 's3' }],
    });
  });

  // The reasons differ: mastered and on-hold are not evaluated at all, baseline is but has no rule
  // here, and maintenance has a rule but no sessions to meet it.
  it.each([
    ['mastered', 'phaseNotEvaluated'],
    ['on-hold', 'phaseNotEvaluated'],
    ['baseline', 'noRules'],
    ['maintenance', 'notMet'],
  ])('leaves a target in %s: %s', (phase, reason) => {
    expect(evaluate([rule()], [], phase)).toEqual({ kind: 'none', reason });
  });
});

describe('an automatic change is dated', () => {
  // The 400 milliseconds matter: one second is added and the fraction is dropped, so 10:15:30.400
  // becomes 10:15:31.000.
  const last = session(3, 9, { start: '2026-06-03T10:15:30.400Z' });
  const now = Date.parse('2026-06-03T12:00:00Z');
  const afterSession = '2026-06-03T10:15:31.000Z';
  // Only `qualifyingSessions` is filled in, hence the cast. Without newest data, null is passed
  // on.
  const dated = (sessions: SessionScore[], newestData: string | null = null, qualifying = [last]) =>
    automaticChangeDate(
      { qualifyingSessions: qualifying } as unknown as PhaseMove,
      sessions,
      now,
      newestData && Date.parse(newestData) ? Date.parse(newestData) : null,
    );
  const entry = (start: string) => session(2, 0, { start, manual: true });

  it('a second after its last session began', () => {
    expect(dated([last])).toBe(afterSession);
    // The entry and the newest data, at 10:15:30, both lie before the date of the change, so it
    // keeps its place.
    expect(dated([last, entry('2026-06-02T10:00:00Z')], '2026-06-03T10:15:30Z')).toBe(afterSession);
  });

  it('now, when other data would end up on its wrong side', () => {
    const atOnce = new Date(now).toISOString();
    // This entry differs from the one above by a single hour, 11:00 instead of 10:00 on June 2,
    // and that is enough to date the change now.
    expect(dated([last, entry('2026-06-02T11:00:00Z')])).toBe(atOnce);
    // Data from 11:00 would fall after a change dated 10:15:31 although it was there when the
    // change was made.
    expect(dated([last], '2026-06-03T11:00:00Z')).toBe(atOnce);
    // With a manual entry as the only qualifying one, no session start is used for the date.
    expect(dated([], null, [entry('2026-06-02T11:00:00Z')])).toBe(atOnce);
  });
});

test('a change has one id on every device', () => {
  // Devices may spell the same ids differently; a shared id lets them arrive at the same row
  // instead of recording the change twice.
  expect(phaseChangeHistoryId('T', 'R', 'S')).toBe(phaseChangeHistoryId('t', 'r', 's'));
  expect(phaseChangeHistoryId('t', 'r', 's')).not.toBe(phaseChangeHistoryId('t', 'r', 's2'));
});
