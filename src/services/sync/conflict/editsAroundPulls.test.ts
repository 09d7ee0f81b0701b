/*
 * Lets a row with an unsent change be edited here and on the server around a pull, then pushes and
 * checks that both sides hold the expected values. The suite runs once for each push path, against
 * one server that the cases share, with a window opened before and closed after each case. The
 * table of cases goes through one common sequence; the tests below it cover a row created on two
 * devices, a refusal by the server and what the device shows before its push.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';

type Values = Record<string, string | number | null>;

interface Edits {
  table: string;
  row: string;
  /** Waits to be pushed from the beginning. */
  unsent: Values;
  /** A pull follows the first. */
  edits: [by: 'this device' | 'another', values: Values][];
}

const SESSION = { table: 'kvt_encounterassignment', row: 'session-today-1500' };

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('a row that waits to be pushed through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(() => window.close());

  // The unsent values touch other columns than the edits do, so the row is already queued when the
  // first value from elsewhere arrives.
  it.each<[name: string, edits: Edits]>([
    [
      'the correction of a result that a pull brought',
      {
        table: 'msemr_observation',
        row: 'session-ready-note',
        unsent: { msemr_comment: 'Calm' },
        edits: [
          ['another', { kvtemr_valueinteger: 7 }],
          ['this device', { kvtemr_valueinteger: 5 }],
          ['another', { msemr_valuestring: 'Tired' }],
        ],
      },
    ],
    [
      'a session that is planned again here after it was canceled elsewhere',
      {
        ...SESSION,
        unsent: { kvt_bcbasupervisionviatelehealth: 1 },
        edits: [
          ['another', { statuscode: 'Canceled' }],
          ['this device', { statuscode: 'Scheduled' }],
        ],
      },
    ],
    [
      'a session that is planned again elsewhere',
      {
        ...SESSION,
        unsent: { kvt_bcbasupervisionviatelehealth: 1 },
        edits: [
          ['another', { statuscode: 'Canceled' }],
          ['another', { statuscode: 'Scheduled' }],
        ],
      },
    ],
    [
      'a name that was put right elsewhere',
      {
        table: 'msemr_goal',
        row: 'mia-count',
        unsent: { kvt_instructions: 'Wave first' },
        edits: [
          ['another', { msemr_name: 'Gerets' }],
          ['another', { msemr_name: 'Greets others' }],
        ],
      },
    ],
  ])('keeps %s', async (_, { table, row, unsent, edits }) => {
    const id = window.id(row);
    await window.databaseService.updateRecord(table, id, unsent);
    for (const [index, [by, values]] of edits.entries()) {
      if (by === 'another') window.changeElsewhere(table, id, values);
      else await window.databaseService.updateRecord(table, id, values);
      // The first edit reaches the device through this pull, while later ones from elsewhere are
      // met by the push. When the session is planned again here, the device therefore already
      // knows of the 'Canceled'.
      if (index === 0) await window.pull();
    }
    await window.push();
    await window.pull();

    const { serverRowToLocal } = await import('./localForm');
    // Later edits overwrite earlier ones: 'Canceled' followed by 'Scheduled' leaves 'Scheduled' as
    // the expected value.
    const expected = Object.assign({}, unsent, ...edits.map(([, values]) => values));
    // The server's row is put into the stored form first, because the expected values are written
    // that way. A missing row becomes an empty object and fails the match.
    expect(await serverRowToLocal(table, window.remote(table, id) ?? {})).toMatchObject(expected);
    expect(await window.local(table, id)).toMatchObject(expected);
    expect(await window.queued()).toEqual([]);
  });
  it.each(['after a pull', 'without a pull', 'once the server has refused it'])(
    'puts together what two devices have created, %s',
    async (when) => {
      const table = 'kvtemr_goaltarget';
      const [{ id: model = '' } = {}] = await window.rows<{ id: string }>(`SELECT id FROM ${table} LIMIT 1`);
      // This device has the number and no text; the text comes from elsewhere, so neither side can
      // supply the whole row.
      const id = await window.clone(table, model, { kvtemr_detailinteger: 5, kvtemr_detailtext: null });
      window.changeElsewhere(table, id, { kvtemr_detailtext: 'Theirs' });
      if (when === 'after a pull') await window.pull();
      if (when === 'once the server has refused it') {
        const row = window.remote(table, id);
        // Both forms of the refusal carry the server's row as it was before the push: one as a
        // result with a conflict flag, the other as the body of a 412.
        const refusal =
          path === 'platform' ? { result: { conflict: true, row } } : { status: 412, body: row };
        // The rule holds for one request, so the merged row that is sent after the refusal can get
        // through.
        server.control.addRule({ match: { table, op: 'upsert' }, times: 1, do: refusal });
      }
      await window.push();
      await window.pull();
      // The null that this device created the row with must not wipe out 'Theirs'.
      const whole = { kvtemr_detailinteger: 5, kvtemr_detailtext: 'Theirs' };
      expect(window.remote(table, id)).toMatchObject(whole);
      expect(await window.local(table, id)).toMatchObject(whole);
      expect(await window.queued()).toEqual([]);
    },
  );

  it('shows the new time and the new clinician of a session before its own change is through', async () => {
    const { table, row } = SESSION;
    const id = window.id(row);
    const unsent = { kvt_bcbasupervisionviatelehealth: 1, kvt_startlatitude: 40.5 };
    await window.databaseService.updateRecord(table, id, unsent);
    const clinician = { kvt_encounterpractitioner_id: window.id('supervisor') };
    window.changeElsewhere(table, id, {
      ...clinician,
      kvt_periodstart: '2030-01-01T15:30:00.000Z',
      kvt_startlongitude: 7,
    });
    await window.pull();
    // Nothing has been pushed yet: the columns edited here keep their values while the clinician
    // and the time already come from the server.
    expect(await window.local(table, id)).toMatchObject({
      ...unsent,
      ...clinician,
      kvt_periodstart: '2030-01-01 15:30:00',
      // The two parts of the place that was measured here belong together.
      kvt_startlongitude: null,
    });
    await window.push();
    // The server holds true where the device wrote 1. The clinician set elsewhere has to survive
    // the push of a change that began before it.
    expect(window.remote(table, id)).toMatchObject({ ...clinician, kvt_bcbasupervisionviatelehealth: true });
  });
});
