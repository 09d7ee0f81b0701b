// @vitest-environment jsdom
import { NavigationContainer } from '@react-navigation/native';
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import { PrivacyPolicyScreen } from './WebDocumentScreen';

// The stubbed probe and fetch are globals and would otherwise reach into later tests.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('shows no error page of a server as the document, and the document once it is there', async () => {
  // One status for each attempt: 404 isn't below 400, so the first ends in the failure view; -1
  // is, so the retry mounts the frame.
  const statuses = [404, -1];
  vi.stubGlobal('__tlsProbe', { probe: async () => ({ ok: true, httpStatus: statuses.shift() }) });
  // This fetch resolves for both attempts, which leaves the probed status as the only difference
  // between them.
  vi.stubGlobal('fetch', async () => new Response('Not found'));
  await renderScreen(
    <NavigationContainer>
      <PrivacyPolicyScreen />
    </NavigationContainer>,
  );
  // Finding this button already proves that the 404 led to the failure view.
  fireEvent.click(await screen.findByRole('button', { name: 'Retry loading Privacy Policy' }));
  // Behind a proxy the host doesn't get through, and the page does.
  expect(await screen.findByTitle('Privacy Policy web page')).toBeTruthy();
});
