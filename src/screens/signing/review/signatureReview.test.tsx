// @vitest-environment jsdom
import { NavigationContainer, type NavigationProp, useNavigation } from '@react-navigation/native';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Alert, Text } from 'react-native';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { drawStroke } from '../../../../tests/support/window/drawStroke';
import { databaseService } from '../../../database/databaseService';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import type { HomeParams } from '../../../routes/routes';
import * as exports from '../../../services/notes/fetchSessionNoteExport';
import { supervisorSignatureService } from '../../../services/signing/supervisorSignatureService';
import { syncService } from '../../../services/sync/syncService';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';

import { CaregiverSignatureReviewScreen } from './CaregiverSignatureReviewScreen';
import { SupervisorSignatureReviewScreen } from './SupervisorSignatureReviewScreen';

// Spreads the real module, so its other exports keep working and just the fetch is replaced. The
// bare `vi.fn()` answers undefined until `beforeEach` gives it a document.
vi.mock(import('../../../services/notes/fetchSessionNoteExport'), async (original) => ({
  ...(await original()),
  fetchSessionNoteExport: vi.fn(),
}));

const clinical = setUpClinicalDb();
const Stack = createPlainStack();
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
const push = vi.fn();
const reloadHome = vi.fn(async () => {});
const fetchDocument = vi.mocked(exports.fetchSessionNoteExport);
const supervisorQueue = vi.spyOn(supervisorSignatureService, 'fetchSupervisorSignatures');
const caregiverQueue = vi.spyOn(supervisorSignatureService, 'fetchCaregiverSignatures');

let isOnline: boolean;
let tellConnectivity: () => void;
vi.spyOn(syncService, 'getIsOnline').mockImplementation(() => isOnline);
vi.spyOn(syncService, 'getIsReachable').mockReturnValue(true);
// Keeps just the listener registered last and passes it the value `isOnline` has when
// `tellConnectivity` is called. Changing `isOnline` alone notifies nobody, and `tellConnectivity`
// is unassigned until something has subscribed.
vi.spyOn(syncService, 'onConnectivityChange').mockImplementation((listener) => {
  tellConnectivity = () => listener(isOnline);
  return () => {};
});

/**
 * Version '7' is older than the '8' in `listed`, so the recorded version shows whether the route's
 * row or the server's list was used.
 */
const row = (): SignatureQueueRow => ({
  encounterServiceId: clinical.id('session-submitted'),
  providerId: clinical.id('clinician'),
  sessionStart: null,
  submittedOn: null,
  noteVersion: '7',
  patientName: 'Mia Stone',
  providerName: 'Moss, Ada',
  serviceName: 'Direct Treatment',
  refusalCode: null,
});
const listed = () => ({ ...row(), supervisorId: clinical.id('supervisor'), noteVersion: '8' });

// Sets the mock answers again because `mockResolvedValue` lasts beyond the test that called it,
// such as the null document or the empty queue. Both signature tables are emptied after the reset,
// so row counts start from zero.
beforeEach(async () => {
  isOnline = true;
  alert.mockClear();
  push.mockClear();
  reloadHome.mockClear();
  fetchDocument.mockResolvedValue('<h1>Note</h1>');
  supervisorQueue.mockResolvedValue([listed()]);
  caregiverQueue.mockResolvedValue([listed()]);
  await clinical.reset();
  clinical.connectQueries({ pushAfterMutation: push });
  await clinical.rows('DELETE FROM kvt_attestation');
  await clinical.rows('DELETE FROM signature_upload_queue');
  useHomeDashboardStore.setState({
    load: reloadHome,
    supervisorSignatures: [row()],
    caregiverSignatures: [row()],
  });
});
afterEach(() => {
  cleanup();
  resetAllStores();
});

/**
 * Starts with 'HomeDashboard' beneath the review, so that leaving has a screen to go back to.
 * Calling it again after `cleanup()` opens the page anew while stores and database stay as they
 * were, which the tests on kept drawings rely on.
 */
function open(name: 'SupervisorSignatureReview' | 'CaregiverSignatureReview', shown = row()) {
  render(
    <NavigationContainer
      initialState={{ routes: [{ name: 'HomeDashboard' }, { name, params: { row: shown } }] }}
    >
      <Stack.Navigator>
        <Stack.Screen name="HomeDashboard" component={Home} />
        <Stack.Screen name="SupervisorSignatureReview" component={SupervisorSignatureReviewScreen} />
        <Stack.Screen name="CaregiverSignatureReview" component={CaregiverSignatureReviewScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
}

function Home() {
  const { navigate } = useNavigation<NavigationProp<HomeParams>>();
  return <Text onPress={() => navigate('SupervisorSignatureReview', { row: row() })}>home</Text>;
}

/**
 * `getByRole` throws while the button is absent, so `waitFor` covers both a button still to come
 * and one still disabled. An enabled button may lack the attribute, hence the check for not 'true'
 * instead of 'false'.
 */
const press = async (name: string) => {
  await waitFor(() =>
    expect(screen.getByRole('button', { name }).getAttribute('aria-disabled')).not.toBe('true'),
  );
  // A control takes presses once its effects have run.
  await act(async () => {});
  fireEvent.click(screen.getByRole('button', { name }));
};
const isClosed = (name: string) => waitFor(() => expect(screen.queryByTestId(name)).toBeNull());
const signatures = () =>
  clinical.rows('SELECT kvt_name, kvt_actorid, kvt_recordversion, kvt_payload FROM kvt_attestation');

describe('the supervisor', () => {
  // The second click on 'Submit' comes without waiting for the first save. One row, since
  // `toMatchObject` also compares an array's length, and a single `push` show that it recorded
  // nothing more.
  it('co-signs the note version that the server lists, once, and leaves', async () => {
    open('SupervisorSignatureReview');
    await press('Co-sign Note');
    await drawStroke('Supervising BCBA signature pad');
    await press('Submit');
    fireEvent.click(screen.getByRole('button', { name: 'Submit' }));
    await isClosed('supervisor-signature-review');
    expect(await signatures()).toMatchObject([
      {
        kvt_name: 'Supervising BCBA Live Signature',
        kvt_actorid: clinical.id('supervisor'),
        kvt_recordversion: '8',
      },
    ]);
    expect(useHomeDashboardStore.getState().supervisorSignatures).toEqual([]);
    expect(push).toHaveBeenCalledOnce();
  });

  // The list answers '8' until the document is fetched and '9' from then on, while the shown text
  // is that of version 8. Had the version been read after the document, '9' would be stored for a
  // text the supervisor never saw.
  it('signs no later version than the one that is shown', async () => {
    let noteVersion = '8';
    fetchDocument.mockImplementationOnce(async () => {
      noteVersion = '9';
      return '<h1>Version 8</h1>';
    });
    supervisorQueue.mockImplementation(async () => [{ ...listed(), noteVersion }]);
    open('SupervisorSignatureReview');
    await press('Co-sign Note');
    await drawStroke('Supervising BCBA signature pad');
    await press('Submit');
    await isClosed('supervisor-signature-review');
    expect(await signatures()).toMatchObject([{ kvt_recordversion: '8' }]);
  });

  // `cleanup()` unmounts without resetting the stores, so a kept drawing could come back. The
  // drawing belongs to version '7' and the second opening lists '8'; the prompt to draw shows that
  // it was not carried over.
  it('signs a newer version of the note with no drawing that was made for the last one', async () => {
    supervisorQueue.mockResolvedValue([{ ...listed(), noteVersion: '7' }]);
    open('SupervisorSignatureReview');
    await press('Co-sign Note');
    await drawStroke('Supervising BCBA signature pad');
    cleanup();
    supervisorQueue.mockResolvedValue([listed()]);
    open('SupervisorSignatureReview');
    await press('Co-sign Note');
    await screen.findByText('Draw your signature above.');
  });

  it('keeps the drawing when nothing could be saved', async () => {
    open('SupervisorSignatureReview');
    await press('Co-sign Note');
    await drawStroke('Supervising BCBA signature pad');
    // Renaming the upload queue makes the save fail while `kvt_attestation` itself is still there.
    // That the latter stays empty shows that no attestation remains without its upload.
    await clinical.rows('ALTER TABLE signature_upload_queue RENAME TO elsewhere');
    await press('Submit');
    await waitFor(() => expect(alert).toHaveBeenCalled());
    // Put back only after the alert, or the failing save could still find the table. The second
    // 'Submit' follows with no new stroke, so it succeeds only with the kept drawing.
    await clinical.rows('ALTER TABLE elsewhere RENAME TO signature_upload_queue');
    expect(alert.mock.lastCall?.slice(0, 2)).toEqual([
      'Couldn’t save your signature',
      'Nothing was recorded. Please try again.',
    ]);
    expect(await signatures()).toEqual([]);
    await press('Submit');
    await isClosed('supervisor-signature-review');
    expect(await signatures()).toHaveLength(1);
  });

  // The stroke is drawn before the connection drops, which leaves the connection as the one thing
  // that blocks. The button's label says so itself, so no separate reason is expected.
  it('signs nothing without a connection', async () => {
    open('SupervisorSignatureReview', { ...row(), refusalCode: 'note_version_changed', providerName: null });
    expect(screen.getByRole('alert').textContent).toBe(
      'Your last signature on this note wasn’t saved. The note was submitted again after you signed. Sign the current version.',
    );
    expect(screen.getByTestId('supervisor-signature-submitted').textContent).toBe(
      'Submitted by a provider not on this device',
    );
    await press('Co-sign Note');
    await drawStroke('Supervising BCBA signature pad');
    isOnline = false;
    act(() => tellConnectivity());
    const submit = screen.getByRole('button', { name: 'Connect to co-sign' });
    expect(submit.getAttribute('aria-disabled')).toBe('true');
    expect(screen.queryByTestId('supervisor-signature-blocked-reason')).toBeNull();
  });

  // An empty queue means the note is no longer waiting, so the home list goes from 1 entry to 0
  // and reloads once. A null document leaves the entry and doesn't reload. `isGone` tells the
  // cases apart by the first word of the expected title.
  it.each([
    [
      'is signed already',
      'This note is no longer waiting for your signature.',
      () => supervisorQueue.mockResolvedValue([]),
    ],
    ['has no document', "Can't open this note for review", () => fetchDocument.mockResolvedValue(null)],
  ])('is told when the note %s', async (_case, text, arrange) => {
    arrange();
    open('SupervisorSignatureReview');
    await screen.findByText(text);
    expect(screen.queryByTestId('supervisor-signature-footer')).toBeNull();
    const isGone = text.startsWith('This');
    expect(useHomeDashboardStore.getState().supervisorSignatures).toHaveLength(isGone ? 0 : 1);
    expect(reloadHome).toHaveBeenCalledTimes(isGone ? 1 : 0);
  });

  it('can ask again for a note that did not load', async () => {
    supervisorQueue.mockRejectedValueOnce(new Error('no answer'));
    open('SupervisorSignatureReview');
    await press('Try again');
    await press('Co-sign Note');
  });
});

describe('a caregiver', () => {
  // The name doubles as the contact's id, so a stored `kvt_actorid` can be compared with 'Aunt
  // May' directly. The second row ties the contact to the client; its predictable id lets a test
  // delete the relation alone.
  const addCaregiver = async (name: string) => {
    await clinical.put('contact', { id: name, fullname: name, statecode: 'Active' });
    await clinical.put('msemr_relatedperson', {
      id: `relation of ${name}`,
      msemr_relatedperson_id: name,
      msemr_patient_id: clinical.id('mia'),
      statecode: 'Active',
    });
  };
  const reason = () => screen.getByTestId('caregiver-signature-blocked-reason').textContent;

  // No radio is pressed here, yet `mia-parent` ends up as the actor: a single caregiver on file
  // needs no choice.
  it('is named at once when there is only one', async () => {
    open('CaregiverSignatureReview');
    await screen.findByRole('img', { name: 'Caregiver live signature pad' });
    expect(reason()).toBe('Have the caregiver sign above.');
    await drawStroke('Caregiver live signature pad');
    await press('Save signature');
    await isClosed('caregiver-signature-review');
    const [signature] = await signatures();
    expect(signature).toMatchObject({ kvt_actorid: clinical.id('mia-parent'), kvt_recordversion: '8' });
    expect(useHomeDashboardStore.getState().caregiverSignatures).toEqual([]);
  });

  // Closes the database right after the press, without waiting for the screen to close. The row
  // must still be found once the database is opened again.
  it('has signed also when the account closes right after', async () => {
    open('CaregiverSignatureReview');
    await screen.findByRole('img', { name: 'Caregiver live signature pad' });
    await drawStroke('Caregiver live signature pad');
    await press('Save signature');
    await databaseService.close();
    await databaseService.initializeFromDownload();
    expect(await signatures()).toHaveLength(1);
  });

  // The back press comes without waiting for the save, then home opens another review. The call of
  // `push` shows that the write got through, and the empty `act` lets what follows it run; a late
  // step back would close the supervisor's page.
  it('closes no other screen when its own was left while the signature was saved', async () => {
    open('CaregiverSignatureReview');
    await screen.findByRole('img', { name: 'Caregiver live signature pad' });
    await drawStroke('Caregiver live signature pad');
    await press('Save signature');
    fireEvent.click(screen.getByRole('button', { name: /back|Signatures/i }));
    fireEvent.click(screen.getByText('home'));
    await waitFor(() => expect(push).toHaveBeenCalled());
    await act(async () => {});
    expect(screen.getByTestId('supervisor-signature-review')).toBeTruthy();
  });

  // Opened three times with stores kept. With version '8' twice, the choice and the drawing
  // return, so no reason is left. With '9' the new stroke has no signer, and one has to be chosen.
  it('stays named with the signature when the page is opened again, and with no signature for another note', async () => {
    await addCaregiver('Uncle Ben');
    open('CaregiverSignatureReview');
    fireEvent.click(await screen.findByRole('radio', { name: 'Uncle Ben' }));
    await drawStroke('Caregiver live signature pad');
    cleanup();
    open('CaregiverSignatureReview');
    await waitFor(() => expect(screen.queryByTestId('caregiver-signature-blocked-reason')).toBeNull());
    cleanup();
    caregiverQueue.mockResolvedValue([{ ...listed(), noteVersion: '9' }]);
    open('CaregiverSignatureReview');
    await drawStroke('Caregiver live signature pad');
    await waitFor(() => expect(reason()).toMatch(/^Choose which caregiver signed/));
  });

  // The queue still lists the note after the save, which stands for the refusal. Saving must have
  // dropped the earlier choice, or the new drawing would be put down to Uncle Ben unasked.
  it('has to be chosen anew when the server refuses the saved signature and another one is drawn', async () => {
    await addCaregiver('Uncle Ben');
    open('CaregiverSignatureReview');
    fireEvent.click(await screen.findByRole('radio', { name: 'Uncle Ben' }));
    await drawStroke('Caregiver live signature pad');
    await press('Save signature');
    await isClosed('caregiver-signature-review');
    cleanup();
    open('CaregiverSignatureReview');
    await drawStroke('Caregiver live signature pad');
    await waitFor(() => expect(reason()).toMatch(/^Choose which caregiver signed/));
  });

  it('has to be chosen among several, and chosen again when those have changed', async () => {
    await addCaregiver('Uncle Ben');
    open('CaregiverSignatureReview');
    await screen.findByRole('radio', { name: 'Uncle Ben' });
    await drawStroke('Caregiver live signature pad');
    await waitFor(() =>
      expect(reason()).toBe('Choose which caregiver signed. This client has caregivers on file.'),
    );
    fireEvent.click(screen.getByRole('radio', { name: 'Uncle Ben' }));
    // Swaps one caregiver for another behind the open page, so its list is out of date at the
    // save. There are two before and after, so comparing the number alone wouldn't notice.
    await clinical.rows("DELETE FROM msemr_relatedperson WHERE id = 'relation of Uncle Ben'");
    await addCaregiver('Aunt May');
    await press('Save signature');
    await waitFor(() => expect(alert.mock.lastCall?.[0]).toBe('Caregivers Changed'));
    expect(await signatures()).toEqual([]);
    // Choosing again is enough: the drawing outlasts the alert, and the rows take a tap because
    // the old choice is gone.
    fireEvent.click(await screen.findByRole('radio', { name: 'Aunt May' }));
    await press('Save signature');
    await isClosed('caregiver-signature-review');
    expect(await signatures()).toMatchObject([{ kvt_actorid: 'Aunt May' }]);
  });
});
