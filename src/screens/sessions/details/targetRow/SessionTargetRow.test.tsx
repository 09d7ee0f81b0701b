// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { MeasureKind } from '../../../../shared/measures/Measure';
import { takePressesAsMeant } from '../../../../startup/takePressesAsMeant';
import { formatTargetScore } from './formatTargetScore';
import { canStart, canUndo } from './quickEntryRules';
import { SessionTargetRow, type SessionTargetRowProps } from './SessionTargetRow';

// The gesture library reads it as it loads.
vi.hoisted(() => vi.stubGlobal('__DEV__', false));

/**
 * The cast lets a case leave out fields such as isConfigured or confirmedZero, so a test that
 * depends on one has to set it through values, which are spread last and win.
 */
const targetOf = (formOfMeasureDetail: MeasureKind, values: Partial<TargetListItem> = {}) =>
  ({
    id: 'target',
    name: 'Waves',
    type: 'skill',
    formOfMeasureDetail,
    status: 'Active',
    totalTrials: 0,
    score: null,
    hasObservations: false,
    isMinimumTrialsMet: true,
    ...values,
  }) as TargetListItem;
/**
 * Three trials without a score, unless a case says otherwise. The expected texts below count on
 * that 3.
 */
const withData = (detail: MeasureKind, values: Partial<TargetListItem> = {}) =>
  targetOf(detail, { hasObservations: true, totalTrials: 3, ...values });

/**
 * The session runs unless props say otherwise, as they are spread last.
 */
const show = (target: TargetListItem, props: Partial<SessionTargetRowProps> = {}) =>
  render(<SessionTargetRow target={target} isSessionInProgress onPress={vi.fn()} {...props} />);
/** What the row says beside the target's name. */
const collected = () => screen.getByTestId('target-row-target').textContent?.replace('Waves', '');

// Every test draws a target with the same id and name, so a row left over from an earlier test
// would make the single-element queries find two.
afterEach(cleanup);

/**
 * 65,000 ms are 65 seconds, read as 01:05 below. That differs from the stopwatch's 00:05, so a
 * case shows which of the two was drawn.
 */
const DURATION = { durationType: 'TotalDuration', score: 65_000 } as const;
/**
 * There is no start time, so the running case too expects just the accumulated 5,000 ms, 00:05.
 */
const stopwatch = (status: 'running' | 'paused' | 'completed', values = {}) => ({
  durationTimer: { status, accumulatedMs: 5_000, ...values },
});

// The expected text is all that the row draws, joined without gaps: "Total Count0+Count" is a
// label, its value, the sign and the button's word. The hourly rate comes from 3 counts in 90
// minutes, 3 / 1.5 = 2. In the undone timing the stopwatch completed at 4 trials but the target
// holds 3, so the stored 01:05 is expected and not the clock's 00:05.
it.each<[string, TargetListItem, Partial<SessionTargetRowProps>, string]>([
  ['a count without data', targetOf('count'), {}, ''],
  ['a count begun with', targetOf('count'), { isStarted: true }, 'Total Count0+Count'],
  ['a count after the session', withData('count'), { isSessionInProgress: false }, '3'],
  [
    'a rate over the session',
    withData('rate_session_duration', { ratePeriod: 'perHour' }),
    { sessionDurationMinutes: 90 },
    'Rate2 Per Hour+Count',
  ],
  ['a rate without a length', withData('rate_session_duration'), {}, 'Rate3 Per Minute+Count'],
  [
    'trials on their way',
    withData('dtt', { expectedTrials: 5, lastResponse: 'Yes', isMinimumTrialsMet: false, score: 67 }),
    {},
    'Trial 3/5*YesYesNo',
  ],
  [
    'all trials',
    withData('dtt', { expectedTrials: 3, lastResponse: 'No', score: 66.7 }),
    {},
    'Score67%Last responseNo',
  ],
  [
    'prompted trials',
    withData('dtt_prompting', { expectedTrials: 5, score: 67 }),
    {},
    'Trial 3/5Target In Progress',
  ],
  [
    'a task analysis short of trials',
    withData('task_analysis', { minTrials: 4, isMinimumTrialsMet: false }),
    {},
    'Trials 3/4*--',
  ],
  ['a duration without a type', targetOf('duration_total'), {}, 'Setup neededAsk your BCBA'],
  ['a duration', withData('duration_total', DURATION), {}, 'Total duration01:05Start'],
  [
    'a running duration',
    withData('duration_total', DURATION),
    stopwatch('running'),
    'Total duration00:05PauseStop',
  ],
  [
    'a paused duration',
    withData('duration_total', DURATION),
    stopwatch('paused'),
    'Total duration00:05ResumeStop',
  ],
  [
    'a duration whose last timing was undone',
    withData('duration_average', { durationType: 'AverageDuration', score: 65_000 }),
    stopwatch('completed', { trialsAtCompletion: 4 }),
    'Average duration01:05Start',
  ],
  [
    'an observation period',
    withData('rate_observation_period', { score: 1.5, observationPeriodSeconds: 60 }),
    { ...stopwatch('running'), rateOpCurrentCount: 2 },
    'Count: 200:05CountPauseStop',
  ],
  ['a behaviour without data', targetOf('count', { type: 'behavior' }), {}, ''],
  [
    'a target that isn’t set up',
    withData('count', { isConfigured: false }),
    {},
    '3Not finished being set up',
  ],
])('%s shows %#', (_case, target, props, text) => {
  show(target, props);
  // Glyphs of the icon font stand in a private range.
  expect(collected()?.replace(/[\uE000-\uF8FF]/g, '')).toBe(text);
});

it('records through its buttons, and opens the target everywhere else', () => {
  const onInlineDttYes = vi.fn();
  const onPress = vi.fn();
  // With 3 of 5 trials the answer buttons are still there. The table above shows them gone once 3
  // of 3 are done.
  const target = withData('dtt', { expectedTrials: 5 });
  show(target, { onInlineDttYes, onPress });
  fireEvent.click(screen.getByLabelText('Yes for Waves'));
  expect(onInlineDttYes).toHaveBeenCalledWith('target');
  // The button lies inside the pressable row, so this fails if a press on it also reaches the row
  // and opens the target.
  expect(onPress).not.toHaveBeenCalled();
  // The name and the row around it have the same handler. Exactly one call proves that a press on
  // the name isn't handled by both.
  fireEvent.click(screen.getByTestId('target-name-target'));
  expect(onPress).toHaveBeenCalledExactlyOnceWith(target);
});

it('tells the objectives of a behavior apart for those who hear them, and what was collected', () => {
  show(withData('count', { type: 'behavior', goalName: 'Reduce Frequency' }));
  // The role query finds the name by its label alone. Objective and score are expected in the
  // description, in that order.
  const name = screen.getByRole('button', { name: 'Waves' });
  expect(name.getAttribute('aria-description')).toBe('Reduce Frequency. 3. Tap to collect data');
});

it('takes every press of a quick count, also where the first one brings up the button', () => {
  takePressesAsMeant();
  const onInlineCount = vi.fn();
  // The detail of a mouse event is the browser's click count, so 2 stands for the second press of
  // a quick pair.
  const press = (button: HTMLElement, detail: number) => {
    fireEvent.mouseDown(button, { detail });
    fireEvent.click(button, { detail });
  };
  const { rerender } = show(targetOf('count'), { onInlineCount });
  // This is the row's swipe action, which carries the word Count for event entries. The row's own
  // add button isn't drawn for an untouched count.
  press(screen.getByLabelText('Count'), 1);
  // Does the screen's part: the row keeps no data, so only a new target with an observation brings
  // up the add button.
  const target = targetOf('count', { hasObservations: true, totalTrials: 1 });
  rerender(<SessionTargetRow target={target} isSessionInProgress onPress={vi.fn()} {...{ onInlineCount }} />);
  press(screen.getByLabelText('Add count for Waves'), 2);
  expect(onInlineCount).toHaveBeenCalledTimes(2);
});

it('can’t start an observation period that has no length', () => {
  // The score is needed for the Start button to be drawn at all, and the missing
  // observationPeriodSeconds is what disables it.
  show(withData('rate_observation_period', { score: 1 }));
  const start = screen.getByLabelText('Start timer for Waves');
  expect(start.getAttribute('aria-disabled')).toBe('true');
  expect(start.getAttribute('aria-description')).toBe('No observation period configured for this target');
});

// An untouched count can only be started and a begun one only undone, while a duration with data
// allows both, as another timing may follow. A target that isn't set up allows neither.
it.each<[string, TargetListItem, boolean, [start: boolean, undo: boolean]]>([
  ['an untouched count', targetOf('count'), false, [true, false]],
  ['a count begun with', targetOf('count'), true, [false, true]],
  [
    'a confirmed zero',
    targetOf('count', { hasObservations: true, confirmedZero: true }),
    false,
    [false, true],
  ],
  ['a duration with data', withData('duration_total', DURATION), false, [true, true]],
  ['a period without a length', withData('rate_observation_period'), false, [false, true]],
  ['a target that isn’t set up', withData('count', { isConfigured: false }), false, [false, false]],
])('%s can be started or undone %#', (_case, target, isStarted, expected) => {
  // No stopwatch is given: blocking both actions while one is active is done by the row, not by
  // these rules.
  const state = { target, isStarted, isSessionInProgress: true };
  expect([canStart(state), canUndo(state)]).toEqual(expected);
});

// The flag says whether the session is in progress, and the same kind of data reads differently by
// it: "3" periods during the session, "1.5 Per Hour" after it. 3,903,000 ms are 3,600 + 300 + 3
// seconds, hence 01:05:03.
it.each<[TargetListItem, boolean, string | null]>([
  [targetOf('count', { confirmedZero: true }), true, '0'],
  [withData('rate_observation_period', { score: 1.5, ratePeriod: 'perHour' }), false, '1.5 Per Hour'],
  [withData('rate_observation_period', { score: 1.5 }), true, '3'],
  [targetOf('rate_observation_period'), false, '0 Per Minute'],
  [withData('duration_total', { score: 3_903_000 }), false, '01:05:03'],
  [withData('dtt', { score: 66.6 }), true, '67%'],
  [targetOf('dtt'), true, null],
])('words the score of a target %#', (target, isInProgress, text) => {
  expect(formatTargetScore(target, isInProgress)).toBe(text);
});

it('can be worked by keyboard and screen reader: each stop has a name, and what a swipe does tells on which target', () => {
  show(withData('dtt', { expectedTrials: 5, isMinimumTrialsMet: false }));
  // Elements with a negative tabIndex are left out, which drops the pressable row itself.
  const reached = [...document.querySelectorAll<HTMLElement>('button, [tabindex]')]
    .filter(({ tabIndex }) => tabIndex >= 0)
    .map((element) => element.getAttribute('aria-label'));
  // The order is part of the check: first the name that opens the target, then the answers.
  expect(reached).toEqual(['Waves', 'Yes for Waves', 'No for Waves']);
  // Undo isn't among the keyboard stops but can still be found by its role. Its name is the same
  // on each row, so the description has to name the target.
  expect(screen.getByRole('button', { name: 'Undo' }).getAttribute('aria-description')).toBe('Waves');
});
