// Accounts in the window: a sign-in that leads nowhere, a filtered network, switching and removing environments, a support
// session, and the deletion of an account.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { loadCertificate } from '../../practice-server/certificate';
import { PracticeDevice } from '../../practice-server/PracticeDevice';
import { type DiscoveredEnv, environmentKeyFor } from '../../src/config/environmentKeys';
import { deriveSessionSealKey, sealImage } from '../../src/database/files/sealedPayload';
import { PLAIN_DB_KEY, plainKeyForEnv } from '../../src/database/files/slotKeys';
import { CLINICAL_TABLE_STATEMENTS } from '../../src/database/tables/clinicalSchema';
import { combineGuids } from '../../src/ground/ids/ids';
import { makeCertificate } from '../support/certificates';
import { databaseImage } from '../support/database/databaseImages';
import { queueLocalChange } from '../support/database/queueLocalChange';
import { choosePin, expectAccessible, signIn, signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';

/**
 * Unlike a shared journey, each test launches its own window, so a sign-in or a disconnected
 * environment doesn't carry over to the next.
 */
const { server, launch, userDataDir } = await startJourneyPerTest();
let app: DesktopApp;

beforeEach(async () => {
  app = await launch();
});

/**
 * These helpers look up app when they are called. The variable is set anew before each test, and
 * one test replaces it midway.
 */
const alert = (name: string) => app.page.getByRole('alertdialog', { name });
const press = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).click();
const answer = (title: string, button: string) =>
  alert(title).getByRole('button', { name: button, exact: true }).click();

/** Runs in the page. */
function putIntoSlot({ slot, bytes }: { slot: string; bytes: number[] }): Promise<void> {
  // Only the page's own globals can be used here, because the function is evaluated there. The
  // bytes come as a plain array of numbers, which survives the passage into the page, and become a
  // Uint8Array again before they are stored.
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('brevan-vima-databases');
    // Runs only when the database doesn't exist yet, so the function works whether or not the
    // application has created it before.
    opening.onupgradeneeded = () => opening.result.createObjectStore('slots');
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => {
      const writing = opening.result.transaction('slots', 'readwrite');
      writing.objectStore('slots').put(new Uint8Array(bytes), slot);
      // Waits for the whole transaction, not just for the put, so the image is stored for good
      // before the test goes on to sign in.
      writing.oncomplete = () => resolve();
    };
  });
}

/**
 * Works from any screen that answers to the shortcut for the settings, and returns only once the
 * list of environments is there.
 */
async function openManager() {
  await app.page.keyboard.press('Control+3');
  await press('Manage Environments');
  await app.page.getByTestId('env-picker-screen').waitFor();
}

test('a person without an organization is told so; two different PINs start over', async () => {
  const { page } = app;
  await signIn(app, 'Val Stone');
  // The same sentence is expected twice: in the alert, and on the sign-in screen after the alert
  // has been dismissed.
  const text = 'No Brevan environment is associated with this account. Please contact your administrator.';
  await alert('Sign In Failed').getByText(text).waitFor();
  await answer('Sign In Failed', 'OK');
  expect(await page.getByTestId('login-error').textContent()).toBe(text);
  await expectAccessible(page);

  await signIn(app, 'Dana Fox');
  await page.getByTestId('choose-pin').click();
  await page.getByTestId('pin-input').fill('1234');
  // Both steps use the same input. Without this wait the second PIN could be typed into the first
  // step.
  await page.getByText('Confirm Your PIN').waitFor();
  await page.getByTestId('pin-input').fill('4321');
  await page.getByTestId('pin-error').waitFor();
  expect(await page.getByTestId('pin-error').textContent()).toBe(
    'The two PINs didn’t match. Please choose your PIN again.',
  );
  // The error alone isn't enough: the setup must also be back at its first step, where a new PIN
  // is chosen, not at the confirmation.
  await page.getByTestId('pin-setup-step-choose').waitFor();
  await expectAccessible(page);
});

test('a certificate that no public authority signed counts as an inspected connection', async () => {
  // The path of the certificate is passed in the environment at launch, so the window opened
  // before this test can't be used.
  await app.close();
  // The window still trusts the server, by its key, but its host expects another certificate there.
  const expected = join(userDataDir(), 'expected.pem');
  writeFileSync(expected, (await makeCertificate({ keyOf: await loadCertificate('.cache/practice') })).cert);
  app = await launch({ VIMA_PRACTICE_CERTIFICATE: expected });
  const { page } = app;
  const badge = page.getByTestId('login-network-badge');
  // Returns the label it read even after a reload, so the poll sees a mismatch and reads again
  // from the fresh page. Any other label is returned without a reload.
  const readBadge = async () => {
    const label = (await badge.textContent()) ?? '';
    // On a busy machine the services may answer too late for one check.
    if (label.includes('reach')) await page.reload();
    return label;
  };
  await expect.poll(readBadge).toBe('Network filtered');
  await badge.click();
  await page.getByRole('dialog', { name: 'Network Check' }).waitFor();
  await page
    .getByText(
      'Traffic is being inspected by a filter or proxy. Sign-in should still work — your IT administrator should know.',
    )
    .waitFor();
  await page.getByTestId('network-check-row-auth0').click();
  // Only the first 16 hex digits of a fingerprint are shown, followed by an ellipsis. Several
  // certificates may be listed, hence the first.
  await page
    .getByText(/^SHA-256 [0-9a-f]{16}…$/)
    .first()
    .waitFor();
  await expectAccessible(page);
});

test('environments are opened, switched and disconnected; signing out leads back to the sign-in', async () => {
  const { page } = app;
  await signIn(app, 'Dana Fox');
  await choosePin(page);
  await page.getByText('Choose Environment').waitFor();
  await expectAccessible(page);
  // The account's name stands in the middle of the label, so the pattern checks only the beginning
  // and the environment.
  await page.getByRole('button', { name: /^Select account .* on North Practice/ }).click();
  await page.getByTestId('tab-sessions').waitFor();

  await openManager();
  await expectAccessible(page);
  // Leaves South Practice as the open environment, so what is disconnected next is one that is
  // downloaded but not in use.
  await page.getByRole('button', { name: /^Switch to account .* on South Practice/ }).click();
  await page.getByTestId('tab-sessions').waitFor();

  await openManager();
  await page.getByRole('checkbox', { name: 'Sync North Practice to this device' }).click();
  // The full text is compared, because it promises what is deleted, what is kept and that the
  // sign-in stays.
  await alert('Disconnect North Practice?')
    .getByText(
      "This deletes North Practice's downloaded data from this device. Anything that can't be removed is kept, and you're told. Your sign-in stays saved, so you can reconnect anytime — reconnecting downloads it again.",
      { exact: true },
    )
    .waitFor();
  await answer('Disconnect North Practice?', 'Disconnect');
  await page.getByText('Not on this device').waitFor();

  await press('Sign out traveler@practice.example');
  const question = 'Sign out of traveler@practice.example?';
  // North Practice still counts here although it was just disconnected: that removed its data from
  // the device, not the account's access to it.
  await alert(question)
    .getByText(/out of all 2 environments \(North Practice, South Practice\)/)
    .waitFor();
  await answer(question, 'Sign Out');
  await page.getByTestId('login-auth0-button').waitFor();
});

test('the only environment of a person opens after a failed download, and stays off the device once disconnected', async () => {
  const { page } = app;
  // Set before the sign-in, so that the very first download is refused with a 503 and the person
  // has no local data to open.
  const outage = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { status: 503 } });
  await signIn(app, 'Ada Moss');
  await choosePin(page);
  await page.getByText('Sync failed — tap to retry').waitFor();
  // Lifted before the retry, which would otherwise fail in the same way.
  server.control.removeRule(outage);
  await press(/^Retry sync for account .* on North Practice/);
  await page.getByTestId('tab-sessions').waitFor();

  await openManager();
  await page.getByRole('checkbox', { name: 'Sync North Practice to this device' }).click();
  await answer('Disconnect North Practice?', 'Disconnect');
  // With a single environment there is no other one to move to. The manager has to stay open and
  // show it as absent instead of downloading it again.
  await page.getByText('Not on this device').waitFor();
});

// Each case gives its name and a function for the slot in which the old database lies: one slot
// per environment, or a single fixed one. The rest of the test is the same for both.
test.each([
  ['as one of several accounts', (env: DiscoveredEnv) => plainKeyForEnv(environmentKeyFor(env))],
  ['before there were several accounts', () => PLAIN_DB_KEY],
])('the unsent trial of a database that an earlier version sealed %s is sent', async (_case, slotOf) => {
  const { page } = app;
  // A second device signs in outside the window, because the test needs the database key and the
  // environment before the window knows the person.
  const device = await PracticeDevice.signIn(server.url);
  const { databaseKey } = await (await device.platform('/api/user/databaseKey')).json();
  // A new id for each case, so a row that the first case sent can't satisfy the second.
  const trial = crypto.randomUUID();
  const dataPoint = combineGuids(server.ids['mia-trials'], server.ids['session-ready']);
  // Builds the old database by hand: the clinical tables, a queue of changes, one trial and its
  // entry in the queue. The entry names the trial by table and id, so both inserts must use the
  // same id, and 0 attempts mark it as not yet tried.
  const sql = `${CLINICAL_TABLE_STATEMENTS.join(';')};
    CREATE TABLE __pending_changes (id TEXT PRIMARY KEY, tableName TEXT, recordId TEXT, operation TEXT, createdAt TEXT,
      attempts INTEGER NOT NULL DEFAULT 0);
    INSERT INTO msemr_observationcomponent (id, msemr_observation_id, kvt_sequence) VALUES ('${trial}', '${dataPoint}', 6);
    INSERT INTO __pending_changes VALUES ('1', 'msemr_observationcomponent', '${trial}', 'insert', '2026-01-05T09:00:00Z', 0)`;
  // The image is sealed with a key derived from the one the server gave, so the window can open it
  // after the sign-in.
  const sealed = await sealImage(databaseImage({ sql }), await deriveSessionSealKey(databaseKey));
  // Has to happen before the sign-in below, which is when the window comes to look for existing
  // databases.
  await page.evaluate(putIntoSlot, {
    slot: slotOf(device.environment as DiscoveredEnv),
    bytes: [...sealed],
  });

  await signInWithPin(app, 'Ada Moss');
  // The row can have come only from the sealed image, since its id was made up in this test. The
  // sequence shows that its contents arrived too, not just the id.
  await expect
    .poll(() => server.control.row('north', 'msemr_observationcomponent', trial), { timeout: 60_000 })
    .toMatchObject({ kvt_sequence: 6 });
});

test('work that has not reached the server holds the sign-out and the deletion of an account', async () => {
  const { page } = app;
  await signInWithPin(app, 'Ada Moss');
  // Refuses only writes to this one table, so the download and the other traffic work and the
  // change stays on the device. It stands before the change is queued, which could otherwise be
  // sent at once.
  const outage = server.control.addRule({
    match: { table: 'msemr_goal', op: 'upsert' },
    do: { status: 503 },
  });
  await queueLocalChange(page);
  await page.keyboard.press('Control+3');

  await page.getByTestId('settings-delete-account').click();
  // Deleting is stopped before any question is asked, and the message gives the number of changes
  // that still wait.
  await alert('Sync First')
    .getByText('This device has 1 change that have not reached the server. Please sync, then try again.', {
      exact: true,
    })
    .waitFor();
  await answer('Sync First', 'OK');

  await press('Manage Environments');
  await page.getByText('Active · 1 unsynced change').waitFor();
  // The sign-out is held by a disabled button, not by a message as the deletion is.
  expect(await page.getByTestId('env-picker-signout-clinician@practice.example').isDisabled()).toBe(true);
  await press('Back');

  // Once the server accepts the table again, one sync empties the queue.
  server.control.removeRule(outage);
  await press(/^Sync now/);
  await page.getByText('Sync completed.').waitFor();
  // The same button as before now leads to the real question, which shows that the unsent change
  // was the only obstacle.
  await page.getByTestId('settings-delete-account').click();
  await alert('Delete Account?')
    .getByText(/^This permanently deletes the Brevan sign-in for clinician/)
    .waitFor();
  await answer('Delete Account?', 'Delete Account');
  await page.getByTestId('login-auth0-button').waitFor();
});

test('a support session opens the customer’s environment and gives the engineer’s own back', async () => {
  const { page } = app;
  await signInWithPin(app, 'Kit Doyle');
  await page.getByTestId('tab-settings').click();
  await press('Manage Environments');
  await press('Support access');
  const email = page.getByLabel('User email to open read-only');
  // An address without environments is tried first. It must leave the form usable, as the same
  // field is filled again right after.
  await email.fill('nobody@practice.example');
  await email.press('Enter');
  await page.getByText('No environments were found for that address.').waitFor();
  await email.fill('clinician@practice.example');
  await page.getByTestId('support-start').click();
  await press('North Practice');
  await page.getByTestId('tab-sessions').waitFor();
  // The name of the customer's user, not the engineer's, shows whose data is open.
  await page.getByText('Ada Moss').waitFor();

  // Ending the session must not lead to the sign-in: the engineer's own name returns without
  // another PIN or password.
  await page.getByRole('button', { name: /^End support session/ }).click();
  await page.getByText('Kit Doyle').waitFor();
});
