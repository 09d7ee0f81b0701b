// The note of a session: written, found again after the window was closed, reviewed, saved and sent.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { expectAccessible, PIN, signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';

/**
 * Follows one session note from typing to the server, across a restart of the app. Both launches
 * use the same data directory, which is how the second can find what the first had stored. The
 * tests build on each other in order: the first writes the summary and leaves the note open, the
 * second edits a list in it, and the third reviews and saves the note with that summary.
 */
const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
let server: PracticeServer;
let app: DesktopApp;

const id = (name: string) => server.ids[name] ?? '';
/**
 * Replaces the shared app, so a page taken from it before a relaunch belongs to the closed window.
 * The helpers therefore read it when they are called.
 */
const launch = async () => {
  app = await launchDesktopApp({ practiceServer: server, userDataDir });
};

beforeAll(async () => {
  server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags: 'all' });
  // Both rows are changed before the app first launches, so the window starts with the session as
  // incomplete.
  server.control.changeRow('north', 'msemr_observation', id('session-ready-note'), null);
  server.control.changeRow('north', 'kvt_encounterassignment', id('session-ready'), {
    statuscode: 'Incomplete',
  });
  await launch();
  await signInWithPin(app, 'Ada Moss');
});
afterAll(async () => {
  await app.close();
  // Removed after the app has closed, with retries, because files can stay locked for a moment
  // after a process ends.
  rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 });
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

async function openNote() {
  const { page } = app;
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '9:30 AM' }).first().click();
  await page.getByRole('tab', { name: 'Session note' }).click();
}

test('what is typed as the window closes is there at the next start', async () => {
  await openNote();
  // Keeps a function alive inside the page that reports the resizes counted since this point. It
  // has to be set up before the field is filled, or a resize caused by the typing would be missed.
  const countResizes = await app.page.evaluateHandle(() => {
    let count = 0;
    visualViewport?.addEventListener('resize', () => {
      count += 1;
    });
    // The window tells of a new size with its next pictures.
    return () => new Promise<number>((resolve) => setTimeout(() => resolve(count), 200));
  });
  await app.page.getByTestId('configured-input-Summary').fill('Mia asked for a break by herself.');
  // Every screen draws itself anew when the window gets another size.
  expect(await countResizes.evaluate((count) => count())).toBe(0);
  // Closed without saving or leaving the field, so the text has to be kept by the app on its own.
  await app.close();
  await launch();
  await app.page.getByTestId('pin-input').fill(PIN);
  await openNote();
  await expect
    .poll(() => app.page.getByTestId('configured-input-Summary').inputValue())
    .toBe('Mia asked for a break by herself.');
  await expectAccessible(app.page);
});

test('an empty line that is taken out of a list leaves the caret where it was', async () => {
  const { keyboard } = app.page;
  // Filling leaves the caret at the end of "1. Shapes". ArrowUp moves it to the empty line and
  // Backspace removes that line, so the caret belongs behind "Colors". The typed words must land
  // there although the list is renumbered at the same time and "1. Shapes" becomes "2. Shapes".
  await app.page.getByRole('textbox', { name: 'Targets' }).fill('1. Colors\n\n1. Shapes');
  await keyboard.press('ArrowUp');
  await keyboard.press('Backspace');
  await keyboard.type(' and animals');
  await expect
    .poll(() => app.page.getByRole('textbox', { name: 'Targets' }).inputValue())
    .toBe('1. Colors and animals\n2. Shapes');
});

test('the saved narrative reaches the server', async () => {
  const { page } = app;
  // The shortcut is pressed inside the text field, where it must still switch tabs. Coming back
  // with the other shortcut has to show the same note, as the review button is pressed next.
  await page.getByTestId('configured-input-Summary').press('Control+3');
  await page.getByRole('tab', { name: 'Learners', selected: true }).waitFor();
  await page.keyboard.press('Control+2');
  await page.getByRole('button', { name: 'Review Session Note' }).click();
  await page.getByTestId('narrative-modal-sheet').waitFor();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Save Session Note' }).click();
  await page.getByRole('tab', { name: 'General', selected: true }).waitFor();
  // Searches the whole table as text, so the column does not matter. The sentence was typed before
  // the restart in the first test, so it has come through the stored draft.
  await expect
    .poll(() => JSON.stringify(server.control.rows('north', 'msemr_observation')))
    .toContain('Mia asked for a break by herself.');
});
