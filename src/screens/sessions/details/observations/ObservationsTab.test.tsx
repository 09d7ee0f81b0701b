// @vitest-environment jsdom
import { NavigationContainer } from '@react-navigation/native';
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import type { SessionFacts } from '../useSessionFacts';
import { ObservationsTab, type ObservationsTabProps } from './ObservationsTab';

// The gesture library reads it as it loads.
vi.hoisted(() => vi.stubGlobal('__DEV__', false));

const Stack = createPlainStack();
/**
 * Three trials are already recorded, a number that both cases have to show.
 */
const counted: TargetListItem = {
  id: 'waves',
  name: 'Waves',
  type: 'skill',
  formOfMeasure: 'count',
  formOfMeasureDetail: 'count',
  status: 'Active',
  hasObservations: true,
  totalTrials: 3,
  correctTrials: 0,
  score: null,
  isMinimumTrialsMet: true,
  sortOrder: 0,
};

afterEach(cleanup);

// The session is running in both cases; ownership alone differs, so it alone can explain why the
// button is there or not.
it.each([
  ['records from the rows of one’s own running session', true],
  ['only shows what a colleague records in theirs', false],
])('%s', (_case, isOwner) => {
  // Holds just the facts needed here. The cast stands in for the remaining fields.
  const facts = {
    session: { id: 'session', status: 'in-progress', startDate: '2026-03-02T10:00:00Z' },
    displayStatus: 'in-progress',
    isInProgress: true,
    isOwner,
  } as SessionFacts;
  // No target has been started, so the button can't come from a row that is already in use.
  const props = {
    facts,
    list: { listItems: [counted], targets: [counted] },
    stopwatches: new SessionStopwatches('session'),
    quickEntry: { startedIds: new Set(), callbacks: {} },
  } as unknown as ObservationsTabProps;
  // The tab is mounted as a screen inside a navigator, so that whatever reads the navigation
  // context finds one.
  render(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="SessionDetails" component={() => <ObservationsTab {...props} />} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  // The count shows in either case: a colleague's session may be read. `getByTestId` throws if the
  // row is missing.
  expect(screen.getByTestId('target-row-waves').textContent).toContain('3');
  // `queryByRole` gives null instead of throwing, which lets one line check both presence and
  // absence.
  expect(screen.queryByRole('button', { name: 'Add count for Waves' }) !== null).toBe(isOwner);
});
