/*
 * Checks the rules for saving an observation and the way from its stored form to the form on
 * screen and back. Everything runs on plain objects built by two small helpers, without a screen
 * or a database. Ids are readable words, such as "antecedent Demand", so a wrong result shows at
 * once which option went astray.
 */
import { expect, it, test } from 'vitest';
import type { AbcSection } from '../../../../services/behaviors/abcTemplate';
import {
  contentOf,
  EMPTY_CONTENT,
  type EntryContent,
  isComplete,
  saveBlockedReason,
  selectionsToStore,
} from './entryContent';

/**
 * The kind doubles as id, url and title, so a template here can hold one section of each kind. An
 * option is retired when its label is "Retired".
 */
const section = (kind: AbcSection['kind'], ...options: string[]): AbcSection => ({
  id: kind,
  url: kind,
  title: kind,
  kind,
  options: options.map((label) => ({
    id: `${kind} ${label}`,
    label,
    code: null,
    sequence: null,
    retired: label === 'Retired',
  })),
});
const before = section('antecedent', 'Demand', 'Other');
const after = section('consequence', 'Ignored');
const place = section('context', 'Home');
const retired = section('consequence', 'Retired');

/**
 * The word before the space is the section's id: "context Home" becomes `{ context: 'context Home'
 * }`.
 */
const chosen = (...options: string[]): EntryContent => ({
  ...EMPTY_CONTENT,
  selections: Object.fromEntries(options.map((option) => [option.split(' ')[0], option])),
});

const NOTHING_OFFERED =
  'This observation cannot be saved until your organization adds options to every required list.';

test.each([
  [
    'both are missing',
    [before, after, place],
    chosen('context Home'),
    'Choose an antecedent and a consequence to save.',
  ],
  ['no antecedent is asked for', [after], chosen('consequence Ignored'), null],
  [
    'a required list has only retired options',
    [before, retired],
    chosen('antecedent Demand'),
    NOTHING_OFFERED,
  ],
  [
    'its retired option was chosen before',
    [before, retired],
    chosen('antecedent Demand', 'consequence Retired'),
    null,
  ],
])('saving when %s', (_case, template, content, reason) => {
  // The reason is asked for an incomplete observation only, as its last sentence is a fallback
  // that would also come out for a complete one.
  const isBlocked = !isComplete(template, content);
  expect(isBlocked ? saveBlockedReason(template, content, true) : null).toBe(reason);
});

// Rows 2 and 3 both belong to the antecedent: row 2 comes first and is shown, row 3 waits in
// `unshown` with row 4. Chosen rows come back in template order, hence 2 before 1, and "upstairs"
// is dropped because context keeps no detail.
it('takes a stored observation over whole, but for details of context', () => {
  const template = [before, after, place];
  const stored = {
    comment: null,
    selections: [
      { id: '1', optionId: 'context Home', detail: 'upstairs' },
      { id: '2', optionId: 'antecedent Other', detail: 'a dog' },
      { id: '3', optionId: 'antecedent Demand', detail: null },
      { id: '4', optionId: 'removed from the template', detail: 'said then' },
    ],
  };
  expect(selectionsToStore(template, contentOf(template, stored))).toMatchObject([
    { id: '2', optionId: 'antecedent Other', detail: 'a dog' },
    { id: '1', optionId: 'context Home', detail: null },
    { id: '3', optionId: 'antecedent Demand', detail: null },
    { id: '4', optionId: 'removed from the template', detail: 'said then' },
  ]);
});
