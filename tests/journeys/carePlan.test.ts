// A supervisor's way to new goals and targets: from a goal through the library, and from the care plan through a goal of
// her own.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

/**
 * One page serves both tests. The first ends back on the care plan, where the second begins, and
 * leaves its target unsynced, so that the single sync at the end has to carry the target as well
 * as the goal.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Sam Reyes');
  await page.getByTestId('tab-learners').click();
  await page.getByText('Mia Stone').first().click();
});

const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
/**
 * The quotation marks make it a match of a whole JSON string: a row with 'Names furniture at home'
 * would not count as 'Names furniture'.
 */
const serverHas = (table: string, text: string) =>
  server.control.rows('north', table).some((row) => JSON.stringify(row).includes(`"${text}"`));

test('targets of the library join a goal', async () => {
  await press('Goal: Names and asks for things');
  // The count before the choice gives the later 'Future (3)' its meaning: one target was ticked,
  // and one was added.
  await page.getByText('Future (2)').waitFor();
  await expectAccessible(page);
  await press('Add targets');
  await press('Browse Target Library');
  await page.getByRole('checkbox', { name: 'Names furniture' }).click();
  await expectAccessible(page);
  await press('Save selections');
  await page.getByText('Future (3)').waitFor();
  await press('Go back');
});

test('a new goal shows among the future ones, and both reach the server with the next sync', async () => {
  await press('Add to care plan');
  await press('Select: Daily Living');
  await press('Select: Self-Care');
  await press('Add custom goal');
  await page.getByLabel('Add custom goal input').fill('Packs the school bag');
  await page.getByLabel('Add custom goal input').press('Enter');
  await press('Goal: Packs the school bag, just added');
  await expectAccessible(page);
  await press('Save & Add Targets Later');
  // The name must match as a whole or in part, but the wait also needs the goal to be on the
  // screen that follows the saving.
  await page.getByRole('button', { name: 'Goal: Packs the school bag' }).waitFor();

  await page.getByTestId('tab-settings').click();
  await press(/^Sync now/);
  // The goal and the target are looked for in different tables, so each gets a wait of its own;
  // the arrival of one says nothing about the other.
  await expect
    .poll(() => serverHas('msemr_careplan', 'Packs the school bag'), { timeout: 60_000 })
    .toBe(true);
  await expect.poll(() => serverHas('msemr_goal', 'Names furniture'), { timeout: 60_000 }).toBe(true);
});
