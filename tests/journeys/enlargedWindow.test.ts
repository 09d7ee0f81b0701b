// The window of a small laptop at 200 %: between the bars that stay in sight, the screens of a session leave room for what
// they are about.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';
import { openRoute } from '../support/window/openRoute';
import { sampleRoutes } from '../support/window/sampleRoutes';

/**
 * One window is used for all rows, and each row opens its route directly, so none depends on where
 * the one before ended.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
const { SessionsTab: routes, StudentsTab } = sampleRoutes(server);
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
  // At 200 % a window of 1024 by 640 pixels leaves the page 512 by 320.
  await page.setViewportSize({ width: 512, height: 320 });
});

// Each row names a route, the tab to open or null, the area to measure and the least height in
// pixels. `as const` keeps the route names as literals, which lets them serve as keys of `routes`.
test.each([
  ['SessionDetails', 'OBSERVATIONS tab', 'observations-scroll', 200],
  ['DataCollection', 'Observation tab', 'data-collection-observation-scroll', 200],
  // With the signature pads.
  ['SignAndSubmitSession', null, 'sign-and-submit-scroll', 150],
] as const)('%s has room for its content', async (route, tab, area, height) => {
  await openRoute(page, 'SessionsTab', route, routes[route]);
  if (tab) await page.getByRole('tab', { name: tab }).click();
  // While the area is not there, the height is undefined, which does not pass the comparison, so
  // the poll goes on.
  const shownHeight = async () => (await page.getByTestId(area).boundingBox())?.height;
  await expect.poll(shownHeight).toBeGreaterThanOrEqual(height);
});

test.each(['light', 'dark'] as const)('the phase of a target can be read in %s', async (colorScheme) => {
  await page.emulateMedia({ colorScheme });
  // Takes the sample parameters but swaps the target, since the label awaited below belongs to one
  // in the baseline phase.
  const params = { ...StudentsTab.TargetConfiguration, targetId: server.ids['mia-baseline'] };
  await openRoute(page, 'StudentsTab', 'TargetConfiguration', params);
  await page.getByLabel('Target status: Baseline').waitFor();
  await expectAccessible(page);
});
