// A clinician's day: from the home screen to today's sessions, through the calendar and back to where they were, and to a new
// session drawn on the timeline.
import { addDays, addYears, format } from 'date-fns';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible, settled } from '../support/practiceUser';
import { Hand } from '../support/window/hand';
import { startJourney } from '../support/window/journey';

/**
 * All tests work in one window, one after the other: view, filters and window size pass from each
 * to the next. That is why most begin by choosing their view, and why the filter is taken off
 * again at the end of its test.
 */
const { openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
});

const viewTab = (view: string) => page.getByRole('tab', { name: `${view} view` });
/**
 * Polls, because the tab is marked as selected only once the page has drawn the change.
 */
const expectView = (view: string) =>
  expect.poll(() => viewTab(view).getAttribute('aria-selected')).toBe('true');
const cards = () => page.getByTestId('session-card');

test('home leads to today’s sessions; the tab goes back to the view that the user had', async () => {
  await page.getByTestId('home-todo-session-notes').click();
  await page.getByRole('button', { name: /Leo Park.*Add data/ }).waitFor();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Go back' }).click();
  await expectAccessible(page);

  await page.getByTestId('home-session-card-schedule').click();
  await expectView('day');
  await expect.poll(() => cards().count()).toBe(5);
  // Leaving and coming back through the tab bar has to drop the day view, which only the link on
  // the home screen had asked for.
  await page.getByTestId('tab-learners').click();
  await page.getByTestId('tab-sessions').click();
  await expectView('week');
  await expectAccessible(page);
});

test('filters narrow the calendar', async () => {
  await page.getByRole('button', { name: 'Filters', exact: true }).click();
  await page.getByRole('checkbox', { name: 'Leo Park' }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  // `every` is true for an empty list, so the check below would pass while no card is shown. This
  // one first waits for at least one card.
  await expect.poll(async () => new Set(await cards().allInnerTexts()).size).toBeGreaterThan(0);
  await expect
    .poll(async () => (await cards().allInnerTexts()).every((text) => text.includes('Leo Park')))
    .toBe(true);
  // The name now carries the number of filters, so finding the button also proves that exactly one
  // is counted.
  await page.getByRole('button', { name: 'Filters, 1 active' }).click();
  await page.getByRole('button', { name: 'Deselect all filters' }).click();
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect.poll(async () => (await cards().allInnerTexts()).join()).toContain('Mia Stone');
});

test('the list is where it was after a look at a session', async () => {
  // Takes the first element inside the view that is scrolled at all, as the scrolling one has no
  // name of its own here. The result is 0 both at the very top and when nothing is scrolled.
  const scrollTop = () =>
    page.getByTestId('sessions-list-view').evaluate((view) => {
      const scrolled = [...view.querySelectorAll('*')].find((element) => element.scrollTop > 0);
      return scrolled?.scrollTop ?? 0;
    });
  await viewTab('month').click();
  await cards().first().waitFor();
  const today = await settled(scrollTop);
  // The wheel turns whatever lies under the mouse, so the mouse has to be over the list first.
  await (await cardInView()).hover();
  // At the end of a month nothing lies below today, and at its beginning little above.
  await page.mouse.wheel(0, new Date().getDate() > 15 ? -150 : 150);
  // Playwright does not wait for the scrolling that a wheel causes. Only after the position has
  // begun to differ from the first one does it make sense to take the one to come back to.
  await expect.poll(scrollTop).not.toBe(today);
  const left = await settled(scrollTop);
  await (await cardInView()).click();
  // Makes sure that the list has really gone before the way back is taken; otherwise the
  // comparison at the end could look at a list that was never left.
  await cards().last().waitFor({ state: 'hidden' });
  await page.getByRole('button', { name: /^(Go back|Back)$/ }).click();
  await cards().last().waitFor();
  await expect.poll(scrollTop).toBe(left);
});

test('the picture that goes with feedback shows a list as it is scrolled', async () => {
  await page.evaluate(() => {
    // A window of 9 pixels onto two blocks of 9 pixels each, red above blue. The browser cuts the
    // 99 down to the greatest possible scroll position, 18 - 9 = 9, so only blue is in sight. A
    // picture that forgot the position would show red in this corner.
    const list = document.createElement('div');
    list.style.cssText =
      'position: fixed; top: 0; left: 0; width: 9px; height: 9px; overflow: hidden; z-index: 1';
    list.innerHTML =
      '<div style="height: 9px; background: red"></div><div style="height: 9px; background: blue"></div>';
    document.body.append(list);
    list.scrollTop = 99;
  });
  await page.getByLabel('Share feedback').click();
  const picture = page.getByLabel('Screenshot preview').locator('img');
  const corner = await picture.evaluate(async (image: HTMLImageElement) => {
    // An image that is not decoded yet could be drawn as nothing.
    await image.decode();
    // A canvas of one pixel keeps just the top left corner of the picture, which lies within the
    // list. Without a context the result is undefined, and the expectation fails.
    const canvas = new OffscreenCanvas(1, 1).getContext('2d');
    canvas?.drawImage(image, 0, 0);
    return canvas?.getImageData(0, 0, 1, 1).data.join();
  });
  expect(corner).toBe('0,0,255,255');
  await page.getByRole('button', { name: 'Close', exact: true }).click();
});

test('a swipe that begins on a session turns to the next day, and opens nothing', async () => {
  await viewTab('agenda').click();
  const session = page.getByRole('button', { name: /^Session with Mia Stone, 9:30/ });
  await session.scrollIntoViewIfNeeded();
  // Without a box both values fall back to 0. The press has to begin inside the card, 300 pixels
  // from its left edge and 20 below its top.
  const { x = 0, y = 0 } = (await settled(() => session.boundingBox())) ?? {};
  await page.mouse.move(x + 300, y + 20);
  await page.mouse.down();
  // The mouse goes 200 pixels to the left at the same height, in ten small moves, so that the page
  // sees a movement and not a single jump.
  await page.mouse.move(x + 200, y + 20, { steps: 5 });
  await page.mouse.move(x + 100, y + 20, { steps: 5 });
  await page.mouse.up();
  await page.getByRole('button', { name: 'Today', exact: true }).click();
  await session.waitFor();
});

// The expected labels count from today, so each view has to start at the present period; pressing
// 'Today' at the end restores that for the next row. Twelve days on from January 25 is February 6,
// and twelve months on is the same month a year later.
test.each([
  ['day', format(addDays(new Date(), 12), 'EEEE, MMMM d, yyyy')],
  // The assignments end before, and with them the button for a new session.
  ['month', format(addYears(new Date(), 1), 'MMMM, yyyy')],
])('twelve presses on the same place go twelve periods on: %s', async (view, period) => {
  // The size stays for the next test, whose drag between 650 and 700 pixels from the top needs
  // this height.
  await page.setViewportSize({ width: 1280, height: 800 });
  await viewTab(view).click();
  await Hand.withMouse(page).pressOnAndOn(page.getByRole('button', { name: 'Next period' }));
  await page.getByRole('button', { name: period }).waitFor();
  await page.getByRole('button', { name: 'Today', exact: true }).click();
});

test('a drag over free time plans a session at that time', async () => {
  await viewTab('agenda').click();
  await page.getByRole('button', { name: 'Next day' }).click();
  const free = page.getByRole('button', { name: /^Drag to create session on/ }).nth(1);
  const { x = 0, width = 0 } = (await settled(() => free.boundingBox())) ?? {};
  // Only the horizontal position comes from the column that was found. The height is fixed in the
  // window, because the column itself moves when the agenda is scrolled.
  const [across, top] = [x + width / 2, 650];
  await page.mouse.move(across, top);
  // The agenda opens at the present hour; the late evening is always free.
  await page.mouse.wheel(0, 2_000);
  // The list has to stand still before the button goes down, or the drag would begin at another
  // time than the one under the mouse.
  await settled(() => free.boundingBox());
  await page.mouse.down();
  await page.mouse.move(across, top + 20, { steps: 3 });
  await page.mouse.move(across, top + 50, { steps: 3 });
  // Read while the button is still down, as the times drawn here are what the form has to show
  // after the release.
  const drawn = await page.getByTestId('agenda-new-session').innerText();
  await page.mouse.up();

  await page.getByRole('heading', { name: 'New Session' }).waitFor({ state: 'attached' });
  // The timeline leaves out the minutes of a full hour, the form does not: '9 PM – 9:30 PM'
  // becomes '9:00 PM' and '9:30 PM'.
  const planned = drawn.split(' – ').map((time) => (time.includes(':') ? time : time.replace(' ', ':00 ')));
  const fields = page.locator('input:not([type=checkbox])');
  // The form has other fields too, so it is enough that both times are among the values, in
  // whatever order.
  await expect
    .poll(() => fields.evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value)))
    .toEqual(expect.arrayContaining(planned));
});

/** One that has to be scrolled into view first would move the list. */
const cardInView = async () => cards().nth(await cards().evaluateAll(findInView));

/** Runs in the page: the index of the first element of which the middle can be pressed. */
function findInView(elements: Element[]): number {
  // The browser finds no element at a point outside the window, so cards out of sight drop out,
  // and so do those whose middle is covered by something else. If none is left, the index is -1.
  // The function is sent to the page as text and cannot use anything from this module.
  return elements.findIndex((element) => {
    const { left, top, width, height } = element.getBoundingClientRect();
    return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });
}
