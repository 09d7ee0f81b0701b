// Scheduling from the calendar: a drive, and a series of sessions that the server makes.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible } from '../support/practiceUser';
import { Hand } from '../support/window/hand';
import { startJourney } from '../support/window/journey';

/**
 * Opens the session form from the calendar and follows what it sends: an edited session, a drive
 * and a repeating series. The tests share one window signed in as a clinician, and each is to end
 * on the list of sessions, where the next one begins. The second and third fill in the form
 * through the same helper and then add what is special to them.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  page = await openAs('Ada Moss');
  await page.getByTestId('tab-sessions').click();
});

const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();

/** Each choice opens the next list. */
async function fillIn(learner: string, service: RegExp, start: string, duration: string) {
  const startTime = page.getByLabel('Start time input');
  await press(/^New Session/);
  await press('Date, Select date');
  // The first of the two weekday names in document order is the first column of the calendar, so
  // this checks that the week starts on Monday.
  const firstDay = page
    .getByRole('dialog')
    .getByText(/^(Sun|Mon)$/)
    .first();
  expect(await firstDay.textContent()).toBe('Mon');
  await press('Go to today');
  await press(learner);
  await press(service);
  // The locations come up where the service was: a hand that rests there means none of them yet.
  await page.mouse.move(0, 0);
  await press(/^North Clinic/);
  // Typed key by key, as the field has to make a time out of loose input: "0115p" and Return
  // become 1:15 PM. The time that counts is typed over it afterwards.
  await page.getByLabel('Time', { exact: true }).pressSequentially('0115p\n');
  await expect.poll(() => startTime.inputValue()).toBe('1:15 PM');
  await startTime.click();
  await page.keyboard.type(`${start}\n`);
  await press(`Set duration to ${duration}`);
}

test('"Save", pressed on as nothing seems to happen, starts no session', async () => {
  await page.getByTestId('session-card').filter({ hasText: '3:00 PM' }).filter({ hasText: 'Mia' }).click();
  await press('Edit session');
  await press('Set duration to 45m');
  const hand = Hand.withMouse(page);
  // The place is looked up once and pressed three times, 250 ms apart. Once the form has closed,
  // the later presses hit whatever has come up there.
  const save = await hand.find(page.getByRole('button', { name: 'Save', exact: true }));
  for (let count = 0; count < 3; count += 1) {
    await hand.press(save);
    await sleep(250);
  }
  await page.getByRole('button', { name: 'Start Session', exact: true }).waitFor();
  // A session started by mistake needs time to show. The visibility check below answers at once
  // without waiting, so without this pause it could pass too early.
  await sleep(1_000);
  expect(await page.getByLabel('Status: Scheduled').isVisible()).toBe(true);
  await press('Go back');
});

test('a drive needs its end, and reaches the server with it', async () => {
  await fillIn('Leo Park', /^Select service Drive Time/, '9pm', '45m');
  // The message has to be there before any ending location is chosen.
  await page.getByText('Ending location is required.').waitFor();
  await expectAccessible(page);
  await press('Ending location, not selected');
  await expectAccessible(page);
  await press(/^Leo's home/);
  await page.getByTestId('drive-time-mileage-input').fill('7.25');
  await page.getByTestId('ok-button').click();
  await page.getByTestId('sessions-list-view').waitFor();

  // Looks for the id of the chosen place anywhere in the row, so it does not depend on the column
  // that holds it.
  const drives = () =>
    server.control
      .rows('north', 'kvt_encounterassignment')
      .filter((row) => JSON.stringify(row).includes(server.ids['leo-home'] ?? '?'));
  await expect.poll(() => drives().length).toBe(1);
  // The form's 45m arrives as the number 45, and the 7.25 typed as mileage arrives rounded to one
  // decimal, 7.3.
  expect(drives()[0]).toMatchObject({ kvt_duration: 45, kvt_mileage: 7.3 });
  // The stored start is read in the time zone of the test process, where 9pm is hour 21.
  expect(new Date(String(drives()[0]?.kvt_periodstart)).getHours()).toBe(21);
});

test('a series is made once the user agrees', async () => {
  await fillIn('Mia Stone', /^Select service Direct Treatment/, '9pm', '1h');
  await page.getByTestId('repeat-toggle').click();
  await page.getByTestId('repeat-summary-headline').waitFor();
  await expectAccessible(page);
  const schedule = () => page.getByRole('alertdialog', { name: 'Before scheduling' });
  await page.getByTestId('ok-button').click();
  // Declining comes first: the form must stay open and its button must become usable again, or the
  // second attempt could not be made.
  await schedule().getByRole('button', { name: 'Cancel' }).click();
  await expect.poll(() => page.getByTestId('ok-button').isEnabled()).toBe(true);
  await page.getByTestId('ok-button').click();
  await schedule().getByRole('button', { name: 'Schedule' }).click();
  // The number of sessions is left open, since the test fixes no end for the series.
  await page
    .getByTestId('toast')
    .getByText(/^Repeating series created\. \d+ sessions will appear/)
    .waitFor();
  await page.getByTestId('sessions-list-view').waitFor();
});
