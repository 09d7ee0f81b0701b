/*
 * Follows a signature's drawing from the device to the storage against a test server: the record
 * is written with its drawing in a queue table, a push sends the record, and a drain then asks for
 * an address and puts the SVG there. The order sign, push, drain matters, since a drain before the
 * push uploads nothing. One server serves the whole file, while window, notices and drain are set
 * anew before each test. Tests give the server rules that answer a path with a failure, then read
 * the outcome from the queue rows, the stored blobs and the notices. The last two groups check
 * which upload addresses are accepted and how lists of owed signatures are read.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../tests/support/pushWindow';
import { serveTests } from '../../../tests/support/serveTests';
import type { SqlRow } from '../../database/base/types';

/**
 * The wildcard covers the paths below attestations, where the address for a drawing is asked for.
 * The push of the records goes to the same path without it, so a rule can fail one and leave the
 * other alone.
 */
const LINK = '/api/v1/pull/attestations/*';
const STORAGE = '/blob/*';
const SECOND = 1_000;

const server = await serveTests();
/**
 * Hides the global `window` within this file.
 */
let window: PushWindow;
let drain: () => Promise<void>;
let notices: string[];

beforeEach(async () => {
  window = await openPushWindow(server, 'platform');
  const { featureFlagService } = await import('../../ground/flags/featureFlagService');
  // The flags are saved under the account key of the window just opened, so this has to follow
  // `openPushWindow`.
  featureFlagService.saveServerValues(window.accountKey, {
    'feature:brevan-push': true,
    'feature:session-note-signatures': true,
  });
  window.connectQueries({ signedInUserId: () => window.id('clinician') });
  const uploads = await import('./drainSignatureUploads');
  drain = uploads.drainSignatureUploads;
  window.connectSync({
    ...uploads,
    ...(await import('./signatureUploadQueue')),
    ...(await import('./uploadSignatureSvg')),
  });
  const { subscribeSyncNotices } = await import('../sync/status/syncNotices');
  // A new list for each test. The listener below pushes to whichever list the variable holds when
  // a notice comes.
  notices = [];
  subscribeSyncNotices((text) => notices.push(text));
  // The upload code finds its host function on the global object. With `sendAsHost` there, an
  // upload becomes a real HTTP request to the test server, so rules for the storage path can
  // answer it.
  Object.assign(globalThis, { __supportDbUpload: { uploadContent: sendAsHost } });
});
afterEach(async () => {
  vi.useRealTimers();
  await window.close();
});

/** Sends a drawing as the desktop host does. */
async function sendAsHost(url: string, body: string, contentType: string) {
  // An error status is still an answer and is handed back with its status. Only where `fetch`
  // rejects, because no answer came at all, is the reason `network`.
  try {
    const headers = { 'x-ms-blob-type': 'BlockBlob', 'content-type': contentType };
    const { ok, status, headers: answered } = await fetch(url, { method: 'PUT', headers, body });
    // The storage names its errors in this header. A 403 without it comes out with no `errorCode`,
    // which is how a filter's refusal differs from one by the storage; the tests below rely on
    // both kinds.
    return { ok, status, errorCode: answered.get('x-ms-error-code') ?? undefined };
  } catch {
    return { ok: false, reason: 'network' };
  }
}

/**
 * Records a provider signature for the ready session and watches its delivery, but sends nothing:
 * that takes a push and a drain. The label ends up in the notice, so 'Mon, May 5' gives "the
 * session on Mon, May 5", and null gives "a submitted session".
 */
async function sign(label: string | null = null): Promise<string> {
  const { recordSubmitSignatures } = await import('./recordSignatures');
  const { watchSignatureDelivery } = await import('./SignatureDeliveryNotices');
  const provider = { paths: ['M1 1 L2 2'], canvasWidth: 320, canvasHeight: 120 };
  const [id = ''] = await recordSubmitSignatures(window.id('session-ready'), { provider });
  watchSignatureDelivery([id], window.databaseService.connectionGeneration, label);
  return id;
}

/**
 * Refused drawings keep their row, with `refusedAt` set, so an empty result means that nothing
 * waits and nothing was refused.
 */
const waiting = () => window.rows<SqlRow>('SELECT * FROM signature_upload_queue');
const drawings = () => server.control.blobs().map(({ name }) => name);
/**
 * Seconds until the next try. Rounding absorbs the moment between writing the row and reading it:
 * 29.8 counts as 30. A missing row or time gives NaN, which equals none of the expected delays.
 */
const delayOf = (row: SqlRow | undefined) =>
  Math.round((Date.parse(String(row?.nextAttemptAt)) - Date.now()) / SECOND);

describe('a signature', () => {
  it('is uploaded once the server has recorded it, and the user hears of it', async () => {
    // The server outlives the single test and may hold drawings of earlier ones, so the count is
    // compared with this one and not with zero.
    const before = drawings().length;
    const id = await sign('Mon, May 5');
    await drain();
    // The record hasn't been pushed yet, so this drain must leave the drawing where it is and stay
    // silent.
    expect(drawings()).toHaveLength(before);
    expect(notices).toEqual([]);

    await window.push();
    await drain();
    expect(drawings()).toContain(`signatures/${id}.svg`);
    expect(await waiting()).toEqual([]);
    expect(notices).toEqual(['Signatures sent for the session on Mon, May 5.']);
    expect(server.control.problems()).toEqual([]);
  });

  it('of a supervisor has the note kept as it was co-signed, also when the app is closed as the drawing arrives', async () => {
    const { featureFlagService } = await import('../../ground/flags/featureFlagService');
    const { recordSupervisorCosignature } = await import('./recordSignatures');
    const { SyncCancelledError } = await import('../../shared/calls/SyncCancelledError');
    // Turns on every flag, not just the two saved in `beforeEach`.
    const isEnabled = vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
    const drawing = { paths: ['M1 1 L2 2'], canvasWidth: 320, canvasHeight: 120 };
    const signer = { supervisorId: window.id('supervisor'), noteVersion: '1' };
    const sessionId = window.id('session-waits-for-signature');
    window.changeElsewhere('kvt_encounterassignment', sessionId, {
      kvt_encounterpractitioner_id: window.id('supervisor'),
    });
    await recordSupervisorCosignature({ ...drawing, ...signer, encounterAssignmentId: sessionId });
    await window.push();
    // Taken before the spy replaces it, so that the first write of the drain can still run for
    // real.
    const { transaction } = window.databaseService;
    const write = vi.spyOn(window.databaseService, 'transaction');
    // The first transaction of the drain goes through, and the second rejects as it does when the
    // app closes. The next drain must finish from there.
    write.mockImplementationOnce(transaction).mockRejectedValueOnce(new SyncCancelledError());
    await drain();
    write.mockRestore();
    await drain();
    isEnabled.mockRestore();
    expect(await waiting()).toEqual([]);
    // Exactly one row: the interrupted drain and the one after it together ask only once for the
    // version to be kept.
    expect(await window.rows('SELECT reason FROM session_note_version_pending')).toEqual([
      { reason: 'cosign' },
    ]);
  });

  it('counts as unsent until its drawing has gone, too', async () => {
    const { useSyncStore } = await import('../../stores/useSyncStore');
    const shown: number[] = [];
    // Has to subscribe before signing, or the first count would be missed. Repeated values are
    // dropped, so `shown` holds only the changes.
    const isSent = new Promise<void>((resolve) => {
      useSyncStore.subscribe(({ pendingChanges }) => {
        if (shown.at(-1) !== pendingChanges) shown.push(pendingChanges);
        if (pendingChanges === 0) resolve();
      });
    });
    await sign();
    await useSyncStore.getState().refreshPendingChanges();
    await window.push();
    await useSyncStore.getState().refreshPendingChanges();
    await drain();
    // Nothing refreshes the count after the drain here; the drain has to bring it to 0 itself, and
    // the test waits for that.
    await isSent;
    // Two for the record and its drawing, one when the push has taken the record, none when the
    // drawing has gone.
    expect(shown).toEqual([2, 1, 0]);
  });

  it('that the server refuses stays on the device, and is named instead of those that arrived', async () => {
    // Without the wildcard the rule hits the push of the record, not the request for an address,
    // and it answers just once.
    const rule = server.control.addRule({
      match: { path: '/api/v1/pull/attestations' },
      times: 1,
      do: { status: 409, body: { code: 'note_version_changed' } },
    });
    await sign('Mon, May 5');
    await window.push();
    server.control.removeRule(rule);
    await sign('Tue, May 6');
    await window.push();
    await drain();
    // Only the refused signature still has a row; the second one has been sent. Its `attempts`
    // stay 0, because the record was refused before an upload was tried.
    expect(await waiting()).toMatchObject([{ refusalCode: 'note_version_changed', attempts: 0 }]);
    // The second signature did arrive, but no "sent" notice may appear beside the refusal.
    expect(notices).toHaveLength(1);
    expect(notices[0]).toMatch(/^Signatures not accepted for the session on Mon, May 5:/);
  });

  it('waits longer after each failure, and as long as the server asks', async () => {
    await sign();
    const rule = server.control.addRule({ match: { path: STORAGE }, do: { status: 500 } });
    await window.push();
    await drain();
    const delays: number[] = [];
    // Each pass reads the delay that the last drain set, then clears it so that the next drain
    // tries at once. The first pass sees the failure from before the loop, hence `attempts` equals
    // the pass number.
    for (let attempt = 1; attempt <= 6; attempt += 1) {
      const [row] = await waiting();
      expect(row).toMatchObject({ attempts: attempt, refusedAt: null });
      delays.push(delayOf(row));
      await window.rows('UPDATE signature_upload_queue SET nextAttemptAt = NULL');
      await drain();
    }
    // Half a minute, 2, 10 and 30 minutes, then an hour, which is the longest: the sixth failure
    // adds nothing.
    expect(delays).toEqual([30, 120, 600, 1800, 3600, 3600]);

    server.control.removeRule(rule);
    // A 409 isn't final by itself: with the code `busy` the drawing is tried again. `attempts` is
    // reset below, so the first delay of 30 seconds would be due, and the 7200 seconds of the
    // server take its place.
    const busy = { status: 409, headers: { 'Retry-After': '7200' }, body: { code: 'busy' } };
    server.control.addRule({ match: { path: LINK }, times: 1, do: busy });
    await window.rows('UPDATE signature_upload_queue SET nextAttemptAt = NULL, attempts = 0');
    await drain();
    expect(delayOf((await waiting())[0])).toBe(7200);
    // A time this far ahead doesn't hold the drawing back: the drain sends it straight away.
    await window.rows("UPDATE signature_upload_queue SET nextAttemptAt = '2099-01-01T00:00:00.000Z'");
    await drain();
    expect(await waiting()).toEqual([]);
  });

  it('that waits for its next try is sent before a sign-out', async () => {
    const id = await sign();
    server.control.addRule({ match: { path: STORAGE }, times: 1, do: { status: 500 } });
    await window.push();
    await drain();
    // The wait of 30 seconds is still running when the sign-out begins, and `syncBeforeLogout` has
    // to pass over it.
    expect(delayOf((await waiting())[0])).toBe(30);
    const { syncService } = await import('../sync/syncService');
    await syncService.syncBeforeLogout();
    expect(drawings()).toContain(`signatures/${id}.svg`);
  });

  it('gets a second address when the first is refused, and is given up after that', async () => {
    const id = await sign();
    const headers = { 'x-ms-error-code': 'AuthenticationFailed' };
    // The header marks the 403 as an answer of the storage itself. Each refusal uses up one of
    // `times`.
    const refuseUploads = (times: number) =>
      server.control.addRule({ match: { path: STORAGE }, times, do: { status: 403, headers } });
    // One refusal: the same drain fetches another address and succeeds with it, without a wait in
    // between.
    refuseUploads(1);
    await window.push();
    await drain();
    expect(drawings()).toContain(`signatures/${id}.svg`);

    await sign();
    // Two refusals use up both addresses. The row is then marked refused, with no code, since the
    // attestation server itself refused nothing.
    refuseUploads(2);
    await window.push();
    await drain();
    expect(await waiting()).toMatchObject([{ refusedAt: expect.any(String), refusalCode: null }]);
    expect(notices).toEqual([
      'Signatures sent for a submitted session.',
      expect.stringMatching(/^Signatures not/),
    ]);
  });

  it('is never given up because a filter blocks the way to the storage', async () => {
    const id = await sign();
    // The same status as above but without the storage's error header, so it says nothing about
    // the address and the drawing stays due for another try.
    const rule = server.control.addRule({ match: { path: STORAGE }, do: { status: 403, body: 'Blocked' } });
    await window.push();
    await drain();
    expect(await waiting()).toMatchObject([{ refusedAt: null }]);
    server.control.removeRule(rule);
    await window.rows('UPDATE signature_upload_queue SET nextAttemptAt = NULL');
    await drain();
    expect(drawings()).toContain(`signatures/${id}.svg`);
  });

  it('is never uploaded by somebody else', async () => {
    await sign();
    await window.push();
    const { auth0Service } = await import('../auth/provider/auth0Service');
    // The credentials now belong to another person than the clinician who signed.
    vi.mocked(auth0Service.getSessionCredentials).mockResolvedValue({
      accessToken: 'a token',
      email: 'supervisor@practice.example',
    });
    // Forgets the requests of the push, so that the check below sees only those of the drain.
    server.control.clearRequests();
    await drain();
    // Not even an address is asked for, and the row counts no attempt, so the signer can still
    // send it later.
    expect(server.control.requests()).toEqual([]);
    expect(await waiting()).toMatchObject([{ attempts: 0, refusedAt: null }]);
  });

  it('is never uploaded in a support session', async () => {
    const { setSupportSessionState } = await import('../accounts/records/supportSession');
    await sign();
    await window.push();
    // Sends the real signature first, which leaves the row inserted next as the only one in the
    // queue.
    await drain();
    // The row has no `nextAttemptAt` and so is due at once; only the support session can hold it
    // back.
    await window.rows(
      "INSERT INTO signature_upload_queue (attestationId, svg, attempts, createdAt) VALUES ('x', '<svg/>', 0, 'now')",
    );
    setSupportSessionState({ sessionId: 'support' });
    server.control.clearRequests();
    await drain();
    expect(server.control.requests()).toEqual([]);
    expect(await waiting()).toMatchObject([{ attempts: 0 }]);
    setSupportSessionState({ sessionId: null });
  });
});

// Each row changes one thing in an address that would otherwise do. The spread below is shallow
// and replaces `headers` as a whole, so rows about headers list them in full.
test.each<[string, object]>([
  ['another method', { method: 'POST' }],
  ['no encryption', { url: 'http://storage.example/x' }],
  [
    'one header more',
    { headers: { 'x-ms-blob-type': 'BlockBlob', 'content-type': 'image/svg+xml', a: 'b' } },
  ],
  ['another type', { headers: { 'x-ms-blob-type': 'BlockBlob', 'content-type': 'text/html' } }],
])('an address with %s is not used', async (_, change) => {
  const headers = { 'x-ms-blob-type': 'BlockBlob', 'content-type': 'image/svg+xml' };
  const address = { url: 'https://storage.example/x', method: 'PUT', headers, ...change };
  server.control.addRule({ match: { path: LINK }, do: { status: 200, body: address } });
  const { uploadSignatureSvg } = await import('./uploadSignatureSvg');
  // The message carries the 200 of the link request, as the address is what was wrong. The failure
  // isn't permanent: the next try may get a usable address.
  await expect(uploadSignatureSvg('id', '<svg/>')).rejects.toMatchObject({
    message: 'signature upload: link returned HTTP 200',
    permanent: false,
  });
});

describe('the lists of owed signatures', () => {
  const path = '/api/v1/pull/caregiver-signatures';
  const answer = (does: object) => server.control.addRule({ match: { path }, do: does });
  const load = async () =>
    (await import('./supervisorSignatureService')).supervisorSignatureService.fetchCaregiverSignatures();

  it('hold the notes that name a session and a version', async () => {
    // No rule is set yet, so this is the server's own list.
    expect(await load()).toContainEqual(
      expect.objectContaining({ encounterServiceId: window.id('session-submitted'), noteVersion: '1' }),
    );
    const item = { encounterServiceId: 's', noteVersion: '2', sessionStart: '2025-05-03T14:00:00' };
    // Only the first item is usable: the others have a number as version, an empty session id, or
    // are null. They are left out without failing the list.
    const items = [item, { ...item, noteVersion: 3 }, { ...item, encounterServiceId: '' }, null];
    answer({ status: 200, body: { items } });
    // Missing fields become '' or null, and the start, sent without a zone, is read as UTC and
    // gets its Z.
    expect(await load()).toEqual([
      {
        encounterServiceId: 's',
        noteVersion: '2',
        providerId: '',
        sessionStart: '2025-05-03T14:00:00Z',
        submittedOn: null,
      },
    ]);
  });

  // Each row pairs an answer with the part of the error it must cause. A `Retry-After` of 120
  // seconds becomes 120,000 ms. A 200 without `items` and a 206 are errors too, so that neither
  // passes for an empty list.
  it.each<[string, object, object]>([
    [
      'a queue that is away for a while',
      { status: 503, headers: { 'Retry-After': '120' }, body: { code: 'caregiver_queue_unavailable' } },
      { name: 'CaregiverQueueUnavailableError', retryAfterMs: 120_000 },
    ],
    ['another failure', { status: 503, body: { code: 'busy' } }, { status: 503, code: 'busy' }],
    [
      'an answer without a list',
      { status: 200, body: {} },
      { message: 'caregiver signatures: malformed response' },
    ],
    ['another kind of success', { status: 206 }, { status: 206 }],
  ])('report %s', async (_, does, error) => {
    answer(does);
    await expect(load()).rejects.toMatchObject(error);
  });

  it('are empty where there is no such queue', async () => {
    // A 404 is the one failure here that gives an empty list and no error.
    answer({ status: 404 });
    expect(await load()).toEqual([]);
  });
});
