// Colleagues who share one computer: nobody gets past a lock, or into another person's learners, but by a sign-in.
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { choosePin, expectAccessible, leaveFor, type Person, signIn } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';

const { server, launch } = await startJourneyPerTest();
/**
 * Each test assigns it first, since the helpers below read it when they are called.
 */
let app: DesktopApp;

/**
 * Playwright heeds "exact" for a string alone, so a pattern brings its own "^" where the label has
 * to begin that way.
 */
const press = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).click();
const mainTabs = () => app.page.getByTestId('tab-sessions');
const signInButton = () => app.page.getByTestId('login-auth0-button');

async function openManager(): Promise<void> {
  await app.page.keyboard.press('Control+3');
  await press('Manage Environments');
  await app.page.getByTestId('env-picker-screen').waitFor();
}

/** Their account is open, and the tabs take what is pressed. */
const isAtWork = async (person: Person) => {
  // The name in the rail is needed beside the tabs: after a switch, the tabs alone could still be
  // those of the person before.
  await mainTabs().waitFor();
  await app.page.getByTestId('desktop-side-rail').getByText(person).waitFor();
};

/** The identity provider asks who is there, whatever led to it. */
async function popupAfter(lead: () => Promise<unknown>): Promise<Page> {
  // The wait begins before the lead runs, because a popup that opened earlier would be missed.
  // Without a browser context the result is undefined, which the next line turns into an error.
  const [popup] = await Promise.all([app.browser.contexts()[0]?.waitForEvent('page'), lead()]);
  if (!popup) throw new Error('The window has no pages');
  await popup.getByText('Choose who you are').waitFor();
  return popup;
}

async function signInAfter(lead: () => Promise<unknown>, person: Person): Promise<void> {
  const popup = await popupAfter(lead);
  // Returns at the click, while the app may still be signing in, so callers wait for the screen
  // that follows.
  await popup.getByText(person).click();
}

test('whoever leaves the lock during a switch signs in, also by "Create Account"', async () => {
  app = await launch();
  const { page } = app;
  await signIn(app, 'Dana Fox');
  await choosePin(page);
  await press(/^Select account .* on North Practice/);
  await mainTabs().waitFor();

  await openManager();
  // Holds the pull back, so that the switch is still setting up its data when the two minutes have
  // passed.
  const download = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { hold: true } });
  await press(/^Switch to account .* on South Practice/);
  await page.getByText('Setting Up Your Data').waitFor();
  await leaveFor(page, 121_000);
  await page.getByTestId('unlock-use-password-button').click();
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });
  await app.screenshot('lock-left-during-switch');
  // The data may come now that the lock has been left; even so the sign-in has to show, not the
  // tabs of the new account.
  server.control.removeRule(download);
  await signInButton().waitFor();
  // count() does not wait, so it is asked only after the sign-in button has been seen.
  expect(await mainTabs().count()).toBe(0);
  await expectAccessible(page);
  await app.screenshot('sign-in-after-left-lock');

  await signInAfter(() => page.getByTestId('login-auth0-signup-button').click(), 'Dana Fox');
  await press(/^Select account .* on South Practice/);
  await mainTabs().waitFor();
});

test('of three colleagues on one device each opens their own learners, and nobody those of a third one', async () => {
  app = await launch();
  const { page } = app;
  await signIn(app, 'Ada Moss');
  await choosePin(page);
  await isAtWork('Ada Moss');

  await openManager();
  await signInAfter(() => press('Add account'), 'Sam Reyes');
  // Having just signed in to add the account does not spare Sam the sign-in of the switch.
  await signInAfter(() => press(/^Switch to account supervisor@/), 'Sam Reyes');
  await isAtWork('Sam Reyes');
  await openManager();
  await signInAfter(() => press(/^Switch to account clinician@/), 'Ada Moss');
  await isAtWork('Ada Moss');

  await openManager();
  await signInAfter(() => press('Add account'), 'Dana Fox');
  // Added after the account and before the switch: the sign-in gets through, and the setting up of
  // the data fails.
  const outage = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { status: 503 } });
  await signInAfter(() => press(/^Switch to account traveler@.* North Practice/), 'Dana Fox');
  await page
    .getByText(/^We couldn't finish setting up this environment/)
    .first()
    .waitFor();
  server.control.removeRule(outage);
  await app.screenshot('colleagues-after-failed-switch');

  // Only Ada and Dana have signed in: the account of their colleague asks for his sign-in.
  await press(/^Switch to account supervisor@/);
  const popup = await popupAfter(() => press(/^Sign in again for account supervisor@/));
  // Closed without a choice, the popup has to leave the picker open and nobody signed in.
  await popup.close();
  await page.getByTestId('env-picker-screen').waitFor();
  await expectAccessible(page);
  await app.screenshot('colleague-did-not-sign-in');

  // The failed sign-in has ended Ada's, which is asked for as soon as her account needs the server.
  await press(/^Select account clinician@/);
  await signInAfter(() => signInButton().click(), 'Ada Moss');
  await press(/^Select account clinician@/);
  await isAtWork('Ada Moss');
  await page.keyboard.press('Control+3');
  // A sync needs the server, so its success shows more than the open tabs do: Ada's new sign-in is
  // accepted there.
  await press('Sync now');
  await page.getByText('Sync completed.').waitFor();
});
