// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, it } from 'vitest';
import { SessionInsightsList } from './SessionInsightsList';

afterEach(cleanup);

// Both cases pass no insights and are not loading, so inProgress alone picks the sentence.
// getByText throws when nothing matches, which makes it the assertion.
it.each([
  [true, /available after you finish collecting data/],
  [false, /^There are no insights to show/],
])('promises insights only while the session runs: %s', (inProgress, text) => {
  render(<SessionInsightsList insights={[]} loading={false} inProgress={inProgress} />);
  screen.getByText(text);
});
