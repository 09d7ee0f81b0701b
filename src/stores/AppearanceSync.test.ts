import { beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../tests/support/browserGlobals';
import { settings } from '../config/settings';

const page = installBrowserGlobals();
const STORED = '@brevanvima:appearance';

async function startApp() {
  // `AppearanceSync` remembers in module variables that it has started and that a choice was made.
  // Without fresh modules the second test's start would return at once. The store and the flag
  // service are imported after the reset, so they are the instances that the sync uses.
  vi.resetModules();
  const sync = await import('./AppearanceSync');
  const { useAppearanceStore } = await import('./useAppearanceStore');
  const { featureFlagService } = await import('../ground/flags/featureFlagService');
  return { ...sync, featureFlagService, appearance: () => useAppearanceStore.getState() };
}

beforeEach(() => page.reset());

test('restores the stored choice and follows the dark-mode flag', async () => {
  page.localStorage.setItem(STORED, 'dark');
  const app = await startApp();
  app.startAppearanceSync();
  await vi.waitFor(() => expect(app.appearance().chosen).toBe('dark'));
  expect(app.appearance().darkModeEnabled).toBe(false);
  app.featureFlagService.setUserEmail(`sam@${settings.staffEmailDomain}`);
  app.featureFlagService.override('enableDarkMode', true);
  expect(app.appearance()).toMatchObject({ chosen: 'dark', darkModeEnabled: true });
});

test('a choice made before the stored one was read wins, and a sign-out forgets it', async () => {
  page.localStorage.setItem(STORED, 'light');
  const app = await startApp();
  app.startAppearanceSync();
  app.setAppearance('dark');
  // Lets the pending read of "light" finish; if it could still overwrite the choice, it would have
  // done so by the next line.
  await new Promise((resolve) => setTimeout(resolve, 0));
  expect(app.appearance().chosen).toBe('dark');
  expect(page.localStorage.getItem(STORED)).toBe('dark');
  app.followSystemAppearance();
  expect(app.appearance().chosen).toBeNull();
  expect(page.localStorage.getItem(STORED)).toBeNull();
});
