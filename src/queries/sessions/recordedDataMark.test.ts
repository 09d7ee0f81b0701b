/*
 * Follows the mark of a session's data through a push and a pull, once for each of PUSH_PATHS.
 * Values are recorded, marked and pushed; then the server's rows change in a comment and a text,
 * which must leave the mark alone, and at last in a quantity, which must alter it.
 */
import { afterEach, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../tests/support/pushWindow';
import { serveTests } from '../../../tests/support/serveTests';

const POINTS = 'msemr_observation';
const ENTRIES = 'msemr_observationcomponent';

const server = await serveTests();
let window: PushWindow;
afterEach(() => window.close());

it.each(PUSH_PATHS)(
  'stays as it is when the rows come back from the server through the %s, and follows other values',
  async (path) => {
    window = await openPushWindow(server, path);
    const { readRecordedDataMark } = await import('./recordedDataMark');
    const session = window.id('session-ready');
    const mark = () => readRecordedDataMark(session);
    const entries = await window.rows<{ id: string; point: string }>(
      `SELECT c.id, o.id AS point FROM ${ENTRIES} c JOIN ${POINTS} o ON o.id = c.msemr_observation_id
       WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL ORDER BY c.id`,
      session,
    );
    const [{ id, point } = { id: '', point: '' }] = entries;
    // A third has no exact decimal form, so rounding on the way to the server and back would show
    // in the mark, as would a boolean that returns in another form.
    await window.databaseService.updateRecord(POINTS, point, {
      msemr_valuerationumeratorvalue: 1 / 3,
      msemr_valueboolean: 1,
    });
    await window.databaseService.updateRecord(ENTRIES, id, { msemr_valuequantityvalue: 2.5 });
    const signed = await mark();
    await window.push();
    for (const entry of entries) {
      window.changeElsewhere(POINTS, entry.point, { msemr_comment: 'Theirs' });
      window.changeElsewhere(ENTRIES, entry.id, { msemr_valuestring: 'Theirs' });
    }
    await window.pull();
    // Proves that the pull did replace the local rows; otherwise an unchanged mark could just mean
    // that nothing had arrived.
    expect((await window.local(ENTRIES, id))?.msemr_valuestring).toBe('Theirs');
    expect(await mark()).toBe(signed);

    window.changeElsewhere(ENTRIES, id, { msemr_valuequantityvalue: 3 });
    await window.pull();
    expect(await mark()).not.toBe(signed);
  },
);
