// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import '../../../tests/support/installedBrowserGlobals';
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { REMOVED_ACCESS } from '../../services/accounts/records/removedAccess';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../../stores/auth/useEnvPickerStore';
import { useEnvPicker } from './useEnvPicker';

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
