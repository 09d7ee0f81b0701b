// The first day with the application: from the sign-in to one's own data and back to it after a restart, with changes in
// both directions, a server that goes away, a lock, and a second person at the same device.
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeEach, expect, test } from 'vitest';
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import { choosePin, leaveFor, PIN, signIn, signInWithPin } from '../support/practiceUser';
import type { DesktopApp } from '../support/window/desktopApp';
import { startJourneyPerTest } from '../support/window/journey';
import { createLoginService } from '../support/window/loginService';

/**
 * The tests share one practice server, and each starts the application itself, often several times
 * to play a restart. `app` stands for the latest start; helpers such as `takeOver` read it, so a
 * restart has to go through `launch`.
 */
const journey = await startJourneyPerTest();
const { server, userDataDir } = journey;
let app: DesktopApp;

/**
 * The page of an earlier start is dead once its application has ended, so a test has to go on with
 * the page returned here.
 */
const launch = async (env?: Record<string, string>) => {
  app = await journey.launch(env);
  return app.page;
};

// Tests rename a learner, add rules and record trials on the shared server; the next one must not
// meet any of that.
beforeEach(() => {
  server.control.reset();
});

/** Not the one that would be running now. */
const session =
  new Date().getHours() === 13
    ? { row: 'session-today-1500', time: /^3:00 PM/ }
    : { row: 'session-today-1300', time: /^1:00 PM/ };

const PATIENCE = { timeout: 60_000, interval: 2_000 };

/** Whoever comes back after a minute gets the news, unless a sync is still under way. */
const comeBack = (page: Page) => leaveFor(page, 61_000);

/** Four digits that stand nowhere else. */
const RARE_PIN = '7391';

const sessions = (page: Page) => page.getByTestId('session-card');

/** Tokens, the key of the database, and what a learner is called. */
function secretsSentBy({ control }: PracticeServer): string[] {
  // An answer that was not kept counts as an empty object and adds no secret.
  const answers = ['/oauth/token', '/api/user/databaseKey'].flatMap((path) => control.requests(0, path));
  const secrets = answers.flatMap(({ answer }) => Object.entries<string>(JSON.parse(answer ?? '{}')));
  // Picks the fields by the end of their names: 'access_token' stays, 'expires_in' goes. Of each
  // value the last 24 characters are enough to recognise it, even in a file that holds only its
  // end.
  return [
    ...secrets.filter(([name]) => /_token$|Key$/.test(name)).map(([, secret]) => secret.slice(-24)),
    'Mia Stone',
  ];
}

/** The files that hold one of the texts, or the PIN as a value of its own, in any encoding of characters. */
function findInClear(folder: string, texts: string[]): string[] {
  // Four digits can turn up by chance inside longer numbers, so they count only between
  // separators: "7391" in quotation marks is a find, 173912 is not.
  const pin = new RegExp(`["'=:\\s]${RARE_PIN}["',;}\\s]`);
  // A search for too few texts would find nothing and prove nothing. Besides the learner's name,
  // at least four secrets must have been collected.
  expect(texts.length).toBeGreaterThan(4);
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => {
      // Latin-1 turns each byte into one character, so binary files can be searched too. Without
      // the zero bytes, text in UTF-16 reads like plain text: 'M\0i\0a\0' becomes 'Mia'.
      const content = readFileSync(file, 'latin1').replaceAll('\0', '');
      return pin.test(content) || texts.some((text) => content.includes(text));
    });
}

test('what was signed in to is there again after a restart, though the server keeps silent', async () => {
  let page = await launch();
  await page.getByTestId('login-auth0-button').waitFor();
  await app.screenshot('first-light/1-sign-in');
  await signIn(app, 'Ada Moss');
  await page.getByTestId('choose-pin').waitFor();
  await app.screenshot('first-light/2-unlock-method');
  // Has to stand before the PIN is chosen: it holds back the data, so that the loading screen
  // lasts long enough to be awaited and pictured.
  const build = server.control.addRule({ match: { path: '/api/v1/pull' }, do: { hold: true } });
  await choosePin(page, RARE_PIN);
  await page.getByTestId('env-auto-select-loading').waitFor();
  await app.screenshot('first-light/3-database');
  server.control.removeRule(build);
  await sessions(page).first().waitFor();
  const seen = await sessions(page).allTextContents();
  await app.screenshot('first-light/4-sessions');
  await app.close();
  // The files are searched after the application has closed, so what it writes on its way out is
  // included.
  expect(findInClear(userDataDir(), secretsSentBy(server))).toEqual([]);

  // A rule without a match applies to every request, so the sessions that appear now can only come
  // from the device.
  const silence = server.control.addRule({ do: { hold: true } });
  page = await launch();
  await page.getByTestId('pin-input').waitFor();
  await app.screenshot('first-light/5-pin');
  await page.getByTestId('pin-input').fill(RARE_PIN);
  await sessions(page).first().waitFor();
  expect(await sessions(page).allTextContents()).toEqual(seen);
  server.control.removeRule(silence);
});

test('changes travel both ways; what the server never got outlives a killed application', async () => {
  let page = await launch();
  await signInWithPin(app, 'Ada Moss');
  await page.getByTestId('tab-sessions').click();
  await page.getByText('Mia Stone').first().waitFor();
  const mia = server.ids.mia ?? '';
  server.control.changeRow('north', 'contact', mia, { firstname: 'Maya', fullname: 'Maya Stone' });
  const renamed = page.getByText('Maya Stone');
  // Each attempt comes back once more before it counts, since a single return may fall into a
  // running sync and bring nothing.
  await expect.poll(() => comeBack(page).then(() => renamed.count()), PATIENCE).toBeGreaterThan(0);
  await app.screenshot('first-light/6-other-device');

  const [outage = ''] = server.control.scenario('offline');
  await recordTrial(page);
  await app.screenshot('first-light/7-offline');
  // This signal cannot be caught, so the application gets no chance to save anything at the end.
  // What is there after the restart was written when the trial was recorded.
  app.process.kill('SIGKILL');
  // The next start uses the same data, so the old process has to be gone first.
  await once(app.process, 'exit');

  page = await launch();
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByText('Continue session').click();
  await page.getByText('Trial 1/5').waitFor();
  await app.screenshot('first-light/8-after-kill');
  // Proves that the trial shown after the restart came from the device and had not slipped through
  // to the server.
  expect(recordedTrials()).toEqual([]);
  server.control.removeRule(outage);
  // One row with one correct trial out of one. A trial sent twice as two rows would give two pairs
  // and not match.
  await expect.poll(() => comeBack(page).then(recordedTrials), PATIENCE).toEqual([[1, 1]]);
});

test('a locked machine locks the application before anybody sees it again; awake, it brings the news', async () => {
  const loginService = createLoginService(userDataDir());
  const page = await launch({ ...loginService.env, VIMA_LOG_API: '1' });
  await signInWithPin(app, 'Ada Moss');
  await page.getByText('Mia Stone').first().waitFor();
  await page.evaluate(() => {
    // Asks what lies on top in the middle of the window; an overlay that exists but is covered
    // there would not count.
    const isCovered = () =>
      Boolean(document.elementFromPoint(640, 400)?.closest('[data-testid="app-lock-overlay"]'));
    // The callback runs just before the browser paints the first frame after the page becomes
    // visible, so it sees what a person would see first. The listener has to be in place before
    // the lock is announced.
    const firstFrame = new Promise((resolve) => {
      document.addEventListener('visibilitychange', () => {
        if (!document.hidden) requestAnimationFrame(() => resolve(isCovered()));
      });
    });
    // Kept as a global because `evaluate` would wait for a returned promise, and the signal that
    // leads to its answer is sent only afterwards. The later `evaluate` picks it up by name and
    // waits.
    Object.assign(globalThis, { firstFrame });
  });
  loginService.say("PropertiesChanged ('Session', {'LockedHint': <true>}, @as [])");
  expect(await page.evaluate('firstFrame')).toBe(true);
  await page.getByText('Your device locked while Brevan Vima was in the background.').waitFor();
  await app.screenshot('first-light/10-locked');
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });

  const setHidden = (isHidden: boolean) =>
    page.evaluate((hidden) => {
      const visibilityState = hidden ? 'hidden' : 'visible';
      // Both properties are replaced before the event is sent, as listeners read them when it
      // arrives. They stay configurable, or the second call, which makes the page visible again,
      // would throw.
      for (const [name, value] of Object.entries({ hidden, visibilityState })) {
        Object.defineProperty(document, name, { value, configurable: true });
      }
      document.dispatchEvent(new Event('visibilitychange'));
    }, isHidden);
  await setHidden(true);
  loginService.say('Manager.PrepareForSleep (true,)');
  await page.getByTestId('app-lock-overlay').waitFor();
  await setHidden(false);
  await page.getByTestId('pin-input').fill(PIN);
  await page.getByTestId('app-lock-overlay').waitFor({ state: 'detached' });

  // Once the first syncs are over, they can no longer bring the new name by themselves, and its
  // arrival speaks for the waking.
  await app.waitFor('end of the first syncs', () => /historyBackfill/.test(app.output()));
  const mia = server.ids.mia ?? '';
  server.control.changeRow('north', 'contact', mia, { firstname: 'Maya', fullname: 'Maya Stone' });
  // Moves the clock of the page on by 61 seconds instead of waiting. Each call builds on the clock
  // left by the one before, so after two attempts it is 122 seconds ahead, and every waking looks
  // like one after a long sleep.
  const wake = async () => {
    await page.evaluate((asleepMs) => {
      const { now } = Date;
      Date.now = () => now() + asleepMs;
    }, 61_000);
    loginService.say('Manager.PrepareForSleep (false,)');
    loginService.say('login1.Session.Unlock ()');
  };
  const renamed = page.getByText('Maya Stone');
  await expect.poll(() => wake().then(() => renamed.count()), PATIENCE).toBeGreaterThan(0);
});

test('another person at the same device finds nothing of the first, who gets everything back', async () => {
  let page = await launch();
  await signInWithPin(app, 'Ada Moss');
  await sessions(page).first().waitFor();
  // The server refuses just the observations, so the trial stays behind on the device when the
  // application closes, while other requests are not touched by this rule.
  const refusal = server.control.addRule({
    match: { table: 'msemr_observation', op: 'upsert' },
    do: { status: 503 },
  });
  await recordTrial(page);
  await app.close();

  page = await launch();
  await takeOver(page, 'Nia Cole', '2468');
  await page.getByText('No sessions scheduled').first().waitFor();
  await app.screenshot('first-light/9-another-person');
  expect(await page.getByText(/Continue session|Ada Moss|clinician@/).count()).toBe(0);
  // From here on the server would accept the trial, so its absence below shows that the second
  // person's sync did not send it.
  server.control.removeRule(refusal);
  await comeBack(page);
  await page.keyboard.press('Control+3');
  await page.getByTestId('settings-unpushed-row').click();
  await page.getByText('Everything on this device has reached the server.').waitFor();
  expect(recordedTrials()).toEqual([]);
  await app.close();

  page = await launch();
  // The PIN on the device is now that of the second person, so the first has to sign in again and
  // choose one anew.
  await takeOver(page, 'Ada Moss', PIN);
  await page.getByText('Continue session').waitFor();
  await expect.poll(() => comeBack(page).then(recordedTrials), PATIENCE).toEqual([[1, 1]]);
});

/** From the PIN of the person before. */
async function takeOver(page: Page, person: Parameters<typeof signIn>[1], pin: string): Promise<void> {
  // The way past a PIN that one does not know: a full sign-in, a confirmation, and then a PIN of
  // one's own.
  await page.getByTestId('unlock-use-password-button').click();
  await signIn(app, person);
  await page.getByRole('button', { name: 'Continue' }).click();
  await choosePin(page, pin);
}

async function recordTrial(page: Page): Promise<void> {
  // Several buttons may carry the same name, and `last` settles on one where Playwright would
  // otherwise refuse to click.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await sessions(page).filter({ hasText: session.time }).last().click();
  await press('Start Session');
  await press('Names colors');
  await press('Record correct trial');
  // Callers close or kill the application right afterwards, so the trial has to be taken in before
  // this returns.
  await page.getByText('Undo Last Trial').waitFor();
}

/** Of the session, as the server has them: correct ones, and all. */
function recordedTrials() {
  // Looks only at the session that `recordTrial` opens. Each row becomes a pair: two correct
  // trials out of three would be [2, 3], and an empty list means that nothing has arrived.
  return server.control
    .rows('north', 'msemr_observation')
    .filter((row) => row.kvt_encounterservice_id === server.ids[session.row])
    .map((row) => [row.msemr_valuerationumeratorvalue, row.msemr_valueratiodenominatorvalue]);
}
