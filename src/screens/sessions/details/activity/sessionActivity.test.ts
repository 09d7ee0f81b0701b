/*
 * Checks the counts, the hourly rate and the elapsed time against a clock held 40 minutes after
 * the scheduled start, in a session of 60 minutes that really began 10 minutes late.
 */
import { addMinutes } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { Session } from '../../../../services/sessions/list/Session';
import { countAddressed, elapsedTime, isBelowRate } from './sessionActivity';

const start = new Date('2026-03-04T15:00:00.000Z');
const at = (minutes: number) => addMinutes(start, minutes).toISOString();
const session = { startDate: at(0), endDate: at(60), actualStartTime: at(10) } as Session;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: addMinutes(start, 40) });
});
afterEach(() => vi.useRealTimers());

it('counts a goal once, and a confirmed zero as addressed', () => {
  const target = (type: string, values: object) =>
    ({ type, goalName: ' Talks ', ...values }) as TargetListItem;
  // The first two share a goal once the spaces are trimmed, and the third has none to count, yet
  // all three are addressed skills. The fourth has neither observations nor a confirmed zero.
  const targets = [
    target('skill', { hasObservations: true }),
    target('skill', { hasObservations: true, goalName: 'Talks' }),
    target('skill', { confirmedZero: true, goalName: null }),
    target('skill', {}),
    target('behavior', { confirmedZero: true }),
  ];
  expect(countAddressed(targets)).toEqual({ goals: 1, targets: 3, behaviors: 1 });
});

it.each([
  [5, 30, true],
  [6, 30, false],
  [3, 0, true],
])('%i targets in %i minutes are too few for 12 an hour: %s', (targets, minutes, isBelow) => {
  expect(isBelowRate(targets, minutes, 12)).toBe(isBelow);
});

it('tells the time since the start that counts, while that is certain', () => {
  // The real start gives 30 minutes instead of 40. While `isEvv` is null the two starts disagree,
  // so the time is hidden; at minute 61 it is past the scheduled length.
  expect(elapsedTime(session, true, false)).toEqual({ minutes: 40, isShown: true });
  expect(elapsedTime(session, true, true)).toEqual({ minutes: 30, isShown: true });
  expect(elapsedTime(session, true, null).isShown).toBe(false);
  expect(elapsedTime(session, false, null)).toEqual({ minutes: 60, isShown: true });
  vi.setSystemTime(addMinutes(start, 61));
  expect(elapsedTime(session, true, false).isShown).toBe(false);
});
