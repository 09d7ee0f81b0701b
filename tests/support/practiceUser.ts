// A person at the window, for journeys: signs in, chooses a PIN, leaves the window and comes back. A changed label is
// mended here alone.
import axe, { type AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { DesktopApp } from './window/desktopApp';

export const PIN = '1234';

/** As the identity provider's page of the practice server names them. */
export type Person = 'Ada Moss' | 'Sam Reyes' | 'Dana Fox' | 'Nia Cole' | 'Kit Doyle' | 'Val Stone';

export async function signIn({ page, browser }: DesktopApp, person: Person): Promise<void> {
  await page.getByTestId('login-auth0-button').waitFor();
  const [popup] = await Promise.all([
    browser.contexts()[0]?.waitForEvent('page'),
    page.getByTestId('login-auth0-button').click(),
  ]);
  await popup?.getByText(person).click();
}

/** The fourth digit submits: a press on the button could come too late for it. */
export async function choosePin(page: Page, pin = PIN): Promise<void> {
  await page.getByTestId('choose-pin').click();
  await page.getByRole('textbox').fill(pin);
  await page.getByTestId('pin-setup-step-confirm').waitFor();
  await page.getByRole('textbox').fill(pin);
}

/** From a fresh installation to the main tabs. */
export async function signInWithPin(app: DesktopApp, person: Person): Promise<void> {
  await signIn(app, person);
  await choosePin(app.page);
  await app.page.getByTestId('tab-sessions').waitFor();
}

/** The window is hidden for as long as it takes, and then shown again. */
export async function leaveFor(page: Page, milliseconds: number): Promise<void> {
  await page.evaluate((duration) => {
    const show = (state: string) => {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    };
    const { now } = Date;
    show('hidden');
    Date.now = () => now() + duration;
    show('visible');
  }, milliseconds);
}

/** A row is named by its label alone; what else it says follows as its description. */
const OTHER_RULES = { 'label-content-name-mismatch': { enabled: false } };

export async function expectAccessible(page: Page): Promise<void> {
  expect(await lastingAccessFaults(page)).toEqual([]);
}

/** While a screen still fades in, its texts are pale: only faults that stay count. */
export async function lastingAccessFaults(page: Page): Promise<string[]> {
  for (let attempt = 1; ; attempt += 1) {
    const faults = await findAccessFaults(page);
    if (faults.length === 0 || attempt === 12) return faults;
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
}

/** The value once nothing moves any more. */
export async function settled<Value>(read: () => Promise<Value>): Promise<Value> {
  let previous = JSON.stringify(await read());
  for (;;) {
    await new Promise((resolve) => setTimeout(resolve, 250));
    const value = await read();
    if (JSON.stringify(value) === previous) return value;
    previous = JSON.stringify(value);
  }
}

/** The serious faults for people who use a keyboard or a screen reader, or who need contrast. */
async function findAccessFaults(page: Page): Promise<string[]> {
  if (!(await page.evaluate("'axe' in window"))) await page.evaluate(axe.source);
  const options = { rules: OTHER_RULES, resultTypes: ['violations'] };
  const found = (await page.evaluate(`axe.run(${JSON.stringify(options)})`)) as AxeResults;
  const serious = found.violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  return serious.map(
    ({ id, nodes }) => `${id}: ${nodes.map(({ html, failureSummary }) => html + failureSummary)}`,
  );
}
