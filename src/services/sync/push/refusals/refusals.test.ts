/*
 * Runs whole pushes against a test server that refuses changes, then checks what is left on the
 * device: the queue, the local rows, the notices shown and the stored flag for dropped data. The
 * open helper must run before each test, since it fills the window and the list of notices that
 * the other helpers and the tests share. Tests alter the server's rows as another device would, or
 * add rules that make it refuse, fail or hold a request. Most groups run once for each push path;
 * the one on missing permission uses the platform path alone.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  openPushWindow,
  PUSH_PATHS,
  type PushPath,
  type PushWindow,
} from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const DROPPED_NOTICE = 'dropped_clinical_data_notice_v1';
/**
 * An exclusion event as it stands in the text of an observation: kind, reason, person and time on
 * one line.
 */
const TRAIL = '[Excluded from analysis] Learner was ill — Ana Reyes on 2030-01-01T10:00:00.000Z';

/**
 * One server serves the whole file, while the window is opened anew for each test and closed after
 * it.
 */
const server = await serveTests();
let window: PushWindow;
let notices: string[];

afterEach(() => window.close());

async function open(path: PushPath): Promise<void> {
  window = await openPushWindow(server, path);
  // A new list for each test, filled from here on, so that exact comparisons see no notice of the
  // test before.
  notices = [];
  const { subscribeSyncNotices } = await import('../../status/syncNotices');
  subscribeSyncNotices((text) => notices.push(text));
}

/**
 * The flag is stored per account, so its key ends in the account's key.
 */
const droppedNotice = () => window.preferencesStorage.getString(`${DROPPED_NOTICE}_${window.accountKey}`);
/**
 * True only for the value 'true', which data of a submitted session leaves. Other refusals store
 * 'refused', for which this is false too; tests of those read droppedNotice itself.
 */
const hasDroppedNotice = () => droppedNotice() === 'true';

/** An observation of a target, with its trials, of a session that is ready to submit. */
async function recordedObservation(): Promise<{ id: string; trial: string }> {
  // The inner join picks an observation that has at least one component, so the tests get a parent
  // and a child that belong together.
  const [row] = await window.rows<{ id: string; trial: string }>(
    `SELECT o.id, c.id AS trial FROM msemr_observation o
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.kvt_encounterservice_id = ? LIMIT 1`,
    window.id('session-ready'),
  );
  return row ?? { id: '', trial: '' };
}

async function removeTarget(id: string): Promise<void> {
  const { connectQueries } = await import('../../../../queries/queryParts');
  // The deletion would otherwise start a push by itself. With an empty function in its place the
  // changes just queue up, and the test decides when they are sent.
  connectQueries({
    pushAfterMutation: () => undefined,
    signedInUserId: () => null,
  } as unknown as Parameters<typeof connectQueries>[0]);
  const { deleteTarget } = await import('../../../../queries/targets/targets');
  await deleteTarget(id);
}

/** What open screens read, each time they are told to, of a push that follows a change. */
async function shownAfterPush(table: string, id: string, column: string): Promise<unknown[]> {
  const { syncService } = await import('../../syncService');
  const { onSyncLanded } = await import('../../onSyncLanded');
  const shown: unknown[] = [];
  // Reads the row at the moment of each signal, so the list shows both how often screens were told
  // and what they could see then. A signal sent before the local write would add the old value.
  const end = onSyncLanded(async () => shown.push((await window.local(table, id))?.[column]));
  syncService.pushAfterMutation();
  await syncService.waitForPushSettled();
  // The result isn't used. The extra read gives one that the listener has just begun time to add
  // its value before the list is returned.
  await window.local(table, id);
  end();
  return shown;
}

/** The next change of the table is refused: the server says that the record doesn't exist. */
function answerMissing(path: PushPath, table: string, t: string, id: string): void {
  // The platform path names the missing row in a result of its own. The other path has only an
  // error text, with the message as JSON inside it, from which the app has to read table and id.
  const message = `Entity '${t}' With Id = ${id} Does Not Exist`;
  const details = `Details ${JSON.stringify({ error: { code: '0x80040217', message } })}`;
  // The rule applies once, so a later push of the same change meets the server's normal answer.
  server.control.addRule({
    match: { table, op: 'upsert' },
    times: 1,
    do:
      path === 'platform'
        ? { result: { missing: { t, id } } }
        : { status: 400, body: { error: { innererror: { message: details } } } },
  });
}

describe.each(PUSH_PATHS)('a session that was submitted elsewhere, through the %s', (path) => {
  beforeEach(() => open(path));

  // Touches the server's row only. The device learns of it through the refusal, as these tests
  // don't pull in between.
  const submitElsewhere = () =>
    window.changeElsewhere('kvt_encounterassignment', window.id('session-ready'), { statuscode: 862590008 });

  const receipts = () => window.rows('SELECT observationId, userId FROM __bt_comment_device_receipts');

  it('takes new data back, with all that hangs off them, and tells the user', async () => {
    const recorded = await recordedObservation();
    const id = await window.clone('msemr_observation', recorded.id);
    // The copied trial refers to the copied observation, not to the recorded one, so it depends on
    // an insert that the server is about to refuse.
    await window.clone('msemr_observationcomponent', recorded.trial, { msemr_observation_id: id });
    submitElsewhere();
    // Changes that were taken back count as pushed: both are settled and nothing is parked for
    // another try.
    expect(await window.push()).toEqual({ total: 2, pushed: 2, parked: 0 });
    expect(await window.queued()).toEqual([]);
    expect(hasDroppedNotice()).toBe(true);
    expect(notices).toEqual([expect.stringContaining('the session had already been submitted')]);
    // No pull has run, so the status can only come from the handling of the refusal.
    const session = await window.local('kvt_encounterassignment', window.id('session-ready'));
    expect(session?.statuscode).toBe('Submitted');
  });

  it('shows it as submitted on open screens as soon as it takes no more new data', async () => {
    await window.clone('msemr_observation', (await recordedObservation()).id);
    submitElsewhere();
    const session = window.id('session-ready');
    // A single entry means that screens were told once, and that the status was already stored by
    // then.
    expect(await shownAfterPush('kvt_encounterassignment', session, 'statuscode')).toEqual(['Submitted']);
  });

  it('puts the server values in the place of a refused change', async () => {
    const { id } = await recordedObservation();
    const before = await window.local('msemr_observation', id);
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 99 });
    submitElsewhere();
    // The app may end as soon as the change has left the queue.
    const values: unknown[] = [];
    const { removePendingChange } = window.databaseService;
    // Looks at the row right after each removal from the queue. If the server's values were
    // written later than that, 99 would turn up in the list.
    vi.spyOn(window.databaseService, 'removePendingChange').mockImplementation(async (...change) => {
      await removePendingChange(...change);
      values.push((await window.local('msemr_observation', id))?.kvtemr_valueinteger);
    });
    await window.push();
    // Sets make the number of removals irrelevant: what counts is that the old value is the only
    // one ever seen.
    expect(new Set(values)).toEqual(new Set([before?.kvtemr_valueinteger]));
    expect(await window.queued()).toEqual([]);
    expect((await window.local('msemr_observation', id))?.kvtemr_valueinteger).toBe(
      before?.kvtemr_valueinteger,
    );
    expect(hasDroppedNotice()).toBe(true);
  });

  it.each([
    ['times', 'kvt_encounterassignment', 'kvt_duration', 'kvt_form_reasondenied', false],
    ['data', 'msemr_observation', 'kvtemr_valueinteger', 'msemr_comment', true],
  ])(
    'takes %s back that were being merged when it was submitted',
    async (_, table, column, other, isTold) => {
      // Each case edits one column here and another one elsewhere, so that the push has to merge.
      // The last value says whether the flag for dropped data is expected: for session data yes,
      // for the session's own times no.
      const id =
        table === 'msemr_observation' ? (await recordedObservation()).id : window.id('session-ready');
      const before = await window.local(table, id);
      await window.databaseService.updateRecord(table, id, { [column]: 99 });
      window.changeElsewhere(table, id, { [other]: 'Theirs' });
      // Bound before the spy takes its place, so that the replacement can still call the real
      // method.
      const getConflictBase = window.databaseService.getConflictBase.bind(window.databaseService);
      // The merge asks for its base after the first conflict and before it sends the merged row.
      // Submitting right here makes the refusal hit the merged row instead of the original change.
      vi.spyOn(window.databaseService, 'getConflictBase').mockImplementationOnce((...row) => {
        submitElsewhere();
        return getConflictBase(...row);
      });
      await window.push();
      expect(await window.queued()).toEqual([]);
      // The column changed here is back at its old value, while the other one holds what was
      // written elsewhere.
      expect(await window.local(table, id)).toMatchObject({ [column]: before?.[column], [other]: 'Theirs' });
      const session = await window.local('kvt_encounterassignment', window.id('session-ready'));
      expect([session?.statuscode, hasDroppedNotice()]).toEqual(['Submitted', isTold]);
    },
  );

  it('tells whoever has corrected its times that they were not saved, and nobody else', async () => {
    const id = window.id('session-ready');
    const save = (fields: object) =>
      window.databaseService.updateRecord('kvt_encounterassignment', id, { ...fields });
    const before = await window.local('kvt_encounterassignment', id);
    submitElsewhere();
    // The start is saved with the value it already had, so no time is lost and the refusal of the
    // reason alone gives no notice.
    await save({ kvt_periodstart: before?.kvt_periodstart, kvt_cancellationreason: 'Holiday' });
    await window.push();
    expect(notices).toEqual([]);
    // Now the end really differs from the server's, which is the case that calls for a notice.
    await save({ kvt_periodend: '2030-01-01T10:00:00Z' });
    await window.push();
    expect((await window.local('kvt_encounterassignment', id))?.kvt_periodend).toBe(before?.kvt_periodend);
    // Matches any weekday, so the test doesn't depend on the date of the session.
    expect(notices).toEqual([
      expect.stringMatching(/^The times that this device had for the session of \w+day/),
    ]);
  });

  it('keeps a refused change until the server can tell what it holds', async () => {
    const { id } = await recordedObservation();
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 99 });
    submitElsewhere();
    // The change itself is refused, but the read of the server's copy fails with 500, which leaves
    // open what the server holds. The tiny Retry-After keeps repeated reads from slowing the test.
    const rule = server.control.addRule({
      match: { table: 'msemr_observation', op: 'read' },
      do: { status: 500, headers: { 'Retry-After': '0.001' } },
    });
    await window.push();
    // Nothing may be dropped or announced yet: the change stays queued and the row keeps 99.
    expect([await window.queued(), hasDroppedNotice()]).toEqual([['update msemr_observation 0'], false]);
    expect((await window.local('msemr_observation', id))?.kvtemr_valueinteger).toBe(99);

    server.control.removeRule(rule);
    await window.push();
    expect([await window.queued(), hasDroppedNotice()]).toEqual([[], true]);
  });

  it('keeps the row of a refused change when the user may no longer read it', async () => {
    const { id } = await recordedObservation();
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 99 });
    submitElsewhere();
    // The two paths report an unreadable row differently: one with a 404, the other with a
    // successful but empty list.
    const absent = path === 'platform' ? { status: 404, body: {} } : { status: 200, body: { value: [] } };
    server.control.addRule({ match: { table: 'msemr_observation', op: 'read' }, do: absent });
    await window.push();
    expect([await window.queued(), hasDroppedNotice()]).toEqual([[], true]);
    // The change is given up, but the row stays: that it can't be read is no proof that it was
    // deleted.
    expect(await window.local('msemr_observation', id)).toMatchObject({ id });
  });

  it('doesn’t tell the next person at this computer of it', async () => {
    const { id } = await recordedObservation();
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 99 });
    submitElsewhere();
    const rule = server.control.addRule({
      match: { table: 'msemr_observation', op: 'read' },
      do: { hold: true },
    });
    const before = server.control.requests().length;
    const push = window.push();
    // More than one request means that the push has got past its first one, and the read of the
    // server's copy is being held. The account changes at that point, in the middle of settling
    // the refusal.
    await vi.waitFor(() => expect(server.control.requests(before).length).toBeGreaterThan(1));
    await window.databaseService.close();
    const { getEnvironmentName, setActiveAccount } = await import(
      '../../../../ground/environment/environments'
    );
    setActiveAccount(getEnvironmentName(), 'next@practice.example');
    server.control.removeRule(rule);
    // Once the read is released, the push has to fail instead of going on under the other account;
    // the flag of that account stays unset.
    await expect(push).rejects.toThrow();
    expect(window.preferencesStorage.getString(`${DROPPED_NOTICE}_next@practice.example`)).toBeUndefined();
  });

  it('keeps a refused delete until the row can come back', async () => {
    const { trial } = await recordedObservation();
    await window.delete('msemr_observationcomponent', trial);
    submitElsewhere();
    const rule = server.control.addRule({
      match: { table: 'msemr_observationcomponent', op: 'read' },
      do: { status: 500, headers: { 'Retry-After': '0.001' } },
    });
    await window.push();
    // The row is already gone here, so giving up the delete without a copy to restore would lose
    // it on this device.
    expect(await window.queued()).toEqual(['delete msemr_observationcomponent 0']);

    server.control.removeRule(rule);
    await window.push();
    expect([await window.queued(), hasDroppedNotice()]).toEqual([[], true]);
    expect(await window.local('msemr_observationcomponent', trial)).toMatchObject({ id: trial });
  });

  it('says nothing of the data of a target that is removed', async () => {
    submitElsewhere();
    await removeTarget(window.id('mia-steps'));
    const tables = (await window.databaseService.getPendingChanges()).map(({ tableName }) => tableName);
    // Makes sure that the removal did queue clinical data. Without this check the silence below
    // would prove nothing.
    expect(tables).toEqual(expect.arrayContaining(['msemr_observation', 'kvt_goaltargetobservation']));
    await window.push();
    expect([await window.queued(), hasDroppedNotice(), notices]).toEqual([[], false, []]);
  });

  it('says nothing when the server has the change already', async () => {
    const { id } = await recordedObservation();
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 99 });
    // Both sides hold 99, so no sent column differs from the server's copy. The refused change
    // counts as held and there is no loss to report.
    window.changeElsewhere('msemr_observation', id, { kvtemr_valueinteger: 99 });
    submitElsewhere();
    await window.push();
    expect([await window.queued(), hasDroppedNotice(), notices]).toEqual([[], false, []]);
  });

  it('says nothing of a comment that was only read here, and keeps by whom', async () => {
    const { id } = await recordedObservation();
    const write = (text: string) =>
      window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valuetext: text });
    await write('Tired');
    await window.push();
    // The text differs from the server's only by the mark of who has read it. That is no lost
    // data, but the reader's name must survive when the server's text comes back.
    await write('Tired\n[seen-by:ana]');
    submitElsewhere();
    await window.push();
    // A second push shows that settling the refusal leaves nothing behind that would be queued or
    // announced later.
    await window.push();
    expect([await window.queued(), hasDroppedNotice(), notices]).toEqual([[], false, []]);
    expect(await receipts()).toEqual([{ observationId: id, userId: 'ana' }]);
  });

  it('tells which exclusion was undone, in place of lost data, and keeps who has read the note', async () => {
    const { id } = await recordedObservation();
    const text = `[seen-by:ana]\n${TRAIL}`;
    // Status and text both differ from the server's copy, yet only through the exclusion: without
    // its events and marks the text is the same on both sides. That makes the comparison report an
    // undone exclusion.
    await window.databaseService.updateRecord('msemr_observation', id, {
      msemr_status: 'entered-in-error',
      kvtemr_valuetext: text,
    });
    submitElsewhere();
    await window.push();
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect((await window.local('msemr_observation', id))?.msemr_status).toBe('final');
    expect(notices).toEqual([expect.stringContaining('the exclusion of a data point')]);
    // The specific notice replaces the general one, so the flag for dropped data must stay unset.
    expect(hasDroppedNotice()).toBe(false);
    expect(await receipts()).toEqual([{ observationId: id, userId: 'ana' }]);
  });
});

describe('a change that the user may not make', () => {
  beforeEach(async () => {
    await open('platform');
    // Has no limit on how often it applies, so each push of a goal is refused until the test
    // removes the rule.
    server.control.addRule({
      match: { path: '/api/v1/push', table: 'msemr_goal' },
      do: { result: { refused: 'not_permitted' } },
    });
  });

  it('goes back to the server copy, with one notice for many', async () => {
    for (const name of ['mia-count', 'mia-trials']) {
      await window.databaseService.updateRecord('msemr_goal', window.id(name), { msemr_name: 'Mine' });
    }
    await window.push();
    expect(await window.queued()).toEqual([]);
    const goal = await window.local('msemr_goal', window.id('mia-count'));
    expect(goal?.msemr_name).toBe(window.remote('msemr_goal', window.id('mia-count'))?.msemr_name);
    // Two goals were refused in one push, and the list has exactly one entry.
    expect(notices).toEqual([expect.stringContaining('you no longer have permission')]);
  });

  it('shows the server copy on open screens as soon as it is refused', async () => {
    const id = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', id, { msemr_name: 'Mine' });
    const shown = await shownAfterPush('msemr_goal', id, 'msemr_name');
    expect(shown).toEqual([window.remote('msemr_goal', id)?.msemr_name]);
  });

  it('goes with a row that was deleted elsewhere', async () => {
    const id = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', id, { msemr_name: 'Mine' });
    // A null in place of fields deletes the row on the server.
    window.changeElsewhere('msemr_goal', id, null);
    await window.push();
    expect([await window.queued(), await window.local('msemr_goal', id)]).toEqual([[], null]);
  });

  it('stays queued, and its target here, when the user may no longer read that', async () => {
    const id = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', id, { msemr_name: 'Mine' });
    server.control.addRule({ match: { table: 'msemr_goal', op: 'read' }, do: { status: 404, body: {} } });
    await window.push();
    // Unlike an observation of a submitted session, a goal that can't be read keeps its change and
    // its local value: there is no server copy to go back to.
    expect(await window.queued()).toEqual(['update msemr_goal 1']);
    expect(await window.local('msemr_goal', id)).toMatchObject({ msemr_name: 'Mine' });
  });

  it('brings back what was deleted together with a goal', async () => {
    const goal = window.id('mia-count');
    const level = crypto.randomUUID();
    const ofGoal = { kvt_target_id: goal };
    // The rows are made on the server and pulled, so that they are known here before the goal is
    // removed. The activity refers to both the goal and the prompt level.
    window.changeElsewhere('kvt_promptlevel', level, ofGoal);
    const change = { ...ofGoal, kvt_promptlevel_id: level };
    window.changeElsewhere('kvt_promptlifecycleactivity', crypto.randomUUID(), change);
    window.changeElsewhere('kvt_phasechangecriteria', crypto.randomUUID(), ofGoal);
    await window.pull();
    await removeTarget(goal);
    const deleted = await window.databaseService.getPendingChanges();
    // Proves that the removal reaches many tables; with fewer, the loop below would check too
    // little.
    expect(new Set(deleted.map(({ tableName }) => tableName)).size).toBeGreaterThan(7);

    await window.push();
    expect(await window.queued()).toEqual([]);
    // The rule refuses the goal alone, yet the rows deleted with it must come back here and must
    // still exist on the server. Table names are part of the comparison so that a failure tells
    // which one is missing.
    for (const { tableName, recordId } of deleted) {
      expect([tableName, await window.local(tableName, recordId)]).toEqual([tableName, expect.anything()]);
      expect([tableName, window.remote(tableName, recordId)]).toEqual([tableName, expect.anything()]);
    }
  });

  it('stays queued with its reason when it is of another kind', async () => {
    const id = await window.clone('msemr_goal', window.id('mia-count'));
    await window.push();
    // A refused insert has no server copy to fall back on, so taking it back would destroy the
    // only one. It stays, with the reason kept under the id of the change.
    expect(await window.queued()).toEqual(['insert msemr_goal 1']);
    const { pushRefusalReasonsFor } = await import('../../status/pushRefusalReasons');
    const [{ id: changeId = '' } = {}] = await window.databaseService.getPendingChanges();
    const reasons = pushRefusalReasonsFor(window.databaseService.connectionGeneration);
    expect([await window.local('msemr_goal', id), reasons.get(changeId)]).toEqual([
      expect.objectContaining({ id }),
      'not_permitted',
    ]);
  });

  it('waits without a reason while the organisation takes no changes at all', async () => {
    // Takes the group's refusal away, so that the 403 for the whole push is what the app meets.
    server.control.removeRule();
    const gate = server.control.addRule({ match: { path: '/api/v1/push' }, do: { status: 403 } });
    await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Mine' });
    await window.push();
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
    const { pushRefusalReasonsFor } = await import('../../status/pushRefusalReasons');
    // A closed gate says nothing about the change itself, so no reason is recorded, and the same
    // change goes through once the gate is lifted.
    expect([...pushRefusalReasonsFor(window.databaseService.connectionGeneration)]).toEqual([]);
    server.control.removeRule(gate);
    await window.push();
    expect(await window.queued()).toEqual([]);
  });
});

describe.each(PUSH_PATHS)(
  'a row that was deleted elsewhere while its change waited, through the %s',
  (path) => {
    beforeEach(() => open(path));

    it('goes when its session is submitted, but not a new row that was refused', async () => {
      const { id, trial } = await recordedObservation();
      const own = await window.clone('msemr_observation', id);
      await window.databaseService.updateRecord('msemr_observation', id, { msemr_comment: 'Mine' });
      window.changeElsewhere('msemr_observationcomponent', trial, null);
      window.changeElsewhere('msemr_observation', id, null);
      window.changeElsewhere('kvt_encounterassignment', window.id('session-ready'), {
        statuscode: 862590008,
      });
      await window.pull();
      await window.push();
      expect(await window.queued()).toEqual([]);
      const left = await Promise.all([id, own].map((row) => window.local('msemr_observation', row)));
      // The edited row is gone because the server deleted it. The new row never reached the
      // server, so this device has the only copy: its change leaves the queue, but the row stays.
      expect(left).toEqual([null, expect.objectContaining({ id: own })]);
    });

    it('goes when the server misses it, unless it was changed again meanwhile', async () => {
      const id = window.id('mia-count');
      const rename = (name: string) =>
        window.databaseService.updateRecord('msemr_goal', id, { msemr_name: name });
      // The round with a second change comes first because the row survives it. The other round
      // ends with the row gone.
      for (const isChangedAgain of [true, false]) {
        await rename('First');
        answerMissing(path, 'msemr_goal', 'msemr_goal', id);
        // Holds the request, so that the second rename falls between sending the change and
        // receiving the answer.
        const held = server.control.addRule({ match: { table: 'msemr_goal' }, do: { hold: true } });
        const pushing = window.push();
        // Waits until a rule has been applied, which shows that the request has arrived with the
        // first name.
        await vi.waitFor(() =>
          expect(server.control.rules()).toContainEqual(expect.objectContaining({ applied: 1 })),
        );
        if (isChangedAgain) await rename('Second');
        server.control.removeRule(held);
        await pushing;
        // With a newer change the row must stay and show 'Second'. Without one it is deleted, and
        // the missing row gives undefined.
        expect((await window.local('msemr_goal', id))?.msemr_name).toBe(
          isChangedAgain ? 'Second' : undefined,
        );
      }
    });
  },
);

describe.each(PUSH_PATHS)('a change that a rule of the organization forbids, through the %s', (path) => {
  beforeEach(() => open(path));

  /** The server answers with the row as it is, in the version that the change was made from. */
  async function change(table: string, id: string, column: string, value: number, stored = value - 1) {
    // Stored is one less than the new value unless given: for 7 the server holds 6, the device
    // pulls 6 and then changes it to 7.
    window.changeElsewhere(table, id, { [column]: stored });
    await window.pull();
    await window.databaseService.updateRecord(table, id, { [column]: value });
    // The version is taken out of the row so that it can be sent as text. It is the one the device
    // already has, so the conflict can't come from a newer edit elsewhere.
    const { version = 0, ...row } = window.remote(table, id) ?? {};
    server.control.addRule({
      match: { table, id, op: 'upsert' },
      do:
        path === 'platform'
          ? { result: { conflict: true } }
          : { status: 412, body: { ...row, version: String(version) } },
    });
    await window.push();
    expect(await window.queued()).toEqual([]);
    // The device is back at the server's value, for example 6 after trying 7.
    expect((await window.local(table, id))?.[column]).toBe(stored);
  }

  it('isn’t taken back without a word', async () => {
    const { id } = await recordedObservation();
    await change('msemr_observation', id, 'kvtemr_valueinteger', 7);
    expect([droppedNotice(), notices]).toEqual(['refused', [expect.stringContaining('session data')]]);
    await change('kvt_encounterassignment', window.id('session-ready'), 'kvt_duration', 50);
    // The duration of a session is no clinical data: its change is taken back too, but the count
    // of notices stays at one.
    expect(notices).toHaveLength(1);
  });
});

describe.each(PUSH_PATHS)('a row that the server misses, through the %s', (path) => {
  beforeEach(() => open(path));

  it('is created first when it only exists here', async () => {
    const { id, trial } = await recordedObservation();
    const newId = await window.clone('msemr_observation', id);
    // Empties the queue, so that the new observation exists here without any change that would
    // create it on the server.
    await window.rows('DELETE FROM __pending_changes');
    await window.clone('msemr_observationcomponent', trial, { msemr_observation_id: newId });
    answerMissing(path, 'msemr_observationcomponent', 'msemr_observation', newId);
    await window.push();
    // The first push only queues the missing parent; the child waits for it. Sorted, because the
    // order of the queue isn't what is checked here.
    expect((await window.queued()).sort()).toEqual([
      'insert msemr_observation 0',
      'insert msemr_observationcomponent 1',
    ]);
    await window.push();
    // The second push sends both, and the server has nothing to object to, such as a child without
    // its parent.
    expect([await window.queued(), server.control.problems()]).toEqual([[], []]);
  });

  it('takes along what hangs off it when the server has deleted it', async () => {
    const { id, trial } = await recordedObservation();
    await window.clone('msemr_observationcomponent', trial);
    // This observation came from the server, so a local row with a version exists. That the server
    // misses it now means that it was deleted there, and it is not created again.
    answerMissing(path, 'msemr_observationcomponent', 'msemr_observation', id);
    await window.push();
    expect([await window.queued(), droppedNotice()]).toEqual([[], 'refused']);
    const { readDroppedClinicalDataMessage } = await import('../../status/droppedClinicalData');
    const message = await readDroppedClinicalDataMessage();
    expect(notices).toEqual([message]);
    expect(message).toMatch(
      /^Some session data from this device was not accepted by your organization’s server/,
    );
    // The session was never submitted here, so the message must not give that as the reason.
    expect(message).not.toContain('submitted');
  });
});
