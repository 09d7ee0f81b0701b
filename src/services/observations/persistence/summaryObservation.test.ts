/*
 * Checks that a summary written over an outdated local row reaches the server without undoing what
 * somebody else has changed in it meanwhile. The test server is shared, while each case opens and
 * closes a window of its own, once for each way of sending in `PUSH_PATHS`. A first pull gives the
 * device the comment 'One'; then the other person's change and the device's own write miss each
 * other until push and pull bring them together.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import { combineGuids } from '../../../ground/ids/ids';

const EXCLUDED = '[Excluded from analysis] Ill — Ana Reyes on 2030-01-01T10:00:00.000Z';

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('one more trial of a data point, sent through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
  });
  afterEach(() => window.close());

  const comment = { kvtemr_valuetext: 'Two, much longer' };
  const exclusion = { kvtemr_valuetext: `One\n${EXCLUDED}`, msemr_status: 'entered-in-error' };
  it.each<[string, Record<string, string>, 'push' | 'pull']>([
    ['changed the comment', comment, 'push'],
    ['excluded the data', exclusion, 'push'],
    ['excluded the data, and shows it before it is sent', exclusion, 'pull'],
  ])('takes nothing back from the supervisor who %s', async (_, theirs, first) => {
    const [sessionId, targetId] = [window.id('session-ready'), window.id('mia-count')];
    const id = combineGuids(targetId, sessionId);
    window.changeElsewhere('msemr_observation', id, { kvtemr_valuetext: 'One' });
    await window.pull();
    // Not pulled before the write below: the device still works from the row with 'One'.
    window.changeElsewhere('msemr_observation', id, theirs);

    const { upsertSummary } = await import('./summaryObservation');
    await window.databaseService.transaction((tx) =>
      upsertSummary(tx, {
        sessionId,
        targetId,
        patientId: null,
        performerId: window.id('clinician'),
        categoryId: null,
        codeId: '11111111-1111-4111-8111-111111111111',
        status: 'final',
        rewritesStatus: true,
        effectiveAt: '2030-01-01T10:00:00.000Z',
        values: { kvtemr_valueinteger: 99 },
      }),
    );
    await window[first]();
    expect(await window.local('msemr_observation', id)).toMatchObject(theirs);
    await window.push();
    await window.pull();
    expect(await window.queued()).toEqual([]);
    // Neither side may win as a whole: the row ends with their columns and the 99 written here,
    // locally and on the server.
    const merged = { ...theirs, kvtemr_valueinteger: 99 };
    expect(await window.local('msemr_observation', id)).toMatchObject(merged);
    const { serverRowToLocal } = await import('../../sync/conflict/localForm');
    const remote = window.remote('msemr_observation', id) ?? {};
    expect(await serverRowToLocal('msemr_observation', remote)).toMatchObject(merged);
  });
});
