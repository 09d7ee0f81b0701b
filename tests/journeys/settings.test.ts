// The settings in the window: older history, the PIN, what a clinician and what staff may change, and the tools of the
// maker's own people.
import { beforeEach, expect, test } from 'vitest';
import { expectAccessible, leaveFor, PIN, signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';

/**
 * Walks through the settings as a clinician and as staff, with a newly launched window for each
 * test. Most steps go through small helpers that press a button, answer a dialog or sign in and
 * open the settings. They read the current app when called, because it is replaced before each
 * test.
 */
const { server, launch } = await startJourneyPerTest();
let app: DesktopApp;

beforeEach(async () => {
  app = await launch();
});

const alert = (name: string) => app.page.getByRole('alertdialog', { name });
/**
 * Takes no first match on purpose of strictness: if two visible buttons share the name, the click
 * fails instead of choosing one.
 */
const press = (name: string | RegExp) =>
  app.page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();
/**
 * Looks for the button inside the named dialog, so one with the same label on the page behind it
 * is not pressed.
 */
const answer = (title: string, button: string) =>
  alert(title).getByRole('button', { name: button, exact: true }).click();

/**
 * The person's type is taken from the sign-in helper, so a name that the helper does not accept
 * fails at compile time.
 */
async function openSettings(person: Parameters<typeof signInWithPin>[1]) {
  await signInWithPin(app, person);
  await app.page.getByTestId('tab-settings').click();
  await app.page.getByTestId('settings-home-screen').waitFor();
}

test('older history is counted and fetched, and the month remembered', async () => {
  const { page } = app;
  await openSettings('Ada Moss');
  await expectAccessible(page);
  await page.getByTestId('historical-sync-toggle').click();
  await page.getByTestId('month-prev').click();
  await page.getByTestId('months-back-label').getByText('last month').waitFor();

  // Makes the count request answer 404, as a server without that function would. The rule is
  // removed afterwards and the same button pressed again, which shows that the screen recovers
  // without a restart.
  const outage = server.control.addRule({
    match: { path: '/record/north/api/synccount' },
    do: { status: 404 },
  });
  await page.getByTestId('check-button').click();
  await page
    .getByText(
      'Historical sync is not available on the server yet. Please try again after the next server update.',
    )
    .waitFor();
  server.control.removeRule(outage);
  await page.getByTestId('check-button').click();
  // The count may have thousands separators and is not fixed, as it depends on the rows of the
  // scenario.
  await page.getByText(/^[\d,]+ records since .* — estimated time: less than a minute$/).waitFor();
  await page.getByTestId('start-button').click();
  await page.getByText('Sync complete.').waitFor();
  await page.getByText(/Already synced back to/).waitFor();
  await expectAccessible(page);

  // After the fetch nothing may be left waiting to be sent.
  await page.getByTestId('settings-unpushed-row').click();
  await page.getByText('Everything on this device has reached the server.').waitFor();
});

test('a changed PIN opens the app at the next lock', async () => {
  const { page } = app;
  await openSettings('Ada Moss');
  await press('Change PIN');
  const field = page.getByTestId('modify-pin-input');
  await field.fill('2468');
  await page.getByText('Confirm New PIN').waitFor();
  // The old PIN is a wrong confirmation of 2468. After the error the dialog starts over, which is
  // why the new PIN is entered twice more below: once as the choice and once to confirm it.
  await field.fill(PIN);
  await page.getByTestId('modify-pin-error').waitFor();
  await field.fill('2468');
  await page.getByText('Confirm New PIN').waitFor();
  // Return right after the last digit saves once.
  await field.fill('2468');
  await field.press('Enter');
  await alert('PIN Changed').getByText('Your PIN has been updated.').waitFor();
  await answer('PIN Changed', 'OK');
  // The absence has to be long enough for the lock to come up, because the PIN field is filled
  // right after it.
  await leaveFor(page, 121_000);
  await page.getByTestId('pin-input').fill('2468');
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });

  // The settings must still be there under the lock, since this button is pressed without opening
  // them again.
  await press('Features');
  await page.getByTestId('feature-values-screen').waitFor();
  await expectAccessible(page);
});

test('staff turn features off, break their sign-in and choose the platform environment', async () => {
  const { page } = app;
  await openSettings('Kit Doyle');
  await press('Features');
  // The same switch is used twice: first it turns on all 41, then it turns them off.
  await page.getByTestId('feature-flags-toggle-all').getByRole('switch').click();
  await page.getByText('41 of 41 on').waitFor();
  await expectAccessible(page);
  await page.getByTestId('feature-flags-toggle-all').getByRole('switch').click();
  // A single digit is accepted, so 0 to 9 features may stay on after switching all off, but not 10
  // or more.
  await page.getByText(/^\d of 41 on$/).waitFor();
  await press('Back');

  await press(/^Brevan environment/);
  await expectAccessible(page);
  await page.getByRole('radio', { name: 'Staging' }).click();
  await alert('Switch Environment')
    .getByText(/^Switching to Brevan Staging will upload/)
    .waitFor();
  // Cancelling leaves the environment as it was; the switch itself has a test of its own.
  await answer('Switch Environment', 'Cancel');
  await press('Back');

  await press(/^Test sign-in failures/);
  await expectAccessible(page);
  await page.getByTestId('sign-in-failure-clear-credentials').click();
  await answer('Clear stored credentials?', 'Break sign-in');
  // The sync asks for a new sign-in, unless the one of the start still runs.
  await page.getByText(/^(Your session for kit@.* needs to be renewed|The sign-in is broken)/).waitFor();
});

test('a switch of the platform environment signs out and is remembered by the host', async () => {
  const { page } = app;
  await openSettings('Kit Doyle');
  await press(/^Brevan environment/);
  await page.getByRole('radio', { name: 'Staging' }).click();
  await answer('Switch Environment', 'Switch');
  await page.getByTestId('login-auth0-button').waitFor();
  // Evaluated as an expression in the page, to read the choice from the host instead of from the
  // screen. It is polled, as the login screen may show before the choice is stored.
  await expect.poll(() => page.evaluate('__brevanApiChoice.get()')).toBe('staging');

  // The switch has signed the user out, so the sign-in is repeated. The banner then has to lead
  // back to the choice with "Staging" still checked.
  await signInWithPin(app, 'Kit Doyle');
  await page.getByTestId('brevan-staging-banner-change').click();
  await page.getByRole('radio', { name: 'Staging', checked: true }).waitFor();
  await press('Back');
  await page.getByTestId('settings-home-screen').waitFor();
});
