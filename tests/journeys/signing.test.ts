// A supervisor's signatures: submits a session of her own, and co-signs the note of another one.
import { randomUUID } from 'node:crypto';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { expectAccessible, settled } from '../support/practiceUser';
import { startJourney } from '../support/window/journey';
import { signOnPad } from '../support/window/signOnPad';

/**
 * One server and one window serve the whole file, so what a test signs stays signed for those
 * after it.
 */
const { server, openAs } = await startJourney({ flags: 'all' });
let page: Page;

beforeAll(async () => {
  const father = randomUUID();
  // The contact alone is not enough: the second row ties it to Mia by the same id, and this makes
  // Paul Stone a caregiver to choose. Both rows are there before the app opens.
  server.control.changeRow('north', 'contact', father, { fullname: 'Paul Stone' });
  server.control.changeRow('north', 'msemr_relatedperson', randomUUID(), {
    msemr_patient_id: server.ids.mia,
    msemr_relatedperson_id: father,
  });
  page = await openAs('Sam Reyes');
  // Of a small laptop.
  await page.setViewportSize({ width: 1366, height: 640 });
  // The first test starts from this list; the others find their own way back to it.
  await page.getByTestId('home-todo-signatures').click();
});

/** The sheet ends where the footer begins. */
async function isCaregiverPadInSight() {
  const pad = await page.getByRole('img', { name: 'Caregiver live signature pad' }).boundingBox();
  const submit = await page.getByRole('button', { name: 'Submit', exact: true }).boundingBox();
  return pad !== null && submit !== null && pad.y + pad.height <= submit.y;
}
/** With the mouse: the test driver itself would scroll to it. */
async function pressInSight(control: Locator) {
  // Waits for a steady box, because the mouse goes to a fixed point, 50 pixels in and 20 down from
  // its corner, and would miss a control that still moves.
  const box = await settled(() => control.boundingBox());
  await page.mouse.click((box?.x ?? 0) + 50, (box?.y ?? 0) + 20);
}
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const expectToast = (text: string) => page.getByTestId('toast').filter({ hasText: text }).waitFor();

test('an own session is signed and submitted', async () => {
  await page.getByRole('button', { name: /Sign & submit/ }).click();
  await press('Sign & Submit');
  await press('Signatures, Not signed');
  await expectAccessible(page);
  await signOnPad(page, 'Service provider live signature pad');
  await pressInSight(page.getByRole('button', { name: 'Caregiver signature, optional' }));
  await pressInSight(page.getByRole('radio', { name: 'Paul Stone' }));
  // Choosing the caregiver has to bring the pad into sight. Since the presses before it do not
  // scroll, the app must have done so itself.
  await expect.poll(isCaregiverPadInSight).toBe(true);
  // The caregiver's pad is open and empty here: that signature is optional and does not hold up
  // the submit.
  await press('Submit');
  await expectToast('Session Submitted');
  await press('View note');
  await page.getByTitle('Session note document').waitFor();
  await expectAccessible(page);
});

test('the pad stays under the pen when a caregiver signs afterwards', async () => {
  await page.getByTestId('tab-home').click();
  await page.getByTestId('home-todo-signatures').click();
  await page
    .getByRole('button', { name: /Caregiver signature/ })
    .first()
    .click();
  const pad = page.getByRole('img', { name: 'Caregiver live signature pad' });
  const findPad = () => settled(() => pad.boundingBox());
  // The hover needs a pad that has come to rest.
  await findPad();
  // The wheel scrolls what lies under the mouse, so the mouse is brought over the sheet first.
  await pad.hover();
  await page.mouse.wheel(0, 5000);
  await page.getByRole('radio', { name: 'Paul Stone' }).click();
  // Measured after the scrolling and the choice of the signer, so that signing alone can account
  // for a difference.
  const place = await findPad();
  await signOnPad(page, 'Caregiver live signature pad');
  expect(await findPad()).toEqual(place);
  await press('Save signature');
  await expectToast('Caregiver signature saved');
});

test('a note that frames the application’s own page signs nobody out', async () => {
  await page.getByTestId('tab-home').click();
  await page.getByTestId('home-todo-signatures').click();
  // The note's document is replaced by one that loads the application's own address in a frame.
  const framing = server.control.addRule({
    match: { path: '/api/v1/pull/session-note-export/*' },
    do: { status: 200, body: { html: `<p>Went well.</p><iframe src="${page.url()}"></iframe>` } },
  });
  const review = page.getByRole('button', { name: /Review & co-sign/ }).first();
  await review.click();
  const note = page.getByTitle('Session note document').contentFrame();
  await note.getByText('Went well.').waitFor();
  // Waits until the inner page has really started, or the test would go on before it could do harm
  // to the sign-in.
  await note.locator('iframe').contentFrame().getByText('Vima').first().waitFor();
  server.control.removeRule(framing);
  await press('Go back');
  await review.click();
  // The locator is resolved anew and finds the document of the second visit. That the real note
  // loads shows that Sam is still signed in.
  await note.getByText('Learner', { exact: true }).waitFor();
});

test('the note of another session is read and co-signed', async () => {
  await page.getByTestId('tab-home').click();
  await page.getByTestId('home-todo-signatures').click();
  const waiting = page.getByRole('button', { name: /Review & co-sign/ });
  // count() does not wait, and would give 0 for a list that is still loading.
  await waiting.first().waitFor();
  const count = await waiting.count();
  await waiting.first().click();
  await press('Co-sign Note');
  await expectAccessible(page);
  await signOnPad(page, 'Supervising BCBA signature pad');
  await press('Submit');
  await expectToast("Co-signed Ada's note");
  // Counted from what was there before, as earlier tests share the list: of three waiting notes,
  // two must be left.
  await expect.poll(() => waiting.count()).toBe(count - 1);
});
