/*
 * Checks which columns of a local row reach the request body and in what form, by passing small
 * rows to `cleanRecordForPush` and comparing the whole result. One push window is opened for the
 * file, and the function is imported only after that. The tests share this window, so the one that
 * changes a flag and an owed pull sets both back at its end.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';
import { DEFAULT_ETAG_VERSION } from '../../../../config/constants';

type Row = Record<string, unknown>;

const server = await serveTests();
let window: PushWindow;
let clean: typeof import('./cleanRecordForPush')['cleanRecordForPush'];

beforeAll(async () => {
  window = await openPushWindow(server, 'record API');
  ({ cleanRecordForPush: clean } = await import('./cleanRecordForPush'));
});
afterAll(() => window.close());

const SESSION = 'kvt_encounterassignment';
const OBSERVATION = 'msemr_observation';

// Each case gives a title, a table, the local row and the expected body. The form depends on the
// column: '862590000.0' stays as it is in `kvt_instructions` but loses its '.0' in
// `kvtemr_descriptiontype`. A time without a zone is taken as UTC, so 10:00:00 becomes
// 10:00:00.000Z.
it.each<[string, string, Row, Row]>([
  ['a status as its code', SESSION, { statuscode: 'Submitted' }, { statuscode: 862590008 }],
  [
    'another option as its label',
    'msemr_careplan',
    { msemr_planintent: 935000001 },
    { msemr_planintent: 'Plan' },
  ],
  ['no option that it doesn’t know', SESSION, { statuscode: 'Paused', kvt_duration: 5 }, { kvt_duration: 5 }],
  [
    'a phase by the server’s name',
    'msemr_goal',
    { kvtemr_lifecyclestatus: 'Baseline' },
    { kvtemr_lifecyclestatus: 'Accepted' },
  ],
  ['a truth value', 'kvt_observationresponse', { kvt_scoreascorrect: '0' }, { kvt_scoreascorrect: false }],
  [
    'a time in ISO form',
    SESSION,
    { kvt_periodstart: '2030-01-01 10:00:00' },
    { kvt_periodstart: '2030-01-01T10:00:00.000Z' },
  ],
  [
    'a text that looks like a time or like a code',
    'msemr_goal',
    {
      msemr_name: '2030-01-01 10:00:00',
      kvt_instructions: '862590000.0',
      kvtemr_descriptiontype: '862590000.0',
    },
    {
      msemr_name: '2030-01-01 10:00:00',
      kvt_instructions: '862590000.0',
      kvtemr_descriptiontype: '862590000',
    },
  ],
  ['no travel columns', SESSION, { kvt_location_id: 'a', kvt_mileage: 3 }, {}],
  [
    'nothing that the server keeps itself',
    'msemr_goal',
    { UpdatedAt: 'x', _local: 1, '@odata.etag': 'y' },
    {},
  ],
])('sends %s', (_, table, row, body) => {
  // The version '*' goes through unchanged, so an expected body of {} means that nothing but the
  // version is sent.
  expect(clean({ ...row, version: '*' }, 'PATCH', table)).toEqual({ ...body, version: '*' });
});

it('sends travel columns through the platform, once the device holds the server’s', async () => {
  const { featureFlagService } = await import('../../../../ground/flags/featureFlagService');
  const { oweFullRepull, clearOwedRepull } = await import('../../pull/owed/owedRepulls');
  const travel = { kvt_mileage: 3 };
  featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': true });
  expect(clean(travel, 'POST', SESSION)).toEqual(travel);
  // The flag alone is not enough: while a full pull of the table is owed, the same row loses its
  // travel column again.
  await oweFullRepull([{ table: SESSION, awaitedColumn: null }]);
  expect(clean(travel, 'POST', SESSION)).toEqual({});
  await clearOwedRepull(SESSION);
  featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': false });
});

describe('an empty value', () => {
  // `kvt_target_id` is in none of the bodies expected below: an empty lookup is left out even
  // where the empty results are sent as null.
  const row = { kvtemr_valueinteger: null, msemr_valuestring: null, kvt_target_id: null };

  it('is never created', () => {
    expect(clean({ ...row, version: null }, 'POST', OBSERVATION)).toEqual({});
  });

  it('clears the result when only a comment is left', () => {
    // The version is set aside, as this test is about the other columns only.
    const { version: _, ...body } = clean({ ...row, kvtemr_valuetext: 'Calm' }, 'PATCH', OBSERVATION);
    expect(body).toEqual({ kvtemr_valueinteger: null, msemr_valuestring: null, kvtemr_valuetext: 'Calm' });
  });

  it('clears a result that the server holds, and whatever else the change emptied', () => {
    const stored = { ...row, version: 'W/"1"', kvtemr_valuetext: null, msemr_comment: null };
    // The row has a version, so its empty results are cleared even with POST. The last argument
    // names the columns that the change emptied: `kvtemr_valuetext` is among them and goes as
    // null, `msemr_comment` is not and stays out.
    const { version: _, ...body } = clean(stored, 'POST', OBSERVATION, false, new Set(['kvtemr_valuetext']));
    expect(body).toEqual({ kvtemr_valueinteger: null, msemr_valuestring: null, kvtemr_valuetext: null });
  });

  it('clears a column of any other table', () => {
    expect(clean({ kvt_instructions: null, version: '*' }, 'PATCH', 'msemr_goal')).toEqual({
      kvt_instructions: null,
      version: '*',
    });
  });
});

// A plain number is put in single quotes and encoded as Base64, so 15 becomes W/"JzE1Jw==". A
// missing or unreadable version falls back to the default tag with PATCH, whereas the POST above
// with a null version sends none.
it.each([
  ['15', `W/"${btoa("'15'")}"`],
  [null, DEFAULT_ETAG_VERSION],
  ['nonsense', DEFAULT_ETAG_VERSION],
])('turns the version %s into an entity tag', (version, tag) => {
  expect(clean({ version }, 'PATCH', 'msemr_goal')).toEqual({ version: tag });
});
