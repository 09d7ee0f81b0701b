// @vitest-environment jsdom
import { NavigationContainer } from '@react-navigation/native';
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { subDays } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchSyncs } from '../../../../../tests/support/screens/catchSyncs';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import { ABC_ANTECEDENT_URL, ABC_TEMPLATE_URL_PREFIX } from '../../../../config/codeSystems';
import { colors } from '../../../../ground/theme/themeTokens';
import * as abcObservations from '../../../../services/behaviors/abcObservations';
import { AbcReportingPanel, type AbcReportingPanelProps } from './AbcReportingPanel';

const Stack = createPlainStack();
/**
 * Replaces the function on the module's namespace, so the panel under test reads the rows that a
 * test hands out instead of asking the database.
 */
const readRows = vi.spyOn(abcObservations, 'listAbcReportRows');

afterEach(cleanup);
// The void matters: mockReset returns the mock, which is a function, and Vitest would call a
// function returned from beforeEach as a cleanup.
beforeEach(() => void readRows.mockReset());

/** An observation of so many days ago, with its antecedent. */
const row = (
  id: number,
  daysAgo: number,
  option: string,
  more: Partial<abcObservations.AbcReportRow> = {},
) => ({
  observationId: `observation-${id}`,
  effectiveAtIso: subDays(new Date(), daysAgo).toISOString(),
  performerName: 'Ada Moss',
  isManualEntry: false,
  comment: null,
  sectionId: 'before',
  sectionUrl: ABC_ANTECEDENT_URL,
  sectionTitle: 'Before',
  optionId: option,
  optionLabel: option,
  detail: null,
  ...more,
});

/**
 * A screen of the stack gets its component by reference, without props from the test, so openPanel
 * leaves them here for Panel to spread. They must be set before rendering.
 */
let shown: Partial<AbcReportingPanelProps>;
const Panel = () => (
  <AbcReportingPanel goalId="goal" behaviorName="Throwing" theme={colors.light} {...shown} />
);

function openPanel(props: Partial<AbcReportingPanelProps> = {}) {
  shown = props;
  return render(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="Objective" component={Panel} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
}
const texts = (testID: string) => screen.getAllByTestId(testID).map(({ textContent }) => textContent);
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

it('counts what led to the behavior in the chosen days', async () => {
  // The last row carries this section under the id of observation 11, which also has a Demand row.
  // It adds a second chart but no further observation: ids 1, 2 and 11 to 15 make 7.
  const home = { sectionId: 'place', sectionUrl: `${ABC_TEMPLATE_URL_PREFIX}place`, sectionTitle: 'Place' };
  readRows.mockResolvedValue([
    row(1, 6, 'Noise'),
    row(2, 7, 'Noise'),
    ...[1, 2, 3, 4, 5].map((id) => row(10 + id, 20, 'Demand')),
    row(11, 20, 'Home', home),
  ]);
  const onRangeChange = vi.fn();
  const { unmount } = openPanel({ onRangeChange });
  await screen.findByTestId('abc-chart-before');
  expect(screen.getByLabelText('OBSERVATIONS: 7, Last 30 days')).toBeTruthy();
  expect(screen.getByLabelText('MOST COMMON ANTECEDENT: Demand')).toBeTruthy();
  // Shares are of the 7 observations and rounded: 5 / 7 is 71 percent and 2 / 7 is 29 percent. In
  // Place a single observation has an answer, hence 1 of 7 recorded, and Home is 100 percent of
  // that one.
  expect(screen.getByLabelText('Before. Demand: 5, 71 percent. Noise: 2, 29 percent.')).toBeTruthy();
  expect(screen.getByLabelText('Place. 1 of 7 recorded. Home: 1, 100 percent.')).toBeTruthy();
  expect(texts('abc-axis-label')).toEqual(['0', '2', '4', '6']);
  const [highest, lower] = within(screen.getByTestId('abc-plot-before')).getAllByTestId('abc-bar');
  // The bars share one scale of 20 pixels per observation: 5 give 100 pixels and 2 give 40.
  expect([highest?.style.height, lower?.style.height]).toEqual(['100px', '40px']);

  press('7 days');
  // Today is one of the seven days, so the row of 6 days ago is still inside and the one of 7 days
  // ago is just outside.
  expect(screen.getByLabelText('OBSERVATIONS: 1, Last 7 days')).toBeTruthy();
  expect(screen.getByText('Throwing · 7 days · n = 1')).toBeTruthy();
  unmount();
  // The range is told at the start, after the press, and once more on unmounting, when the first
  // range is repeated.
  expect(onRangeChange.mock.calls.map(([{ label }]) => label)).toEqual(['30 days', '7 days', '30 days']);
});

it('counts those that a sync brings', async () => {
  const landSync = catchSyncs();
  readRows.mockResolvedValueOnce([row(1, 1, 'Noise')]);
  openPanel();
  await screen.findByLabelText('OBSERVATIONS: 1, Last 30 days');
  // The second answer is queued after the first read has been shown and before the sync lands, so
  // the count of 2 can only come from reading again.
  readRows.mockResolvedValueOnce([row(1, 1, 'Noise'), row(2, 0, 'Noise')]);
  landSync();
  await screen.findByLabelText('OBSERVATIONS: 2, Last 30 days');
});

it('lists the newest observations, all of them, or those with a comment', async () => {
  const commented = { comment: 'Calm again', isManualEntry: true, detail: 'Math' };
  // Twenty observations of yesterday fill the first rows, and one of 40 days ago is the 21st. It
  // lies outside 30 days, which is why the panel opens on all time.
  readRows.mockResolvedValue([
    ...Array.from({ length: 20 }, (_, index) => row(index, 1, 'Noise')),
    row(99, 40, 'Demand', commented),
  ]);
  openPanel({ openOnAllTime: true });
  await screen.findByTestId('abc-observation-history');
  expect(screen.getAllByTestId(/^abc-history-row/)).toHaveLength(20);
  press('Show all 21 observations');
  expect(screen.getAllByTestId(/^abc-history-row/)).toHaveLength(21);
  press('With comments (1)');
  const [only, ...others] = screen.getAllByTestId(/^abc-history-row/);
  expect(others).toEqual([]);
  // The row has an antecedent but no consequence, so a dash stands in its place in the label.
  expect(only?.getAttribute('aria-label')).toMatch(
    /^\w+ \d+, \d+\. Ada Moss\. Demand led to —\. Antecedent detail: Math\. Comment: Calm again\. Read-only$/,
  );
  // The narrower range drops the only commented observation. The filter was on until now, yet 20
  // rows are listed and its button is gone.
  press('30 days');
  expect(screen.getAllByTestId(/^abc-history-row/)).toHaveLength(20);
  expect(screen.queryByTestId('abc-history-with-comments')).toBeNull();
});

// The answers are functions so that they are set inside the test, after beforeEach has reset the
// mock.
it.each([
  ['abc-report-load-failed', () => readRows.mockRejectedValue(new Error('database closed'))],
  ['abc-report-empty', () => readRows.mockResolvedValue([])],
])('says so when there is nothing to show: %s', async (testID, answer) => {
  answer();
  openPanel();
  await waitFor(() => expect(screen.getByTestId(testID)).toBeTruthy());
});
