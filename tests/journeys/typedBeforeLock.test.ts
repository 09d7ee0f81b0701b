// What is typed into a field that saves when it is left, as the application locks over it: the text on the screen and the
// one that is saved are the same afterwards.
import { once } from 'node:events';
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import { leaveFor, PIN, signIn, signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';
import { createLoginService } from '../support/window/loginService';

/**
 * Types into a form or a comment and then takes the window away: by the lock, by a sign-in that
 * the server no longer renews, by closing, or by a shutdown. Each test then comes back with the
 * PIN or a new sign-in and checks that the typed value survived, in the planned session's row on
 * the server or in the field itself. The first two share the session form that fillInSession
 * leaves one press short of saving.
 */
const { launch, server, userDataDir } = await startJourneyPerTest();

beforeEach(() => {
  server.control.reset();
});

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last().click();

/** To the last step: only its save is left. */
async function fillInSession(page: Page) {
  await page.getByTestId('tab-sessions').click();
  await press(page, /^New Session/);
  await press(page, 'Date, Select date');
  await press(page, 'Go to today');
  await press(page, 'Mia Stone');
  await press(page, /^Select service Direct Treatment/);
  // The locations come up where the service was: a hand that rests there means none of them yet.
  await page.mouse.move(0, 0);
  await press(page, /^North Clinic/);
  await page.getByRole('dialog', { name: 'Select time' }).getByRole('button', { name: 'Cancel' }).click();
  // Starting at 9 PM with a duration of one hour, the form ends at 10 PM, which makes 60 minutes
  // unless a test changes it.
  await page.getByLabel('Start time input').fill('9pm');
  await page.getByLabel('Start time input').press('Enter');
  await press(page, 'Set duration to 1h');
}

async function lock(page: Page) {
  await leaveFor(page, 121_000);
  await page.getByTestId('app-lock-overlay').waitFor();
}

test('a time counts after the PIN as it did before', async () => {
  const app = await launch();
  const { page } = app;
  await signInWithPin(app, 'Ada Moss');
  await fillInSession(page);
  const end = page.getByLabel('End time input');
  // Filled without Enter and without leaving the field, so the lock comes while the entry is still
  // being made.
  await end.fill('10:30 PM');
  await lock(page);
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });
  expect(await end.inputValue()).toBe('10:30 PM');
  await page.getByTestId('ok-button').click();
  await page.getByTestId('sessions-list-view').waitFor();
  // Reads the newest row on each call. While there is none the duration is undefined, and the poll
  // goes on.
  const planned = () => server.control.rows('north', 'kvt_encounterassignment').at(-1);
  // From 9 PM to 10:30 PM is 90 minutes. A 60 would mean that the typed end was lost and the
  // one-hour duration was saved.
  await expect.poll(() => planned()?.kvt_duration).toBe(90);
});

test('a form stays until it is saved when the server ends the session meanwhile', async () => {
  const app = await launch();
  const { page } = app;
  await signInWithPin(app, 'Ada Moss');
  await fillInSession(page);
  // Set before the events below, so that the application meets the refusal when it turns to the
  // server again.
  server.control.setTokens({ expireAccess: true, refuseRefresh: 'invalid_grant' });
  // Only the page is told of a lost and regained connection; the network itself stays up.
  await page.evaluate(() => {
    dispatchEvent(new Event('offline'));
    dispatchEvent(new Event('online'));
  });
  // A request without a status counts as 0 and so not as a refusal.
  const refusals = () => server.control.requests(0, '/oauth/token').filter(({ status = 0 }) => status >= 400);
  // The form is saved only after a refusal has been seen; otherwise the save could get through
  // before the session ended.
  await expect.poll(refusals, { timeout: 30_000 }).not.toEqual([]);
  await page.getByTestId('ok-button').click();

  await page.getByText(/^Your session for clinician@.* needs to be renewed/).waitFor();
  // Lifted before the new sign-in, so that its tokens can be renewed again.
  server.control.setTokens({ refuseRefresh: null });
  await signIn(app, 'Ada Moss');
  const planned = () => server.control.rows('north', 'kvt_encounterassignment').at(-1);
  await expect.poll(() => planned()?.kvt_duration).toBe(60);
});

type LoginService = ReturnType<typeof createLoginService>;

// Each case gives a way to end the application. In the shutdown, the wait for the exit begins
// before the shutdown is asked for, so an early exit is not missed.
test.each<[string, (app: DesktopApp, loginService: LoginService) => Promise<unknown>]>([
  ['the locked window was closed', (app) => lock(app.page).then(app.close)],
  [
    'the machine was shut down',
    (app, loginService) => Promise.all([once(app.process, 'exit'), loginService.shutDown(app.process)]),
  ],
])('a comment is there at the next start when %s', async (_name, end) => {
  const loginService = createLoginService(userDataDir());
  // Avoids the 1 PM session during that very hour: at 13:20 the test takes the one at 3:00 PM, at
  // 12:59 or 14:00 the one at 1:00 PM.
  const session = new Date().getHours() === 13 ? /^3:00 PM/ : /^1:00 PM/;
  let app = await launch(loginService.env);
  await signInWithPin(app, 'Ada Moss');
  // Takes the page as an argument because the second start brings a new one.
  const openSession = async (page: Page) => {
    await page.getByTestId('tab-sessions').click();
    await page.getByTestId('session-card').filter({ hasText: session }).filter({ hasText: 'Mia' }).click();
  };
  await openSession(app.page);
  await press(app.page, 'Start Session');
  await app.page.getByLabel('Status: In progress').waitFor();
  await press(app.page, 'Names colors');
  // The field is not left, so nothing but the end of the application can prompt the save.
  await app.page.getByTestId('target-comment-composer').getByRole('textbox').fill('Needed a break');
  await end(app, loginService);

  app = await launch();
  await app.page.getByTestId('pin-input').fill(PIN);
  await openSession(app.page);
  await press(app.page, 'Names colors');
  const comment = app.page.getByRole('textbox', { name: 'Target comment' });
  // The field can appear before its text is loaded, so the value is polled and not read once.
  await expect.poll(() => comment.inputValue()).toBe('Needed a break');
});
