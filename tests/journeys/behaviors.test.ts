// A supervisor's way from a behaviour of her own to an objective that takes data.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

/**
 * Both tests share one page and one server, and the second goes on from the screen of the
 * objective that the first left open, so they have to run in this order and not alone.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Sam Reyes');
  await page.getByTestId('tab-learners').click();
  await page.getByText('Mia Stone').first().click();
});

/**
 * Searches each row as JSON text for the name with its quotation marks, so a longer text that
 * merely contains the words does not count. It reads the rows anew at each call, which is what the
 * poll at the end relies on.
 */
const objectivesOnServer = () =>
  server.control
    .rows('north', 'msemr_goal')
    .filter((row) => JSON.stringify(row).includes('"Reduce Frequency"')).length;
/**
 * Taken before the first press, because the practice data may already hold such objectives: with 2
 * at the start, the sync has to make it 3.
 */
const objectivesBefore = objectivesOnServer();
/**
 * For a string, `exact` demands the whole name; without it, 'Add' would also match 'Add to care
 * plan', and Playwright refuses to click when several elements match. A pattern is not affected by
 * `exact`.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

test('a behaviour of the supervisor joins the care plan and gets an objective', async () => {
  await press('Add to care plan');
  await press(/Disruption/);
  await press('Add Behavior');
  await page.getByLabel('Add Behavior input').fill('Screams');
  await page.getByLabel('Add Behavior input').press('Enter');
  await page.getByRole('button', { name: 'Screams, added' }).waitFor();
  await expectAccessible(page);
  await press('Add');

  await press('Behavior: Screams');
  await page.getByText('No objectives.').waitFor();
  await expectAccessible(page);
  await press('Add objectives');
  await page.getByRole('checkbox', { name: 'Reduce Frequency' }).click();
  await expectAccessible(page);
  await press('Save objectives');
  await press('Objective: Reduce Frequency');
});

test('the objective starts once it is configured, and reaches the server with the next sync', async () => {
  await press('Configure objective');
  await press('Maximum Count, open picker');
  await press('Consecutive Weeks, open picker');
  await expectAccessible(page);
  await press('Save configuration');
  await press('Start objective');
  await press('Start');
  await page.getByRole('img', { name: 'Status: Baseline' }).waitFor();
  await expectAccessible(page);

  await page.getByTestId('tab-settings').click();
  await press(/^Sync now/);
  // The press only sets the sync going, so the count is asked for again until the new row has
  // arrived, for a minute at most.
  await expect.poll(objectivesOnServer, { timeout: 60_000 }).toBe(objectivesBefore + 1);
});
