/*
 * Pins the exact wording of step lists and of the method line in two tables, each row giving
 * inputs and the text expected. Both functions depend on their arguments alone, so nothing is set
 * up between rows.
 */
import { expect, test } from 'vitest';
import { TA_CHAINING_BACKWARD, TA_CHAINING_FORWARD } from '../../../config/taskAnalysis';
import { formatStepList, taskAnalysisMethodLine } from './taskAnalysisMethodLine';

const STEPS = ['A', 'B', 'C', 'D', 'E', 'F'];

// Numbers are neither sorted nor merged: 3, 1, 2 gives the runs 3 and 1–2, and 4, 4 stays two
// runs.
test.each([
  [[2], 'Step 2'],
  [[1, 2], 'Steps 1–2'],
  [[1, 2, 3, 5, 7, 8], 'Steps 1–3, 5, 7–8'],
  [[3, 1, 2], 'Steps 3, 1–2'],
  [[4, 4], 'Steps 4, 4'],
])('the steps %j read "%s"', (numbers, text) => {
  expect(formatStepList(numbers)).toBe(text);
});

// The taught ids are in lower case and out of order, yet read as Steps 1–3. The id x matches no
// step, so the scored part drops out.
test.each([
  [TA_CHAINING_FORWARD, false, false, ['c', 'a', 'b'], 'Forward chaining · Steps 1–3 scored · Yes / No'],
  [TA_CHAINING_BACKWARD, false, false, ['x'], 'Backward chaining · Yes / No'],
  [undefined, false, true, STEPS, 'Total task · Prompting workflow'],
  [9, false, false, STEPS, 'Total task · Yes / No'],
  [
    TA_CHAINING_FORWARD,
    true,
    false,
    ['a'],
    'Baseline probe · Stop at first incorrect · all steps scored · Yes / No',
  ],
])('chaining %s, baseline %s, prompting %s', (chaining, isBaseline, isPrompting, taught, line) => {
  expect(taskAnalysisMethodLine(chaining, isBaseline, true, isPrompting, STEPS, taught)).toBe(line);
});
