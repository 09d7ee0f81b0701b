/*
 * Checks the wording of step change notices and the way they are handed out. The table compares
 * whole messages built from one base wording with a few fields changed. The later tests drive the
 * module's shared queue and its pending changes through a subscriber that collects messages in
 * `shown`. Fake timers stand in for the spacing, and since the module keeps its state between
 * tests, each test ends by clearing it and unsubscribing.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest';
import { TA_CHAINING_BACKWARD, TA_CHAINING_FORWARD } from '../../../config/taskAnalysis';
import {
  clearStepChangeNotices,
  markStepChangeNoticePending,
  resolveStepChangeNotice,
  type StepChangeWording,
  setStepChangeNoticeWording,
  showStepChangeNotice,
  stepChangeNotice,
  subscribeStepChangeNotices,
} from './stepChangeNotices';
import { defaultStepRule } from './stepRules';

/**
 * The second text is blank on purpose: going from one to two taught steps in a forward chain names
 * step 2, which then appears by number alone.
 */
const added: StepChangeWording = {
  targetName: 'Shirt',
  rule: defaultStepRule('addStep'),
  chaining: TA_CHAINING_FORWARD,
  steps: ['Open', ' ', 'Put on'],
  from: 1,
  to: 2,
  phaseProgressionOn: true,
};
/**
 * A step taken back is the one at `from`, not at `to`, so this also names step 2.
 */
const takenBack = { ...added, rule: defaultStepRule('moveBack'), from: 2, to: 1 };
const LOGGED = 'Logged in History and marked on the graph.';

// In a backward chain of three, the third step to be taught is the first in sequence, hence "Step
// 1 (Open)" for `to: 3`.
test.each<[string, Partial<StepChangeWording>, string]>([
  ['a step without a text', {}, `Rule met — Step 2 is now being taught. ${LOGGED}`],
  [
    'the last step',
    { to: 3 },
    `Rule met — Step 3 (Put on) is now being taught. All steps are now taught, so no more steps will be added. Automated phase progression now scores the whole chain, counting sessions from this change. ${LOGGED}`,
  ],
  [
    'the last step without phase progression',
    { to: 3, chaining: TA_CHAINING_BACKWARD, phaseProgressionOn: false },
    `Rule met — Step 1 (Open) is now being taught. All steps are now taught, so no more steps will be added. ${LOGGED}`,
  ],
  [
    'no such step',
    { to: 4, steps: [] },
    expect.stringMatching(/^Shirt: Rule met — A step is now being taught\./),
  ],
  [
    'a step taken back',
    takenBack,
    `Score below 50% for 2 sessions — Step 2 is no longer being taught. ${LOGGED}`,
  ],
  [
    'a step taken back from a whole chain',
    { ...takenBack, from: 3 },
    `Score below 50% for 2 sessions — Step 3 (Put on) is no longer being taught. Automated phase progression pauses until all steps are taught again. ${LOGGED}`,
  ],
])('tells of %s', (_name, changes, message) => {
  // Plain strings leave out the target name, which is put in front here. A matcher can't be joined
  // to a string, so it carries the name itself.
  const expected = typeof message === 'string' ? `Shirt: ${message}` : message;
  expect(stepChangeNotice({ ...added, ...changes }).message).toEqual(expected);
});

let unsubscribe = () => {};
const shown: string[] = [];
const withdraw = vi.fn();
/**
 * Without a spacing the default of 0 applies, and notices arrive at once, with no timer to
 * advance.
 */
const listen = (spacingMs?: number) => {
  unsubscribe = subscribeStepChangeNotices(({ message }) => void shown.push(message), spacingMs, withdraw);
};
beforeEach(() => {
  vi.useFakeTimers();
  // Emptied in place, because the listener pushes into this same array.
  shown.length = 0;
  withdraw.mockClear();
});
// Clearing comes first, while the fake timers still hold any running pause. It also calls
// `withdraw` of a listener still subscribed, which is why that mock is reset before each test.
afterEach(() => {
  clearStepChangeNotices();
  unsubscribe();
  vi.useRealTimers();
});

it('hands out one notice at a time, those from before anyone listened too', () => {
  for (const message of ['a', 'b', 'c']) showStepChangeNotice({ message });
  listen(8600);
  expect(shown).toEqual(['a']);
  vi.advanceTimersByTime(8599);
  expect(shown).toEqual(['a']);
  // 8599 + 8601 = 17200, twice the spacing: "b" is due at 8600 and "c" at 17200.
  vi.advanceTimersByTime(8601);
  expect(shown).toEqual(['a', 'b', 'c']);
});

it('tells of a change that waits, and of its outcome', () => {
  listen();
  // Marked in upper case and worded in lower case: both must find the same entry.
  markStepChangeNoticePending('ID');
  setStepChangeNoticeWording('id', added);
  resolveStepChangeNotice('id', false);
  // The first answer has removed the entry, so this second one adds no message.
  resolveStepChangeNotice('id', true);
  expect(shown).toEqual([
    "Shirt: Rule met — Step 2 will be taught once the server accepts the change. The server hasn't confirmed it yet, so History doesn't show it.",
    "Shirt: The server didn't accept the step change, so Step 2 is not being taught. Nothing was logged in History.",
  ]);
});

it('tells the outcome alone when the server was faster', () => {
  listen();
  markStepChangeNoticePending('id');
  // The answer comes before any wording, so it is only kept until the next line supplies the text.
  resolveStepChangeNotice('id', true);
  setStepChangeNoticeWording('id', takenBack);
  expect(shown).toEqual([stepChangeNotice(takenBack).message]);
});

it('forgets everything with the account', () => {
  listen(1000);
  showStepChangeNotice({ message: 'a' });
  showStepChangeNotice({ message: 'b' });
  markStepChangeNoticePending('id');
  setStepChangeNoticeWording('id', added);
  clearStepChangeNotices();
  expect(withdraw).toHaveBeenCalledOnce();
  // The pending change is gone too, so a late answer shows nothing, and "b" left the queue before
  // its turn.
  resolveStepChangeNotice('id', true);
  vi.advanceTimersByTime(5000);
  expect(shown).toEqual(['a']);
});
