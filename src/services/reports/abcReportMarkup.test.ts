/*
 * Checks that labels, values and captions come out of the tile and field builders escaped, and
 * that an empty value still leaves its label and colon in place.
 */
import { expect, test } from 'vitest';
import { abcReportField, abcReportTile } from './abcReportMarkup';

test('texts of a report never become markup', () => {
  const tile = { label: '<b>', value: 'A & B', valueClass: 'big', color: '#111' };
  expect(abcReportTile(tile)).toBe(
    '<div class="tile"><div class="tileLabel">&lt;b&gt;</div><div class="big" style="color: #111">A &amp; B</div></div>',
  );
  expect(abcReportTile({ ...tile, caption: '"Now"' })).toContain('<div class="muted">&quot;Now&quot;</div>');
  expect(abcReportField('By', '')).toBe('<span class="muted">By:</span> ');
});
