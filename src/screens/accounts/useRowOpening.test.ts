// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import '../../../tests/support/installedBrowserGlobals';
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useRowGuards } from './useRowGuards';
import { useRowOpening } from './useRowOpening';

test('opens the account of its owner, whoever was signed in last', async () => {
  const selectDiscoveredEnv = vi.fn(async () => undefined);
  useAuthStore.setState({ selectDiscoveredEnv });
  const { result } = renderHook(() => useRowOpening(useRowGuards()));
  const env = { name: 'North', ostrelUrl: 'https://north.example' } as DiscoveredEnv;
  expect(await result.current.openAccountRow({ env, authEmail: 'ada@north.example' })).toBe(true);
  expect(selectDiscoveredEnv).toHaveBeenCalledWith(env, 'ada@north.example');
});
