/*
 * Runs the repair of patient chains against a test database, with `apiClient.get` replaced by a
 * mock that plays the server. `lose` takes a row from the database and keeps it for the mock, so
 * the repair has something to fetch. The tests then look at the returned count, the rows in the
 * database and the tables that were asked for. Time is passed in as `now`, so waits between
 * attempts need no real delay.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import type { SqlRow } from '../../../database/base/types';
import { apiClient } from '../../api/apiClient';
import { noteLandedPull } from '../../sync/cycle/pullCounters';
import { classifyDroppedAssignments } from './classifyDroppedAssignments';
import { idsJoiningPatient } from './patientChain';
import { readHiddenAssignmentIds } from './readHiddenAssignmentIds';
import { isUnrepairable, repairPatientChains } from './repairPatientChains';

const MINUTE_MS = 60_000;

const clinical = setUpClinicalDb();
/** What the server holds beside the rows of this device, by id. */
const onServer = new Map<string, SqlRow>();
/** The repair remembers its attempts for the whole run: every test comes much later. */
let now = Date.now();
/**
 * The table of each request, in order; an empty list proves that the server wasn't asked.
 */
const requests: string[] = [];

beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
  onServer.clear();
  requests.length = 0;
  // A day is longer than both waits between attempts, so what an earlier test tried doesn't hold
  // this one back.
  now += 24 * 60 * MINUTE_MS;
  vi.spyOn(apiClient, 'get').mockImplementation(async (url) => {
    // Takes the table and the id from either form of address: the id in the path, or in an encoded
    // `id eq` filter.
    const [, table = '', id = ''] =
      /\/(?:tables|pull)\/(\w+)\/?(?:.*?id%20eq%20)?([0-9a-f-]{36})/.exec(url) ?? [];
    requests.push(table);
    // `onServer` goes first, so a test can let the server differ from a row that is still here.
    // Other rows are served as the device has them.
    const row = onServer.get(id) ?? (await clinical.rows(`SELECT * FROM ${table} WHERE id = ?`, id))[0];
    if (url.includes('/tables/')) return { data: { value: row ? [row] : [] } } as never;
    return { data: row ?? null } as never;
  });
});

const sessionId = () => clinical.id('session-ready');
const isJoined = async () => (await idsJoiningPatient([sessionId()])).length > 0;

/** Takes the row from this device; the server keeps it. */
async function lose(table: string, id: string, serverChange: SqlRow = {}): Promise<void> {
  // Must be read before the delete, or there would be nothing left for the server to hold.
  const [row] = await clinical.rows(`SELECT * FROM ${table} WHERE id = ?`, id);
  onServer.set(id, { ...row, ...serverChange });
  await clinical.rows(`DELETE FROM ${table} WHERE id = ?`, id);
}

it('brings the row that is missing between a session and its learner', async () => {
  await lose('contact', clinical.id('mia'));
  // The upper-case id checks that the practitioner is found whatever the case.
  const hidden = await readHiddenAssignmentIds(clinical.id('clinician').toUpperCase());
  expect(hidden).toContain(sessionId());
  expect(hidden).not.toContain(clinical.id('session-submitted'));
  // Two dropped but one id given: the second can only be `unknown`.
  expect((await classifyDroppedAssignments(2, [sessionId()])).reasons).toMatchObject({
    missingChainRow: 1,
    unknown: 1,
  });
  expect(await repairPatientChains([sessionId()], undefined, undefined, now)).toBe(1);
  expect(await isJoined()).toBe(true);
  expect(await readHiddenAssignmentIds(clinical.id('clinician'))).toEqual([]);
});

it('gives a session up whose learner the server has deleted, until it may have changed its mind', async () => {
  await lose('contact', clinical.id('mia'), { Deleted: 1 });
  expect(await repairPatientChains([sessionId()], undefined, undefined, now)).toBe(0);
  expect(isUnrepairable(sessionId())).toBe(true);

  onServer.delete(clinical.id('mia'));
  requests.length = 0;
  // One minute short of the 15 that a session waits, so it returns before any request.
  expect(await repairPatientChains([sessionId()], undefined, undefined, now + 14 * MINUTE_MS)).toBe(0);
  expect(requests).toEqual([]);
  // Now the server doesn't know the learner at all: that may be a matter of time.
  expect(await repairPatientChains([sessionId()], undefined, undefined, now + 15 * MINUTE_MS)).toBe(0);
  expect(requests).toContain('contact');
  // Each attempt clears the mark first, and it comes back only when the whole chain was answered.
  expect(isUnrepairable(sessionId())).toBe(false);
});

it('stops when a sync brings rows meanwhile, and tries again at once', async () => {
  await lose('contact', clinical.id('mia'));
  const answer = vi.mocked(apiClient.get).getMockImplementation();
  // Only the first request reports a landed pull, in the middle of the walk; later ones get the
  // usual answer.
  vi.mocked(apiClient.get).mockImplementationOnce(async (...request) => {
    noteLandedPull();
    return answer?.(...request) as never;
  });
  expect(await repairPatientChains([sessionId()], undefined, undefined, now)).toBe(0);
  expect(requests).toHaveLength(1);
  // The same `now` works only because an interrupted session isn't recorded as tried.
  expect(await repairPatientChains([sessionId()], undefined, undefined, now)).toBe(1);
});

it('removes a link that the server has removed, but not from a row that waits to be sent', async () => {
  const readLink = async () => {
    const [row] = await clinical.rows<{ link: string | null }>(
      'SELECT kvt_authorizationservice_id AS link FROM kvt_encounterassignment WHERE id = ?',
      sessionId(),
    );
    return row?.link;
  };
  // Breaks the chain, since a session that still joins its learner is never walked.
  await lose('contact', clinical.id('mia'), { Deleted: 1 });
  const [row] = await clinical.rows('SELECT * FROM kvt_encounterassignment WHERE id = ?', sessionId());
  onServer.set(sessionId(), { ...row, kvt_authorizationservice_id: null });
  await clinical.rows(
    "INSERT INTO __pending_changes (tableName, recordId, operation, createdAt) VALUES ('kvt_encounterassignment', ?, 'update', '')",
    sessionId(),
  );
  await repairPatientChains([sessionId()], undefined, undefined, now);
  // The server's null must not replace a row with a queued change.
  expect(await readLink()).not.toBeNull();
  await clinical.clearQueue();
  // The first attempt counted, so this one must come after the wait; now nothing is queued and the
  // server's null is taken over.
  await repairPatientChains([sessionId()], undefined, undefined, now + 60 * MINUTE_MS);
  expect(await readLink()).toBeNull();
});
