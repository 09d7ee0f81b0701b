/*
 * Plays a device against a test server: a test edits a row on the device, changes the same row
 * elsewhere, pushes, and then compares the server's row, the local row and what is still queued.
 * The conflict comes about because the device hasn't pulled that other change, or has pulled it
 * while its own was still waiting. Every test runs once for each of the push paths, which must all
 * settle a conflict alike. The server is shared by the whole file, but each test gets a window of
 * its own, opened before it and closed after it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';

const server = await serveTests();
/**
 * Assigned anew before each test, so helpers have to read it when they are called, not when they
 * are defined.
 */
let window: PushWindow;

describe.each(PUSH_PATHS)('through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(async () => {
    // Some tests move the clock five minutes ahead. The real one has to be back before the window
    // closes and the next test starts.
    vi.useRealTimers();
    await window.close();
  });

  // An edit as the app makes it: it goes through the database service, which also queues it for
  // the push. Plain SQL through `window.rows` is used where a test needs to look at or alter the
  // tables directly.
  const change = (table: string, id: string, values: Record<string, string | number | null>) =>
    window.databaseService.updateRecord(table, id, values);

  it('keeps what either side changed in different columns', async () => {
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Wave first' });
    window.changeElsewhere('msemr_goal', id, { msemr_name: 'Greets people' });
    // The merge and its second request belong to the same push, so the change counts as pushed
    // once and nothing is parked.
    expect(await window.push()).toEqual({ total: 1, pushed: 1, parked: 0 });
    const merged = { kvt_instructions: 'Wave first', msemr_name: 'Greets people' };
    expect(window.remote('msemr_goal', id)).toMatchObject(merged);
    expect(await window.local('msemr_goal', id)).toMatchObject(merged);
    // A conflict is recorded even though neither side lost a value.
    expect(await window.rows('SELECT * FROM sync_conflict_queue')).toHaveLength(1);
  });

  it('keeps what others change of a row again and again while it is merged', async () => {
    const { databaseService } = window;
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Wave first' });
    window.changeElsewhere('msemr_goal', id, { msemr_name: 'Name 0' });
    // Bound before the spy takes its place; the mock would otherwise call itself.
    const getConflictBase = databaseService.getConflictBase.bind(databaseService);
    let changes = 0;
    vi.spyOn(databaseService, 'getConflictBase').mockImplementation(async (table, rowId) => {
      // Each read of the base is preceded by one more change on the server, so the row merged from
      // is already outdated when the result goes out. This happens seven times, from "Name 1" to
      // "Name 7", and then the row comes to rest.
      if (changes < 7) window.changeElsewhere('msemr_goal', id, { msemr_name: `Name ${++changes}` });
      return getConflictBase(table, rowId);
    });
    // The first push gives up on the row before the seven changes are used up, and leaves it
    // queued.
    await window.push();
    // Other changes don't wait until this row comes to rest.
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
    // The count goes on from the first push, so this one meets the remaining changes and then gets
    // through with "Name 7".
    await window.push();
    const merged = { kvt_instructions: 'Wave first', msemr_name: 'Name 7' };
    expect(window.remote('msemr_goal', id)).toMatchObject(merged);
    expect(await window.local('msemr_goal', id)).toMatchObject(merged);
    expect(await window.queued()).toEqual([]);
  });

  // With a single column changed on both sides there is nothing left of the device's change to
  // send, so the queue has to be empty after one push.
  it('takes the server value where both changed the same, and keeps a record of the other', async () => {
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Mine' });
    window.changeElsewhere('msemr_goal', id, { kvt_instructions: 'Theirs' });
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_goal', id)).toMatchObject({ kvt_instructions: 'Theirs' });
    expect(await window.local('msemr_goal', id)).toMatchObject({ kvt_instructions: 'Theirs' });
    // The column holds JSON: a list with one entry for each column in conflict, where the value
    // that was given up stays readable as `client`.
    const [conflict] = await window.rows<{ conflicts: string }>('SELECT conflicts FROM sync_conflict_queue');
    expect(JSON.parse(conflict?.conflicts ?? '[]')).toEqual([
      expect.objectContaining({ field: 'kvt_instructions', client: 'Mine', server: 'Theirs' }),
    ]);
  });

  it('keeps a newer text over an older one to which the server has only given its own line ends', async () => {
    const id = window.id('mia-count');
    // Delivered first, so that this text is what both sides start from. The server then holds it
    // with "\r\n" in place of "\n", which must not count as a change of somebody else:
    // "Wave\nlast" would otherwise lose against "Wave\r\nfirst".
    await change('msemr_goal', id, { kvt_instructions: 'Wave\nfirst' });
    await window.push();
    await change('msemr_goal', id, { kvt_instructions: 'Wave\nlast' });
    window.changeElsewhere('msemr_goal', id, { kvt_instructions: 'Wave\r\nfirst' });
    await window.push();
    expect(window.remote('msemr_goal', id)).toMatchObject({ kvt_instructions: 'Wave\nlast' });
  });

  it('asks for the verdict on a session that another device has handed in, too', async () => {
    const { syncParts } = await import('../syncParts');
    // The spy has to be in place before the push, which is what starts the polling.
    const enqueue = vi.spyOn(syncParts, 'enqueueValidationPolling');
    const id = window.id('session-today-1500');
    await change('kvt_encounterassignment', id, { kvt_validationstatus: 'Pending' });
    // A column unrelated to the status, just to make the push run into a conflict. The polling has
    // to start on this detour as well, and only once.
    window.changeElsewhere('kvt_encounterassignment', id, { kvt_bcbasupervisionviatelehealth: true });
    await window.push();
    expect(enqueue).toHaveBeenCalledExactlyOnceWith(id);
  });

  it('decides the planned times of a session together, and keeps when it really ended', async () => {
    const id = window.id('session-today-1500');
    const ended = '2030-01-01 15:45:00';
    // Two columns with different fates: the duration is decided together with the planned start,
    // the actual end on its own.
    await change('kvt_encounterassignment', id, { kvt_duration: 45, kvt_actualperiodend: ended });
    const start = '2030-01-01T15:30:00.000Z';
    window.changeElsewhere('kvt_encounterassignment', id, { kvt_periodstart: start });
    // Read after the change elsewhere but before the push, so it has the server's own duration,
    // which must survive the device's 45.
    const before = window.remote('kvt_encounterassignment', id);
    await window.push();
    expect(await window.queued()).toEqual([]);
    const local = await window.local('kvt_encounterassignment', id);
    // The server's new start wins and brings its duration along, while the measured end stays as
    // the device has it. Times are stored here as "2030-01-01 15:30:00", though the server writes
    // "2030-01-01T15:30:00.000Z".
    expect(local).toMatchObject({
      kvt_periodstart: '2030-01-01 15:30:00',
      kvt_duration: before?.kvt_duration,
      kvt_actualperiodend: ended,
    });
    expect(window.remote('kvt_encounterassignment', id)).toMatchObject({
      kvt_duration: before?.kvt_duration,
      kvt_actualperiodend: '2030-01-01T15:45:00.000Z',
    });
  });

  // The same two changes can meet in a pull or in a push, and the outcome for these columns has to
  // be the same.
  it.each(['pull', 'push'] as const)(
    'keeps the mileage that was entered while the office says why a session is denied, in a %s',
    async (next) => {
      const id = window.id('session-today-1500');
      window.changeElsewhere('kvt_encounterassignment', id, { kvt_form_reasondenied: 'No mileage' });
      // Brings the first reason to the device, so the next one is a change from a value that the
      // device already knew.
      await window.pull();
      await change('kvt_encounterassignment', id, { kvt_mileage: 12.5, kvt_duration: 61 });
      // Comes while the mileage is still queued: the office changes only the reason, so its newer
      // row must not wipe out the 12.5.
      window.changeElsewhere('kvt_encounterassignment', id, { kvt_form_reasondenied: 'Mileage is missing' });
      await window[next]();
      expect(await window.local('kvt_encounterassignment', id)).toMatchObject({
        kvt_mileage: 12.5,
        kvt_form_reasondenied: 'Mileage is missing',
      });
    },
  );

  it('still sends what the refusal says nothing about', async () => {
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Wave first' });
    // Changes no value: the refusal below is made up by the rule, not caused by a real difference.
    window.changeElsewhere('msemr_goal', id, {});
    const { version, msemr_name } = window.remote('msemr_goal', id) ?? {};
    // The row in the refusal has no `kvt_instructions`. A missing column tells nothing about the
    // server's value, so it must not be taken for one that wins over the device's.
    const row = { id, version, msemr_name };
    // The two forms in which a refusal arrives: a result marked as a conflict on the platform
    // path, or status 412 with the row as its body.
    const refusal = path === 'platform' ? { result: { conflict: true, row } } : { status: 412, body: row };
    // Applies once, so the request that follows the merge reaches the server's real row.
    server.control.addRule({ match: { table: 'msemr_goal' }, times: 1, do: refusal });
    await window.push();
    expect(window.remote('msemr_goal', id)).toMatchObject({ kvt_instructions: 'Wave first' });
  });

  it('adds an exclusion to the comment that the server has by now', async () => {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      `SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? AND kvt_target_id IS NOT NULL LIMIT 1`,
      window.id('session-ready'),
    );
    const line = '[Excluded from analysis] Learner was ill — Ana Reyes on 2030-01-01T10:00:00.000Z';
    // The exclusion line replaces the whole text, and the text set elsewhere is nothing but a
    // mark. Without line and mark both comments are empty, hence the same, and the line can be
    // added to the server's text.
    await change('msemr_observation', id, { msemr_status: 'entered-in-error', kvtemr_valuetext: line });
    const marker = '[seen-by:11111111-1111-4111-8111-111111111111]';
    window.changeElsewhere('msemr_observation', id, { kvtemr_valuetext: marker });
    await window.push();
    expect(await window.queued()).toEqual([]);
    const { kvtemr_valuetext: text, msemr_status: status } = window.remote('msemr_observation', id) ?? {};
    // The line goes before the mark, not after it. The status, sent as a word, is held by the
    // server as a number.
    expect([text, status]).toEqual([`${line}\n${marker}`, 935000006]);
  });

  it('takes no words of a comment for a refusal', async () => {
    const id = window.id('session-ready-note');
    await change('msemr_observation', id, { msemr_comment: 'Mine' });
    // These words also name a refusal that the push treats specially. Here they are only data in a
    // column of the server's row; if they were taken for that refusal, "Mine" would not arrive.
    window.changeElsewhere('msemr_observation', id, { kvtemr_valuetext: 'Submitted Session data late' });
    await window.push();
    expect(window.remote('msemr_observation', id)).toMatchObject({ msemr_comment: 'Mine' });
  });

  it('puts the marks of two readers of a comment together', async () => {
    const { markSeenBy } = await import('../../../shared/observations/observationNotes');
    const id = window.id('session-ready-note');
    const note = String((await window.local('msemr_observation', id))?.kvtemr_valuetext);
    // Both marks are set on the same note, so each text differs from the common start by one mark
    // only, which is the case that `mergeReadMarkers` takes on.
    const [mine, theirs] = ['ana', 'ben'].map((user) => markSeenBy(note, user));
    await change('msemr_observation', id, { kvtemr_valuetext: mine ?? '' });
    window.changeElsewhere('msemr_observation', id, { kvtemr_valuetext: theirs });
    await window.push();
    expect(await window.queued()).toEqual([]);
    // The merge starts from the server's text and adds what it lacks: ben's mark is there already,
    // so ana's comes last.
    const merged = { kvtemr_valuetext: `${note}\n[seen-by:ben]\n[seen-by:ana]` };
    expect(window.remote('msemr_observation', id)).toMatchObject(merged);
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
  });

  it('keeps what others changed since a pull brought the comment that was read here', async () => {
    const { markSeenBy } = await import('../../../shared/observations/observationNotes');
    const id = window.id('session-ready-note');
    const note = String((await window.local('msemr_observation', id))?.kvtemr_valuetext);
    const read = markSeenBy(note, 'ana');
    await change('msemr_observation', id, { kvtemr_valuetext: read });
    window.changeElsewhere('msemr_observation', id, { msemr_comment: 'Theirs' });
    // The pull meets a change that is still queued: the mark stays, while "Theirs" is taken into
    // the local row.
    await window.pull();
    // Joins the queued change, which is then no longer just a mark, so the merge goes column by
    // column.
    await change('msemr_observation', id, { msemr_valuestring: 'Mine' });
    // As with a pull, a null of the server takes nothing away.
    await window.rows("UPDATE msemr_observation SET msemr_valuequantityunit = 'cm' WHERE id = ?", id);
    // The device's "Theirs" came from the pull and isn't an edit of its own, so it must give way
    // to this newer value.
    window.changeElsewhere('msemr_observation', id, { msemr_comment: 'Theirs again' });
    await window.push();
    const merged = {
      msemr_comment: 'Theirs again',
      msemr_valuestring: 'Mine',
      kvtemr_valuetext: read,
      msemr_valuequantityunit: 'cm',
    };
    expect(window.remote('msemr_observation', id)).toMatchObject(merged);
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
  });

  it('goes back to the server row when a rule of the server forbids the change', async () => {
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Mine' });
    // Read without any change elsewhere, so the refusal brings back the same row that the server
    // had before.
    const row = window.remote('msemr_goal', id);
    // Has no limit, so every attempt is refused, also the one after a merge. The push has to end
    // by dropping the change instead of repeating it forever.
    server.control.addRule({
      match: { table: 'msemr_goal', op: 'upsert' },
      do: path === 'platform' ? { result: { conflict: true, row } } : { status: 412, body: row },
    });
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect((await window.local('msemr_goal', id))?.kvt_instructions).toBe(row?.kvt_instructions);
  });

  it.each([
    ['after a pull', true],
    ['without a pull', false],
  ])('keeps what others made of a new row whose answer was lost, %s', async (_, pulls) => {
    const [{ id: model = '' } = {}] = await window.rows<{ id: string }>(
      'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? LIMIT 1',
      window.id('session-ready'),
    );
    const values = { msemr_valuestring: 'First', msemr_comment: 'First' };
    const id = await window.clone('msemr_observation', model, values);
    // The first request reaches the server and only its answer is lost, so the row exists there
    // while the device can't know it. The second is lost on its way, so that trying again doesn't
    // clear this up.
    server.control.addRule({ match: { table: 'msemr_observation', id }, times: 1, do: { drop: 'after' } });
    server.control.addRule({ match: { table: 'msemr_observation', id, nth: 2 }, do: { drop: 'before' } });
    await window.push();
    // From here on requests get through again.
    server.control.removeRule();
    window.changeElsewhere('msemr_observation', id, { msemr_valuestring: 'Theirs' });
    if (pulls) await window.pull();
    // What a pull has touched waits until the first request can't land any more.
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    await window.pull();
    // The device hasn't touched either column since its lost request, so the server's "Theirs"
    // stands, and "First" remains where nobody changed it.
    const merged = { msemr_valuestring: 'Theirs', msemr_comment: 'First' };
    expect(window.remote('msemr_observation', id)).toMatchObject(merged);
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
    expect(await window.queued()).toEqual([]);
  });

  // A pull can come before or after the other change, or not at all. What the local row looks like
  // at the next push differs in each case, but the result must not.
  it.each([
    ['without a pull', null],
    ['after a pull of its own value', 'its own'],
    ['after a pull of theirs', 'theirs'],
  ])('keeps what others made of a change whose answer was lost, %s', async (_, pulled) => {
    const id = window.id('session-ready-note');
    await change('msemr_observation', id, { msemr_comment: 'First', msemr_valuestring: 'First' });
    server.control.addRule({ match: { table: 'msemr_observation', id }, times: 1, do: { drop: 'after' } });
    await window.push();
    // Brings back the two values "First" that the device has sent itself, while the change still
    // counts as unanswered.
    if (pulled === 'its own') await window.pull();
    window.changeElsewhere('msemr_observation', id, { msemr_valuestring: 'Theirs' });
    // Here the pull already brings "Theirs" for a column that the queued change contains, too.
    if (pulled === 'theirs') await window.pull();
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    await window.pull();
    const merged = { msemr_valuestring: 'Theirs', msemr_comment: 'First' };
    expect(window.remote('msemr_observation', id)).toMatchObject(merged);
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
    expect(await window.queued()).toEqual([]);
  });

  it('keeps what was changed here after a request whose answer was lost, also once nothing remembers it', async () => {
    const id = window.id('session-ready-note');
    await change('msemr_observation', id, { msemr_comment: 'First' });
    server.control.addRule({ match: { table: 'msemr_observation', id }, times: 1, do: { drop: 'after' } });
    await window.push();
    // The server now holds "First", and the device wants "Second". As "First" is the device's own
    // earlier value, it must not win as a change of somebody else.
    await change('msemr_observation', id, { msemr_comment: 'Second' });
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    // As after a restart: the memory of open requests drops this one.
    const { maySendRow } = await import('../push/rows/sentRows');
    maySendRow('msemr_observation', id, { id: '' });
    // With that memory gone, the values kept with the queued change have to do: "First" is among
    // those sent earlier and equals the server's value, so "Second" goes out.
    await window.push();
    expect(window.remote('msemr_observation', id)).toMatchObject({ msemr_comment: 'Second' });
    expect(await window.local('msemr_observation', id)).toMatchObject({ msemr_comment: 'Second' });
  });

  it('leaves what the user saves while a conflict is resolved', async () => {
    const { databaseService } = window;
    const id = window.id('mia-count');
    await change('msemr_goal', id, { kvt_instructions: 'Mine' });
    window.changeElsewhere('msemr_goal', id, { msemr_name: 'Greets people' });
    const getConflictBase = databaseService.getConflictBase.bind(databaseService);
    // Happens once, in the middle of resolving: the user saves just before the base is read, when
    // the push has already claimed the older state of the change.
    vi.spyOn(databaseService, 'getConflictBase').mockImplementationOnce(async (table, rowId) => {
      await change('msemr_goal', id, { kvt_requiredmaterial: 'Cards', msemr_name: 'My name' });
      return getConflictBase(table, rowId);
    });
    await window.push();
    // "My name" has to stay although the server's "Greets people" is part of the conflict being
    // resolved, since it was saved after the push had begun.
    expect(await window.local('msemr_goal', id)).toMatchObject({
      kvt_instructions: 'Mine',
      kvt_requiredmaterial: 'Cards',
      msemr_name: 'My name',
    });
    // The change got a newer revision than the one that was pushed, so settling the push must not
    // remove it; the new values go out with a later one.
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
  });
});
