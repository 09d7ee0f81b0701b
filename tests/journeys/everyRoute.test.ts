// Opens every route with real data, as people who use it, and expects no serious fault for people with a keyboard or a
// screen reader, no error in the page, and no request that the server objects to. With VIMA_PICTURES=1 it also saves each
// route in three widths, light and dark, below screenshots/routes/.
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';
import { lastingAccessFaults, type Person, signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';
import { openRoute, type StackName, settle } from '../support/window/openRoute';
import { type SampleRoutes, SIGNED_OUT_ROUTES, sampleRoutes } from '../support/window/sampleRoutes';

const SCHEMES = ['light', 'dark'] as const;
const PICTURE_WIDTHS = [480, 1024, 1440];
const HEIGHT = 900;
/** Three windows look at some sixty screens side by side. */
const LONGEST_VISIT_MS = 400_000;

let server: PracticeServer;
let routes: SampleRoutes;

beforeAll(async () => {
  server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags: 'all' });
  routes = sampleRoutes(server);
});
afterAll(async () => {
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

test.concurrent.each<[Person, StackName[]]>([
  ['Sam Reyes', ['HomeTab', 'StudentsTab']],
  ['Ada Moss', ['SessionsTab']],
  // Only staff may switch the preview of messages on.
  ['Kit Doyle', ['Auth', 'MessagesTab', 'SettingsTab']],
])(
  '%s opens every route of %s',
  async (person, stacks) => {
    const app = await launchDesktopApp({ practiceServer: server });
    const { page } = app;
    const faults: string[] = [];
    page.on('pageerror', ({ message }) => faults.push(message));
    try {
      await page.getByTestId('login-auth0-button').waitFor();
      if (stacks.includes('Auth')) faults.push(...(await visit(app, 'Auth', SIGNED_OUT_ROUTES)));
      await signInWithPin(app, person);
      if (stacks.includes('MessagesTab')) await switchAllFeaturesOn(page);
      for (const stack of stacks) {
        if (stack !== 'Auth') faults.push(...(await visit(app, stack, routes[stack])));
      }
      expect(faults).toEqual([]);
    } finally {
      await app.close();
    }
  },
  LONGEST_VISIT_MS,
);

async function visit(app: DesktopApp, stack: StackName, routes: object): Promise<string[]> {
  const { page } = app;
  const faults: string[] = [];
  for (const [name, params] of Object.entries(routes)) {
    const shown = await openRoute(page, stack, name, params);
    if (shown !== name) faults.push(`${name} went back to ${shown}`);
    for (const colorScheme of SCHEMES) {
      await page.emulateMedia({ colorScheme });
      faults.push(...(await lastingAccessFaults(page)).map((fault) => `${name}, ${colorScheme}: ${fault}`));
      if (process.env.VIMA_PICTURES) await takePictures(app, `routes/${stack}/${name}-${colorScheme}`);
    }
  }
  return faults;
}

async function takePictures({ page, screenshot }: DesktopApp, name: string): Promise<void> {
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  for (const width of PICTURE_WIDTHS) {
    await page.setViewportSize({ width, height: HEIGHT });
    await settle(page);
    await screenshot(`${name}-${width}`);
  }
  await page.setViewportSize(size);
}

async function switchAllFeaturesOn(page: Page): Promise<void> {
  await openRoute(page, 'SettingsTab', 'FeatureFlags');
  await page.getByTestId('feature-flags-toggle-all').getByRole('switch').click();
  await page.getByTestId('tab-messages').waitFor();
}
