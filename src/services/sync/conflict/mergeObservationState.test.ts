/*
 * Brings notes and exclusions of one observation together from this device and the server, and
 * checks that the text keeps both and that the status fits it. The changes meet in a push or in a
 * pull, and some requests are dropped so that the device can't know whether they arrived. The
 * suite runs for each push path on one shared server, and each case gets its own window and looks
 * up its data point there.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';

const LINE = '[Excluded from analysis] Ill — Ana Reyes on 2030-01-01T10:00:00.000Z';
/**
 * An exclusion consists of both columns: the line in the text and the status that goes with it.
 */
const EXCLUSION = { kvtemr_valuetext: LINE, msemr_status: 'entered-in-error' };
const COMMENT = { kvtemr_valuetext: 'Needed breaks' };

const server = await serveTests();
let window: PushWindow;

/**
 * Picks a data point without a text, so that the expected texts consist of what the test itself
 * writes. Without a match the id is an empty string.
 */
async function dataPointId(): Promise<string> {
  const [point] = await window.rows<{ id: string }>(
    `SELECT id FROM msemr_observation
     WHERE kvt_encounterservice_id = ? AND kvt_target_id IS NOT NULL AND kvtemr_valuetext IS NULL LIMIT 1`,
    window.id('session-ready'),
  );
  return point?.id ?? '';
}

describe.each(PUSH_PATHS)('a data point on two devices, through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(() => window.close());

  it.each([
    ['a comment here and an exclusion elsewhere', COMMENT, EXCLUSION, 'push'],
    ['a comment here and an exclusion that a pull brings', COMMENT, EXCLUSION, 'pull'],
    ['an exclusion here and a comment elsewhere', EXCLUSION, COMMENT, 'push'],
    ['an exclusion here and a comment that a pull brings', EXCLUSION, COMMENT, 'pull'],
  ] as const)('keeps %s', async (_, here, elsewhere, first) => {
    const id = await dataPointId();
    await window.databaseService.updateRecord('msemr_observation', id, here);
    window.changeElsewhere('msemr_observation', id, elsewhere);
    // With 'push' the queued change meets the other one while it is being sent, with 'pull' while
    // the server's row is taken in. Both must give the same local row.
    await window[first]();
    // The note stands before the exclusion line, whichever device wrote which.
    const merged = { kvtemr_valuetext: `Needed breaks\n${LINE}`, msemr_status: 'entered-in-error' };
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
    await window.push();
    expect(await window.queued()).toEqual([]);
    // The server holds the status as a number where the device stores its label.
    expect(window.remote('msemr_observation', id)).toMatchObject({ ...merged, msemr_status: 935000006 });
  });

  it.each([
    ['nothing more', {}],
    [
      'an exclusion elsewhere',
      { kvtemr_valuetext: `Needed a break\n${LINE}`, msemr_status: 'entered-in-error' },
    ],
  ])(
    'keeps a comment that is written anew after the first one arrived without an answer, and %s',
    async (_, more) => {
      const table = 'msemr_observation';
      const id = await dataPointId();
      await window.databaseService.updateRecord(table, id, { kvtemr_valuetext: 'Needed a break' });
      // The server takes the request in, but the answer is lost, so the device has to treat its
      // first wording as possibly arrived.
      server.control.addRule({ match: { table, op: 'upsert' }, times: 1, do: { drop: 'after' } });
      await window.push();
      expect(window.remote(table, id)?.kvtemr_valuetext).toBe('Needed a break');
      window.changeElsewhere(table, id, more);

      await window.databaseService.updateRecord(table, id, COMMENT);
      await window.pull();
      // The first wording came from this device, so the new one replaces it instead of being added
      // to it. An exclusion from elsewhere still stays below the note.
      const text = 'kvtemr_valuetext' in more ? `Needed breaks\n${LINE}` : 'Needed breaks';
      expect(await window.local(table, id)).toMatchObject({ kvtemr_valuetext: text });
    },
  );

  it.each([
    ['an exclusion', null, EXCLUSION],
    ["a reader's mark", 'Calm', { kvtemr_valuetext: 'Calm\n[seen-by:ana]' }],
    ['the mark for the session note', 'Calm', { kvtemr_valuetext: '[include-in-narrative]\nCalm' }],
  ])('keeps %s whose request never arrived when a pull brings another change', async (_, text, change) => {
    const table = 'msemr_observation';
    const id = await dataPointId();
    window.changeElsewhere(table, id, { kvtemr_valuetext: text });
    // The device takes in the starting text before its own change, so the mark or the exclusion is
    // an edit of a text that the server has.
    await window.pull();
    await window.databaseService.updateRecord(table, id, change);
    // This time the request is lost before the server has it. The next pull therefore brings the
    // old text, which must not count as somebody else's removal of the mark or the exclusion.
    server.control.addRule({ match: { table, op: 'upsert' }, times: 1, do: { drop: 'before' } });
    await window.push();
    window.changeElsewhere(table, id, { msemr_comment: 'Tired' });
    await window.pull();
    expect(await window.local(table, id)).toMatchObject({ ...change, msemr_comment: 'Tired' });
  });

  it('keeps an exclusion of another and one that is saved while another change meets it', async () => {
    const { databaseService } = window;
    const table = 'msemr_observation';
    const id = await dataPointId();
    await databaseService.updateRecord(table, id, { msemr_comment: 'Tired' });
    window.changeElsewhere(table, id, EXCLUSION);
    const later = LINE.replace('10:00', '11:00');
    const getConflictBase = databaseService.getConflictBase.bind(databaseService);
    // Saves the second exclusion while the push reads the base for its merge, which is after the
    // push has read the row. This happens on the first call alone.
    const saved = vi.spyOn(databaseService, 'getConflictBase').mockImplementationOnce(async (...row) => {
      await databaseService.updateRecord(table, id, { ...EXCLUSION, kvtemr_valuetext: later });
      return getConflictBase(...row);
    });
    await window.push();
    // Without this call the later exclusion would not have been saved, and the test would prove
    // nothing.
    expect(saved).toHaveBeenCalled();
    // The first push sends the comment and keeps the other device's line; the exclusion saved
    // meanwhile waits for the second push.
    expect(window.remote(table, id)).toMatchObject({ msemr_comment: 'Tired', kvtemr_valuetext: LINE });
    await window.push();
    // Both exclusions remain as lines of their own, the one of 10:00 before the one of 11:00.
    expect(window.remote(table, id)?.kvtemr_valuetext).toBe(`${LINE}\n${later}`);
    expect(await window.queued()).toEqual([]);
  });
});
