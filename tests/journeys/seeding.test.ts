// A test harness starts the app with launch properties: the window fills its database with a scenario and streams its log.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { PIN, signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';

/**
 * Starts the app with launch properties, stands in for the dashboard that receives its log, and
 * checks that the seeded session can be worked on and found again offline. Requests to the
 * dashboard are answered inside the browser, so nothing has to listen at its address. The messages
 * of both starts gather in one array, which the test reads at its end.
 */
const DASHBOARD = 'https://localhost:9100';

let server: PracticeServer;
let app: DesktopApp;
let page: Page;
const logged: string[] = [];

beforeAll(async () => {
  server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443' });
  app = await launchDesktopApp({ practiceServer: server });
  page = app.page;
  await page.route(`${DASHBOARD}/api/app-log`, async (route) => {
    const { logs } = route.request().postDataJSON() as { logs: { message: string }[] };
    logged.push(...logs.map(({ message }) => message));
    await route.fulfill({ status: 204 });
  });
  // An init script takes effect at the next navigation, before the page's own scripts, so the
  // reload below is what hands the properties over. It runs again at the test's own reload, so the
  // second start gets the same ones.
  await page.addInitScript((properties) => Object.assign(globalThis, { __launchProperties: properties }), {
    e2eDisableSync: 'true',
    e2eSeedScenario: 'default',
    e2eDashboardUrl: `${DASHBOARD}/`,
  });
  await page.reload();
});
afterAll(async () => {
  await app.close();
  // The server's list of problems is read once the window is closed and before the server stops.
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

test('the scenario’s session takes data, and is there at the next start without a server', async () => {
  const session = page.getByRole('button', { name: 'Session for Robin Sample, 12:00 PM to 1:00 PM' });
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await signInWithPin(app, 'Ada Moss');
  await page.getByTestId('tab-sessions').click();
  await session.click();
  await press('Start Session');
  await press('Waits for a turn');
  await press('Record correct trial');
  // The log arrives with a delay of its own, so the message is polled for before the server goes
  // offline.
  await expect.poll(() => logged.some((message) => message.includes('signedIn=true'))).toBe(true);

  server.control.scenario('offline');
  await page.reload();
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('tab-sessions').click();
  await session.waitFor();
  // Covers both starts, since the array is not emptied in between.
  expect(logged.filter((message) => message.includes('seed scenario'))).toEqual([]);
});
