/*
 * Checks what the app takes over from its launch properties, by the getters that tell its modes
 * and by the addresses that its log is posted to. Each test calls `startPage` for freshly loaded
 * modules, then `read`, and `streamedTo` last, which looks at the shared `post` mock in place of
 * `fetch`. The order matters: `read` is what may add the log sink.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LaunchProperties } from './launchProperties';

const DASHBOARD = 'http://localhost:9100';
const post = vi.fn(async (_url: string) => new Response());

beforeEach(() => {
  // `areRead` lives in the module. Without new modules the second test would find it already true.
  vi.resetModules();
  vi.useFakeTimers();
  vi.stubGlobal('fetch', post.mockClear());
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function startPage() {
  const { readLaunchProperties } = await import('./launchProperties');
  const { logger } = await import('../ground/logger/logger');
  const { getEnvironmentName } = await import('../ground/environment/environments');
  const modes = await import('../config/e2eMode');
  return {
    read(properties: LaunchProperties) {
      readLaunchProperties(properties);
      return [getEnvironmentName(), modes.isE2eSyncDisabled(), modes.getE2eSeedScenario()];
    },
    streamedTo() {
      logger.warn('Something happened');
      vi.advanceTimersByTime(400);
      return post.mock.calls.map(([url]) => url);
    },
  };
}

test('the first properties that hold anything count for the whole page', async () => {
  const { read, streamedTo } = await startPage();
  // An empty object doesn't count as read, so the next call still does.
  expect(read({})).toEqual(['production', false, null]);
  const given = { detoxEnvironment: 'qa', e2eDisableSync: 'true', e2eSeedScenario: 'default' };
  expect(read({ ...given, e2eDashboardUrl: DASHBOARD })).toEqual(['qa', true, 'default']);
  expect(read({ e2eSeedScenario: 'empty' })).toEqual(['qa', true, 'default']);
  expect(streamedTo()).toEqual([`${DASHBOARD}/api/app-log`]);
});

test('an app that syncs streams nothing', async () => {
  const { read, streamedTo } = await startPage();
  // In capitals it doesn't switch the sync off, so no sink is added in spite of the address.
  read({ e2eDisableSync: 'TRUE', e2eDashboardUrl: DASHBOARD });
  expect(streamedTo()).toEqual([]);
});
