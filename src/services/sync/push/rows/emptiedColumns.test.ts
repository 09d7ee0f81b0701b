import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const OBSERVATION = { table: 'msemr_observation' };

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('a comment that is taken out again, through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(async () => {
    vi.useRealTimers();
    await window.close();
  });

  it.each([
    ['comes late', { hold: true }],
    ['is lost', { drop: 'after' }],
  ] as const)('stays out when the answer to its first save %s', async (_, answer) => {
    const id = await window.clone('msemr_observation', window.id('session-ready-note'), {
      msemr_comment: 'Calm',
    });
    const rule = server.control.addRule({ match: OBSERVATION, do: answer });
    const pushing = window.push();
    await vi.waitFor(() => expect(window.remote('msemr_observation', id)?.msemr_comment).toBe('Calm'));
    await window.databaseService.updateRecord('msemr_observation', id, { msemr_comment: null });
    server.control.removeRule(rule);
    await pushing;
    // Until then the first request may still land.
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    await window.pull();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observation', id)?.msemr_comment).toBeNull();
    expect((await window.local('msemr_observation', id))?.msemr_comment).toBeNull();
  });
});
