/*
 * Checks the queue that runs account steps one at a time, using fake timers so that limits of ten
 * minutes pass at once. Steps made by the `step` helper write their name to a shared log when they
 * start and stay open until `end` is called. The log therefore shows who started, in which order,
 * and who is still waiting.
 */
import { beforeEach, expect, it, vi } from 'vitest';

const LIMIT_MS = 600_000;
const suspension = vi.hoisted(() => ({ wasSuspended: false }));
vi.mock('../../ground/platform/appSuspensionTracker', () => ({
  MAX_SUSPENSION_EXTENSIONS: 4,
  wasSuspendedDuring: () => suspension.wasSuspended,
}));

let lifecycle: typeof import('./accountLifecycle');
let log: string[];

beforeEach(async () => {
  // The queue lives in module variables. A fresh import for each test keeps a step that was never
  // ended from blocking the next test.
  vi.resetModules();
  vi.useFakeTimers();
  suspension.wasSuspended = false;
  log = [];
  lifecycle = await import('./accountLifecycle');
});

/** A step that notes its start and ends when told. */
function step(name: string, kind?: 'step' | 'wipe') {
  let end: () => void = () => undefined;
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  const done = lifecycle.runLifecycleStep(async () => {
    log.push(name);
    await ended;
  }, kind);
  return { end, done };
}
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

it('runs steps in the order of the calls, whatever becomes of them', async () => {
  const failing = lifecycle.withAccountLifecycle(async () => {
    log.push('first');
    throw new Error('no');
  });
  const second = step('second');
  const third = step('third');
  await expect(failing).rejects.toThrow('no');
  await pass(0);
  expect(log).toEqual(['first', 'second']);
  second.end();
  await pass(0);
  expect(log).toEqual(['first', 'second', 'third']);
  third.end();
  await third.done;
});

it('lets the next step start when one is stuck, which then may not remove an account', async () => {
  step('stuck');
  const next = step('next');
  await pass(LIMIT_MS - 1);
  expect(log).toEqual(['stuck']);
  await pass(1);
  expect(log).toEqual(['stuck', 'next']);
  expect(lifecycle.isEarlierStepUnfinished()).toBe(true);
  next.end();
});

it('gives a step that was suspended with the app its whole time again, four times', async () => {
  suspension.wasSuspended = true;
  step('suspended');
  step('next');
  // The first limit and four extensions make five limits of 600,000 ms, so the next step starts at
  // 3,000,000 ms and not one earlier.
  await pass(5 * LIMIT_MS - 1);
  expect(log).toEqual(['suspended']);
  await pass(1);
  expect(log).toEqual(['suspended', 'next']);
});

it.each([
  ['a wipe', () => step('wipe', 'wipe')],
  [
    'a step that removes an account',
    () => {
      const removing = step('wipe');
      // Marks the step only after it has started, because the mark goes to whichever step is
      // running at that moment.
      void pass(0).then(lifecycle.markRunningStepWiping);
      return removing;
    },
  ],
])('never overtakes %s', async (_case, start) => {
  const wipe = start();
  const next = step('next');
  await pass(3 * LIMIT_MS);
  expect(log).toEqual(['wipe']);
  wipe.end();
  await pass(0);
  expect(log).toEqual(['wipe', 'next']);
  next.end();
});

it('starts a wipe only when every earlier step has ended, the overtaken ones too', async () => {
  const stuck = step('stuck');
  const overtaking = step('overtaking');
  await pass(LIMIT_MS);
  const wipe = step('wipe', 'wipe');
  overtaking.end();
  // The step just before the wipe has ended, but the stuck one has not. Unlike other steps, a wipe
  // doesn't start when the limit passes.
  await pass(LIMIT_MS);
  expect(log).toEqual(['stuck', 'overtaking']);
  stuck.end();
  await pass(0);
  expect(log).toEqual(['stuck', 'overtaking', 'wipe']);
  wipe.end();
});
