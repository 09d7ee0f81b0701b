/*
 * Checks the guidance rules from stored JSON to the reminders that are due. Parsing has to
 * normalise, drop, replace and sort rules; the stats are counted from targets and then held
 * against thresholds. The last test covers the elapsed minutes that decide when a rule is due.
 */
import { expect, test } from 'vitest';
import {
  elapsedSessionMinutes,
  parseGuidanceRules,
  sessionGuidanceStats,
  triggeredGuidanceRules,
} from './inSessionGuidance';

/**
 * Valid unless a test overrides a field; "Goals" is read as "programs".
 */
const rule = (fields: object) => ({
  metric: 'Goals',
  threshold: 2,
  evaluateAfterMinutes: 10,
  message: 'M',
  ...fields,
});

test('rules are read under all their names; a bad one is dropped', () => {
  // `JSON.stringify` leaves out the undefined field, so the first rule gets its 20 minutes from
  // `whenMinutes`.
  const rules = parseGuidanceRules(
    JSON.stringify({
      rules: [
        rule({ message: 'Later', evaluateAfterMinutes: undefined, whenMinutes: 20 }),
        rule({ metric: 'behavior data', id: 'b', message: 'replaced' }),
        rule({ metric: 'behaviors', id: 'b', enabled: false }),
        rule({ metric: 'mood' }),
        rule({ threshold: '2' }),
        rule({ evaluateAfterMinutes: -1 }),
        rule({ message: ' ' }),
        null,
      ],
    }),
  );
  // The second "b" replaces the first as a whole, message included, and 10 minutes sort before 20.
  expect(rules).toEqual([
    {
      id: 'b',
      metric: 'behavior-data',
      threshold: 2,
      evaluateAfterMinutes: 10,
      message: 'M',
      enabled: false,
    },
    {
      id: 'programs:2:20:Later',
      metric: 'programs',
      threshold: 2,
      evaluateAfterMinutes: 20,
      message: 'Later',
      enabled: true,
    },
  ]);
  expect([parseGuidanceRules('{'), parseGuidanceRules('3'), parseGuidanceRules(null)]).toEqual([[], [], []]);
});

test('a rule speaks once its time has come and its figure is too low', () => {
  const targets = [
    { type: 'skill', goalName: 'Play ', totalTrials: 3, hasObservations: true },
    { type: 'skill', goalName: 'Play', totalTrials: -1, confirmedZero: true },
    { type: 'skill', goalName: 'Speech', totalTrials: 5 },
    { type: 'behavior', confirmedZero: true },
  ];
  // Both "Play" goals trim to one program. The -1 counts as 0, and Speech has no observations, so
  // its 5 trials stay out: 3 in all.
  const stats = sessionGuidanceStats(targets, 10);
  expect(stats).toEqual({
    elapsedMinutes: 10,
    targetsCollected: 2,
    programsCollected: 1,
    trialsCollected: 3,
    behaviorsDocumented: 1,
  });
  const rules = parseGuidanceRules(
    JSON.stringify([
      rule({ id: 'due' }),
      rule({ id: 'early', evaluateAfterMinutes: 11 }),
      rule({ id: 'met', threshold: 1 }),
      rule({ id: 'off', enabled: false }),
    ]),
  );
  // "due" passes at exactly 10 minutes with 1 below 2; "met" fails because 1 is not below 1.
  expect(triggeredGuidanceRules(rules, stats).map(({ id, value }) => [id, value])).toEqual([['due', 1]]);
});

test('time runs from the real start', () => {
  const now = new Date('2026-03-02T10:30:59Z');
  // 20 minutes and 59 seconds have passed since 10:10, and part minutes are cut off.
  expect(elapsedSessionMinutes('2026-03-02 10:00:00', '2026-03-02T10:10:00Z', now)).toBe(20);
  // A start still ahead gives 0, not a negative number.
  expect(elapsedSessionMinutes('2026-03-02 11:00:00', null, now)).toBe(0);
  expect(elapsedSessionMinutes(null, undefined, now)).toBe(0);
});
