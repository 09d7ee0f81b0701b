/*
 * Stores a person's choice and two later changes by rules for one target, then checks whether
 * restoreChosenPhases puts the choice back in force. The choice wins only when none of the rules
 * behind the later changes leads from the chosen phase. History, goal row and queue are checked
 * together, because a restored choice has to show in all three.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { readPhaseInForce } from './lifecycleActivities';
import { savePhaseProgressionConfig } from './phaseRuleStorage';
import { defaultPhaseProgressionConfig } from './phaseRules';
import { restoreChosenPhases } from './restoreChosenPhases';

const clinical = setUpClinicalDb();
const SUSTAINING = 'bb0bef82-45e9-e911-a95d-000d3a36e933';
const HOUR_MS = 3_600_000;

beforeEach(() => clinical.reset());

it.each([
  ['stays in force when rules of an earlier phase have moved the target on since', 'OnHold'],
  ['is followed by the changes that its own rules make', 'Active'],
  ['is followed by them also when rules had led to the same phase', 'Completed'],
])('a phase that somebody chose %s', async (_case, chosen) => {
  const targetId = clinical.id('mia-trials');
  const config = defaultPhaseProgressionConfig(targetId);
  // The rules must be stored, because a change whose rule can't be loaded is left alone.
  await savePhaseProgressionConfig({ kind: 'target', targetId }, config);
  const ruleFrom = (from: string, to: string) =>
    config.rules.find(({ phase, changeTo }) => phase === from && changeTo === to)?.id ?? '';
  // The id names the case because restoreChosenPhases remembers tried ids for as long as its
  // module is loaded.
  const change = (hoursAgo: number, status: string, achievement: string | null, ruleId: string | null) =>
    clinical.put('kvt_goallifecycleactivity', {
      id: `${chosen}-${hoursAgo}`,
      kvt_goal_id: targetId,
      kvt_lifecyclestatus: status,
      kvt_achievementstatus_id: achievement,
      kvt_changedon: toSqlUtcDateTime(new Date(Date.now() - hoursAgo * HOUR_MS)),
      kvt_changedby_id: ruleId ? SYSTEM_CONTACT_ID : clinical.id('supervisor'),
      kvt_phasechangecriteria_id: ruleId,
      statecode: 'Active',
    });
  await change(30, chosen, chosen === 'Completed' ? SUSTAINING : null, null);
  await change(20, 'Completed', SUSTAINING, ruleFrom('in-progress', 'maintenance'));
  await change(10, 'Active', null, ruleFrom('maintenance', 'in-progress'));
  await clinical.rows("UPDATE msemr_goal SET kvtemr_lifecyclestatus = 'Active' WHERE id = ?", targetId);
  // Counted after the setup, since storing the rules queues inserts too.
  const queuedBefore = (await clinical.queued()).length;

  // Before the supervisor signs in nothing may be queued, as only the one who chose writes the
  // choice.
  await restoreChosenPhases();
  expect((await clinical.queued()).length).toBe(queuedBefore);
  clinical.signIn('supervisor');
  await restoreChosenPhases();
  // Both rules lead from other phases than OnHold, so their changes move to one and two seconds
  // before the choice.
  const inForce = chosen === 'OnHold' ? 'OnHold' : 'Active';
  expect(await readPhaseInForce(targetId)).toMatchObject({ status: inForce });
  const [row] = await clinical.rows(
    'SELECT kvtemr_lifecyclestatus AS status FROM msemr_goal WHERE id = ?',
    targetId,
  );
  expect(row).toEqual({ status: inForce });
  expect((await clinical.queued()).length > queuedBefore).toBe(chosen === 'OnHold');
});
