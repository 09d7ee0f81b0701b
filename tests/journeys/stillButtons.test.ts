// Who records looks at the learner, and presses again where the finger rests: no button may move while data are taken.
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { settled } from '../support/practiceUser';
import { Hand } from '../support/window/hand';
import { startJourney } from '../support/window/journey';
import { openRoute } from '../support/window/openRoute';

const { server, openAs } = await startJourney();
let page: Page;

beforeAll(async () => {
  const { control, ids } = server;
  const change = (table: string, row: string, values: object) =>
    control.changeRow('north', table, ids[row] ?? '', { ...values });
  // A session in progress opens with its targets ready for recording.
  change('kvt_encounterassignment', 'session-today-1300', { statuscode: 'InProgress' });
  // Its steps are answered in any order.
  change('kvtemr_goaltarget', 'mia-steps-TA-Chaining', { kvtemr_detailinteger: 1 });
  page = await openAs('Ada Moss');
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '1:00 PM' }).filter({ hasText: 'Mia' }).click();
  // The helper is defined further down, but this runs only after the whole module has been read.
  await button('Names foods').click();
});

/**
 * Screens that were left stay in the page under the current one, so the last match is the one in
 * front.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
const entryArea = () => page.getByTestId('data-collection-observation-scroll').last();

/** Five entries are expected of each target: what tells so comes and goes above the buttons. */
test.each([
  ['Names colors', 7, ['Record correct trial']],
  ['Names animals', 7, ['Record Gesture prompt']],
  ['Greets others', 7, ['Add count']],
  ['Answers questions', 7, ['Add count']],
  ['Plays with others', 14, ['Start timer', 'Stop and record']],
  ['Stays at the table', 14, ['Start timer', 'Stop and record']],
  ['Asks questions', 14, ['Start observation period', 'Stop and record']],
  ['Washes hands', 7, ['Step 1 Yes', 'Step 2 No', 'Step 3 N/A']],
  ['Puts on a shirt', 4, ['Step 1 Yes']],
])('the buttons of "%s" stand still through %i presses', async (target, presses, names) => {
  await button(`Open ${target}`).click();
  // Until it takes presses, the test driver would scroll to bring them home.
  await entryArea().evaluate((area) => Promise.all(area.getAnimations().map(({ finished }) => finished)));
  // For each button, the different places at which it was seen.
  const places = new Map<string, Set<string>>();
  // One round more than there are presses: with 7, the places are read 8 times, before the first
  // press and after each one.
  for (let press = 0; press <= presses; press += 1) {
    // Goes round the names: with two, even rounds start and odd ones stop, so 14 presses make 7
    // recordings. With three steps, 7 presses answer 1, 2, 3, 1, 2, 3 and 1.
    const next = names[press % names.length] ?? '';
    // Waits until it stands still.
    await button(next).click({ trial: true });
    for (const [name, place] of await readPlaces()) {
      places.set(name, (places.get(name) ?? new Set()).add(place));
    }
    if (press === presses) break;
    // A stop comes only after a full second has been counted.
    if (next === 'Stop and record') await entryArea().getByText('00:01').waitFor();
    await button(next).click();
  }
  // A button may come and go, as "Start timer" does; it fails only if it was seen at more than one
  // place.
  expect([...places].filter(([, seen]) => seen.size > 1)).toEqual([]);
});

// Needs the seven trials that "Names colors" got from the first row of the table above.
test('who takes trials back at the end of the page gets to the first one', async () => {
  await button('Open Names colors, data collected').click();
  const undo = button('Undo Last Trial');
  await undo.hover();
  await entryArea().evaluate((area) => area.scrollBy(0, area.scrollHeight));
  // The place is read once. Each click then goes to that same point without looking for the
  // button, so one that moves away is missed and the count does not get to 0.
  const { x, y, width, height } = (await undo.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  for (let trial = 7; trial > 0; trial -= 1) await page.mouse.click(x + width / 2, y + height / 2);
  await entryArea().getByText('Trial 0 / 5').waitFor();
});

test('the rows of the list stand still from the moment in which it comes back', async () => {
  const target = 'Greets others';
  await button('Go back').click();
  const top = await settled(() => topOf(button(target)));
  await button(target).click();
  await button('Add count').waitFor();
  // Begins to watch before the press and is awaited after it, so that the first frame with the row
  // is not missed. It resolves to the place at that moment, before any later shift.
  const isBack = page.evaluate(firstTopOnScreen, target);
  await button('Go back').click();
  expect(await isBack).toBe(top);
});

test.each([
  ['session-ready', 7],
  ['session-incomplete', 0],
])('"Add Count" stays under the hand, and below what it added: %s', async (session, known) => {
  await openRoute(page, 'SessionsTab', 'SessionDetails', { encounterAssignmentId: server.ids[session] });
  await page.getByRole('tab', { name: 'Observations' }).last().click();
  await button('Greets others').click();
  await button('Edit observations').click();
  const hand = Hand.withMouse(page);
  // Found once and pressed twelve times, as a resting hand would do.
  const place = await hand.find(button('Add Count'));
  // With 7 known counts the new ones are 8 to 19, with none 1 to 12.
  for (let count = known + 1; count <= known + 12; count += 1) {
    await hand.press(place);
    const added = await topOf(entryArea().getByText(`Count ${count}`, { exact: true }));
    // The new entry has to lie below the upper edge of the scrolling area, or it would be out of
    // sight above it.
    expect(added).toBeGreaterThan(await topOf(entryArea()));
  }
  await button('Save edits').click();
  await entryArea()
    .getByText(`${known + 12}`, { exact: true })
    .waitFor();
});

test('who adds a trial at the end of a long list sees why it can not be saved yet', async () => {
  await openRoute(page, 'SessionsTab', 'SessionDetails', {
    encounterAssignmentId: server.ids['session-ready'],
  });
  await page.getByRole('tab', { name: 'Observations' }).last().click();
  await button('Names colors').click();
  await button('Edit observations').click();
  const hand = Hand.withMouse(page);
  const place = await hand.find(button('Add Trial'));
  // Twelve unmarked trials make the list long and keep it from being saved.
  for (let trial = 0; trial < 12; trial += 1) await hand.press(place);
  const reason = entryArea().getByText('Mark every trial Yes or No to enable OK.');
  expect(await topOf(reason)).toBeGreaterThan(await topOf(entryArea()));
});

/**
 * An element without a box gives 0, which is not below the top of the area and so fails the
 * comparisons above.
 */
async function topOf(element: Locator): Promise<number> {
  return (await element.boundingBox())?.y ?? 0;
}

/** Runs in the page. */
function firstTopOnScreen(name: string): Promise<number> {
  // Looks once per frame until the last matching row has a height, as a row that is not displayed
  // measures 0. Playwright sends the function over as text, so it can use nothing from this module
  // but its argument.
  return new Promise((resolve) => {
    const look = () => {
      const rows = document.querySelectorAll(`[data-testid="observations-scroll"] [aria-label="${name}"]`);
      const { top, height } = [...rows].at(-1)?.getBoundingClientRect() ?? { top: 0, height: 0 };
      if (height > 0) resolve(top);
      else requestAnimationFrame(look);
    };
    look();
  });
}

function readPlaces(): Promise<[name: string, place: string][]> {
  // The buttons that take data, by the first word of their label. "Undo" and "Open" are left out.
  const buttons = entryArea().getByRole('button', { name: /^(Record|Add|Start|Pause|Stop|Step) / });
  return buttons.evaluateAll((elements) =>
    elements.map((element) => {
      const { left, top } = element.getBoundingClientRect();
      // Written as one text, such as "24 310", because a Set compares texts by value but pairs by
      // identity.
      return [element.getAttribute('aria-label') ?? '', `${left} ${top}`];
    }),
  );
}
