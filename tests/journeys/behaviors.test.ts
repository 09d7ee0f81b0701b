// A supervisor's way from a behaviour of her own to an objective that takes data.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { type DesktopApp, launchDesktopApp } from '../support/desktopApp';
import { expectAccessible, signInWithPin } from '../support/practiceUser';

let server: PracticeServer;
let app: DesktopApp;
let page: Page;
let objectivesBefore: number;

beforeAll(async () => {
  server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags: 'all' });
  objectivesBefore = objectivesOnServer();
  app = await launchDesktopApp({ practiceServer: server });
  page = app.page;
  await signInWithPin(app, 'Sam Reyes');
  await page.getByTestId('tab-learners').click();
  await page.getByText('Mia Stone').first().click();
});
afterAll(async () => {
  await app.close();
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

const objectivesOnServer = () =>
  server.control
    .rows('north', 'msemr_goal')
    .filter((row) => JSON.stringify(row).includes('"Reduce Frequency"')).length;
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
  await expect.poll(objectivesOnServer, { timeout: 60_000 }).toBe(objectivesBefore + 1);
});
