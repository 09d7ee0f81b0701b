// A support engineer in a customer's account: whatever is pressed there says that it is not saved, the server's rows stay as
// they are, and nothing of the customer is left on the device, neither after the end nor after a crash.
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';
import { signOnPad } from '../support/window/signOnPad';

/**
 * Two journeys share one way in: an engineer signs in, opens the supervisor's account read-only,
 * and the server's request log is emptied. The first presses its way through two signatures and a
 * note, expects a refusal after each, then compares requests and rows with those from the start
 * and ends the session. The second kills the application in the middle and looks at the device
 * after the next start. Both judge the device by its local storage and the names of its database
 * files.
 */
const { server, launch, userDataDir } = await startJourneyPerTest();
const REFUSAL = 'This is a read-only support session. Nothing was saved or sent.';
const TABLES = [
  'kvt_encounterassignment',
  'msemr_encounter',
  'msemr_observation',
  'msemr_goal',
  'msemr_careplan',
];

const storedRows = () => TABLES.map((table) => server.control.rows('north', table));
/**
 * Playwright heeds `exact` for strings only; a regular expression matches wherever it fits. Two
 * matching buttons make the click fail instead of choosing one.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

async function openSupervisorsAccount(): Promise<DesktopApp> {
  server.control.setFlags('north', 'all');
  const app = await launch();
  const { page } = app;
  await signInWithPin(app, 'Kit Doyle');
  await page.getByTestId('tab-settings').click();
  await press(page, 'Manage Environments');
  await press(page, 'Support access');
  await page.getByLabel('User email to open read-only').fill('supervisor@practice.example');
  await page.getByTestId('support-start').click();
  await press(page, 'North Practice');
  await page.getByText('Sam Reyes').waitFor();
  // Signing in and opening the account send requests of their own. With the log emptied here,
  // whatever it holds later comes from the open session.
  server.control.clearRequests();
  return app;
}

/** Every message about the write says why; the page is free again afterwards. */
async function expectRefusal(page: Page): Promise<void> {
  const dialogs = page.getByRole('alertdialog');
  await dialogs.filter({ hasText: REFUSAL }).first().waitFor();
  // The count is read anew on each pass, as dialogs can lie on top of each other. Closing starts
  // with the last one in the page.
  while ((await dialogs.count()) > 0) await dialogs.last().getByRole('button').last().click();
}

/** Names of the device's entries and databases that say something of the customer. */
async function leftOf(person: string, page: Page): Promise<string[]> {
  // Key and value are joined, so a name in either is found. Of the databases only the file names
  // are searched, not what is in them.
  const entries = await page.evaluate(() => Object.entries(localStorage).map((entry) => entry.join(' ')));
  const databases = readdirSync(join(userDataDir(), 'brevan-db'));
  return [...entries, ...databases].filter((text) => text.includes(person));
}

test('nothing that the engineer presses is written, and nothing is left', async () => {
  const { page } = await openSupervisorsAccount();
  const before = storedRows();

  await page.getByTestId('home-todo-signatures').click();
  await press(page, /Sign & submit/);
  // Case counts in both names: "Sign & submit" and "Sign & Submit" are two different buttons.
  await press(page, 'Sign & Submit');
  await press(page, 'Signatures, Not signed');
  await signOnPad(page, 'Service provider live signature pad');
  await press(page, 'Submit');
  await expectRefusal(page);
  await press(page, /^Close/);

  await page.getByTestId('tab-home').click();
  await page.getByTestId('home-todo-signatures').click();
  await page
    .getByRole('button', { name: /Review & co-sign/ })
    .first()
    .click();
  await press(page, 'Co-sign Note');
  await signOnPad(page, 'Supervising BCBA signature pad');
  await press(page, 'Submit');
  await expectRefusal(page);

  await page.getByTestId('tab-learners').click();
  await press(page, /Mia Stone/);
  await page.getByRole('tab', { name: 'PROFILE tab' }).click();
  await press(page, 'Add guidance note');
  await page.getByRole('textbox', { name: 'Guidance title' }).fill('Mornings');
  await page.getByRole('textbox', { name: 'Guidance text' }).fill('Give a warning before changes.');
  await press(page, 'Save');
  await expectRefusal(page);

  // A request whose path ends in /api/record/get passes with any method, because it reads a
  // record. Everything else but a GET counts as a write.
  const written = server.control
    .requests()
    .filter(({ method, path }) => method !== 'GET' && !path.endsWith('/api/record/get'));
  expect(written).toEqual([]);
  expect(storedRows()).toEqual(before);

  await press(page, /^End support session/);
  // The device is searched only once the banner is gone and the engineer's own name is back;
  // earlier, the session could still be ending.
  await page.getByTestId('support-session-banner').waitFor({ state: 'hidden' });
  await page.getByText('Kit Doyle').waitFor();
  expect(await leftOf('supervisor', page)).toEqual([]);
});

test('a crash in the middle leaves nothing of the customer either', async () => {
  const app = await openSupervisorsAccount();
  // Shows that the search does find the customer while the session is open. Without it, the empty
  // result at the end would prove nothing.
  expect(await leftOf('supervisor', app.page)).not.toEqual([]);
  // SIGKILL can't be caught, so the application has no chance to tidy up as it dies. Whatever it
  // left must be gone after the next start.
  app.process.kill('SIGKILL');
  await once(app.process, 'exit');
  const { page } = await launch();
  await page.getByRole('textbox').waitFor();
  expect(await leftOf('supervisor', page)).toEqual([]);
});
