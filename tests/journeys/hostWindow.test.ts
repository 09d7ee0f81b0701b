// The window itself: the bridge objects are there before the page, a second launch gives way to the
// first, and a closing window waits until the page has saved.

import { once } from 'node:events';
import { afterEach, expect, test } from 'vitest';
import { type DesktopApp, launchDesktopApp, startHost } from '../support/desktopApp';

let app: DesktopApp | undefined;

afterEach(async () => {
  await app?.close();
  app = undefined;
});

const BRIDGES = [
  '__electronSecure',
  '__brevanApiChoice',
  '__electronTouchID',
  '__tlsProbe',
  '__reportPdf',
  '__apiHosts',
  '__deviceLock',
  '__desktopUpdate',
  '__desktopProcessGone',
  '__desktopDb',
  '__supportDbUpload',
  '__appLifecycle',
];

test('the page finds the twelve bridge objects before its first script', async () => {
  app = await launchDesktopApp({ env: { VIMA_LOG_LEVEL: 'info' } });
  const { page } = app;
  // Runs in the place of the page's own first script at the next load.
  await page.addInitScript(() => {
    Object.assign(globalThis, {
      seenAtStart: Object.keys(globalThis).filter((name) => /^__[a-z]/.test(name)),
      levelAtStart: localStorage.getItem('brevan.logLevel'),
    });
  });
  await page.reload();
  expect(await page.evaluate('seenAtStart')).toEqual(expect.arrayContaining(BRIDGES));
  expect(await page.evaluate('levelAtStart')).toBe('info');
});
