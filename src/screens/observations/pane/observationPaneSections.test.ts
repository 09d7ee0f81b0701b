/*
 * Checks how a flat list of headers and targets is cut into sections, including a list without
 * headers and an empty one.
 */
import { expect, test } from 'vitest';
import type { SessionListItem } from '../../../services/observations/TargetListItem';
import { observationPaneSections } from './observationPaneSections';

const header = (id: string, title: string, subtitle?: string, hideTitle = false): SessionListItem => ({
  id,
  title,
  subtitle,
  hideTitle,
  type: 'header',
});
const target = (id: string) => ({ id, formOfMeasure: 'count' }) as SessionListItem;

test('headers that repeat a title go on in its section, each with its goal', () => {
  const sections = observationPaneSections([
    header('h1', 'HIGH PRIORITY', 'Talks'),
    target('a'),
    header('h2', 'HIGH PRIORITY', 'Dresses', true),
    target('b'),
    header('h3', 'PROBLEM BEHAVIORS'),
    target('c'),
  ]);
  // h2 hides its title, so it joins the open section as a goal. h3 has no subtitle, so it opens a
  // section without being among its items.
  expect(sections.map(({ title, items }) => [title, items.map(({ id }) => id)])).toEqual([
    ['HIGH PRIORITY', ['h1', 'a', 'h2', 'b']],
    ['PROBLEM BEHAVIORS', ['c']],
  ]);
});

test('targets without a header stand under one of their own', () => {
  // A target that comes before any header opens the fallback section.
  expect(observationPaneSections([target('a')])).toMatchObject([{ id: 'ungrouped', title: 'Observations' }]);
  expect(observationPaneSections([])).toEqual([]);
});
