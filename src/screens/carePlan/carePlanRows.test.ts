/*
 * Checks how three functions turn care plan data into the rows of a list. Two of them get the same
 * small tree and the same folded group, so their answers to a search can be compared: the care
 * plan keeps a matching goal whole, while the pane keeps only the rows that match and their
 * headers. The third joins definitions with the targets made from them.
 */
import { expect, test } from 'vitest';
import type { CarePlanTreeRow } from '../../queries/carePlan/carePlanTree';
import type { UserTargetDefinition } from '../../queries/targets/targetDefinitions';
import { filterPaneRows } from './pane/filterPaneRows';
import { shownCarePlanRows } from './tab/shownCarePlanRows';
import { mergeTargetRows } from './targets/targetListItems';

const group = (id: string): CarePlanTreeRow => ({ type: 'groupHeader', id, label: id });
const goal = (goalId: string, label: string, groupId: string): CarePlanTreeRow => ({
  ...{ type: 'goalHeader', id: `goal-${goalId}`, subtitle: '', childCount: 0 },
  ...{ goalId, label, groupId },
});
const target = (id: string, label: string, goalId: string, groupId: string): CarePlanTreeRow => ({
  ...{ type: 'target', id: `target-${id}`, status: 'baseline' },
  ...{ label, goalId, groupId },
});

/**
 * The order matters: each group stands before its goals and each goal before its targets.
 */
const ROWS = [
  group('speech'),
  goal('1', 'Greets others', 'speech'),
  target('a', 'Waves', '1', 'speech'),
  target('b', 'Says hello', '1', 'speech'),
  goal('2', 'Asks', 'speech'),
  target('c', 'Asks for help', '2', 'speech'),
  group('play'),
  goal('3', 'Takes turns', 'play'),
  target('d', 'Waits', '3', 'play'),
];
/**
 * Without a search only the heading of this group remains. A search looks inside it all the same,
 * as the cases for "hello" show.
 */
const folded = new Set(['speech']);
const labels = (rows: readonly CarePlanTreeRow[]) => rows.map(({ label }) => label);

test.each([
  ['', ['speech', 'play', 'Takes turns', 'Waits']],
  [' HELLO ', ['speech', 'Greets others', 'Says hello']],
  ['greets', ['speech', 'Greets others', 'Waves', 'Says hello']],
  ['zebra', []],
])('the care plan shows for "%s" the goals that match, whole, and the targets that do', (query, expected) => {
  expect(labels(shownCarePlanRows(ROWS, query, folded).map(({ row }) => row))).toEqual(expected);
});

// The first five rows end at the goal 'Asks', whose target is cut off. It therefore has no targets
// and isn't marked last, while 'Says hello' closes the card of the goal before it.
test('a goal and its targets know their places in a card', () => {
  const places = shownCarePlanRows(ROWS.slice(0, 5), '', new Set());
  expect(places.map(({ hasTargets, isLast }) => [hasTargets, isLast])).toEqual([
    [false, false],
    [true, false],
    [false, false],
    [false, true],
    [false, false],
  ]);
});

// 'greets' matches only a goal, so its targets are left out here, unlike in the care plan. 'asks'
// matches both the goal and its target.
test.each([
  ['', ['speech', 'play', 'Takes turns', 'Waits']],
  ['hello', ['speech', 'Greets others', 'Says hello']],
  ['greets', ['speech', 'Greets others']],
  ['asks', ['speech', 'Asks', 'Asks for help']],
  ['zebra', []],
])('the pane shows for "%s" only what matches, below its headers', (search, expected) => {
  expect(labels(filterPaneRows(ROWS, search, folded))).toEqual(expected);
});

// Both targets come from the one definition. 'Colors' shares its name and fills its row, while
// 'More colors' gets a row of its own, which makes two rows and not three.
test('the target list names beside a definition the target of its name, and a copy by itself', () => {
  const definition = { id: 'colors', description: 'Colors' } as UserTargetDefinition;
  const made = ['Colors', 'More colors'].map((description) => ({
    goalId: description,
    planDefGoalId: 'colors',
    description,
  }));
  const places = mergeTargetRows([definition], made).map((row) => [row.description, row.carePlanTargetId]);
  expect(places).toEqual([
    ['Colors', 'Colors'],
    ['More colors', 'More colors'],
  ]);
});
