// @vitest-environment jsdom
import { renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import '../../../tests/support/installedBrowserGlobals';
import { connectStores } from '../../../tests/support/connectStores';
import { installHostBridges } from '../../../tests/support/hostBridges';
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { secureStorage } from '../../ground/storage/secureStorage';
import { REMOVED_ACCESS } from '../../services/accounts/records/removedAccess';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../stores/auth/useEnvPickerStore';
import { useEnvPicker } from './useEnvPicker';

installHostBridges({ database: false });
connectStores();

test.each([
  [REMOVED_ACCESS, 'Sign in again', 'discoverMoreEnvs'],
  [
    'Your session has expired. Please sign in again.',
    'Sign in again as ada@x.example',
    'switchDiscoveredEnv',
  ],
] as const)('offers the sign-in that "%s" speaks of', (error, spokenLabel, action) => {
  const start = vi.fn(async () => undefined);
  useAuthStore.setState({ error, [action]: start });
  const discoveredEnvs = ['North', 'South'].map((name) => ({
    env: { name, ostrelUrl: `https://${name}.example` } as DiscoveredEnv,
    authEmail: 'ada@x.example',
  }));
  useEnvPickerStore.setState({ discoveredEnvs });
  const { result, unmount } = renderHook(useEnvPicker);
  expect(result.current.errorSignIn?.spokenLabel).toBe(spokenLabel);
  result.current.errorSignIn?.start();
  expect(start).toHaveBeenCalledOnce();
  unmount();
});

test.each([
  ['damaged', 'no list', 'We could not check which accounts are on this device.'],
  ['empty', '[]', null],
])(
  'leaves the manager of a signed-in person only when the list was read (%s)',
  async (_case, list, message) => {
    await secureStorage.set('discovered_envs_full', list);
    useAuthStore.setState({ isAuthenticated: true, envManagerMode: 'switch', error: null });
    const { unmount } = renderHook(useEnvPicker);
    await waitFor(() => {
      const { envManagerMode, error } = useAuthStore.getState();
      expect([envManagerMode, error]).toEqual(
        message ? ['switch', expect.stringContaining(message)] : [null, null],
      );
    });
    unmount();
  },
);
