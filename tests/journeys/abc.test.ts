// A behaviour that nobody planned for: a technician records what happened around it, and the analyst gives it its place.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID } from '../../src/config/clinicalIds';
import { expectAccessible, settled } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';

/**
 * One server serves both tests, so what the first one records is there for the second. They have
 * to run in this order.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

// Puts the session in progress on the server before anyone signs in, so the window downloads it in
// that state.
beforeAll(async () => {
  server.control.changeRow('north', 'kvt_encounterassignment', server.ids['session-ready'] ?? '', {
    statuscode: 'InProgress',
  });
});

/** Their form of measure is the last that the server learns of a new one. */
const abcObjectives = () =>
  server.control
    .rows('north', 'kvtemr_goaltarget')
    .filter((row) => JSON.stringify(row).includes(BEHAVIOR_FOM_ABC_OBSERVATION_ID)).length;
/**
 * Reads the page variable at the time of the call, so it acts on the window of whichever person
 * was opened last.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
const choose = (name: string) => page.getByRole('radio', { name, exact: true }).first().click();

test('a behavior is named in the session and observed', async () => {
  page = await openAs('Ada Moss');
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '9:30 AM' }).first().click();
  await page.getByRole('tab', { name: 'Observations' }).click();
  // Counted beforehand, since the server may hold such objectives already; the end of the test
  // looks for exactly one more.
  const before = abcObjectives();
  await press('Record an ABC observation');
  await page.getByTestId('abc-picker-scroll').waitFor();
  await expectAccessible(page);
  await press('New behavior');
  await page.getByLabel('New behavior input').fill('Climbs shelves');
  await page.getByLabel('New behavior input').press('Enter');

  // A narrow window tells above the choices why the observation can't be saved yet.
  await page.setViewportSize({ width: 900, height: 820 });
  // Gives the position of a choice further down, once it has come to rest.
  const placeOfNext = () => settled(() => page.getByRole('radio', { name: 'Redirected' }).boundingBox());
  await page.getByRole('radio', { name: 'Redirected' }).scrollIntoViewIfNeeded();
  const place = await placeOfNext();
  await choose('Demand');
  // Choosing an answer changes what is still missing for saving. The hint above the choices must
  // not push them down while it does, or the next click would land on the wrong one.
  expect(await placeOfNext()).toEqual(place);
  await page.getByTestId('abc-behavior-description').fill('Stood on the second shelf');
  await expectAccessible(page);
  await choose('Redirected');
  await press('Save & back to session');
  await page.getByRole('tab', { name: 'Observations' }).waitFor();
  // Saving returns to the session at once, while the new objective reaches the server later, so
  // the count is polled for up to a minute.
  await expect.poll(abcObjectives, { timeout: 60_000 }).toBe(before + 1);
});

// Needs the behavior that the first test named, which this person's window gets from the server.
test('the analyst moves its observation onto a behavior of the care plan', async () => {
  page = await openAs('Sam Reyes');
  await page.getByTestId('home-todo-behavior-reviews').click();
  await press(/Climbs shelves/);
  await page.getByTestId('abc-review-scroll').waitFor();
  await expectAccessible(page);
  await press('Resolve into the care plan');
  await page.getByRole('dialog', { name: 'Climbs shelves' }).waitFor();
  await expectAccessible(page);
  await page.getByRole('radio', { name: /^Throwing things/ }).click();
  // Choosing the target is the last step: the review closes by itself, with no further button to
  // press.
  await page.getByTestId('abc-review-scroll').waitFor({ state: 'detached' });
});
