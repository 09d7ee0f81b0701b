/*
 * Checks the help texts on targets left off the list: the order of the reasons, when the counts
 * give way to the bare notice, and which phases the answer names. Each case overrides a few counts
 * of an inclusion with 9 loaded and 5 shown.
 */
import { expect, it } from 'vitest';
import { targetInclusion } from '../../../../tests/support/targetInclusion';
import type { TargetInclusion } from '../../../services/observations/TargetInclusion';
import { hiddenTargetsAnswer, hiddenTargetsNotice } from './hiddenTargetsHelp';

const inclusion = (counts: Partial<TargetInclusion>) => targetInclusion({ loaded: 9, shown: 5, ...counts });

const PHASE = 'not in an active phase';
const PROVIDER = 'not assigned to this session’s provider';

// With equal counts the phase comes first, as in the source's own list of reasons.
it.each([
  ['equal counts', { hiddenByAssignment: 2, hiddenByStatus: 2 }, [PHASE, PROVIDER]],
  ['the greater count', { hiddenByAssignment: 3, hiddenByStatus: 1 }, [PROVIDER, PHASE]],
])('orders the reasons by %s', (_case, counts, phrases) => {
  const { title, rows } = hiddenTargetsNotice('Some are hidden.', inclusion(counts));
  expect(title).toBe('Showing 5 of 9 targets');
  expect(rows.map(({ label }) => label)).toEqual(phrases);
});

// Either condition is enough: nothing shown, or targets hidden for having no data.
it.each([{ shown: 0, hiddenByStatus: 9 }, { hiddenByNoData: 4 }])(
  'shows only the notice for %o',
  (counts) => {
    expect(hiddenTargetsNotice('None.', inclusion(counts))).toEqual({ title: 'None.', rows: [] });
  },
);

it('names the phases that are listed and those that are not', () => {
  expect(hiddenTargetsAnswer).toContain(
    'Baseline, Active, Maintenance and Generalization targets are listed; Future, On hold, Mastered and Deactivated targets are not.',
  );
});
