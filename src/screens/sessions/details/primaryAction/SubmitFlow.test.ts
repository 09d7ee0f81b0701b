import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { installHostBridges } from '../../../../../tests/support/hostBridges';
import { OBSERVATION_CODE_IDS } from '../../../../config/clinicalIds';
import { databaseService } from '../../../../database/databaseService';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { sessionNotePersister } from '../../../../services/notes/drafts/SessionNotePersister';
import type { Session } from '../../../../services/sessions/list/Session';
import type { ValidationOutcome } from '../../../../services/sessions/validation/getValidationOutcome';
import { onlineValidationStatusService } from '../../../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../../../services/sync/syncService';
import { sleep } from '../../../../shared/time/waiting';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { SubmitFlow, type SubmitScreen } from './SubmitFlow';

// Only `sleep` is replaced, so the pause of 2,500 ms before a retry passes at once and can still
// be asserted. Vitest hoists this call above the imports, which is why `SubmitFlow` gets the
// replaced function too.
vi.mock(import('../../../../shared/time/waiting'), async (original) => ({
  ...(await original()),
  sleep: vi.fn(async () => {}),
}));

const clinical = setUpClinicalDb();
installHostBridges({ database: false });
const navigate = vi.fn();
const onChecking = vi.fn();
const readOutcome = vi.fn<() => Promise<ValidationOutcome>>();

let alerts: ReturnType<typeof catchAlerts>;
let session: Session | null;
let isOnline: boolean;

/**
 * Builds a new flow for each submit, so no running state carries over from the last one. `edit` is
 * not supplied: a test whose timing gate answers `switchToSessionEditMode` would fail on the call.
 */
const flow = () =>
  new SubmitFlow({
    sessionId: session?.id ?? '',
    navigation: { navigate, replace: vi.fn() },
    stopwatches: new SessionStopwatches(''),
    getSession: () => session,
    isHere: () => true,
    isOwner: () => true,
    isOnline: () => isOnline,
    onChecking,
  } as Partial<SubmitScreen> as SubmitScreen);

const read = (name: string) => useSessionsStore.getState().fetchSessionById(clinical.id(name));
/**
 * Takes the id from `session` when it is called, so call it inside a test, after `beforeEach` has
 * read the session.
 */
const verdict = (validationStatus: string): ValidationOutcome => ({
  kind: 'status',
  status: {
    encounterServiceId: session?.id ?? '',
    validationStatus,
    declinedReason: null,
    version: null,
  },
});

beforeEach(async () => {
  // The mocks above live as long as the module. Without this, calls from an earlier test would
  // break `not.toHaveBeenCalled` and `toHaveBeenCalledOnce`.
  vi.clearAllMocks();
  alerts = catchAlerts();
  // Keeps writes of a test from setting off a push or queueing a validation.
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
  // `restoreAllMocks` does not undo this, as it is no spy. Keep passing the same function: a
  // property that `defineProperty` newly creates is fixed, and defining it again passes only with
  // an identical value.
  Object.defineProperty(onlineValidationStatusService, 'getOnlineValidationOutcome', { value: readOutcome });
  await clinical.reset();
  useAuthStore.setState({ userId: clinical.id('clinician') });
  session = await read('session-ready');
  isOnline = true;
});
afterEach(() => vi.restoreAllMocks());

it('opens the signing of a session that the server passes', async () => {
  readOutcome.mockResolvedValue(verdict('Passed'));
  await flow().submit();
  expect(navigate).toHaveBeenCalledWith('SignAndSubmitSession', { encounterAssignmentId: session?.id });
  // Exactly one pair: the note and data checks run inside the same checking phase as the verdict.
  expect(onChecking.mock.calls).toEqual([[true], [false]]);
});

it('asks again after a moment when the server did not answer', async () => {
  readOutcome.mockResolvedValueOnce({ kind: 'failed', noAnswer: true }).mockResolvedValue(verdict('Passed'));
  await flow().submit();
  expect(alerts.last()).toMatchObject({
    title: 'Couldn’t Check Validation',
    buttons: ['Cancel', 'Retry'],
  });
  // `submit()` has resolved although the question is still open, so the screen must not show a
  // check any more.
  expect(onChecking).toHaveBeenLastCalledWith(false);
  await alerts.press('Retry');
  // The retry starts from the answer to the alert and nobody awaits it, so the test has to poll
  // for its result.
  await vi.waitUntil(() => navigate.mock.calls.length > 0);
  expect(sleep).toHaveBeenCalledWith(2_500);
});

// A string stands for a status that the server reports, an object for a whole outcome without one.
// An empty button list means a plain alert: a refusal offers no retry.
it.each<[string, ValidationOutcome | string, string, string[]]>([
  ['refuses', 'Failed', 'was declined', []],
  ['still validates', 'Validating', 'still validating', ['Cancel', 'Retry']],
  ['doesn’t know', { kind: 'absent' }, 'has not passed validation yet', ['Cancel', 'Retry']],
])('stops a session that the server %s', async (_case, outcome, text, buttons) => {
  readOutcome.mockResolvedValue(typeof outcome === 'string' ? verdict(outcome) : outcome);
  await flow().submit();
  expect(alerts.last()).toMatchObject({ title: 'Session Cannot be Submitted', buttons });
  expect(alerts.last()?.message).toContain(text);
  // A reported verdict must be in the database even though the submit was stopped. An absent one
  // has nothing to store.
  if (typeof outcome === 'string') expect((await read('session-ready'))?.validationStatus).toBe(outcome);
  expect(navigate).not.toHaveBeenCalled();
});

it('asks for what is missing, and takes no zeros for data', async () => {
  readOutcome.mockResolvedValue(verdict('Passed'));
  // Removes the components but leaves the observations themselves, which is how a session looks
  // that holds only confirmed zeros: `readCollectedData` gives 'zeros', not 'none'.
  await clinical.rows(
    `DELETE FROM msemr_observationcomponent WHERE msemr_observation_id IN
       (SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?)`,
    session?.id ?? '',
  );
  await flow().submit();
  expect(alerts.last()?.message).toMatch(/^Please ensure data .* Confirm-zero marks alone/);
  // The data stay as they are and the note goes too, so the text changes from the one for missing
  // data to the one for both.
  session = session && { ...session, narrativeText: undefined };
  await flow().submit();
  expect(alerts.last()?.message).toMatch(/^Please complete the session note and ensure data/);
});

it('leaves no note behind that was typed and never saved', async () => {
  readOutcome.mockResolvedValue(verdict('Passed'));
  // For this class a note is optional and no data are asked for, so the unsaved draft is the only
  // obstacle left.
  session = session && { ...session, class: 'nonBillable', narrativeText: undefined };
  const hasDraft = vi.spyOn(sessionNotePersister, 'hasDraft').mockResolvedValue(true);
  await flow().submit();
  expect(alerts.last()?.message).toBe('Please complete the session note before submitting.');
  expect(navigate).not.toHaveBeenCalled();
  // Nothing but the draft changes. A single navigation over both submits shows that the draft
  // alone held the first one back.
  hasDraft.mockResolvedValue(false);
  await flow().submit();
  expect(navigate).toHaveBeenCalledOnce();
});

it('signs the saved note, whatever was typed over it and not saved', async () => {
  readOutcome.mockResolvedValue(verdict('Passed'));
  const { id = '', narrativeText: built = '' } = session ?? {};
  // The draft differs from the saved text. Since `narrativeText` is filled, `finish` never asks
  // for a draft and goes on.
  await sessionNotePersister.saveReviewDraft(id, [{ index: 0, title: null, built, text: 'Corrected.' }]);
  await flow().submit();
  expect([alerts.count(), navigate.mock.calls.length]).toEqual([0, 1]);
  await sessionNotePersister.clearReviewDraft(id);
});

it('waits for an ABC observation that another device has begun: nobody could finish it afterwards', async () => {
  // Turns on every flag at once, the online check included, so the verdict mocked below is still
  // needed to get as far as the ABC gate.
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  readOutcome.mockResolvedValue(verdict('Passed'));
  // Written straight into the table, as a row that arrives from elsewhere would be. 'preliminary'
  // is what makes it unfinished; the second put changes only that status.
  const observation = {
    id: 'begun elsewhere',
    msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
    kvt_target_id: clinical.id('mia-throwing-abc'),
    kvt_encounterservice_id: session?.id,
    msemr_status: 'preliminary',
    statecode: 'Active',
  };
  await clinical.put('msemr_observation', observation);
  await flow().submit();
  expect(alerts.last()?.title).toBe('Unfinished ABC observations');
  expect(navigate).not.toHaveBeenCalled();
  await clinical.put('msemr_observation', { ...observation, msemr_status: 'final' });
  await flow().submit();
  expect(navigate).toHaveBeenCalledWith('SignAndSubmitSession', { encounterAssignmentId: session?.id });
});

it('takes data that can’t be read for present', async () => {
  readOutcome.mockResolvedValue(verdict('Passed'));
  // Bound before the spy is set. Calling `databaseService.executeSql` inside the mock would call
  // the mock again without end.
  const executeSql = databaseService.executeSql.bind(databaseService);
  // Only the query for real observations fails; the others still run, so the session gets as far
  // as the data check. Any answer but `false` counts there as data.
  vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
    /^SELECT 1 FROM msemr_observation o/.test(sql)
      ? Promise.reject(new Error('disk I/O error'))
      : executeSql(sql, params),
  );
  await flow().submit();
  expect(navigate).toHaveBeenCalledWith('SignAndSubmitSession', { encounterAssignmentId: session?.id });
});

it('goes no further with a session that was sent, or offline without a passed validation', async () => {
  session = await read('session-submitted');
  await flow().submit();
  expect(alerts.last()?.title).toBe('Session Already Submitted');
  session = await read('session-pending');
  await flow().submit();
  expect(alerts.last()?.title).toBe('Validation In Progress');
  // A status outside the sent ones gets past the first check, so it is the stored 'Error' together
  // with being offline that stops this submit.
  session = { ...session, status: 'ready-to-submit', validationStatus: 'Error' } as Session;
  isOnline = false;
  await flow().submit();
  expect(alerts.last()?.title).toBe('Session Cannot be Submitted');
  // Holds for all three submits: two end before the verdict is due, and the offline one relies on
  // the stored status.
  expect(readOutcome).not.toHaveBeenCalled();
});
