// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { RateCountPicker } from './RateCountPicker';

// Checks which count the wheel shows and which it reports, for no count yet, for one at the usual
// limit and for one above it.
afterEach(cleanup);

it.each([
  [null, '7'],
  [100, '99'],
  [240, '250'],
])('shows the count %s, and takes %s in its place', (count, corrected) => {
  const onSelect = vi.fn();
  render(<RateCountPicker id="a" count={count} ratePeriod="perHour" onSelect={onSelect} />);
  const select = screen.getByLabelText<HTMLSelectElement>('Count');
  expect(select.selectedOptions[0]?.text).toBe(String(count ?? ''));
  // Found by its text, so 250 must really be on offer when the count is 240.
  const option = [...select.options].find(({ text }) => text === corrected);
  fireEvent.change(select, { target: { value: option?.value } });
  expect(onSelect).toHaveBeenCalledWith('a', Number(corrected));
});
