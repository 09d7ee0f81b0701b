/*
 * Runs fetchSessionNoteExport against a real test server and checks the document, the single retry
 * after a 401 and the reason given for each kind of failure. One server and one window serve all
 * tests; rules added to the server replace its normal answer and are cleared before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { RuleEffect } from '../../../practice-server/traffic/Rules';
import { serveTests } from '../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../tests/support/syncWindow';

const server = await serveTests();
let window: SyncWindow;
let fetchExport: (session?: string) => Promise<string | null>;
const onReauthRequired = vi.fn();

beforeAll(async () => {
  window = await openSyncWindow(server);
  // Loaded only after the window is open, so that the modules are first evaluated with it in
  // place.
  const { fetchSessionNoteExport } = await import('./fetchSessionNoteExport');
  const { apiEvents } = await import('../http/apiEvents');
  apiEvents.on('reauthRequired', onReauthRequired);
  fetchExport = (session = 'session-submitted') => fetchSessionNoteExport(window.id(session));
});
beforeEach(() => server.control.removeRule());
afterAll(() => window.close());

/**
 * With `times` the rule answers only that many requests and the server's own answer follows;
 * without it the rule holds until it is removed.
 */
const answerWith = (effect: RuleEffect, times?: number) =>
  server.control.addRule({ match: { path: '/api/v1/pull/session-note-export/*' }, times, do: effect });

test('gives the document, or null where there is none', async () => {
  expect(await fetchExport()).toContain('<td>Names colors</td><td>80%</td>');
  expect(await fetchExport('session-today-1300')).toBeNull();
  // An empty document counts as none, not as a malformed answer.
  answerWith({ status: 200, body: { html: '' } });
  expect(await fetchExport()).toBeNull();
});

test('asks once more with a fresh token', async () => {
  answerWith({ status: 401 }, 1);
  expect(await fetchExport()).toContain('<h1>');
  expect(onReauthRequired).not.toHaveBeenCalled();
  // Now the second request is refused as well, which is what raises the event; the 401 that a
  // fresh token cured did not.
  answerWith({ status: 401 });
  await expect(fetchExport()).rejects.toMatchObject({ reason: 'refused' });
  expect(onReauthRequired).toHaveBeenCalledOnce();
});

test.each<[RuleEffect, string]>([
  [{ status: 404 }, 'refused'],
  [{ status: 500 }, 'rejected'],
  [{ drop: 'before' }, 'offline'],
  [{ status: 200, body: { text: 'no document' } }, 'malformed-response'],
])('tells the answer %o as %s', async (effect, reason) => {
  answerWith(effect);
  await expect(fetchExport()).rejects.toMatchObject({
    name: 'SessionNoteExportError',
    message: `Session note export unavailable: ${reason}`,
    reason,
  });
});

test('asks nothing in an environment without an organization', async () => {
  const { setActiveAccount } = await import('../../ground/environment/environments');
  server.control.clearRequests();
  // The account isn't switched back, so a test placed after this one would run without an
  // organization.
  setActiveAccount('production', 'production~clinician');
  await expect(fetchExport()).rejects.toMatchObject({ reason: 'not-configured' });
  expect(server.control.requests()).toEqual([]);
});
