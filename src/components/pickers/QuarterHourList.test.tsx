// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { QuarterHourList } from './QuarterHourList';

// Renders the list for an ordinary day and for the two days of 2027 on which New York changes its
// clocks.
afterEach(cleanup);
afterEach(() => vi.unstubAllEnvs());

it.each([
  ['2027-03-13', 96, ['2:00 AM', '2:15 AM']],
  ['2027-03-14', 92, ['3:00 AM', '3:15 AM']],
  ['2027-11-07', 96, ['2:00 AM', '2:15 AM']],
])('lists each time of %s once, without the hour that the clocks skip', (day, count, afterTwo) => {
  // Set before the render: a date string without a zone is read in local time.
  vi.stubEnv('TZ', 'America/New_York');
  render(<QuarterHourList value={new Date(`${day}T12:00`)} onPick={() => {}} />);
  const labels = screen.getAllByRole('button').map((row) => row.ariaLabel);
  expect(labels).toHaveLength(count);
  expect(new Set(labels).size).toBe(count);
  // Eight rows, 12:00 AM to 1:45 AM, come before index 8.
  expect(labels.slice(8, 10)).toEqual(afterTwo);
});
