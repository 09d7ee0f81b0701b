// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { it } from 'vitest';
import { getAccountKey } from '../../../ground/environment/environments';
import { noteHistorySince } from '../../../services/sync/pull/requests/pullScope';
import { useSyncStore } from '../../../stores/useSyncStore';
import { HistoricalSyncSection } from './HistoricalSyncSection';

// The bare getByText calls are assertions, since they throw when nothing matches. With no history
// noted the stepper offers this month; once history reaches back to Mar 2024 it offers the month
// before, Feb 2024.
it('goes on from the history that was fetched in the background', async () => {
  render(<HistoricalSyncSection />);
  fireEvent.click(screen.getByTestId('historical-sync-toggle'));
  screen.getByText('this month');
  await noteHistorySince('2024-03-01T00:00:00.000Z', getAccountKey());
  // Wrapped in act so that React has rendered the change before the queries below run.
  act(() => useSyncStore.setState({ status: 'completed' }));
  screen.getByText(/Already synced back to Mar 2024\.$/);
  screen.getByText('Feb 2024');
});
