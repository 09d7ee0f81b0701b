/*
 * Covers how rows that other rows refer to, but the device lacks, are fetched one by one from the
 * server. The tests plant references in the local database, run the sweep or a direct fetch, and
 * then look at the local tables or at the requests the server recorded. Every test gets its own
 * sync window on one shared server. The last block checks how a single answer is told apart: a
 * row, no row, or something the server did not say.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';

const server = await serveTests();
let window: SyncWindow;
let sweep: (signal?: AbortSignal) => Promise<void>;

beforeEach(async () => {
  window = await openSyncWindow(server);
  const { runReconcileSweep } = await import('./runReconcileSweep');
  sweep = (signal = new AbortController().signal) => runReconcileSweep(null, signal);
});
afterEach(async () => {
  // One test shifts the clock. Restoring it here, even after a failure, keeps the shift out of the
  // next test.
  vi.useRealTimers();
  await window.close();
});

/** An authorization whose learner this device lacks. */
const refer = (table: string, column: string, id: string) =>
  window.rows(`INSERT INTO ${table} (id, ${column}) VALUES (?, ?)`, crypto.randomUUID(), id);
const isHere = async (table: string, id: string) =>
  (await window.rows(`SELECT 1 FROM ${table} WHERE id = ?`, id)).length > 0;
/** Less what an expired token cost. */
const asked = (id: string) =>
  server.control.requests().filter(({ path, status }) => path.endsWith(id) && status !== 401).length;

/**
 * Keeps the part of the account key before the tilde and replaces the rest, so the device stays in
 * the same environment but belongs to somebody else.
 */
async function switchAccount(): Promise<void> {
  const { setActiveAccount } = await import('../../../ground/environment/environments');
  const [environment = ''] = window.accountKey.split('~');
  setActiveAccount(environment, `${environment}~somebody-else`);
}

describe('the sweep', () => {
  it('fetches a chain of missing rows in one go', async () => {
    // The expected ids are read from the server's own rows, each from the row before: session,
    // service, authorization, episode of care.
    const session = server.control
      .rows('north', 'kvt_encounterassignment')
      .find((row) => row.kvt_authorizationservice_id);
    const serviceId = String(session?.kvt_authorizationservice_id);
    const service = server.control.row('north', 'kvtemr_authorizationservice', serviceId);
    const authorizationId = String(service?.kvtemr_authorization_id);
    const authorization = server.control.row('north', 'kvtemr_authorization', authorizationId);
    // Only the first link is planted here. A single sweep must therefore also follow the
    // references of the rows it has just fetched.
    await refer('kvt_encounterassignment', 'kvt_authorizationservice_id', serviceId);
    await sweep();
    expect(await isHere('kvtemr_authorizationservice', serviceId)).toBe(true);
    expect(await isHere('kvtemr_authorization', authorizationId)).toBe(true);
    expect(await isHere('msemr_episodeofcare', String(authorization?.kvtemr_episodeofcare_id))).toBe(true);
    expect(await isHere('contact', window.id('mia'))).toBe(true);
  });

  it('asks again for a row that was not served only after an hour', async () => {
    // No row on the server has this random id, so asking for it brings nothing.
    const nowhere = crypto.randomUUID();
    await refer('msemr_episodeofcare', 'msemr_patient_id', nowhere);
    // A malformed reference must not stop the sweep from getting to the others.
    await refer('msemr_episodeofcare', 'msemr_patient_id', 'not a guid');
    for (let i = 0; i < 2; i++) await sweep();
    expect(asked(nowhere)).toBe(1);
    // Only Date is faked, so the real timers behind requests and waits keep running. 61 minutes is
    // just past the hour, and the count goes from 1 to 2.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61 * 60_000 });
    await sweep();
    expect(asked(nowhere)).toBe(2);
  });

  it('knows nothing of what another account was not served', async () => {
    const nowhere = crypto.randomUUID();
    await refer('msemr_episodeofcare', 'msemr_patient_id', nowhere);
    await sweep();
    await switchAccount();
    await sweep();
    // One request for each account. If the first account's miss counted for the second, this would
    // stay at 1.
    expect(asked(nowhere)).toBe(2);
  });

  describe('that was cancelled', () => {
    const later = crypto.randomUUID();

    beforeEach(async () => {
      await refer('msemr_episodeofcare', 'msemr_patient_id', window.id('mia'));
      const controller = new AbortController();
      // Holding the answer back guarantees that the sweep is still in the middle of this request
      // when it is aborted.
      const held = server.control.addRule({
        match: { path: `/api/v1/pull/contact/${window.id('mia')}` },
        do: { hold: true },
      });
      // The expectation is attached before the abort, so the rejection already has a handler when
      // it comes.
      const cancelled = expect(sweep(controller.signal)).rejects.toMatchObject({
        name: 'SyncCancelledError',
      });
      await vi.waitFor(() => expect(asked(window.id('mia'))).toBe(1));
      controller.abort();
      await cancelled;
      // Without this the next sweep would hang on the same held request.
      server.control.removeRule(held);
      // Planted only after the cancellation and in a different table, so that whether it is asked
      // for shows where the next sweep began.
      await refer('msemr_encounter', 'kvt_form_service_id', later);
    });

    it('goes on from there', async () => {
      await sweep();
      // The first sweep resumes where the cancelled one stopped: it brings the contact but passes
      // over the reference planted since. Only the second sweep asks for that one.
      expect([await isHere('contact', window.id('mia')), asked(later)]).toEqual([true, 0]);
      await sweep();
      expect(asked(later)).toBe(1);
    });

    it('begins anew for another account', async () => {
      await switchAccount();
      // The remembered position does not count for this account, so the very first sweep already
      // asks for the later reference, unlike in the test above.
      await sweep();
      expect(asked(later)).toBe(1);
    });
  });
});

it('brings single rows in unless a change waits for them', async () => {
  const { fetchReferencedRows } = await import('./requests/fetchReferencedRows');
  const { getColumnMap } = await import('./writes/columnMaps');
  const [fetched, queued, deleted] = ['mia-count', 'mia-trials', 'mia-rate'].map(window.id);
  await window.rows("INSERT INTO msemr_goal (id, msemr_name) VALUES (?, 'Mine')", queued ?? '');
  // With a change queued, the local name must survive the fetch.
  await window.databaseService.enqueueChange('msemr_goal', queued ?? '', 'update');
  await window.rows('INSERT INTO msemr_goal (id) VALUES (?)', deleted ?? '');
  server.control.addRule({
    match: { path: `/api/v1/pull/msemr_goal/${deleted}` },
    do: { status: 200, body: { id: deleted, deleted: true } },
  });
  const ids = [fetched, queued, deleted, crypto.randomUUID()].map(String);
  const rows = await fetchReferencedRows('msemr_goal', ids, await getColumnMap('msemr_goal'));
  // Four ids give three results: the random one, which the server does not have, leaves no entry.
  expect(rows.map(({ recordId, outcome }) => [recordId, outcome])).toEqual([
    [fetched, 'pulled'],
    [queued, 'skipped: queued'],
    [deleted, 'deleted'],
  ]);
  // The deleted goal was planted without a name and would show up here as a null row if it were
  // still present.
  expect(await window.rows('SELECT msemr_name AS name FROM msemr_goal ORDER BY name')).toEqual([
    { name: 'Greets others' },
    { name: 'Mine' },
  ]);
});

describe('the answer to a question for one row', () => {
  const id = crypto.randomUUID();
  const ask = async (status: number, body: unknown) => {
    const { fetchPullRecord } = await import('./requests/fetchPullRecord');
    server.control.addRule({ match: { path: `/api/v1/pull/contact/${id}` }, do: { status, body } });
    return fetchPullRecord('contact', id, 'https://north.practice.example');
  };

  // The id is compared without regard to case, the row is handed on unchanged, and an error field
  // counts only when it holds something.
  it.each([
    ['in capitals', { id: id.toUpperCase(), firstname: 'Ada' }],
    ['that was deleted', { id, deleted: true }],
    ['that says of itself that nothing is wrong', { id, error: null }],
  ])('is the row %s', async (_case, row) => {
    expect(await ask(200, row)).toEqual(row);
  });

  it.each([
    [200, []],
    [200, null],
    [204, null],
    [404, { code: 'not_found' }],
  ])('says with %i and %j that there is none', async (status, body) => {
    expect(await ask(status, body)).toBeNull();
  });

  // A 200 proves little by itself, since something between device and server may have answered.
  // Such a body must fail as no response, not pass for a missing row: an empty object fails here,
  // whereas an empty array above means none.
  it.each([
    ['nothing', ''],
    ['a word', 'Blocked'],
    ['an object without the id', {}],
    ['another row', { id: crypto.randomUUID(), firstname: 'Ada' }],
    ['an error', { id, error: 'blocked' }],
  ])('is not the server’s when it is %s', async (_case, body) => {
    const { isNoResponseError } = await import('../../http/requestErrors');
    const failure = await ask(200, body).catch((error: unknown) => error);
    expect(isNoResponseError(failure)).toBe(true);
  });
});
