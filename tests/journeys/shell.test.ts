// The application's frame in its window: the gates from the first sign-in to the main tabs, the lock over everything that is
// open, the next start behind the PIN, a version that the server no longer allows, and an update under the open window.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { choosePin, expectAccessible, leaveFor, PIN, signIn, signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';

/**
 * Taken from the working directory unless the variable names another build.
 */
const BUNDLES = join(process.env.VIMA_DIST ?? 'dist', 'web/static/js');
/** Learners for journeys, and the database that only earlier versions kept in the page. */
const SELDOM_USED = /^(runSeedScenario|sql-wasm)/;

const journey = await startJourneyPerTest();
const { server } = journey;
let app: DesktopApp;

/**
 * Also sets "app", which the sign-in helpers need. After a restart the page of the closed window
 * is of no use, so callers take the one returned here.
 */
const launch = async () => {
  app = await journey.launch();
  return app.page;
};

test('from the first sign-in to the tabs, and at the next start through the PIN', async () => {
  let page = await launch();
  await signIn(app, 'Ada Moss');
  await page.getByTestId('choose-pin').waitFor();
  await expectAccessible(page);
  await choosePin(page);
  await page.getByTestId('tab-sessions').waitFor();
  await expectAccessible(page);

  await page.keyboard.press('Control+2');
  await page.getByRole('tab', { name: 'Learners', selected: true }).waitFor();
  await page.getByTestId('desktop-side-rail-toggle').click();
  // Polled because the width may still be changing after the click. The same 64 pixels after the
  // restart show that the choice was kept.
  await expect.poll(async () => (await page.getByTestId('desktop-side-rail').boundingBox())?.width).toBe(64);

  await app.close();
  page = await launch();
  // Filling in the PIN is enough; no button is pressed after it.
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('tab-sessions').waitFor();
  await expect.poll(async () => (await page.getByTestId('desktop-side-rail').boundingBox())?.width).toBe(64);
});

test('two minutes away lock the app over an open dialog and its question; the PIN gives both back', async () => {
  const page = await launch();
  await signInWithPin(app, 'Ada Moss');
  await page.getByLabel('Share feedback').click();
  const description = page.getByLabel('Feedback description');
  await description.fill('The list is empty');
  // Must do nothing while the dialog is open. The last check of the selected tab would notice it.
  await page.keyboard.press('Control+2');

  // A shorter absence does not lock: the field and the button can be used right afterwards.
  await leaveFor(page, 30_000);
  await description.press('End');
  // No type has been chosen, which is what brings up the question over the dialog.
  await page.getByRole('button', { name: 'Send feedback' }).click();
  const question = page.getByRole('alertdialog', { name: 'Choose a feedback type' });
  await question.waitFor();
  // One second beyond the two minutes.
  await leaveFor(page, 121_000);
  await page.getByText('Brevan Vima locked after two minutes in the background.').waitFor();
  await expectAccessible(page);
  // A search by role passes over what is hidden from assistive technology, so 0 means that the
  // question is out of reach, not that it is gone: it is answered further down.
  expect(await question.count()).toBe(0);
  expect(await page.evaluate('document.activeElement.dataset.testid')).toBe('pin-input');
  // The field itself or something around it is inert, so neither focus nor keys get to it.
  expect(await description.evaluate((field) => field.closest('[inert]') !== null)).toBe(true);
  // Neither key may act beneath the lock: Escape could close the dialog, and Control+2 could
  // change the tab. Both are looked at after the unlocking.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+2');

  // The first wrong PIN of five leaves four. It has to differ from the real one.
  await page.getByTestId('pin-input').fill('9999');
  await page.getByText('Incorrect PIN. 4 attempts remaining.').waitFor();
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });
  expect(await description.inputValue()).toBe('The list is empty');
  expect(await page.getByTestId('tab-sessions').getAttribute('aria-selected')).toBe('true');

  // Above the dialog.
  await question.getByRole('button', { name: 'OK' }).click();
  await question.waitFor({ state: 'detached' });
});

test('a version that the server blocks shows nothing but the update', async () => {
  // Added before the launch, so that the app meets the blocked version at its start.
  const rule = server.control.addRule({
    match: { path: '/api/version/blacklist' },
    do: { status: 200, body: ['3.13.1'] },
  });
  const page = await launch();
  await page.getByText('Update Required').waitFor();
  await expectAccessible(page);
  server.control.removeRule(rule);
});

test('once at rest the window has all its files: an update takes away those that it began with', async () => {
  const page = await launch();
  await signInWithPin(app, 'Ada Moss');
  const tools = await page.context().newCDPSession(page);
  const loaded = new Set<string>();
  // Keeps what follows the last slash: "/static/js/main.js" becomes "main.js", which compares with
  // the names in the folder.
  tools.on('Debugger.scriptParsed', ({ url }) => loaded.add(url.slice(url.lastIndexOf('/') + 1)));
  // Comes after the listener: on enabling, the browser also reports the scripts that it has parsed
  // before.
  await tools.send('Debugger.enable');
  const bundles = readdirSync(BUNDLES).filter((name) => name.endsWith('.js') && !SELDOM_USED.test(name));
  // Compares the missing names rather than a number, so that a failure tells which files were not
  // loaded.
  await expect.poll(() => bundles.filter((name) => !loaded.has(name))).toEqual([]);
});
