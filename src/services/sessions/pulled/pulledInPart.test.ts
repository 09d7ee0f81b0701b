/*
 * Has one table fail in sync after sync while another device's trial and score wait on the server,
 * and watches the summary row there. The note and settle functions are connected to the window, so
 * each sync runs them as the app does. While the answers are missing the foreign score must stand;
 * once their table comes again, the same path must replace it with the full one.
 */
import { expect, it } from 'vitest';
import { openPushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import { TA_YES_ID } from '../../../config/taskAnalysis';

const server = await serveTests();

it('leaves the score that another device has sent while a part of what it recorded is missing here', async () => {
  const window = await openPushWindow(server, 'platform');
  const { notePulledSessionData, settlePulledSessionData } = await import('./settlePulledSessionData');
  window.connectSync({ notePulledSessionData, settlePulledSessionData });
  window.connectQueries({ signedInUserId: () => window.id('clinician') });
  const { syncService } = await import('../../sync/syncService');
  const { combineGuids } = await import('../../../ground/ids/ids');

  const summaryId = combineGuids(window.id('mia-steps'), window.id('session-ready'));
  const score = () => {
    const row = window.remote('msemr_observation', summaryId);
    return [row?.msemr_valuerationumeratorvalue, row?.msemr_valueratiodenominatorvalue];
  };
  expect(score()).toEqual([2, 3]);

  // Another device adds a trial with three right answers, and its score doesn't know of one of them yet.
  const trialId = crypto.randomUUID();
  window.changeElsewhere('msemr_observationcomponent', trialId, {
    msemr_observation_id: summaryId,
    kvt_sequence: 2,
    statuscode: 'Completed',
  });
  // Three right answers turn 2 of 3 into 5 of 6. The score sent below says 4 of 5, so it lacks one
  // of them.
  for (const step of [1, 2, 3]) {
    window.changeElsewhere('kvt_goaltargetobservation', crypto.randomUUID(), {
      kvt_observationcomponent_id: trialId,
      kvt_goaltarget_id: window.id(`mia-steps-step-${step}`),
      kvt_valuecodeableconcept_id: TA_YES_ID,
    });
  }
  window.changeElsewhere('msemr_observation', summaryId, {
    msemr_valuerationumeratorvalue: 4,
    msemr_valueratiodenominatorvalue: 5,
  });

  const failing = server.control.addRule({
    match: { path: '/api/v1/pull' },
    do: { pullError: 'kvt_goaltargetobservation' },
  });
  // From the second failure on a sync goes without the table.
  for (let failure = 0; failure < 3; failure += 1) {
    // Settling now would score the new trial without its answers and send that over the 4 of 5.
    await syncService.sync('manual');
    expect(score()).toEqual([4, 5]);
  }
  server.control.removeRule(failing);
  await syncService.sync('manual');
  // Polled, as the new score need not be on the server the moment the sync resolves.
  await expect.poll(score).toEqual([5, 6]);
  await window.close();
});
