// What the page does for everyday events, in counts that don't depend on how busy the machine is: until the PIN field stands, for
// a sync that brings nothing, and for one trial of a burst.

import type { Page } from 'playwright-core';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { PIN, signInWithPin } from '../support/practiceUser';
import { launchDesktopApp } from '../support/window/desktopApp';
import { installPageMeter, type PageMeter, type PageWork } from '../support/window/pageMeter';
import { judge } from './goals';

export const name = 'The work of the page';

const TRIALS = 10;
/** The first syncs still bring what the download left. */
const SETTLING = { tabs: ['home', 'learners', 'sessions', 'settings'], syncs: 4 };
const QUICKLY = { tabs: ['settings'], syncs: 1 };

export async function run(isQuick = false) {
  const { tabs, syncs } = isQuick ? QUICKLY : SETTLING;
  const server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags: 'all' });
  const app = await launchDesktopApp({ practiceServer: server });
  const { page } = app;
  try {
    await signInWithPin(app, 'Ada Moss');
    const meter = await installPageMeter(page);
    const scripts = await scriptMegabytes(page);
    await page.getByTestId('pin-input').fill(PIN);

    for (const tab of tabs) {
      await page.getByTestId(`tab-${tab}`).click();
      await meter.takeWhenQuiet();
    }
    let sync = await meter.takeWhenQuiet();
    for (let count = 0; count < syncs; count += 1) {
      await page.getByRole('button', { name: 'Sync now' }).click();
      sync = await meter.takeWhenQuiet();
    }
    // Its clock would be drawn every second.
    server.control.changeRow('north', 'kvt_encounterassignment', server.ids['session-ready'] ?? '', {
      statuscode: 'InProgress',
    });
    await page.getByRole('button', { name: 'Sync now' }).click();
    await meter.takeWhenQuiet();
    const recordTrials = await openTrials(page, meter);
    // While a push is on its way, what follows waits for the next one: these requests write the trials.
    const firstPush = server.control.addRule({ match: { path: '/api/v1/push' }, do: { hold: true } });
    await recordTrials(1);
    const writes = await recordTrials(TRIALS);
    server.control.removeRule(firstPush);
    await meter.takeWhenQuiet();
    const trials = await recordTrials(TRIALS);

    judge('scripts loaded before the PIN field', scripts, { unit: ' MB', most: 1.7 });
    judge('renders after a sync that brought nothing', sync.renderCount, { most: 50 });
    judge('requests to the database that write one trial of a burst', writes.databaseRequests / TRIALS, {
      most: 15,
    });
    judge('longest block of the page while trials are recorded', trials.longestBlockMs, {
      unit: ' ms',
      most: 50,
    });
    return [
      { work: 'until the PIN field', scripts: `${scripts.toFixed(2)} MB` },
      { work: 'a sync that brought nothing', ...countsOf(sync, 1) },
      { work: 'one trial of a burst of ten', ...countsOf(writes, TRIALS) },
      { work: 'one trial of a burst of ten, with its pushes', ...countsOf(trials, TRIALS) },
    ];
  } finally {
    await app.close();
    await server.stop();
  }
}

const countsOf = ({ renderCount, databaseRequests, longestBlockMs }: PageWork, share: number) => ({
  renders: Math.round(renderCount / share),
  'database requests': Math.round(databaseRequests / share),
  'longest block': `${Math.round(longestBlockMs)} ms`,
});

/** As of the frame that shows the PIN field: while it waits, the page fetches what comes next. */
async function scriptMegabytes(page: Page): Promise<number> {
  const bytes = await page.evaluate(async () => {
    while (!document.querySelector('[data-testid="pin-input"]')) await new Promise(requestAnimationFrame);
    return (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name: url }) => url.endsWith('.js'))
      .reduce((sum, { decodedBodySize }) => sum + decodedBodySize, 0);
  });
  return bytes / 1e6;
}

/** Gives what records trials, one right after the other. */
async function openTrials(page: Page, meter: PageMeter): Promise<(count: number) => Promise<PageWork>> {
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '9:30 AM' }).first().click();
  await page.getByRole('tab', { name: 'Observations' }).last().click();
  await page.getByRole('button', { name: 'Names colors', exact: true }).last().click();
  const correct = page.getByRole('button', { name: 'Record correct trial' }).last();
  await correct.waitFor();
  await meter.takeWhenQuiet();
  return async (count) => {
    for (let trial = 0; trial < count; trial += 1) await correct.click();
    return meter.takeWhenQuiet();
  };
}
