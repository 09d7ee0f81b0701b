// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { stubResizeObserver } from '../../../../tests/support/window/pageLayout';
import type { TaStepResult } from '../../../services/observations/scores';
import type {
  TaskAnalysisStepAnswer,
  TaskAnalysisTrial,
} from '../../../services/observations/TaskAnalysisTrial';
import { scoreTone } from '../score/scoreTone';
import { TaskAnalysisTrialCard } from './TaskAnalysisTrialCard';
import type { TaskAnalysisTrialCardProps } from './trialRows';

// jsdom has no ResizeObserver, so the stub must be in place before a card is rendered.
stubResizeObserver();
// Without it the cards of earlier tests would stay in the page, and queries by role would find
// their buttons too.
afterEach(cleanup);

const ANSWERED_AT = '2026-03-02T10:00:00.000Z';
/**
 * Ids and step numbers count from 1: index 0 gives 'answer-1' and "Part 1". A step that was not
 * attempted has no time of answering.
 */
const step = (result: TaStepResult, index: number): TaskAnalysisStepAnswer => ({
  id: `answer-${index + 1}`,
  stepNumber: index + 1,
  description: `Part ${index + 1}`,
  result,
  answeredAt: result === 'notAttempted' ? undefined : ANSWERED_AT,
});

/**
 * The fields of props.trial are laid over the defaults, so a test may give just a status. The
 * merged trial is passed last; otherwise the partial one in props would replace it.
 */
function show(results: TaStepResult[], props: Partial<TaskAnalysisTrialCardProps> = {}) {
  const trial: TaskAnalysisTrial = {
    id: 'trial',
    observationId: 'target',
    trialNumber: 1,
    status: 'in-progress',
    steps: results.map(step),
    timestamp: ANSWERED_AT,
    ...props.trial,
  };
  render(<TaskAnalysisTrialCard isExpanded isEditMode={false} isLiveMode {...props} trial={trial} />);
}
/**
 * Relies on the header being the first button of the card.
 */
const header = () => screen.getAllByRole('button')[0];

// The trial's status is 'in-progress' in every case, so the expected state must come from the
// answers. A stopped step counts as scored: 3 correct of 5 make 60%, not 75% of 4. With nothing
// but N/A there is no percentage, and an unfinished trial shows 1/2.
test.each<[TaStepResult[], string, string]>([
  [['independent', 'independent', 'independent', 'independent', 'notCompleted'], 'completed', 'Score80%'],
  [['independent', 'independent', 'independent', 'notCompleted', 'probeStopped'], 'completed', 'Score60%'],
  [['na', 'na'], 'completed', 'ScoreN/A'],
  [['independent', 'notAttempted'], 'in-progress', '1/2'],
  [[], 'empty', ''],
])('%j is %s', (results, state, standing) => {
  show(results, { isExpanded: false });
  expect(header()?.getAttribute('aria-label')).toBe(`Trial 1, ${state}`);
  expect(header()?.textContent).toContain(`Trial 1${standing}`);
});

// Step 1 is answered. In the fixed order only the next step, 2, can be answered; in any order both
// open steps can.
test.each([
  [false, ['Step 2 Yes']],
  [true, ['Step 2 Yes', 'Step 3 Yes']],
])('with any order %s, the steps to answer are %j', (anyOrder, answerable) => {
  show(['independent', 'notAttempted', 'notAttempted'], { anyOrder });
  const buttons = screen.getAllByRole('button', { name: /^Step \d Yes$/ });
  expect(buttons.map((button) => button.getAttribute('aria-label'))).toEqual(answerable);
});

// The cast allows a trial with nothing but a status; show fills in the rest. The one button left
// is the header, even though a step is unanswered and the last answer is in this trial.
test('a trial that was given up takes no answers', () => {
  const given = { status: 'incomplete' } as TaskAnalysisTrial;
  show(['independent', 'notAttempted'], { trial: given, globalLastStepId: 'answer-1' });
  expect(screen.getAllByRole('button')).toHaveLength(1);
  expect(header()?.getAttribute('aria-label')).toBe('Incomplete Trial, incomplete');
});

// Three steps in all and an answer entry for one of them leave two that are done with help.
test('steps that are not taught are listed as done with help', () => {
  const allSteps = [1, 2, 3].map((stepNumber) => ({ id: `${stepNumber}`, stepNumber, description: 'Part' }));
  show(['notAttempted'], { allSteps, sdInstructions: 'Get dressed' });
  expect(screen.getAllByText('Done with help · not scored')).toHaveLength(2);
  expect(screen.getByText('SD: Get dressed')).toBeTruthy();
});

// The first card is removed halfway through, or its Step 1 buttons would be found along with those
// of the second. The callback is a mock, so the shown results stay as rendered: No on the stopped
// step sends 'notCompleted', and Yes on the step that already has it sends 'notAttempted'.
test('while it is edited, stopped steps open once the No that stopped them has gone', () => {
  const onSetEditStepResult = vi.fn();
  const edited = { isEditMode: true, isLiveMode: false, onSetEditStepResult };
  show(['notCompleted', 'probeStopped'], edited);
  expect(screen.queryByRole('button', { name: 'Step 2 Yes' })).toBeNull();
  cleanup();
  show(['independent', 'probeStopped'], edited);
  fireEvent.click(screen.getByRole('button', { name: 'Step 2 No' }));
  fireEvent.click(screen.getByRole('button', { name: 'Step 1 Yes' }));
  expect(onSetEditStepResult.mock.calls).toEqual([
    ['trial', 2, 'notCompleted'],
    ['trial', 1, 'notAttempted'],
  ]);
});

// No score is neutral, not low. A mastery score of 0 is a real mark that 80 meets, while 80
// against 90 falls short without being low. The last case has no mastery score at all, and 49 is
// still low.
test.each([
  [null, 80, 'neutral'],
  [80, 0, 'good'],
  [80, 90, 'neutral'],
  [49, undefined, 'low'],
])('a score of %s against %s is %s', (score, mastery, tone) => {
  expect(scoreTone(score, mastery)).toBe(tone);
});
