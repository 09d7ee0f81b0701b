/*
 * Runs loadAutoPopulatedItems against a test database and checks which items reach which list.
 * Before a test the observations are deleted, the goal activities are dated back to 2020 and the
 * ready session is put at 10:00 to 11:00 today, so the lists start empty and a test fills them
 * with the rows it adds. Times are counted from local midnight, because the service takes its day
 * from the local date on which the session starts.
 */
import { addHours, startOfDay } from 'date-fns';
import { beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { CONDITION_CHANGE_CODE_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { SqlValue } from '../../database/base/types';
import { toSqlUtcDateTime } from '../../shared/time/dates';
import { NdtAutoPopulationService } from './NdtAutoPopulationService';

// Vitest hoists this above the imports, so modules that load the sync service get the stub and a
// write here starts no push.
vi.mock('../sync/syncService', () => ({ syncService: { pushAfterMutation: vi.fn() } }));

const clinical = setUpClinicalDb();
/**
 * Hours from local midnight, as the UTC text that the columns hold. Negative hours fall on the day
 * before: at(-2) is 22:00 yesterday. The time zone is read at the call, so values made before and
 * after a change of TZ differ.
 */
const at = (hour: number) => toSqlUtcDateTime(addHours(startOfDay(new Date()), hour));
const load = () => NdtAutoPopulationService.loadAutoPopulatedItems(clinical.id('session-ready'));
/**
 * SQL placeholders stand for values, not for names, so table and column are pasted into the
 * statement.
 */
const set = (table: string, column: string, value: string, id: string) =>
  clinical.rows(`UPDATE ${table} SET ${column} = ? WHERE id = ?`, value, id);

beforeEach(async () => {
  await clinical.reset();
  await clinical.rows('DELETE FROM msemr_observation');
  // Outside the day of the session: a goal counts as new or changed once a test dates one of its
  // activities to today.
  await clinical.rows("UPDATE kvt_goallifecycleactivity SET kvt_changedon = '2020-01-01 00:00:00'");
  await set('kvt_encounterassignment', 'kvt_periodstart', at(10), clinical.id('session-ready'));
  await set('kvt_encounterassignment', 'kvt_periodend', at(11), clinical.id('session-ready'));
});

it('lists what was created and changed on the day of the session', async () => {
  // toMatchObject compares the length of arrays too, so an empty array here means an empty list.
  expect(await load()).toMatchObject({ createdSkillTargets: [], carePlanUpdates: [], failedSections: [] });
  // This target keeps its activity from 2020 and gets another at 9:00, so it is an older target
  // that changed today.
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'moved',
    kvt_goal_id: clinical.id('mia-count'),
    kvt_changedon: at(9),
    kvt_lifecyclestatus: 'Active',
    statecode: 'Active',
  });
  // Here the target's existing activities move to today, which makes the target itself new.
  await clinical.rows(
    'UPDATE kvt_goallifecycleactivity SET kvt_changedon = ? WHERE kvt_goal_id = ?',
    at(8),
    clinical.id('mia-prompted'),
  );
  const items = await load();
  expect(items.createdSkillTargets).toMatchObject([{ id: clinical.id('mia-prompted'), checked: false }]);
  // The new target is absent although its activity is of today, too: its first phase belongs to
  // its creation.
  expect(items.carePlanUpdates).toMatchObject([{ id: 'moved', label: expect.stringMatching(/: Active$/) }]);
});

it('lists a behavior that was added on the day, also while it has no objective', async () => {
  const id = clinical.id('mia-throwing');
  // Without goals the behavior can be found through its care plan alone, dated by CreatedAt.
  await clinical.rows('DELETE FROM msemr_careplangoal');
  await clinical.rows('UPDATE msemr_careplan SET CreatedAt = ?', at(-2));
  expect(await load()).toMatchObject({ createdBehaviors: [], failedSections: [] });
  await clinical.rows('UPDATE msemr_careplan SET CreatedAt = ?', at(9));
  expect(await load()).toMatchObject({
    createdSkillTargets: [],
    createdBehaviors: [{ id, label: 'Throwing things', checked: false }],
  });
});

it('lists a change of conditions on the day for which it was entered, also when that was further east', async () => {
  vi.stubEnv('TZ', 'America/Los_Angeles');
  // The session is set again, since the 10:00 from beforeEach was worked out in the earlier time
  // zone.
  await set('kvt_encounterassignment', 'kvt_periodstart', at(10), clinical.id('session-ready'));
  // New York is three hours ahead of Los Angeles: its midnight today is 21:00 yesterday here, and
  // its next midnight is 21:00 today. Going by the instant alone, the list would hold 'tomorrow'
  // and miss 'today'.
  const midnightInNewYork = { today: at(-3), tomorrow: at(21) };
  for (const [day, time] of Object.entries(midnightInNewYork)) {
    await clinical.put('msemr_observation', {
      id: day,
      kvt_target_id: clinical.id('mia-count'),
      msemr_code_id: CONDITION_CHANGE_CODE_ID,
      msemr_effectivetypedatetime: time,
      kvtemr_valuetext: 'New school',
      msemr_status: 'final',
      statecode: 'Active',
    });
  }
  const { carePlanUpdates } = await load();
  // Comes before the assertion, so that a failing one doesn't leave the time zone to later tests.
  vi.unstubAllEnvs();
  expect(carePlanUpdates).toMatchObject([{ id: 'today' }]);
});

it('tells what the user observed from what others did during the session', async () => {
  // The extra values are spread last and so replace the defaults, such as the quantity or the
  // state.
  const observe = (
    target: string,
    performer: string,
    session: string,
    values: Record<string, SqlValue> = {},
  ) =>
    clinical.put('msemr_observation', {
      id: `${target}-${performer}`,
      kvt_target_id: clinical.id(target),
      kvt_performer_id: clinical.id(performer),
      kvt_encounterservice_id: clinical.id(session),
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_effectivetypedatetime: at(10),
      msemr_status: 'final',
      msemr_valuetypequantityvalue: 2,
      statecode: 'Active',
      ...values,
    });
  // Starts after the ready session has ended at 11:00, so the two don't overlap.
  await set('kvt_encounterassignment', 'kvt_periodstart', at(15), clinical.id('session-today-1500'));
  // The user's own recording counts although it was made in another session, and it wins over the
  // supervisor's for the same target.
  await observe('mia-count', 'clinician', 'session-today-1500');
  await observe('mia-count', 'supervisor', 'session-ready');
  await observe('mia-prompted', 'supervisor', 'session-ready');
  // Neither the user's own nor from an overlapping session, so this target must not appear.
  await observe('mia-trials', 'supervisor', 'session-today-1500');
  await observe('mia-trials', 'clinician', 'session-ready', { statecode: 'Inactive' });
  await observe('mia-rate', 'clinician', 'session-ready', {
    msemr_valuetypequantityvalue: null,
    kvtemr_valuetext: 'Only a comment',
  });
  // Has no quantity either, but is listed, unlike the bare comment above.
  await observe('mia-throwing-abc', 'clinician', 'session-ready', {
    msemr_valuetypequantityvalue: null,
    msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
  });
  // Own and at the same time as the ready session, yet left out because its session is canceled.
  await observe('mia-total-duration', 'clinician', 'session-incomplete');
  await set('kvt_encounterassignment', 'kvt_periodstart', at(10), clinical.id('session-incomplete'));
  await set('kvt_encounterassignment', 'statuscode', 'Canceled', clinical.id('session-incomplete'));
  const { observedTargets, observedBehaviors } = await load();
  // Both sides are sorted, so the test doesn't depend on the order of the list.
  expect(observedTargets.map(({ id, source }) => [id, source]).sort()).toEqual(
    [
      [clinical.id('mia-count'), 'own'],
      [clinical.id('mia-prompted'), 'overlapping'],
    ].sort(),
  );
  expect(observedBehaviors).toMatchObject([{ id: clinical.id('mia-throwing-abc'), source: 'own' }]);
});

it('names every list when the session cannot be read', async () => {
  // With nobody signed in, reading the session throws before a query runs, and the five section
  // names come back as failed.
  clinical.signIn(null);
  expect((await load()).failedSections).toHaveLength(5);
});
