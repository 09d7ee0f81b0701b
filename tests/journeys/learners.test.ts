// A supervisor looks up a learner: from the list through care plan, sessions and profile, to guidance for the care team and
// sheets for taking data on paper.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

/**
 * Takes one supervisor's window through four tests, each of which starts on the screen that the
 * one before left. The search opens Mia Stone, the second test goes over to Leo Park and back to
 * her, and the last two use the tabs of her page, so none of these can run alone. Accessibility is
 * checked on several screens on the way, after waiting for something that belongs to them.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Sam Reyes');
});

/**
 * Keeps a lookup within the learner's screen when a list or a session stands beside it.
 */
const learner = () => page.getByTestId('student-details-screen');
const showTab = (name: string) => learner().getByRole('tab', { name }).click();

test('a search leads to the learner', async () => {
  await page.getByTestId('tab-learners').click();
  // A locator is looked up anew at each use, so the same one counts three rows before the search
  // and one after it.
  const rows = page.getByRole('button', { name: /Stone|Park|Hart/ });
  await expect.poll(() => rows.count()).toBe(3);
  await expectAccessible(page);
  await page.getByRole('searchbox', { name: 'Search learners' }).fill('stone');
  await expect.poll(() => rows.count()).toBe(1);
  await page.getByRole('button', { name: 'Clear search' }).click();
  await rows.filter({ hasText: 'Mia' }).click();
  await learner().getByRole('button', { name: 'Target: Names colors' }).waitFor();
  await expectAccessible(page);
});

test('a session opens beside the learners, and the pane leads back', async () => {
  // Wide enough for the session and the list of learners side by side; the names pressed below are
  // in that list.
  await page.setViewportSize({ width: 1600, height: 900 });
  await showTab('SESSIONS tab');
  await learner().getByTestId('session-card').first().click();
  await page.getByRole('heading', { name: 'Session Details' }).waitFor();
  await page.getByRole('button', { name: 'Leo Park' }).click();
  await learner().getByRole('heading', { name: 'Leo Park' }).waitFor();
  // Ends with Mia, since the next tests work on the page that is open.
  await page.getByRole('button', { name: 'Mia Stone' }).click();
  await learner().getByRole('heading', { name: 'Mia Stone' }).waitFor();
});

test('guidance reaches the server', async () => {
  await showTab('PROFILE tab');
  await page.getByRole('button', { name: 'Add guidance note' }).click();
  await page.getByRole('textbox', { name: 'Guidance title' }).fill('Mornings');
  await page.getByRole('textbox', { name: 'Guidance text' }).fill('Give a warning before changes.');
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('button', { name: 'More options for Mornings' }).waitFor();
  // Read once and not polled, hence the wait for the saved note before it. A second request or a
  // failed one would change the list.
  const sent = server.control.requests().filter(({ path }) => path.endsWith('/care-team-notes'));
  expect(sent.map(({ method, status }) => [method, status])).toEqual([['POST', 201]]);

  // The window keeps this narrow size, so the test of the paper sheets runs in it too.
  await page.setViewportSize({ width: 480, height: 1600 });
  await page.getByRole('tab', { name: 'Overview tab' }).waitFor();
  await expectAccessible(page);
});

test('the sheets for paper data are made by the server', async () => {
  await showTab('CARE PLAN tab');
  await learner().getByRole('button', { name: 'More options' }).click();
  await page.getByText('Download Paper Data').click();
  await page.getByRole('dialog', { name: 'Generate PDF for Paper Data' }).waitFor();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Generate PDF' }).click();
  await page.getByTestId('toast').getByText('Paper data ready to share').waitFor();
  // Nothing is pressed after `Generate PDF`: the dialog has to go by itself.
  await page.getByText('Paper Data Collection').waitFor({ state: 'hidden' });
});
