/*
 * Runs the practice server as a device meets it, over HTTP, and steers it from inside through its
 * controls. One server serves all the tests; before each one it is reset and a fresh device signs
 * in, so no test may count on what another left. Most tests send a request, then compare the
 * answer with the stored row or with the list of problems. That list shows requests the server
 * counts as mistakes of the application, so an empty one is part of what several tests expect.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { PracticeDevice } from './PracticeDevice';
import { type PracticeServer, startPracticeServer } from './startPracticeServer';
import { PULLED_TABLES } from './store/tables';

let server: PracticeServer;
let device: PracticeDevice;

beforeAll(async () => {
  server = await startPracticeServer({ port: 0 });
});
afterAll(() => server.stop());
beforeEach(async () => {
  // The reset comes before the sign-in, so that the device starts from the fresh state.
  server.control.reset();
  device = await PracticeDevice.signIn(server.url);
});

const json = (body: unknown, method = 'POST'): RequestInit => ({ method, body: JSON.stringify(body) });
const id = (name: string) => server.ids[name] ?? '';
/**
 * Reads the row inside the server, without the device, so a test can tell what was stored from
 * what was answered.
 */
const stored = (table: string, name: string) => server.control.row('north', table, id(name));

it('signs in, pulls every table, writes on both paths, meets a conflict and reads the change back', async () => {
  const tables = await device.pull();
  // The comparison covers the order as well, so the tables must arrive in the order of
  // PULLED_TABLES.
  expect([...tables.keys()]).toEqual(PULLED_TABLES);
  expect([...tables.values()].every((table) => table.isDone)).toBe(true);
  expect(tables.get('msemr_coverage')?.rows[0]).toMatchObject({ msemr_subscriberid: 'PRAC-001' });
  const key = await (await device.platform('/api/user/databaseKey')).json();
  // The answer about the key also names the user's contact, which has to be among the pulled rows.
  const me = tables.get('contact')?.rows.find((row) => row.id === key.userId);
  expect(me).toMatchObject({ emailaddress1: 'clinician@practice.example', version: expect.any(String) });
  expect(Buffer.from(key.databaseKey, 'base64')).toHaveLength(36);

  const target = tables.get('msemr_goal')?.rows.find((row) => row.id === id('mia-trials'));
  // Holds neither base nor row, so that the pushes below can reuse it with their own.
  const change = { t: 'msemr_goal', op: 'upsert', id: id('mia-trials') };
  const [pushed] = await device.push({
    ...change,
    base: target?.version,
    row: { msemr_name: 'Names colours' },
  });
  expect(pushed).toMatchObject({ ok: true, version: expect.any(String) });

  // Moves the row past the version that the push has just returned, so the next push with that
  // base is late.
  server.control.changeRow('north', 'msemr_goal', id('mia-trials'), { kvt_expectedtrials: 9 });
  const [late] = await device.push({ ...change, base: pushed?.version, row: { msemr_name: 'Too late' } });
  // The conflict brings the row as it stands: the name from the first push and the 9 from the
  // control. The late name was not applied.
  expect(late).toMatchObject({ conflict: true, row: { msemr_name: 'Names colours', kvt_expectedtrials: 9 } });

  const read = await device.records(
    `/tables/msemr_goal?$filter=id eq ${id('mia-count')}&__includeDeleted=true`,
  );
  // The tag is taken before the control changes the row, so by the first patch it is out of date.
  const before = (await read.json()).value[0]['@odata.etag'];
  server.control.changeRow('north', 'msemr_goal', id('mia-count'), { kvt_expectedtrials: 9 });
  const patch = async (tag: string) => {
    const request = { ...json({ msemr_name: 'Greets people' }, 'PATCH'), headers: { 'If-Match': tag } };
    const answer = await device.records(`/tables/msemr_goal/${id('mia-count')}`, request);
    return { status: answer.status, row: await answer.json() };
  };
  // The record service tells a conflict by status 412 together with the present row. The tag in
  // that row is the one the second patch succeeds with.
  const conflict = await patch(before);
  expect(conflict).toMatchObject({
    status: 412,
    row: { msemr_name: 'Greets others', kvt_expectedtrials: 9 },
  });
  expect(await patch(conflict.row['@odata.etag'])).toMatchObject({ status: 200 });

  // Taken after both renames, and the pull is still expected to bring them, so a change made just
  // before the given time must not be missed.
  const since = encodeURIComponent(new Date().toISOString());
  const again = await device.pull(
    `monthsOfData=6&includeDeleted=true&modifiedSince=${since}&tables=msemr_goal`,
  );
  const names = again.get('msemr_goal')?.rows.map((row) => row.msemr_name);
  // Sorted first, since the order of the rows isn't what is tested.
  expect(names?.toSorted()).toEqual(['Greets people', 'Names colours']);
  // Neither conflict counts as a problem: the device used the latest version it had been given.
  expect(server.control.problems()).toEqual([]);
});

describe('writing', () => {
  // Every call makes a new id, so two calls give two different observations of the same session.
  const observation = (session: string) => ({
    t: 'msemr_observation',
    op: 'upsert',
    id: crypto.randomUUID(),
    base: null,
    row: { kvt_encounterservice_id: id(session), msemr_status: 935000002 },
  });

  it('refuses changes of a submitted session, on both paths', async () => {
    const [refused] = await device.push(observation('session-submitted'));
    expect(refused).toMatchObject({ refused: 'submitted_session' });
    const { id: rowId, row } = observation('session-submitted');
    // The same refusal has another shape here: a 412 whose message lies in a nested error, where
    // the push answers with one word.
    const answer = await device.records('/tables/msemr_observation', json({ id: rowId, ...row }));
    expect([answer.status, await answer.json()]).toMatchObject([
      412,
      { error: { innererror: { message: 'Submitted Session' } } },
    ]);
  });

  it('names a missing parent, and reports it with every other request that should not have come', async () => {
    const nowhere = crypto.randomUUID();
    // Replaces the whole row, leaving two mistakes: a target that doesn't exist and a column that
    // the table lacks.
    const orphan = { ...observation('session-ready'), row: { kvt_target_id: nowhere, no_such_column: 1 } };
    expect(await device.push(orphan)).toMatchObject([{ missing: { t: 'msemr_goal', id: nowhere } }]);
    const kinds = server.control.problems().map((problem) => problem.kind);
    // The answer to the push names just the missing parent, while the unknown column shows only
    // here, listed ahead of the reference.
    expect(kinds).toEqual(['column', 'reference']);
  });

  it('lists a change from a version older than the one this device was given', async () => {
    const change = { t: 'msemr_goal', op: 'upsert', id: id('mia-count'), row: { msemr_name: 'One' } };
    const base = stored('msemr_goal', 'mia-count')?.version;
    await device.push({ ...change, base });
    // The first push gave the device a newer version, so sending the old base again is a mistake
    // of the device. It is therefore listed as a problem besides being answered as a conflict.
    expect(await device.push({ ...change, base })).toMatchObject([{ conflict: true }]);
    expect(server.control.problems()).toMatchObject([{ kind: 'version' }]);
  });

  it('creates, deletes and brings back a row without going round between POST and PATCH', async () => {
    const rowId = crypto.randomUUID();
    const path = `/tables/msemr_careteam/${rowId}`;
    const create = () => device.records('/tables/msemr_careteam', json({ id: rowId }));
    const update = () =>
      device.records(path, { ...json({}, 'PATCH'), headers: { 'If-Match': 'W/"JzAwMDAwMDAwJw=="' } });
    const remove = () => device.records(path, { method: 'DELETE' });
    const statuses = [];
    // Each request works on what the one before left, so the order matters. An update finds
    // nothing (404), a create makes the row (201) and a second one collides (409). Deleting twice
    // gives 204 both times, and after that an update answers 404 and a create brings the row back
    // with 201. An application that switches between POST and PATCH on 404 and 409 thus comes to
    // an end.
    for (const request of [update, create, create, update, remove, remove, update, create]) {
      statuses.push((await request()).status);
    }
    expect(statuses).toEqual([404, 201, 409, 200, 204, 204, 404, 201]);
  });
});

describe('sessions', () => {
  const assignment = (values: object) => ({
    t: 'kvt_encounterassignment',
    op: 'upsert',
    id: id('session-today-1300'),
    base: null,
    row: values,
  });
  // The verdict comes some time after the push is answered, so this polls until the status has
  // left 862590002 and then gives the whole row.
  const settled = async (name: string) => {
    await expect
      .poll(() => stored('kvt_encounterassignment', name)?.kvt_validationstatus)
      .not.toBe(862590002);
    return stored('kvt_encounterassignment', name);
  };

  it('passes an ended session, and declines one that overlaps another', async () => {
    const pending = { statuscode: 'ReadytoSubmit', kvt_validationstatus: 'Pending' };
    await device.push(assignment(pending));
    expect(await settled('session-today-1300')).toMatchObject({ kvt_validationstatus: 862590000 });

    const other = stored('kvt_encounterassignment', 'session-today-1500');
    // Sends the same session once more, now with the start and end of the 15:00 session, so the
    // two cover the same time and the new verdict has to be a refusal.
    await device.push(
      assignment({
        ...pending,
        kvt_periodstart: other?.kvt_periodstart,
        kvt_periodend: other?.kvt_periodend,
      }),
    );
    expect(await settled('session-today-1300')).toMatchObject({
      kvt_validationstatus: 862590001,
      kvt_form_reasondenied: 'Overlaps another session.',
    });
  });

  it('takes a submit through the record service, and the same submit once more from the queue', async () => {
    // The status and time that both paths send. The record service gets the time in another
    // notation, and the queue gets one a second later.
    const submit = { statuscode: 862590008, kvt_submittedon: '2025-05-03T16:00:00.000Z' };
    const session = id('session-ready');
    const sendSubmit = () =>
      device.records(
        '/api/record/update',
        json({
          EntityLogicalName: 'kvt_encounterassignment',
          Records: [
            {
              Item1: session,
              Item2: {
                ...submit,
                kvt_submittedon: '2025-05-03 16:00:00',
                'kvt_Encounter@odata.bind': `/msemr_encounters(${id('session-ready-encounter')})`,
              },
            },
          ],
        }),
      );
    // The answer maps each record's id to its new version, which the queue's push below uses as
    // its base.
    const versions = await (await sendSubmit()).json();
    const answer = await device.records(
      '/api/record/get',
      json({
        EntityLogicalName: 'kvt_encounterassignment',
        EntityIds: [session, crypto.randomUUID()],
        FieldsToGet: ['kvt_encounter', 'kvt_submittedon', 'statuscode'],
      }),
    );
    // The random id that was asked for is left out of the answer, without an error. The bound
    // encounter comes back as a plain id, and the time is written with T and Z.
    expect(await answer.json()).toEqual({
      [session]: {
        kvt_encounter: id('session-ready-encounter'),
        kvt_submittedon: '2025-05-03T16:00:00Z',
        statuscode: 862590008,
        version: versions[session],
      },
    });
    // Observations of a submitted session are refused, but the submit itself may arrive twice. It
    // must be taken even though its time differs by a second.
    const change = { t: 'kvt_encounterassignment', op: 'upsert', id: session, base: versions[session] };
    expect(
      await device.push({ ...change, row: { ...submit, kvt_submittedon: '2025-05-03T16:00:01Z' } }),
    ).toMatchObject([{ ok: true }]);
    const waiting = await (
      await (
        await PracticeDevice.signIn(server.url, 'supervisor@practice.example')
      ).platform('/api/v1/pull/supervisor-signatures')
    ).json();
    // The submit has put the session on the supervisor's list, with its note at version 1.
    expect(waiting.items).toContainEqual(
      expect.objectContaining({ encounterServiceId: session, noteVersion: '1' }),
    );
    const starts = waiting.items.map(({ sessionStart }: { sessionStart: string }) =>
      Date.parse(sessionStart),
    );
    // The list must already be in this order, the newest start first.
    expect(starts).toEqual(starts.toSorted((one: number, other: number) => other - one));
  });

  it('does not take the submit of a session that has not passed', async () => {
    const submit = { ...assignment({ statuscode: 862590008 }), id: id('session-declined') };
    // The push is answered with ok although the submit isn't carried out: the stored row shows
    // 862590007 and not the 862590008 that was sent. The device can learn this only from the row.
    expect(await device.push(submit)).toMatchObject([{ ok: true }]);
    expect(stored('kvt_encounterassignment', 'session-declined')).toMatchObject({ statuscode: 862590007 });
    // With this behaviour the same submit gets an error in the answer.
    server.control.setBehaviour({ unvalidatedSubmit: 'refuse' });
    expect(await device.push(submit)).toMatchObject([{ error: expect.any(String) }]);
  });

  it('generates the sessions of a series, and finds what they overlap', async () => {
    // The Swedish locale writes a date as year, month and day, such as 2025-05-03, so the last two
    // characters give the day of the month, here 3.
    const day = new Date(Date.now() + 20 * 86_400_000).toLocaleDateString('sv');
    // The series starts and ends on the same day, which leaves one occurrence. It runs from 23:00
    // to 01:00, so it also covers a session that passes midnight.
    const recurrence = {
      pattern: 'monthly',
      startDate: day,
      endDate: day,
      monthlyDay: Number(day.slice(-2)),
      monthlyStartTime: '23:00',
      monthlyEndTime: '01:00',
    };
    const request = {
      patientId: id('mia'),
      practitionerId: id('clinician'),
      assignmentId: id('mia-activity-direct'),
      authorizationServiceId: id('mia-authorized-direct'),
      locationId: id('mia-home'),
      recurrence,
    };
    // With a body it posts, without one it gets, and it gives the parsed answer without looking at
    // the status.
    const send = (path: string, body?: object) =>
      fetch(server.url + path, {
        method: body ? 'POST' : 'GET',
        headers: { Authorization: `Bearer ${device.tokens.access_token}` },
        body: body && JSON.stringify(body),
      }).then((answer) => answer.json());
    // Checking creates nothing: there is one occurrence and no conflict yet.
    expect(await send('/api/v1/sessions/series-checks', request)).toMatchObject({
      occurrenceCount: 1,
      conflicts: [],
    });
    const { seriesIds } = await send('/api/v1/sessions', request);
    const list = () => send(`/api/v1/encounters/patient/${id('mia')}/recurring`);
    expect(await list()).toMatchObject([{ id: seriesIds[0], generationState: 'generating' }]);
    // Finishes the generation at once, so the test needn't wait for it. Until then the series
    // stands as generating.
    server.control.settleSeries();
    expect(await list()).toMatchObject([{ generationState: 'complete', upcomingSessions: 1 }]);
    // The same request now collides with the session it led to, for the patient and the provider
    // alike.
    expect(await send('/api/v1/sessions/series-checks', request)).toMatchObject({
      conflicts: [{ patientBusy: true, providerBusy: true, date: day, startTime: '23:00' }],
    });
    expect(server.control.problems()).toEqual([]);
  });
});

describe('troubles on demand', () => {
  const rename = (name: string) => ({
    t: 'msemr_goal',
    op: 'upsert',
    id: id('mia-count'),
    base: null,
    row: { msemr_name: name },
  });

  it('closes the connection before or after a change is applied', async () => {
    const name = () => stored('msemr_goal', 'mia-count')?.msemr_name;
    // The device sees the same failure both times. Dropped before, the name stays as it was;
    // dropped after, the change is stored though the device never hears of it.
    for (const [drop, expected] of [
      ['before', 'Greets others'],
      ['after', 'Lost'],
    ] as const) {
      // With times set to 1 the rule is used up by one request, so the next round meets just its
      // own rule.
      server.control.addRule({ match: { table: 'msemr_goal' }, times: 1, do: { drop } });
      await expect(device.push(rename('Lost'))).rejects.toThrow('fetch failed');
      expect(name()).toBe(expected);
    }
  });

  it('replaces one line of a push and leaves the others', async () => {
    // The rule matches by row id, so of the two lines in one push it replaces the answer to the
    // first and leaves the second alone.
    server.control.addRule({ match: { id: id('mia-count') }, do: { result: { refused: 'not_permitted' } } });
    const answers = await device.push(rename('Refused'), { ...rename('Taken'), id: id('mia-trials') });
    expect(answers).toMatchObject([{ refused: 'not_permitted' }, { ok: true }]);
  });

  it('lets another device change the row first', async () => {
    server.control.scenario('conflict', {
      table: 'msemr_goal',
      id: id('mia-count'),
      change: { msemr_name: 'By somebody else' },
    });
    // The base is the present version when it is read here, so the conflict can come only from the
    // change that the scenario puts in ahead of the push.
    const change = { ...rename('Mine'), base: stored('msemr_goal', 'mia-count')?.version };
    expect(await device.push(change)).toMatchObject([
      { conflict: true, row: { msemr_name: 'By somebody else' } },
    ]);
  });

  it('breaks a pull off, and fails single tables of another', async () => {
    server.control.addRule({ match: { path: '/api/v1/pull' }, times: 1, do: { cutAfterLines: 3 } });
    // A pull that ends after three lines must fail as a whole, and not pass for a complete one.
    await expect(device.pull()).rejects.toThrow();
    server.control.addRule({ match: { path: '/api/v1/pull' }, do: { pullError: 'contact' } });
    // An error in one table leaves the others whole: contact carries the error, and account still
    // arrives to its end.
    const tables = await device.pull('tables=contact,account');
    expect([tables.get('contact')?.error, tables.get('account')?.isDone]).toEqual([expect.any(String), true]);
  });

  it('expires access tokens, which a refresh replaces until that is refused too', async () => {
    // Ends the access tokens without ending the sign-in, so the refresh right after it still
    // succeeds.
    server.control.setTokens({ expireAccess: true });
    expect((await device.platform('/api/user/databaseKey')).status).toBe(401);
    const { access_token } = await device.refresh();
    const headers = { Authorization: `Bearer ${access_token}` };
    expect((await device.platform('/api/user/databaseKey', { headers })).status).toBe(200);
    server.control.setTokens({ refuseRefresh: 'invalid_grant' });
    await expect(device.refresh()).rejects.toThrow('invalid_grant');
  });

  it('hands a job to the device that holds the account, until it is done', async () => {
    const { jobId } = server.control.addJob({
      kind: 'upload-db',
      accountKey: 'north~ada',
      payloadJson: '{"blobName":"copy"}',
    });
    const headers = { 'X-Device-Instance-Id': 'device', 'X-Device-Env-Key': 'north' };
    const lease = async () => {
      // The account and its address are joined by a bar and must be encoded, because the value
      // stands in a query.
      const known = encodeURIComponent('north~ada|https://north.practice.example');
      const answer = await device.platform(`/api/v1/device-jobs?knownAccounts=${known}`, { headers });
      return (await answer.json()).value;
    };
    expect(await lease()).toMatchObject([{ jobId, kind: 'upload-db' }]);
    const path = `/api/v1/device-jobs/${jobId}`;
    const upload = await (
      await device.platform(`${path}/database/upload-url`, { method: 'POST', headers })
    ).json();
    // The address already has a query, so the parameters are added with an ampersand. The block is
    // sent first, and the block list after it names the same block id and puts the blob together.
    await fetch(`${upload.url}&comp=block&blockid=MQ==`, { method: 'PUT', body: 'data' });
    const blockList = '<?xml version="1.0"?><BlockList><Latest>MQ==</Latest></BlockList>';
    expect((await fetch(`${upload.url}&comp=blocklist`, { method: 'PUT', body: blockList })).status).toBe(
      201,
    );
    // The name comes from the blobName in the job's payload, and the size is the four bytes of
    // "data".
    expect(server.control.blobs()).toMatchObject([{ name: 'databases/copy', size: 4 }]);
    await device.platform(`${path}/result`, { ...json({ succeeded: true }), headers });
    // Once its result is in, the job is no longer handed out.
    expect(await lease()).toEqual([]);
    expect(server.control.problems()).toEqual([]);
  });
});

describe('notes', () => {
  it('records one co-signature for each version of a note, and none by its provider', async () => {
    const supervisor = await PracticeDevice.signIn(server.url, 'supervisor@practice.example');
    const sign = async (by: PracticeDevice, signatureId: string) => {
      const record = {
        id: signatureId,
        name: 'Supervising BCBA Live Signature',
        regardingObjectId: id('session-submitted'),
        actorId: id('supervisor'),
        actionTypeId: id('Attestation-Action-Signed'),
        methodId: id('Attestation-Method-HandDrawn'),
        occurredOn: new Date().toISOString(),
        recordVersion: '1',
      };
      const answer = await by.platform('/api/v1/pull/attestations', json(record));
      // A recorded signature answers with a status and a refusal with a code, so one of the two is
      // compared.
      const { status, code } = await answer.json();
      return [answer.status, status ?? code];
    };
    const first = crypto.randomUUID();
    // The device belongs to the session's own provider. The refusal stores nothing, so the
    // supervisor can use the same id next.
    expect(await sign(device, first)).toEqual([403, 'self_supervision_refused']);
    expect(await sign(supervisor, first)).toEqual([201, 'recorded']);
    // The same id again counts as a repeat and gets 200. A new id on the same version is a second
    // co-signature and gets 409.
    expect(await sign(supervisor, first)).toEqual([200, 'already_recorded']);
    expect(await sign(supervisor, crypto.randomUUID())).toEqual([409, 'already_cosigned']);
  });

  it('keeps one care-team note for a request that arrives twice', async () => {
    const path = `/api/v1/pull/patients/${id('mia')}/care-team-notes`;
    // Both requests send this one body, so they share the requestId by which the server can tell
    // the second from a new note.
    const note = json({ requestId: crypto.randomUUID(), title: 'Before', noteText: 'Offer a choice.' });
    const [first, second] = [await device.platform(path, note), await device.platform(path, note)];
    const saved = await first.json();
    expect(await second.json()).toEqual(saved);
    const tables = await device.pull('tables=annotation,kvt_careteamnote');
    // The note appears in two tables under one id, and once in each.
    for (const { rows } of tables.values()) expect(rows.filter((row) => row.id === saved.id)).toHaveLength(1);
  });
});

it('lays the sessions out around the present day, or the day that it is moved to', () => {
  const dayOf = (name: string) =>
    new Date(String(stored('kvt_encounterassignment', name)?.kvt_periodstart)).getDate();
  // setDate carries over the end of a month: the day after the 31st comes out as 1, not 32.
  const dayIn = (days: number) => {
    const date = new Date();
    date.setDate(date.getDate() + days);
    return date.getDate();
  };
  expect([dayOf('session-today-1300'), dayOf('session-tomorrow')]).toEqual([dayIn(0), dayIn(1)]);
  // Moves the day around which the sessions lie and the time of the stamps by the same three days.
  // The sessions named today and tomorrow then fall on days 3 and 4 from the real date.
  server.control.setClock({ todayOffsetDays: 3, stampOffsetMs: 3 * 86_400_000 });
  expect([dayOf('session-today-1300'), dayOf('session-tomorrow')]).toEqual([dayIn(3), dayIn(4)]);
});

it('makes a caseload that is large enough to measure speed', async () => {
  // Replaces the usual data of this one test; the reset before the next test doesn't ask for a
  // size.
  server.control.reset({ size: 'large' });
  const answer = await device.records('/api/synccount?fromDate=2000-01-01');
  const { Tables: counts } = await answer.json();
  expect(counts.kvt_encounterassignment).toBeGreaterThan(3_000);
  // Observations and their components are added together, since the speed of a pull depends on the
  // number of rows.
  expect(counts.msemr_observation + counts.msemr_observationcomponent).toBeGreaterThan(300_000);
});

it('answers errors with the headers that a page of another origin needs', async () => {
  // Sent without a token to provoke a 401. Without the allowed origin on it, a browser would hide
  // even the status from the page.
  const answer = await fetch(`${server.url}/api/v1/pull`, { headers: { Origin: 'app://bundle' } });
  expect([answer.status, answer.headers.get('Access-Control-Allow-Origin')]).toEqual([401, 'app://bundle']);
});
