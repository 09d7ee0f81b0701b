/*
 * Checks two readers against the clinical test database, which is reset before each test: the
 * profile fields of a learner, and the current authorization of an episode. The first group
 * reduces the loaded sections to one line each, so that order, grouping and omissions show in a
 * single comparison. The last test adds authorizations one by one and reads again after each step.
 */
import { addDays, format } from 'date-fns';
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { readCurrentAuthorization } from './authorizations';
import { loadClientProfileFields } from './clientProfileFields';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

describe('the profile fields of an agency', () => {
  // The optional chaining turns the loader's null into undefined, while an empty list stays an
  // empty list.
  const titles = async () =>
    (await loadClientProfileFields(clinical.id('mia').toUpperCase()))?.map(
      ({ name, fields }) => `${name}: ${fields.map((field) => field.name)}`,
    );

  it('come in the agency’s order, without those that have no value', async () => {
    // A blank text and items that are no JSON both count as no value, so the allergies field must
    // vanish without an error.
    await clinical.rows(
      "UPDATE kvt_clientfieldvalue SET kvt_displaytext = ' ', kvt_items = 'broken' WHERE id = ?",
      clinical.id('mia-allergies'),
    );
    // A section without a sort order comes last, which is why Clinical closes the expected list.
    await clinical.rows(
      'UPDATE kvt_clientfieldsection SET kvt_sortorder = NULL WHERE id = ?',
      clinical.id('fields-clinical'),
    );
    expect(await titles()).toEqual([
      'Care Team: Supervising BCBA,Clinical team',
      'Interests: Likes',
      'Clinical: Primary diagnosis',
    ]);
  });

  it('are the learner’s in whichever letters the server writes the id', async () => {
    const fields = await titles();
    await clinical.rows('UPDATE kvt_clientfieldvalue SET kvt_patient_id = upper(kvt_patient_id)');
    expect(await titles()).toEqual(fields);
  });

  it('tells an agency without fields from a learner without values', async () => {
    await clinical.rows('DELETE FROM kvt_clientfieldvalue');
    expect(await titles()).toEqual([]);
    // Without definitions the loader gives null, not an empty list.
    await clinical.rows('DELETE FROM kvt_clientfielddefinition');
    expect(await titles()).toBeUndefined();
  });
});

it('takes the authorization that covers today, from its first day to its last', async () => {
  const authorize = (id: string, from: number | null, to: number | null, memberId: string) => {
    const day = (days: number | null) =>
      days === null ? null : `${format(addDays(new Date(), days), 'yyyy-MM-dd')} 00:00:00`;
    return Promise.all([
      clinical.put('msemr_coverage', { id: `coverage ${id}`, msemr_subscriberid: memberId }),
      clinical.put('kvtemr_authorization', {
        id,
        kvtemr_episodeofcare_id: 'episode',
        kvt_coverage_id: `coverage ${id}`,
        kvtemr_periodstartdate: day(from),
        kvtemr_periodenddate: day(to),
      }),
    ]);
  };
  const memberId = async () => (await readCurrentAuthorization('episode'))?.memberId;
  await authorize('over', -90, -2, 'last year');
  await authorize('planned', 2, 90, 'next year');
  expect(await memberId()).toBeUndefined();
  // Missing dates set no bounds, so this one counts as long as no dated authorization covers
  // today.
  await authorize('open', null, null, 'without dates');
  expect(await memberId()).toBe('without dates');
  // Starts and ends today: both days are included, and it outranks the one without dates.
  await authorize('one day', 0, 0, 'today');
  expect(await memberId()).toBe('today');
});
