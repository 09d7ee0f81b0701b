// One session in two tabs of a window and on a second device: its note, its signatures and its submit. Nothing that was
// typed anywhere is lost, and the session is submitted once.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';
import { PUBLIC_PORT } from '../support/window/journey';
import { signOnPad } from '../support/window/signOnPad';

/**
 * The tests share this server and both devices, and build on each other in order: the first types
 * the note, the second saves it, the third signs and submits the session.
 */
let server: PracticeServer;
let laptop: DesktopApp;
let tablet: DesktopApp;

const id = (name: string) => server.ids[name] ?? '';
/**
 * One string of the whole table, so that a text is found in whichever column it is stored.
 */
const sentNotes = () => JSON.stringify(server.control.rows('north', 'msemr_observation'));

beforeAll(async () => {
  const publicUrl = `https://localhost:${PUBLIC_PORT}`;
  server = await startPracticeServer({ port: 0, publicUrl, flags: 'all' });
  server.control.changeRow('north', 'msemr_observation', id('session-ready-note'), null);
  // Over at any hour of the day: only then can it be submitted.
  const midnight = new Date().setHours(0, 0, 0, 0);
  // The session lasts from 00:00 to 00:01 local time, a duration of 1, so it is over from the
  // first minute of the day on. Its start is also what the cards show as "12:00 AM", by which the
  // tests find it.
  server.control.changeRow('north', 'kvt_encounterassignment', id('session-ready'), {
    statuscode: 'Incomplete',
    kvt_periodstart: new Date(midnight).toISOString(),
    kvt_periodend: new Date(midnight + 60_000).toISOString(),
    kvt_duration: 1,
  });
  [laptop, tablet] = await Promise.all([
    launchDesktopApp({ practiceServer: server }),
    launchDesktopApp({ practiceServer: server }),
  ]);
  // Both devices belong to the same person, so the session is her own on either of them.
  await Promise.all([laptop, tablet].map((device) => signInWithPin(device, 'Ada Moss')));
});
afterAll(async () => {
  await laptop.close();
  await tablet.close();
  // Asked once both apps are closed, so that their last requests count too, and before the server
  // stops.
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

/** A tab that is left keeps its screens: the first of two is that of the tab "Sessions". */
const summary = (page: Page) => page.getByTestId('configured-input-Summary');
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * Leaves the note open in the tab "Sessions". The first match is taken, as the screens of other
 * tabs stay in the page.
 */
async function openNote(page: Page) {
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '12:00 AM' }).first().click();
  await page.getByRole('tab', { name: 'Session note' }).click();
  await summary(page).waitFor();
}

async function saveNote(page: Page) {
  await press(page, 'Review Session Note');
  await press(page, 'Save Session Note');
  // Without this wait the next step could meet the sheet while it still covers the page.
  await page.getByTestId('narrative-modal-sheet').waitFor({ state: 'detached' });
}

async function openSigning(page: Page) {
  const button = page.getByRole('button', { name: 'Sign & Submit', exact: true });
  // isEnabled() tells the state of the moment, so it is asked again for up to a minute.
  await expect.poll(() => button.isEnabled(), { timeout: 60_000 }).toBe(true);
  await button.click();
}

/**
 * Gives one of the two signatures and stops there: the caller decides when to submit. It needs a
 * device that shows no signature yet.
 */
async function sign(page: Page) {
  await openSigning(page);
  await press(page, 'Signatures, Not signed');
  await signOnPad(page, 'Service provider live signature pad');
  // The other tab may hold a hidden copy of this text, and the first match could be that one.
  await page.getByText('1 of 2 signed').locator('visible=true').first().waitFor();
}

test('what is typed in one tab goes on in the other', async () => {
  const { page } = laptop;
  await openNote(page);
  // Typed and not saved: the other tab has to get it from what the window keeps of an unfinished
  // note.
  await summary(page).fill('First words.');
  await page.getByTestId('tab-learners').click();
  await page.getByRole('button', { name: /Stone/ }).filter({ hasText: 'Mia' }).first().click();
  const learner = page.getByTestId('student-details-screen');
  // Searched within the learner's screen, as the tab "Sessions" still has its own cards in the
  // page.
  await learner.getByRole('tab', { name: 'SESSIONS tab' }).click();
  await learner.getByTestId('session-card').filter({ hasText: '12:00 AM' }).first().click();
  await page.getByRole('tab', { name: 'Session note' }).last().click();
  await expect.poll(() => summary(page).last().inputValue()).toBe('First words.');
  // Moves the cursor to the end, so that the keys add to the text; fill() would replace it.
  await summary(page).last().press('Control+End');
  await summary(page).last().pressSequentially(' And much more.');
  await page.getByTestId('tab-sessions').click();
  await summary(page).first().press('Control+End');
  await summary(page).first().pressSequentially(' Bye.');
  // "First words." from the first tab, " And much more." from the second, " Bye." from the first
  // again. Had the first tab kept its old text, its last keys would have wiped out the middle
  // part.
  await expect.poll(() => summary(page).last().inputValue()).toBe('First words. And much more. Bye.');
});

test('the note of a second device is kept there, under the one that was saved first', async () => {
  const { page } = tablet;
  await openNote(page);
  await summary(page).fill('Written on the tablet.');
  // The laptop saves while the tablet's words are typed but not saved, and the next line waits
  // until the server has them. This makes the laptop's note the first.
  await saveNote(laptop.page);
  await expect.poll(sentNotes).toContain('And much more. Bye.');
  // With its pulls cut off, the tablet saves without having heard of the laptop's note.
  const rule = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { drop: 'before' } });
  await saveNote(page);
  server.control.removeRule(rule);
  await page.getByRole('tab', { name: 'Session note' }).click();
  // Until the other one has come, the tablet's own note stands there.
  await page.getByText('First words. And much more. Bye.').first().waitFor();
  await page.getByText('Written on the tablet.').first().waitFor();
  // Checked after both texts have shown, when the tablet has met the other note: its own stays on
  // the device.
  expect(sentNotes()).not.toContain('Written on the tablet.');
});

test('the session is submitted once, wherever it was signed', async () => {
  await laptop.page.getByTestId('tab-learners').click();
  await sign(laptop.page);
  // The same session is open in this tab too, and has to show the signature given in the other
  // one.
  await laptop.page.getByTestId('tab-sessions').click();
  await openSigning(laptop.page);
  await laptop.page.getByText('1 of 2 signed').locator('visible=true').first().waitFor();
  // The tablet starts from "Not signed", so both devices are ready to submit the same session.
  await sign(tablet.page);

  await press(laptop.page, 'Submit');
  await laptop.page.getByTestId('toast').getByText('Session Submitted').waitFor();
  const submittedOn = () =>
    server.control.row('north', 'kvt_encounterassignment', id('session-ready'))?.kvt_submittedon;
  // Kept to be compared at the end: the tablet's attempt must leave this time as it is.
  const first = submittedOn();
  await laptop.page.getByTestId('tab-learners').click();
  await laptop.page.getByText('This session has already been submitted.').waitFor();
  await press(tablet.page, 'Submit');
  await tablet.page.getByRole('alertdialog', { name: 'Session Already Submitted' }).waitFor();
  expect(submittedOn()).toBe(first);
});
