// A session from its start to its end: data on the rows of its targets, a time that holds its end up, and the statement of
// what did not occur.
import type { Page } from 'playwright-core';
import { beforeAll, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

const { openAs } = await startJourney();
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
  await page.getByTestId('tab-sessions').click();
});

const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const status = (text: string) => page.getByLabel(`Status: ${text}`).waitFor();

/** Not the one that would be running now: ending that early asks a question of its own. */
const session = new Date().getHours() === 13 ? /^3:00 PM/ : /^1:00 PM/;

test('a session runs, takes data and ends', async () => {
  await page.getByTestId('session-card').filter({ hasText: session }).filter({ hasText: 'Mia' }).click();
  await status('Scheduled');
  await expectAccessible(page);
  await press('Start Session');
  await status('In progress');

  // Its second press, which hits what starts a timer, must not hold up the end of the session.
  await page.getByRole('button', { name: 'Stays at the table', exact: true }).last().dblclick({ delay: 100 });
  await page.getByText('00:00').waitFor();
  await press('Go back');
  await press('Names colors');
  await press('Record correct trial');
  await press('Open Asks questions');
  await press('Start observation period');
  await press('Go back');
  await press('No for Names colors');
  await page.getByText('Trial 2/5').waitFor();
  await expectAccessible(page);

  await press('Count for Asks questions');
  await press('End Session');
  await page.getByRole('alertdialog', { name: 'Running timers' }).waitFor();
  await press('OK');
  await press('Stop timer for Asks questions');
  await press('End Session');
  await page.getByText('Behavior Scores').waitFor();
  await press('Confirm');
  await status('Incomplete');
  await press('Complete Session Note');
  await page.getByRole('tab', { name: 'SESSION NOTE tab', selected: true }).waitFor();
});
