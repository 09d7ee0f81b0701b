// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Clipboard } from 'react-native';
import { afterEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { DiagnosticsRow } from './DiagnosticsRow';

// Unmounts the row and takes the share property off navigator again. The row chooses its path by
// whether that property exists, so a leftover would send a later copy test to the share sheet.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  Reflect.deleteProperty(navigator, 'share');
});

const press = () => {
  render(<DiagnosticsRow label="Auth Token" value="abc…" isShareable />);
  fireEvent.click(screen.getByRole('button', { name: 'Auth Token, tap to copy' }));
};

it('copies a fact where the system has no share sheet', () => {
  const copy = vi.spyOn(Clipboard, 'setString').mockReturnValue(true as never);
  press();
  expect(copy).toHaveBeenCalledWith('abc…');
});

it('says so when the share sheet fails', async () => {
  const alerts = catchAlerts();
  Object.assign(navigator, { share: () => Promise.reject(new Error('refused')) });
  press();
  // The press handler does not wait for the share, so the alert appears only once the rejected
  // promise has settled; hence the polling.
  await vi.waitFor(() => expect(alerts.last()?.message).toBe('Could not share Auth Token.'));
});
