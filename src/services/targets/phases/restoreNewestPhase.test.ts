/*
 * Lets two people change one target's phase before either device has synced, with the other change
 * reaching the server first. The row then has to end with the newer change, whichever was synced
 * first.
 */
import { expect, it } from 'vitest';
import { openPushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import { LIFECYCLE_STATUS_OPTIONS } from '../../../config/optionSets';

const server = await serveTests();
const MINUTE_MS = 60_000;

it.each([
  { first: 'the older change', minutesLater: -1, kept: 'Accepted' },
  { first: 'the newer change', minutesLater: 1, kept: 'OnHold' },
])('of two changes of a phase the newer one counts, when $first was synced first', async (change) => {
  const window = await openPushWindow(server, 'platform');
  const targetId = window.id('mia-chain');
  window.connectQueries({ signedInUserId: () => window.id('clinician') });
  const { changeTargetPhase } = await import('../../../queries/targets/targetPhases');
  const { restoreNewestPhases } = await import('./restoreNewestPhase');
  await changeTargetPhase(targetId, 'Baseline');
  window.changeElsewhere('msemr_goal', targetId, { kvtemr_lifecyclestatus: 'OnHold' });
  // One minute either way decides which change is newer; the local one is made now.
  window.changeElsewhere('kvt_goallifecycleactivity', crypto.randomUUID(), {
    kvt_goal_id: targetId,
    kvt_lifecyclestatus: 'OnHold',
    kvt_changedby_id: window.id('supervisor'),
    kvt_changedon: new Date(Date.now() + change.minutesLater * MINUTE_MS).toISOString(),
    statecode: 'Active',
  });
  await window.push();
  await window.pull();
  // The pulled row says OnHold in both cases, so only the history tells whether it is right.
  expect(await window.local('msemr_goal', targetId)).toMatchObject({ kvtemr_lifecyclestatus: 'OnHold' });

  await restoreNewestPhases();
  await window.push();
  const row = window.remote('msemr_goal', targetId);
  expect(LIFECYCLE_STATUS_OPTIONS[Number(row?.kvtemr_lifecyclestatus)]).toBe(change.kept);
  // A second run must find nothing to do, or each sync would queue the row again.
  await restoreNewestPhases();
  expect(await window.queued()).toEqual([]);
});
