// What stays behind after a long day at one window: memory, elements, listeners and open files, after 1,000 trials, 100 opened
// sessions and 50 syncs.

import fs from 'node:fs';
import type { CDPSession } from 'playwright-core';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';

/**
 * Signs in, goes through every step once, measures, repeats the steps in bulk and measures again,
 * so that the two columns of the result show what the repetition left behind. `openSession`,
 * `leaveSession` and `sync` drive the same page, and each leaves it where the next one can begin.
 * Both measurements come from `measure`, which asks the page over a devtools session and the host
 * through its process id.
 */
export const name = 'A long day at one window';

const DAY = { trials: 1_000, sessions: 100, syncs: 50 };
const MOMENT = { trials: 3, sessions: 1, syncs: 1 };

export async function run(isQuick = false) {
  const { trials, sessions, syncs } = isQuick ? MOMENT : DAY;
  const server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags: 'all' });
  // Done before the app is launched, so the first download already carries this status.
  server.control.changeRow('north', 'kvt_encounterassignment', server.ids['session-ready'] ?? '', {
    statuscode: 'InProgress',
  });
  const app = await launchDesktopApp({ practiceServer: server });
  const { page } = app;
  const openSession = async () => {
    await page.getByTestId('tab-sessions').click();
    await page.getByTestId('session-card').filter({ hasText: '9:30 AM' }).first().click();
    // A click on a locator with several matches throws, so `last` settles on the one latest in the
    // document.
    await page.getByRole('tab', { name: 'Observations' }).last().click();
  };
  const sync = async () => {
    await page.getByTestId('tab-settings').click();
    await page.getByRole('button', { name: 'Sync now' }).click();
    await page.getByText('Sync completed.').waitFor();
  };
  const leaveSession = async () => {
    await page.getByTestId('tab-sessions').click();
    await page.getByTestId('tab-sessions').click();
    // Without this wait the next `openSession` could look for its card before the list stands.
    await page.getByTestId('session-card').first().waitFor();
  };
  try {
    await signInWithPin(app, 'Ada Moss');
    const devtools = await page.context().newCDPSession(page);
    // `Performance.getMetrics` reports nothing until this is on, and `metricOf` would turn that
    // into zeros.
    await devtools.send('Performance.enable');
    // All screens have been there once.
    await openSession();
    await leaveSession();
    await sync();
    // Taken after the first round, so what a first visit loads doesn't count as growth.
    const before = await measure(app, devtools);

    await openSession();
    await page.getByRole('button', { name: 'Names colors', exact: true }).last().click();
    const correct = page.getByRole('button', { name: 'Record correct trial' }).last();
    for (let trial = 0; trial < trials; trial += 1) await correct.click();
    await leaveSession();
    for (let count = 0; count < sessions; count += 1) {
      await openSession();
      await leaveSession();
    }
    for (let count = 0; count < syncs; count += 1) await sync();
    const after = await measure(app, devtools);
    return Object.entries(after).map(([figure, value]) => ({
      figure,
      before: before[figure as keyof typeof before],
      after: value,
    }));
  } finally {
    await app.close();
    await server.stop();
  }
}

async function measure(app: DesktopApp, devtools: CDPSession) {
  // Garbage not yet collected would otherwise count as memory left behind.
  await devtools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devtools.send('Performance.getMetrics');
  const metricOf = (metric: string) => metrics.find(({ name: known }) => known === metric)?.value ?? 0;
  // Rounded to a tenth: 52,345,678 bytes become 523, then 52.3 MB. Open files are counted from
  // `/proc`, so a system without it shows 0.
  return {
    'memory of the page, MB': Math.round(metricOf('JSHeapUsedSize') / 1e5) / 10,
    elements: metricOf('Nodes'),
    listeners: metricOf('JSEventListeners'),
    'open files of the host': fs.existsSync('/proc')
      ? fs.readdirSync(`/proc/${app.process.pid}/fd`).length
      : 0,
  };
}
