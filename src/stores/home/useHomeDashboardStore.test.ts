/*
 * Runs the home dashboard's store against the clinical test database, while the two server queues
 * are answered by spies. Before each test the database, the stores and the spies are set back, the
 * signature tables are emptied and a clinician is signed in. A test then sets what the server
 * answers, calls the store's actions and looks at the state that results. Many checks compare list
 * objects by identity, because the store promises to keep a list that didn't change and tells a
 * switched-off queue by its marker.
 */
import { addHours } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { recordSupervisorCosignature } from '../../services/signing/recordSignatures';
import {
  CaregiverQueueUnavailableError,
  type SignatureRequest,
  supervisorSignatureService,
} from '../../services/signing/supervisorSignatureService';
import { useAuthStore } from '../auth/useAuthStore';
import { useSessionsStore } from '../sessions/useSessionsStore';
import { CAREGIVER_QUEUE_OFF, SUPERVISOR_QUEUE_OFF } from './HomeDashboardState';
import { loadOverlappingProviders } from './homeDashboardQuery';
import { useHomeDashboardStore } from './useHomeDashboardStore';

const clinical = setUpClinicalDb();
/**
 * Asks for the state anew at each call; a state object kept from before a load would still show
 * the old lists.
 */
const store = () => useHomeDashboardStore.getState();
const fetchSupervisor = vi.spyOn(supervisorSignatureService, 'fetchSupervisorSignatures');
const fetchCaregiver = vi.spyOn(supervisorSignatureService, 'fetchCaregiverSignatures');
/**
 * Read by the flag mock at each call, so a test can switch signing on or off between two loads.
 */
let isSigningOn = true;

const request = (name: string, noteVersion = 'v1'): SignatureRequest & { supervisorId: string } => ({
  // The platform writes ids in capitals.
  encounterServiceId: clinical.id(name).toUpperCase(),
  providerId: clinical.id('clinician'),
  sessionStart: '2026-03-02T10:00:00Z',
  submittedOn: '2026-03-02T12:00:00Z',
  noteVersion,
  supervisorId: clinical.id('supervisor'),
});

/** Gives the function that answers. */
function answerLater() {
  // The promise runs its executor at once, so `answer` is the real resolver before this function
  // returns. Until the mock is changed, each fetch gets this same pending promise.
  let answer: (rows: SignatureRequest[]) => void = () => undefined;
  fetchCaregiver.mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  return (rows: SignatureRequest[]) => answer(rows);
}

beforeEach(async () => {
  isSigningOn = true;
  // The other flags follow isSigningOn together, the one for ABC observations included.
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
    (flag) => isSigningOn && flag !== 'enableUnsyncedSessionsNotice',
  );
  fetchSupervisor.mockReset().mockResolvedValue([]);
  fetchCaregiver.mockReset().mockResolvedValue([]);
  await clinical.reset();
  // Signatures that come with the seeded data would hide notes from the queues or add refusal
  // codes, so both tables start empty.
  await clinical.rows('DELETE FROM kvt_attestation');
  await clinical.rows('DELETE FROM signature_upload_queue');
  resetAllStores();
  // Comes after the reset of the stores, so that the reset can't take the user away again.
  useAuthStore.setState({ userId: clinical.id('clinician') });
});
afterEach(() => {
  // The retry test leaves its fake timers on, and the account-change test leaves isFastEnvSwitch
  // set; neither may reach the next test.
  vi.useRealTimers();
  useAuthStore.setState({ userId: null, isFastEnvSwitch: false });
});

it('reads the last 30 days up to tonight, and keeps what it has when a read fails', async () => {
  await store().load();
  const ids = store().sessions?.map(({ id }) => id) ?? [];
  const listed = (name: string) => ids.includes(clinical.id(name));
  // The range ends with today, so tomorrow's session is left out.
  expect(['session-today-1300', 'session-incomplete', 'session-tomorrow'].map(listed)).toEqual([
    true,
    true,
    false,
  ]);
  expect(store()).toMatchObject({ unreadable: false, abcReview: [], supervisorSignatures: [] });

  // With each query rejected, the sessions can't be read: the earlier ones have to stay, marked
  // unreadable.
  const failing = vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('disk'));
  await store().load();
  failing.mockRestore();
  expect(store().unreadable).toBe(true);
  expect(store().sessions).toHaveLength(ids.length);
});

it('follows what is done with a session, without asking the server, and reads nothing twice', async () => {
  // The sessions store needs its own list too, since cancelSession is called there. Clearing the
  // mock afterwards forgets the fetch made by this load, so the last check counts only what
  // following does.
  await Promise.all([store().load(), useSessionsStore.getState().loadSessions()]);
  fetchCaregiver.mockClear();
  const id = clinical.id('session-today-1300');
  const status = () => store().sessions?.find((session) => session.id === id)?.status;
  expect(status()).not.toBe('canceled');
  // The calendar shows the cancellation before it is written.
  let following: Promise<void> | undefined;
  // followSessions is called from within the store's notification, at a moment when the database
  // may still hold the old status. The promise it gives must nevertheless end with the canceled
  // session in the list.
  const unfollow = useSessionsStore.subscribe(() => {
    following = store().followSessions();
  });
  useSessionsStore.getState().cancelSession(id, 'StudentAbsence');
  unfollow();
  await following;
  expect(status()).toBe('canceled');
  const { sessions } = store();
  await store().followSessions();
  // Nothing was written since the last read, so the very same array has to remain.
  expect(store().sessions).toBe(sessions);
  expect(fetchCaregiver).not.toHaveBeenCalled();
});

it('asks the server for no queue that is switched off, and for none during a change of accounts', async () => {
  isSigningOn = false;
  await store().load();
  // Compared by identity, because an empty queue that was really read would equal the marker.
  expect(store().supervisorSignatures).toBe(SUPERVISOR_QUEUE_OFF);
  expect(store().caregiverSignatures).toBe(CAREGIVER_QUEUE_OFF);
  isSigningOn = true;
  useAuthStore.setState({ isFastEnvSwitch: true });
  await store().load();
  // Covers both loads: the one with signing off and the one during the change of accounts.
  expect(fetchSupervisor).not.toHaveBeenCalled();
  expect(fetchCaregiver).not.toHaveBeenCalled();
});

describe('notes to co-sign', () => {
  it('come with their names, and leave when they are signed here, until the signature is refused', async () => {
    clinical.signIn('supervisor');
    // The queue picks the signatures given on this device, and their refusals, by the auth store's
    // user.
    useAuthStore.setState({ userId: clinical.id('supervisor') });
    const session = clinical.id('session-submitted');
    // The second row belongs to a session that this device doesn't have; it has to be listed with
    // null names, not dropped.
    fetchSupervisor.mockImplementation(async () => [
      request('session-submitted'),
      { ...request('session-submitted'), encounterServiceId: 'ELSEWHERE' },
    ]);
    await store().load();
    expect(store().supervisorSignatures).toMatchObject([
      {
        patientName: 'Mia Stone',
        providerName: 'Ada Moss',
        serviceName: 'Direct Treatment',
        refusalCode: null,
      },
      { patientName: null, providerName: null, serviceName: null },
    ]);

    const drawing = { paths: ['M1 1 L2 2'], canvasWidth: 320, canvasHeight: 120 };
    await recordSupervisorCosignature({
      ...drawing,
      encounterAssignmentId: session,
      noteVersion: 'v1',
      supervisorId: clinical.id('supervisor'),
    });
    await store().load();
    // The signature for v1 hides the note of v1, which leaves the row from elsewhere.
    expect(store().supervisorSignatures).toHaveLength(1);
    // Once refused, the signature hides the note no longer: the row comes back with the reason.
    await clinical.rows(
      "UPDATE signature_upload_queue SET refusedAt = 'now', refusalCode = 'note_not_submitted'",
    );
    await store().load();
    expect(store().supervisorSignatures?.[0]).toMatchObject({ refusalCode: 'note_not_submitted' });

    // The far-off date makes this signature later than the refused one, whatever the clock says.
    await recordSupervisorCosignature({
      ...drawing,
      encounterAssignmentId: session,
      noteVersion: 'v2',
      savedAtIso: '2999-01-01T00:00:00Z',
      supervisorId: clinical.id('supervisor'),
    });
    // The signature for v2 doesn't cover v3, so the note is listed again. Its refusal code is gone
    // all the same, because a later signature stands after the refused one.
    fetchSupervisor.mockImplementation(async () => [{ ...request('session-submitted'), noteVersion: 'v3' }]);
    await store().load();
    expect(store().supervisorSignatures).toMatchObject([{ noteVersion: 'v3', refusalCode: null }]);
  });

  it('keep their list object while nothing changes, and their rows when the server fails', async () => {
    // Builds a new array for each fetch, so the identity check below shows that the merge kept the
    // earlier list.
    fetchSupervisor.mockImplementation(async () => [request('session-submitted')]);
    await store().load();
    const queue = store().supervisorSignatures;
    await store().load();
    expect(store().supervisorSignatures).toBe(queue);
    fetchSupervisor.mockRejectedValue(new Error('HTTP 500'));
    await store().load();
    expect(store().supervisorSignatures).toBe(queue);
    expect(store().supervisorSignaturesUnreadable).toBe(true);
  });
});

it('reads one row more for each note that waits: its names', async () => {
  // Guards against lookups that read whole tables, or the same rows repeatedly, as the queue
  // grows.
  const reading = vi.spyOn(databaseService, 'executeSql');
  const rowsRead = async (waiting: string[]) => {
    reading.mockClear();
    fetchCaregiver.mockResolvedValue(waiting.map((name) => request(name)));
    await store().load();
    expect(store().caregiverSignatures).toHaveLength(waiting.length);
    // The spy's results are promises of row lists; flattened, they count rows and not queries.
    const answers = await Promise.all(reading.mock.results.map(({ value }) => value));
    return answers.flat().length;
  };
  const withNone = await rowsRead([]);
  // With no note waiting the names aren't looked up at all. Three notes add three rows, as the
  // emptied upload queue has no refusals to give.
  expect(await rowsRead(['session-submitted', 'session-ready', 'session-incomplete'])).toBe(withNone + 3);
  reading.mockRestore();
});

it('a signed note stays away although an older answer still lists it', async () => {
  fetchCaregiver.mockResolvedValue([request('session-submitted'), request('session-ready')]);
  await store().load();
  // From here the server's answer is held back, so that the removal falls between the question and
  // the answer.
  const answer = answerLater();
  const loading = store().load();
  store().removeCaregiverSignature(clinical.id('session-submitted'));
  answer([request('session-submitted'), request('session-ready')]);
  await loading;
  expect(store().caregiverSignatures?.map(({ encounterServiceId }) => encounterServiceId)).toEqual([
    clinical.id('session-ready').toUpperCase(),
  ]);
});

it('nothing that was asked for one account reaches the next', async () => {
  const answer = answerLater();
  const loading = store().load();
  // Falls while the load is under way. The sessions are checked as well as the queues, since their
  // late answer must be dropped too.
  store().reset();
  answer([request('session-submitted')]);
  await loading;
  expect(store()).toMatchObject({ sessions: null, caregiverSignatures: null, supervisorSignatures: null });
});

it('asks three times more for a caregiver queue that the server can’t tell, while a home screen is in front', async () => {
  // Fakes just the two functions that the retries use; the date stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  fetchCaregiver.mockRejectedValue(new CaregiverQueueUnavailableError(90_000));
  const release = store().holdCaregiverRetries();
  await store().load();
  expect(store()).toMatchObject({ caregiverSignaturesUnavailable: true, caregiverSignatures: null });
  const calls = async (milliseconds: number) => {
    await vi.advanceTimersByTimeAsync(milliseconds);
    await vi.waitFor(() => expect(store().caregiverSignaturesUnavailable).toBe(true));
    return fetchCaregiver.mock.calls.length;
  };
  // The server asks for 90 s, more than the first delay of 60 s, so the second fetch comes at 90
  // s. After that the doubled delays are the longer ones: 120 s, then 240 s. Three retries are the
  // limit, so another 600 s bring no fifth fetch.
  expect(await calls(89_000)).toBe(1);
  expect(await calls(1_000)).toBe(2);
  expect(await calls(120_000)).toBe(3);
  expect(await calls(240_000)).toBe(4);
  expect(await calls(600_000)).toBe(4);
  release();
  // This load makes the fifth fetch itself. With nobody holding the retries, its failure schedules
  // nothing more.
  await store().load();
  expect(await calls(600_000)).toBe(5);
});

it('names the others who work with the learner at the same time', async () => {
  await store().load();
  const session = store().sessions?.find(({ id }) => id === clinical.id('session-today-1300'));
  if (!session) throw new Error('The session is not listed');
  // The stored row serves as the pattern for the others, so they share its learner and, unless
  // changed, its period.
  const [row] = await clinical.rows('SELECT * FROM kvt_encounterassignment WHERE id = ?', session.id);
  const { Deleted: _mark, deleted: _otherMark, ...assignment } = row ?? {};
  const other = { ...assignment, kvt_encounterpractitioner_id: clinical.id('supervisor') };
  const later = addHours(session.startDate, 1).toISOString();
  await clinical.put('kvt_encounterassignment', { ...other, id: 'overlaps' });
  // Starts when the session is over; a start that meets the end is no overlap.
  await clinical.put('kvt_encounterassignment', { ...other, id: 'touches', kvt_periodstart: later });
  // Has the same practitioner and period under another id, so the comparison of practitioners has
  // to leave it out.
  await clinical.put('kvt_encounterassignment', { ...assignment, id: 'own' });
  expect(await loadOverlappingProviders([session])).toEqual(new Map([[session.id, ['Sam Reyes']]]));
  // A session without an end gets no entry at all, unlike one that was looked up and has nobody
  // beside it, which gets an empty list.
  expect(await loadOverlappingProviders([{ ...session, endDate: undefined }])).toEqual(new Map());
  // Withdrawn by the organisation
  await clinical.put('kvt_encounterassignment', { ...other, id: 'overlaps', statuscode: 'Inactive' });
  expect(await loadOverlappingProviders([session])).toEqual(new Map([[session.id, []]]));
});
