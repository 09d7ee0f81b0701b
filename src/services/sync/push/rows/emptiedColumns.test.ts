/*
 * Checks that a value emptied on the device also ends up empty on the server, even when the answer
 * to the request that first sent it was late or lost. One test server serves the whole run, while
 * each test opens its own window on it and closes it afterwards. The tests about unanswered
 * requests set a rule on the server, send the value, empty it locally, move the clock on and send
 * again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const OBSERVATION = { table: 'msemr_observation' };

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('a value that is taken out again, through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(async () => {
    // Tests that move the clock don't set it back themselves: without this the next one would
    // start five minutes ahead.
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
    // The value has to be emptied after the server stored it and before the device has its answer,
    // so this waits for the server's row and not for the push.
    await vi.waitFor(() => expect(window.remote('msemr_observation', id)?.msemr_comment).toBe('Calm'));
    await window.databaseService.updateRecord('msemr_observation', id, { msemr_comment: null });
    server.control.removeRule(rule);
    await pushing;
    // Until then the first request may still land.
    vi.useFakeTimers({ toFake: ['Date'] });
    // Only Date is faked, so real timeouts inside the push still run while the clock jumps by
    // 300,000 ms.
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    // Had the push left the null out, this pull would bring "Calm" back into the local row.
    await window.pull();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observation', id)?.msemr_comment).toBeNull();
    expect((await window.local('msemr_observation', id))?.msemr_comment).toBeNull();
  });

  it('stays out of a new target whose first push was not answered', async () => {
    const table = 'msemr_goal';
    const id = await window.clone(table, window.id('mia-trials'), { kvt_minimumtrials: 3 });
    const rule = server.control.addRule({ match: { table }, do: { drop: 'after' } });
    await window.push();
    server.control.removeRule(rule);
    expect(window.remote(table, id)?.kvt_minimumtrials).toBe(3);
    await window.databaseService.updateRecord(table, id, { kvt_minimumtrials: null });
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    // In a POST, keepsNull lets the null of a goal without a server version through only if
    // changedColumns names the column.
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(window.remote(table, id)?.kvt_minimumtrials).toBeNull();
  });

  it('stays out when a submit sent it first, and the answer was lost', async () => {
    const { ostrelDirectPushService } = await import('../submit/ostrelDirectPushService');
    const table = 'msemr_observation';
    const id = await window.clone(table, window.id('session-ready-note'), { msemr_comment: 'Calm' });
    const send = () => ostrelDirectPushService.upsertRecords(table, table, [id], true);
    const rule = server.control.addRule({ match: OBSERVATION, do: { drop: 'after' } });
    await expect(send()).rejects.toThrow();
    // The submit fails for its caller although the row has landed, so the second send meets a row
    // that the server already holds.
    expect(window.remote(table, id)?.msemr_comment).toBe('Calm');
    server.control.removeRule(rule);
    await window.databaseService.updateRecord(table, id, { msemr_comment: null });
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await send();
    expect(await window.queued()).toEqual([]);
    expect(window.remote(table, id)?.msemr_comment).toBeNull();
  });

  it('takes the detail of an entry with it', async () => {
    const table = 'msemr_observationcomponent';
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      `SELECT id FROM ${table} WHERE msemr_observation_id IN (
         SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?) LIMIT 1`,
      window.id('session-ready'),
    );
    // "Loud" goes first so that the server surely has a text to lose: a null alone would also pass
    // on a detail that was empty from the start.
    for (const detail of ['Loud', null]) {
      await window.databaseService.updateRecord(table, id, { msemr_valuestring: detail });
      await window.push();
      expect(window.remote(table, id)?.msemr_valuestring).toBe(detail);
    }
  });
});
