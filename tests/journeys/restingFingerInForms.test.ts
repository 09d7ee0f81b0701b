// A press in a form counts once and for what was meant: when data are entered by hand and the finger rests, and when the
// press ends the typing in a field.
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { Hand } from '../support/window/hand';
import { startJourney } from '../support/window/journey';

/**
 * Drives one signed-in window with a simulated hand against a practice server, then checks what
 * reached the server's tables or what the form shows as chosen. The tests share the page and the
 * stored rows, so the ones that work on a target or a goal press "Go back" at their end to leave
 * the list ready for the next. Tests that count stored rows compare with ids or names instead of
 * table sizes, because earlier tests leave rows behind. The last test moves to the sessions tab
 * and stays there, so a test added after it has to find its own way back.
 */
const { server, openAs } = await startJourney();
const { control, ids } = server;
let page: Page;
let hand: Hand;

// The server's row is changed before the window opens, so the window does not start from the
// earlier state of that note.
beforeAll(async () => {
  control.changeRow('north', 'msemr_observation', ids['session-supervision-note'] ?? '', null);
  page = await openAs('Sam Reyes');
  hand = Hand.withMouse(page);
  await page.getByTestId('tab-learners').click();
  await page.getByRole('button', { name: /Stone/ }).filter({ hasText: 'Mia' }).last().click();
});

/**
 * Hidden matches are dropped before the first is taken, so a button of the same name on a screen
 * that is out of sight is not pressed. The locator is resolved anew at each use.
 */
const button = (name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).first();
/**
 * Reads the table afresh on each call, which is what lets the polls below see rows arrive.
 */
const entries = () => control.rows('north', 'msemr_observationcomponent');

test.each([
  ['Yes', 'DTT-Yes'],
  ['No', 'DTT-No'],
])('trials from a paper sheet that all were "%s" are stored so', async (answer, code) => {
  // Ids taken before the form opens separate this run's rows from those of earlier runs: the "No"
  // case must not see what the "Yes" case stored.
  const known = new Set(entries().map(({ id }) => id));
  const added = () => entries().filter(({ id }) => !known.has(id));
  await button('Target: Names colors').click();
  await button('Add data').click();
  await hand.pressOnAndOn(button(`Add a trial with ${answer}`));
  await button('Save').click();
  // How many trials the long press makes is left open; at least one has to arrive.
  await expect.poll(() => added().length).toBeGreaterThan(0);
  await button('Go back').click();
  // The set folds any number of trials into their distinct codes. Ten rows with the expected code
  // pass, while one stray row with another code adds a second member and fails.
  expect(new Set(added().map((entry) => entry.msemr_obscomponentcode_id))).toEqual(new Set([ids[code]]));
});

test.each([
  ['Names animals', 'Add trial'],
  ['Plays with others', 'Add occurrence'],
  ['Washes hands', 'Add trial'],
])('"%s": who presses "%s" on and on has answered nothing yet', async (target, name) => {
  await button(`Target: ${target}`).click();
  await button('Add data').click();
  await hand.pressOnAndOn(button(name));
  // Covers both ways an answer shows that it is chosen: a button marked as selected and a radio
  // marked as checked.
  const answers = page.locator('[role="button"][aria-selected="true"], [role="radio"][aria-checked="true"]');
  // Read while the form is still open, since the presses that follow discard it. The comparison
  // waits until after "Go back", so a wrong answer in one case still leaves the list in place for
  // the next.
  const chosen = await answers.filter({ visible: true }).allTextContents();
  await button('Cancel').click();
  await button('Discard').click();
  await button('Go back').click();
  expect(chosen).toEqual([]);
});

test('durations are typed as a paper sheet has them', async () => {
  const known = new Set(entries().map(({ id }) => id));
  const added = () => entries().filter(({ id }) => !known.has(id));
  // A ">" in the text stands for the Tab key and other characters are typed as they are. "7>15>"
  // therefore types 7 into the minutes, moves on to the seconds, types 15 and leaves that list
  // too.
  const typeInto = async (column: string, text: string) => {
    const list = page.getByRole('combobox', { name: column }).filter({ visible: true }).first();
    // The page lies under the open list of the column before.
    await hand.press(await hand.find(list));
    for (const key of text) await page.keyboard.press(key === '>' ? 'Tab' : key, { delay: 20 });
  };
  await button('Target: Plays with others').click();
  await button('Add data').click();
  await button('Add occurrence').click();
  await typeInto('minutes', '12');
  await typeInto('seconds', '30>');
  await button('Add occurrence').click();
  await typeInto('minutes', '7>15>');
  await button('Add occurrence').click();
  // No minutes are entered here, and 90 exceeds what a clock would show as seconds; it has to be
  // stored as it is.
  await typeInto('seconds', '90>');
  await button('Save').click();
  // Each duration is stored as one number of seconds: 12 min 30 s is 750, 7 min 15 s is 435, and
  // the bare 90 stays 90. The numeric comparison matters, because the default sort compares text
  // and would put 90 last.
  const seconds = () => added().map((entry) => Number(entry.msemr_valuequantityvalue));
  await expect.poll(() => seconds().sort((a, b) => a - b)).toEqual([90, 435, 750]);
  await button('Go back').click();
});

test('who looks a new name up in another program types it on, wherever the press hits that comes back', async () => {
  // Sorted, so the order in which the server holds the goals does not matter.
  const added = () => {
    const names = control.rows('north', 'msemr_goal').map(({ msemr_name: name }) => String(name));
    return names.filter((name) => name.startsWith('Points to')).sort();
  };
  const row = (name: string) => page.getByRole('checkbox', { name });
  await button('Goal: Names and asks for things').click();
  await button('Add targets').click();
  await button('Add custom target').click();
  await page.keyboard.type('Points to cups');
  await page.keyboard.press('Enter');
  await row('Points to cups').waitFor();
  await button('Add custom target').click();
  await page.keyboard.type('Points to sp');
  // Imitates a window that gets its focus back through the very press that hits the page. The
  // listener sits on the document in the capture phase, so it runs before handlers on the pressed
  // element, and it removes itself after one press.
  await page.evaluate(() => {
    const comeBack = () => window.dispatchEvent(new FocusEvent('focus'));
    document.addEventListener('pointerdown', comeBack, { capture: true, once: true });
  });
  // The press lands on the row of another target while "Points to sp" is half typed. The keys that
  // follow are sent without a click into the field, so they complete the name just when the field
  // has kept or regained the focus.
  await hand.press(await hand.find(row('Points to cups')));
  await page.keyboard.type('oons');
  const { x, y } = await hand.find(button('Add'));
  await page.mouse.move(x, y);
  // Press and release are sent apart so that the new row can be awaited in between; the release
  // then comes after the page has already reacted.
  await page.mouse.down();
  // The press ends the typing, which enables the button.
  await row('Points to spoons').waitFor();
  await page.mouse.up();
  // A half-typed "Points to sp" stored by the earlier press, or a name added twice, would show up
  // here as a third entry.
  await expect.poll(added).toEqual(['Points to cups', 'Points to spoons']);
  await button('Go back').click();
});

test('a press that ends the typing in a note counts once', async () => {
  await page.getByTestId('tab-sessions').click();
  await page
    .getByTestId('session-card')
    .filter({ hasText: 'Mia' })
    .filter({ hasText: '3:00 PM' })
    .first()
    .click();
  await page.getByRole('tab', { name: 'Session note' }).click();
  const chosen = () =>
    page.getByRole('radio', { checked: true }).or(page.getByRole('checkbox', { checked: true }));
  // The text goes to whatever has the focus after the button is pressed, so the button has to open
  // its field and focus it.
  const typeInto = async (name: string, text: string) => {
    await button(name).click();
    await page.keyboard.type(text, { delay: 20 });
  };
  // Names are compared instead of counts, as other choices in the note may be set as well.
  const names = async () => chosen().evaluateAll((elements) => elements.map(({ ariaLabel }) => ariaLabel));

  await typeInto('Additional activity', 'Called the school');
  await hand.press(await hand.find(page.getByRole('radio', { name: 'No barriers identified' })));
  await expect.poll(names).toContain('No barriers identified');
  // The next press hits a checkbox, where counting twice would be visible: the second count would
  // take the choice back, and the label would not settle on "selected".
  await typeInto('Add participant', 'Grandma Rosé');
  await hand.press(await hand.find(page.getByRole('checkbox', { name: /^Created targets/ })));
  await expect.poll(names).toContain("Created targets in Mia's care plan, selected");
  // The press must not cost the typed participant either: the name has to appear in the note.
  await page.getByText('Grandma Rosé').waitFor();
});
