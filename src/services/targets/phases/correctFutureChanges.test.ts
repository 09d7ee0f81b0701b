/*
 * Checks that counting starts in the present although a device's clock runs ahead. The real clock
 * plays the device, answerAt sets the time of the server, and results are read back through
 * loadCountingStart and readPhaseInForce. Each test starts from reset data with the supervisor
 * signed in.
 */
import { beforeEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { noteServerDate } from '../../../ground/platform/serverClock';
import { changeTargetPhase } from '../../../queries/targets/targetPhases';
import { loadCountingStart } from '../counting/countingPeriod';
import { correctFutureChanges } from './correctFutureChanges';
import { readPhaseInForce } from './lifecycleActivities';

const clinical = setUpClinicalDb();
const target = () => clinical.id('mia-trials');
const DAY_MS = 86_400_000;
const answerAt = (time: number) => noteServerDate(new Date(time).toUTCString());
/**
 * Without a counting start this is NaN, which fails every comparison below.
 */
const countsSince = async () => Date.parse((await loadCountingStart(target()))?.since ?? '');

beforeEach(async () => {
  await clinical.reset();
  clinical.signIn('supervisor');
});

it('a phase begins at the time of the server when the clock of the device runs ahead', async () => {
  const serverNow = Date.now() - DAY_MS;
  answerAt(serverNow);
  await changeTargetPhase(target(), 'OnHold');
  expect(Math.abs((await countsSince()) - serverNow)).toBeLessThan(60_000);
});

it('data count again once the change that a wrong clock dated in the future is followed by another', async () => {
  answerAt(Date.now());
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'by a clock that runs ahead',
    kvt_goal_id: target(),
    kvt_lifecyclestatus: 'OnHold',
    kvt_changedon: new Date(Date.now() + 30 * DAY_MS).toISOString(),
    kvt_changedby_id: clinical.id('clinician'),
    statecode: 'Active',
  });
  // The future change is the clinician's, so the supervisor's device leaves it alone.
  await correctFutureChanges();
  expect(await clinical.queued()).toEqual([]);

  await changeTargetPhase(target(), 'Active');
  expect(await countsSince()).toBeGreaterThan(Date.now());
  // Now the supervisor made the newest change: it moves to the present, and the clinician's to one
  // second earlier, which keeps their order.
  await correctFutureChanges();
  expect(await countsSince()).toBeLessThanOrEqual(Date.now());
  expect(await readPhaseInForce(target())).toMatchObject({ status: 'Active' });
});
