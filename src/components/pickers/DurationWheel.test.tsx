// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { colors } from '../../ground/theme/themeTokens';
import { formatClock, hmsToSeconds } from '../../shared/time/durations';
import { DurationWheel } from './DurationWheel';

afterEach(cleanup);

/**
 * The value of the latest render, where the test can read it.
 */
let seconds = 0;

/**
 * Feeds each change back as the new value, so that later keys meet what earlier ones made.
 */
function Wheel({ start }: { readonly start: number }) {
  const [value, setValue] = useState(start);
  seconds = value;
  return <DurationWheel valueSecs={value} onChange={setValue} theme={colors.light} />;
}

// Each case starts from 7:05. Typing 12 under minutes keeps the 5 seconds, while 90 under seconds
// replaces the whole.
it.each([
  ['minutes', '12', '12:05'],
  ['seconds', '90', '1:30'],
  ['minutes', '75', '1:15:00'],
  ['minutes', '1.5', '1:30'],
  ['minutes', '1,5', '1:30'],
  ['minutes', '1:30', '1:30'],
  ['seconds', '1:30', '1:30'],
  ['hours', '1:30', '1:30:00'],
  ['minutes', '1:15:20', '1:15:20'],
  ['hours', '0.5', '30:00'],
  ['hours', '99', '23:59:59'],
  // What stood there comes back with the number that was meant.
  ['seconds', '80<<45', '7:45'],
])('takes what is typed under "%s" for what paper says: %s', (column, keys, clock) => {
  render(<Wheel start={hmsToSeconds(0, 7, 5)} />);
  for (const key of keys) {
    // Keys go in one at a time, so the unfinished texts are reported too; "<" stands for
    // Backspace.
    fireEvent.keyDown(screen.getByLabelText(column), { key: key === '<' ? 'Backspace' : key });
  }
  expect(formatClock(seconds)).toBe(clock);
});
