// A whole session by keyboard alone. After every change of the screen the next step must be near: the most presses of Tab
// that each may take are part of what is tested.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { startJourney } from '../support/window/journey';
import { openRoute } from '../support/window/openRoute';
import { recordedSince } from '../support/window/recordingScreens';
import { sampleRoutes } from '../support/window/sampleRoutes';

/**
 * Drives the application through the keyboard in four tests that share one server and `page`.
 * `moveTo` presses one key until the focused element's name begins with the wanted text and throws
 * when its allowance is spent, `press` adds Enter, and `expectFocus` polls for where the focus
 * lands once the screen has changed. The tests need their order: the third replaces `page` with
 * the window of another user, and the fourth goes on in that one.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
  // The list of targets is longer than the window.
  await page.setViewportSize({ width: 1280, height: 720 });
});

/**
 * With nothing focused the body is the active element and gives an empty text, which matches no
 * name. A label goes before the text content; without one the whole text of the element comes
 * back, so callers compare its beginning.
 */
const focused = () =>
  page.evaluate(() => {
    const element = document.activeElement;
    return element === document.body ? '' : (element?.ariaLabel ?? element?.textContent ?? '');
  });

/**
 * The list begins with the present focus, so a control that already has it costs no press. With
 * `atMost` 2 the third name may still match; if it doesn't, the length 3 is over 2 and the error
 * tells the way that was taken.
 */
async function moveTo(name: string, atMost: number, key = 'Tab') {
  const passed = [await focused()];
  while (!passed.at(-1)?.startsWith(name)) {
    if (passed.length > atMost) throw new Error(`${name} isn't near. On the way: ${passed.join(' | ')}`);
    await page.keyboard.press(key);
    passed.push(await focused());
  }
}
async function press(name: string, atMost: number, key?: string) {
  // Tab can't reach a button that hasn't come up, and walking on without it would use up the
  // allowance. This wait takes the name anywhere in a label, `moveTo` at its start.
  await page.getByRole('button', { name }).filter({ visible: true }).first().waitFor();
  await moveTo(name, atMost, key);
  await page.keyboard.press('Enter');
}
const status = (text: string) => page.getByLabel(`Status: ${text}`).waitFor();
/**
 * The name goes into the pattern as it is, so special characters keep their meaning there.
 */
const expectFocus = (name: string) => expect.poll(focused).toMatch(new RegExp(`^${name}`));

/** Not the one that would be running now: ending that early asks a question of its own. */
const hour = new Date().getHours() === 13 ? 3 : 1;
/**
 * `hour` counts from noon: 1 gives `1:00 PM` here and, with 12 added, `session-today-1300` among
 * the server's ids.
 */
const session = `Session for Mia Stone, ${hour}:00 PM`;

test('a session is started, recorded on two targets, commented on and ended', async () => {
  await page.keyboard.press('Control+2');
  await press(session, 80);
  await expectFocus('Session Details');
  await status('Scheduled');
  await press('Start Session', 10);
  await status('In progress');

  await press('Names colors', 10);
  await expectFocus('Names colors');
  await press('Record correct trial', 6);
  await page.getByRole('button', { name: 'Undo Last Trial' }).waitFor();
  // The list comes before the open target in the order of Tab, so the way to another target is
  // backwards.
  await press('Open Names shapes', 25, 'Shift+Tab');
  await expectFocus('Names shapes');
  await press('Record incorrect trial', 6);
  await moveTo('Target comment', 6);
  await page.keyboard.type('Needed a break');
  await page.keyboard.press('Tab');
  await expectFocus('Collapse navigation');

  await press('Open Plays with others', 25, 'Shift+Tab');
  await moveTo('Start timer', 6);
  const start = Date.now();
  // Enter starts the timer, Tab leads to the control that stops it, and the second Enter has to
  // bring the focus back. The next round relies on that: it presses Enter without looking for the
  // button.
  for (let occurrence = 0; occurrence < 3; occurrence += 1) {
    await page.keyboard.press('Enter');
    await sleep(1_200);
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await expectFocus('Start timer');
  }
  const recorded = () => recordedSince(server, server.ids[`session-today-${hour + 12}00`], start);
  await expect.poll(recorded).toEqual(Array(3).fill('Plays with others: entry'));

  // The list stays at its end, where the last target was chosen; back from the session it shows the one that is open.
  await press('Open Throwing things', 25, 'Shift+Tab');
  await expectFocus('Throwing things');
  await press('Go back', 40, 'Shift+Tab');
  await expectFocus('Names colors');
  await page.keyboard.press('Enter');
  await expectFocus('Names colors');
  await expect.poll(isChosenTargetInSight).toBe(true);

  await press('End Session', 40, 'Shift+Tab');
  // `press` would be content with a longer label that contains the word; the exact name makes sure
  // that the question itself is up.
  await page.getByRole('button', { name: 'Confirm', exact: true }).waitFor();
  await press('Confirm', 10);
  await status('Incomplete');
  await press('Complete Session Note', 15);
  await page.getByRole('tab', { name: 'SESSION NOTE tab', selected: true }).waitFor();
});

/**
 * The chosen row has to lie in the list with its whole height: one that is cut at an edge gives
 * false, as does a list without a chosen row, and the poll goes on.
 */
const isChosenTargetInSight = () =>
  page.getByTestId('session-observations-pane-list').evaluate((list) => {
    const row = list.querySelector('[aria-pressed="true"]')?.getBoundingClientRect();
    const { top, bottom } = list.getBoundingClientRect();
    return row !== undefined && row.top >= top && row.bottom <= bottom;
  });

test('the sessions of the agenda are near, behind its days', async () => {
  await page.keyboard.press('Control+2');
  await moveTo('agenda view', 40);
  await page.keyboard.press('Enter');
  await moveTo('Session with Mia Stone', 20);
});

test('the care plan goes on where it was left', async () => {
  page = await openAs('Sam Reyes');
  const { StudentsTab: routes } = sampleRoutes(server);
  await openRoute(page, 'StudentsTab', 'TargetConfiguration', routes.TargetConfiguration);
  await press('Percent correct, ', 40);
  await press('Back', 10);
  // Back has to return the focus to the setting that was opened, not to the top of the screen.
  await expectFocus('Percent correct, ');

  await openRoute(page, 'StudentsTab', 'Targets', routes.Targets);
  await moveTo('Add custom target', 20);
  // Enter opens a field that has the focus at once, and the second Enter saves and gives it back
  // to the button. Otherwise the second name would be typed into nothing.
  for (const name of ['Claps', 'Waves']) {
    await page.keyboard.press('Enter');
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await expectFocus('Add custom target');
  }
});

test('what comes up has the focus: a domain, a behavior, and the text that is signed', async () => {
  const { HomeTab, StudentsTab } = sampleRoutes(server);
  await openRoute(page, 'StudentsTab', 'CarePlanItemSelection', StudentsTab.CarePlanItemSelection);
  await press('Select: Communication', 40);
  await expectFocus('Communication');
  await openRoute(page, 'StudentsTab', 'StudentDetails', StudentsTab.StudentDetails);
  await press('Behavior: Throwing things', 40);
  await expectFocus('Mia Stone');
  await openRoute(page, 'HomeTab', 'SupervisorSignatureReview', HomeTab.SupervisorSignatureReview);
  await press('Co-sign Note', 40);
  // A pattern: the focused element must hold both the name and the sentence on submitting, so it
  // is the text to be signed and not a button beside it.
  await expectFocus('Zoe Hart.*By clicking Submit');
});
