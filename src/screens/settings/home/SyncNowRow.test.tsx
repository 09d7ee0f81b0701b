// @vitest-environment jsdom
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderScreen } from '../../../../tests/support/screens/renderScreen';
import { useSyncStore } from '../../../stores/useSyncStore';
import { SyncNowRow } from './SyncNowRow';

setUpClinicalScreens();

it('takes a press during which the app begins to send changes by itself, and none during a sync', async () => {
  const triggerSync = vi.fn(async () => undefined);
  // Replaced before the render, so the row picks up the spy as its press handler.
  useSyncStore.setState({ triggerSync });
  await renderScreen(<SyncNowRow />);
  const row = screen.getByRole('button', { name: 'Sync now' });
  fireEvent.mouseDown(row);
  // Only the status changes, not syncInFlight: the row turns busy with its press half done but
  // must stay enabled. The click then has to count.
  act(() => useSyncStore.setState({ status: 'pushingChanges' }));
  screen.getByText('Syncing — uploading changes…');
  fireEvent.mouseUp(row);
  fireEvent.click(row);
  expect(triggerSync).toHaveBeenCalledTimes(1);
  // Now a real sync is in flight, which disables the button, so the count stays at 1.
  act(() => useSyncStore.setState({ syncInFlight: true }));
  fireEvent.click(row);
  expect(triggerSync).toHaveBeenCalledTimes(1);
});
