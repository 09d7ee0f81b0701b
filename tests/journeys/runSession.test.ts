// A session from its start to its end: data on the rows of its targets, a time that holds its end up, and the statement of
// what did not occur.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { Hand } from '../support/window/hand';
import { startJourney } from '../support/window/journey';
import { recordedSince } from '../support/window/recordingScreens';

const { server, openAs } = await startJourney();
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
  await page.getByTestId('tab-sessions').click();
});

const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last().click();
const status = (text: string) => page.getByLabel(`Status: ${text}`).waitFor();

/** Not the one that would be running now: ending that early asks a question of its own. */
const [session, sessionId] =
  new Date().getHours() === 13
    ? [/^3:00 PM/, server.ids['session-today-1500']]
    : [/^1:00 PM/, server.ids['session-today-1300']];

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
  await press('0, open picker');
  const scores = page.getByRole('combobox', { name: /^Select / });
  await scores.click();
  await page.keyboard.type('11', { delay: 150 });
  const hand = Hand.withMouse(page);
  const middle = await hand.find(page.getByRole('button', { name: 'Confirm' }));
  const confirm = { ...middle, x: middle.x - 150 };
  // Beside the list: only closes it.
  await hand.press(confirm);
  await sleep(500);
  expect(await scores.evaluate((list) => list.matches(':open'))).toBe(false);
  await hand.press(confirm);
  await status('Incomplete');
  const stored = () => recordedSince(server, sessionId, 0).filter((entry) => entry === 'Reduce Rate: entry');
  await expect.poll(stored).toHaveLength(11);
  await press('Complete Session Note');
  await page.getByRole('tab', { name: 'SESSION NOTE tab', selected: true }).waitFor();
});
