// A technician records while they look at the learner: a key held too long, a database that has to be opened again, and the
// same target in a second tab change nothing of what they recorded.
import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { combineGuids } from '../../src/ground/ids/ids';
import { signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';
import { PUBLIC_PORT } from '../support/window/journey';

/**
 * Records in one desktop application against a practice server of its own and reads the server's
 * rows to see what has arrived. The numbers of the trials run on through the tests: five are there
 * at first, the held key adds the sixth, and the taps after the database process was killed add 7
 * to 9, so the order of the tests matters. `openTarget` leads to the same target from either tab
 * of the application.
 */
const server = await startPracticeServer({
  port: 0,
  publicUrl: `https://localhost:${PUBLIC_PORT}`,
  flags: 'all',
});
/** The host also writes down what the interface logs. */
const LOGGED = { VIMA_LOG_LEVEL: 'info', VIMA_LOG_API: '1' };
let app: DesktopApp;

beforeAll(async () => {
  server.control.changeRow('north', 'kvt_encounterassignment', server.ids['session-ready'] ?? '', {
    statuscode: 'InProgress',
  });
  app = await launchDesktopApp({ practiceServer: server, env: LOGGED });
  await signInWithPin(app, 'Ada Moss');
  await app.page.getByTestId('tab-sessions').click();
  await app.page.getByTestId('session-card').filter({ hasText: '9:30 AM' }).first().click();
  await openTarget();
});
afterAll(async () => {
  await app.close();
  expect(server.control.problems()).toEqual([]);
  await server.stop();
});

/**
 * Returns when the record button is there, so callers can press at once. The last match is taken
 * because the third test opens the target a second time, in another tab.
 */
async function openTarget() {
  await app.page.getByRole('tab', { name: 'Observations' }).last().click();
  await app.page.getByRole('button', { name: 'Names colors', exact: true }).last().click();
  await yes().waitFor();
}
const yes = () => app.page.getByRole('button', { name: 'Record correct trial' }).last();
const trial = (number: number) => app.page.getByText(`Trial ${number}`, { exact: true }).last();
const comment = () => app.page.getByRole('textbox', { name: 'Target comment' }).last();

test('a key that is held records one trial', async () => {
  const { keyboard } = app.page;
  await trial(5).waitFor();
  await yes().focus();
  // Without a release in between, Playwright sends each further `down` as a repetition: one press
  // and eleven repeats.
  for (let repetition = 0; repetition < 12; repetition += 1) await keyboard.down('Enter');
  await keyboard.up('Enter');
  await trial(6).waitFor();
  expect(await trial(7).count()).toBe(0);
});

test('trials are kept that are tapped while the database is opened again', async () => {
  // The combined id of target and session stands for this target's record in this session. Rows
  // are counted that contain it in any column.
  const summaryId = combineGuids(server.ids['mia-trials'], server.ids['session-ready']);
  const stored = () =>
    server.control
      .rows('north', 'msemr_observationcomponent')
      .filter((row) => JSON.stringify(row).includes(summaryId)).length;
  // What is cut off on its way to the server waits five minutes, and later changes of its row with it.
  await expect.poll(stored, { timeout: 60_000 }).toBe(6);
  // The back reference wants the same number on both sides: `pushed 3/3 changes` matches, `pushed
  // 2/3 changes` and `pushed 0/0 changes` don't.
  await expect.poll(() => app.output(), { timeout: 60_000 }).toMatch(/pushed ([1-9]\d*)\/\1 changes/);
  const processes = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).split('\n');
  // Looks among the direct children of the application, so the worker of another running copy
  // isn't hit.
  const worker = processes
    .map((line) => line.trim().split(/\s+/))
    .find(([, parent, ...args]) => Number(parent) === app.process.pid && args.join(' ').includes('dbWorker'));
  // SIGKILL leaves the process no time to finish anything. If no worker was found the number is
  // NaN, for which `process.kill` throws, so the test can't pass without a kill.
  process.kill(Number(worker?.[0]), 'SIGKILL');
  // Taps at once, without waiting for the database; each trial has to show before the next.
  for (const number of [7, 8, 9]) {
    await yes().click();
    await trial(number).waitFor();
  }
  // The six from before and these three: none lost, none stored twice.
  await expect.poll(stored, { timeout: 60_000 }).toBe(9);
});

test('a comment goes on in another tab, and nothing of it is lost', async () => {
  const { page } = app;
  const send = async (text: string) => {
    // `fill` replaces the whole text, so the second comment has to repeat the first.
    await comment().fill(text);
    await page.getByRole('button', { name: 'Send target comment' }).last().click();
    await page.getByText('Note Saved').last().waitFor();
  };
  await send('Tired.');
  await page.getByTestId('tab-learners').click();
  await page.getByText('Mia Stone').last().click();
  await page.getByText('SESSIONS', { exact: true }).last().click();
  await page.getByTestId('student-details-screen').getByText('9:30 AM').click();
  await openTarget();
  await send('Tired. Nurse called.');
  await page.getByTestId('tab-sessions').click();
  // The first tab was never reloaded, yet its field has to take over what was sent from the
  // second.
  await expect.poll(() => comment().inputValue()).toBe('Tired. Nurse called.');
});
