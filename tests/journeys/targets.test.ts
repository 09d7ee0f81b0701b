// A supervisor's work on one target of a learner: its data by hand, its configuration, and what it says of its history.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

/**
 * Works through one learner's target in a single window that the tests share, so they build on
 * each other and must run in this order. The first leaves the target open after entering data, the
 * next two use its configuration, and the last syncs and looks for the results of the first and
 * third on the server.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Sam Reyes');
  await page.getByTestId('tab-learners').click();
  await page.getByText('Mia Stone').first().click();
});

/**
 * Buttons that are in the page but not visible are passed over, and the first of the rest is
 * pressed.
 */
const press = (name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).first().click();
/**
 * Searches the whole row as JSON, so the text may stand in any column.
 */
const serverHas = (table: string, text: string) =>
  server.control.rows('north', table).some((row) => JSON.stringify(row).includes(text));

test('data of a day at school are entered by hand, and stand in the history', async () => {
  await press('Target: Names colors');
  // Its chart opens at the newest data.
  const chart = page.getByTestId('score-chart-canvas');
  await expect.poll(() => chart.evaluate(({ scrollLeft }) => scrollLeft)).toBeGreaterThan(0);
  await expectAccessible(page);
  await press('Add data');
  await press('Add a trial with Yes');
  // Measured once, then clicked three times at the same point: a button that moves after a click
  // is missed, and the count below is wrong.
  const no = await page.getByRole('button', { name: 'Add a trial with No' }).boundingBox();
  // Who reads them off a sheet of paper presses where the finger is.
  for (let trial = 2; trial <= 4; trial += 1) await page.mouse.click((no?.x ?? 0) + 50, (no?.y ?? 0) + 20);
  await page.getByLabel('Comment').fill('Recorded at school');
  await expectAccessible(page);
  await press('Save');
  // One Yes and the three clicks on No, trials 2 to 4, make 1 of 4, which is 25%.
  await press(/^Percent correct, .*1\/4 \(25%\)/);
  await page.getByRole('button', { name: 'Edit data point' }).waitFor();
  await page.getByText('Recorded at school').last().waitFor();
  await expectAccessible(page);
  await press('Back');
});

test.each([3000, 700])(
  'its path stands over its cards in a window %i high, with a scrollbar or without',
  async (height) => {
    // Nothing sets the size back, so the later tests run in the window 700 high.
    await page.setViewportSize({ width: 1280, height });
    await press('Configuration tab');
    const left = async (text: string | RegExp) =>
      (await page.getByText(text).filter({ visible: true }).first().boundingBox())?.x ?? 0;
    const cardPadding = 16;
    // Both positions are read again on each try until the layout rests. With the path at x = 280,
    // the card's text has to begin at 296.
    await expect
      .poll(async () => (await left('High Priority')) - (await left(/^Mia Stone \/ /)))
      .toBe(cardPadding);
  },
);

test('the phases of the target change by rules from now on', async () => {
  await press('Configuration tab');
  await page.getByRole('switch', { name: 'Automatic phase progression' }).click();
  await press('Add Generalization');
  await expectAccessible(page);
  await press('Save configuration');
  await press('More actions');
  await page.getByText('Change phase', { exact: true }).click();
  await expectAccessible(page);
  await press('On hold');
  await page.getByRole('img', { name: 'Status: On hold' }).waitFor();
});

test('everything reaches the server with the next sync', async () => {
  await page.getByTestId('tab-settings').click();
  await press(/^Sync now/);
  await expect
    .poll(() => serverHas('msemr_observation', 'Recorded at school'), { timeout: 60_000 })
    .toBe(true);
  // The fallback must be a text that no row contains. An empty one would be found in every row,
  // and the test would pass without an id.
  await expect
    .poll(() => serverHas('kvt_phasechangecriteria', server.ids['mia-trials'] ?? 'no target'), {
      timeout: 60_000,
    })
    .toBe(true);
});
