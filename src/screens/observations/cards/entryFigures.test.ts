/*
 * Checks that an item standing for seven counts is totalled and numbered as seven where the
 * measure counts, but as one where it records trials. Each row of the table sends the same two
 * items, of values 7 and 1, through entryFigures and itemLabels. The first takes the newest item
 * first and the second the oldest, hence the reversal for the figures alone.
 */
import { expect, test } from 'vitest';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { CollectionView } from '../frame/collectionView';
import { entryFigures } from './entryFigures';
import { itemLabels } from './measureWords';

const VIEW = { isLiveMode: true, disabledReason: null } as CollectionView;
const item = (value: number) => ({ id: `${value}`, value, timestamp: '' }) as ObservationComponent;

test.each([
  ['count', 'skill', '8', ['Count 1–7', 'Count 8']],
  ['rate_session_duration', 'behavior', '8', ['Occurrence 1–7', 'Occurrence 8']],
  ['dtt', 'skill', '2', ['Trial 1', 'Trial 2']],
] as const)('an item of a %s that holds seven is shown as such', (detail, type, count, labels) => {
  const target = { formOfMeasureDetail: detail, type, expectedTrials: 8 } as TargetListItem;
  const items = [item(7), item(1)];
  const figures = entryFigures(VIEW, target, items.toReversed(), 0);
  expect(figures.countText).toBe(count);
  // Eight are expected: 7 + 1 reaches that, two trials don't.
  expect(figures.isExpectedReached).toBe(count === '8');
  expect(itemLabels(target, items)).toEqual(labels);
});
