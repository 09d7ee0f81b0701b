/*
 * Runs the checklist functions on plain data, without rendering. Most cases start from a
 * supervision checklist made by `build` and look an item up by id with `find`; the edits are then
 * chained, each taking the list that the one before returned. The clock is frozen around every
 * test, because the ids of typed entries contain the time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AutoPopulatedItems } from '../../../services/notes/NdtAutoPopulationService';
import type { NoteChecklistItem } from '../../../services/notes/narrative/noteFormTypes';
import { attachDayActivity, buildChecklist, type ChecklistSources } from './buildChecklist';
import { addInlineEntry, removeListEntry, toggleItem, toggleListEntry } from './checklistEdits';

/**
 * Defaults to supervision for Mia with no template, so a test names just the sources it is about.
 */
const build = (sources: Partial<ChecklistSources> = {}) =>
  buildChecklist({
    templateType: 'supervision',
    learnerName: 'Mia',
    isDirClient: false,
    options: null,
    ...sources,
  });

/**
 * Looks at the top items and their children, which is as deep as the supervision list goes.
 */
const find = (items: readonly NoteChecklistItem[], id: string): NoteChecklistItem | undefined =>
  items.flatMap((item) => [item, ...(item.children ?? [])]).find((item) => item.id === id);

/**
 * Nothing was found and nothing failed; a test overrides the sections it needs.
 */
const NO_ACTIVITY: AutoPopulatedItems = {
  createdSkillTargets: [],
  createdBehaviors: [],
  carePlanUpdates: [],
  observedTargets: [],
  observedBehaviors: [],
  failedSections: [],
};

// Makes `Date.now()` return this number, so the ids expected below can be written out.
beforeEach(() => void vi.useFakeTimers({ now: 1_700_000_000_000 }));
afterEach(() => void vi.useRealTimers());

it.each([
  [false, 'Trained behavior technician'],
  [true, 'Trained player'],
])(
  'keeps the training item for developmental programmes (%s), whose template names it otherwise',
  (isDirClient, label) => {
    // The option is the same in both runs and matches through `configLabel`, though the label
    // shown differs. `children` is empty because no training step is listed.
    const items = build({ isDirClient, options: ['Trained behavior technician'] });
    expect(items).toMatchObject([{ id: 'sup-10', label, children: [] }]);
  },
);

it('narrows the items to those that a template lists, and adds what it lists besides', () => {
  // 'Probed skills' is built in under 'sup-6', which is not listed, so it neither stays nor comes
  // back as a configured item.
  const options = ["Created targets in {learner}'s care plan", 'Played with {learner}', 'Probed skills'];
  expect(build({ options })).toMatchObject([
    { id: 'sup-1', label: "Created targets in Mia's care plan" },
    { id: 'configured:Played with {learner}', label: 'Played with Mia', checked: false },
  ]);
  // An empty list does not narrow: all six top items remain.
  expect(build({ options: [] })).toHaveLength(6);
});

it("lists the day's activity under its items, and says where it could not be read", () => {
  const walks = { id: 'walks', label: 'Walks', checked: false } as const;
  // Covers the three outcomes: 'sup-8' has an entry, 'sup-1' failed to load, and 'sup-2' was read
  // but is empty and keeps its built-in placeholder.
  const items = attachDayActivity(build(), {
    ...NO_ACTIVITY,
    observedTargets: [walks],
    failedSections: ['createdSkillTargets'],
  });
  expect(find(items, 'sup-8')?.autoPopulatedChildren).toEqual([walks]);
  expect(find(items, 'sup-1')?.textInputPlaceholder).toMatch(/^Could not load the targets added/);
  expect(find(items, 'sup-2')?.textInputPlaceholder).toMatch(/^No behaviors were added/);
});

it('changes items and entries at any depth', () => {
  // 'sup-8' is a child of 'sup-6', so these edits have to reach the second level.
  const checklist = { checklistItems: toggleItem(build(), 'sup-8'), additionalActivities: [] };
  const { checklistItems = [] } = addInlineEntry(checklist, { parentId: 'sup-8', text: ' Reads ' });
  const [entry] = find(checklistItems, 'sup-8')?.userAddedChildren ?? [];
  expect(entry).toEqual({ id: 'sup-8-other-1700000000000', label: 'Reads', checked: true });

  const toggled = toggleListEntry(checklistItems, 'sup-8', 'sup-8-other-1700000000000');
  // The entry is unticked while its item stays ticked: the two are independent.
  expect(find(toggled, 'sup-8')).toMatchObject({ checked: true, userAddedChildren: [{ checked: false }] });
  const removed = removeListEntry(toggled, 'sup-8', 'sup-8-other-1700000000000');
  expect(find(removed, 'sup-8')?.userAddedChildren).toEqual([]);
});

it('adds other activities, but none without a name', () => {
  const checklist = { checklistItems: [], additionalActivities: [] };
  const entry = { parentId: 'additionalActivity', text: 'Called the school' };
  expect(addInlineEntry(checklist, entry)).toEqual({
    additionalActivities: [{ id: 'addl-1700000000000', label: 'Called the school', checked: true }],
  });
  // An empty object means no change, not an empty checklist.
  expect(addInlineEntry(checklist, { ...entry, text: '  ' })).toEqual({});
});
