// Learners and targets whose names differ at their end alone can be told apart wherever one is chosen, in the narrowest window.
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { startJourney } from '../support/window/journey';
import { openRoute } from '../support/window/openRoute';
import { sampleRoutes } from '../support/window/sampleRoutes';

const { server, openAs } = await startJourney();
const { control, ids } = server;
/**
 * Both learners get these names and differ only in a last word added to the surname.
 */
const LEARNER = { firstname: 'Maria Guadalupe Fernanda', lastname: 'de la Cruz Hernandez Ramirez' };
const TARGET = 'Labels a common household item within five seconds when an unfamiliar adult points at it, a';
let page: Page;

beforeAll(async () => {
  // Takes the short name of a row and looks up its id.
  const rename = (table: string, row: string, values: object) =>
    control.changeRow('north', table, ids[row] ?? '', { ...values });
  for (const [row, last] of [
    ['mia', 'Ana'],
    ['leo', 'Eva'],
  ] as const) {
    const lastname = `${LEARNER.lastname} ${last}`;
    // The longer surname follows the spread and so replaces the common one. Mia's full name ends
    // in "Ramirez Ana", Leo's in "Ramirez Eva".
    rename('contact', row, { ...LEARNER, lastname, fullname: `${LEARNER.firstname} ${lastname}` });
  }
  // One letter in the last word sets the two targets apart, so a name cut anywhere before it would
  // fit both.
  rename('msemr_goal', 'mia-trials', { msemr_name: `${TARGET} cup` });
  rename('msemr_goal', 'mia-prompted', { msemr_name: `${TARGET} cap` });
  // Opened after the renaming, so that the long names are there from the first screen on.
  page = await openAs('Ada Moss');
  await page.setViewportSize({ width: 480, height: 500 });
});

/** Of the texts that hold the word; a cut text is longer or higher than what shows of it. */
async function expectWhole(texts: Locator): Promise<void> {
  // An empty list would pass the check below, so at least one text has to be there.
  await texts.first().waitFor();
  // One pixel is allowed for rounding: a text 201 wide in a box of 200 passes, one of 202 is cut.
  // The result holds the texts themselves, so that a failure names them.
  const cut = await texts.evaluateAll((elements) =>
    elements
      .filter(
        ({ scrollWidth, clientWidth, scrollHeight, clientHeight }) =>
          scrollWidth > clientWidth + 1 || scrollHeight > clientHeight + 1,
      )
      .map(({ textContent }) => textContent),
  );
  expect(cut).toEqual([]);
}

test('names that begin alike show whole', async () => {
  await page.getByTestId('tab-learners').click();
  // The word is common to both names, so one search finds the two of them.
  await expectWhole(page.getByTestId(/^student-row-/).getByText('Guadalupe'));
  await page.getByTestId('tab-sessions').click();
  await expectWhole(page.getByTestId('session-card').getByText('Guadalupe'));

  await page.getByRole('button', { name: /Ana, 1:00 PM/ }).click();
  // Screens of tabs that were left stay in the page; hidden ones have no size that could be
  // judged.
  await expectWhole(page.getByText('Guadalupe').filter({ visible: true }));
  await page.getByRole('tab', { name: /^OBSERVATIONS/ }).click();
  await expectWhole(page.getByTestId(/^target-name-/).getByText('household'));
  await page.getByTestId(`target-name-${ids['mia-trials']}`).click();
  await expectWhole(page.getByRole('heading', { name: 'household' }));
});

test('a target’s own screen shows its name whole in a desktop window too', async () => {
  await page.setViewportSize({ width: 1280, height: 800 });
  const { TargetConfiguration } = sampleRoutes(server).StudentsTab;
  await openRoute(page, 'StudentsTab', 'TargetConfiguration', TargetConfiguration);
  // The name may also stand on screens beneath, and the last match belongs to the one just opened.
  await expectWhole(page.getByText(`${TARGET} cup`).last());
});
