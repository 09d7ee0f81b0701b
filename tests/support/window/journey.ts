// What journeys through the application start from: a practice server, and the application's window. At the end the server
// must have had nothing to object to. One journey may go through all tests of a file, or each test be one of its own.
//
//   const { server, openAs } = await startJourney({ flags: 'all' });
//   beforeAll(async () => {
//     page = await openAs('Ada Moss');
//   });
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeEach, expect } from 'vitest';
import type { FlagSetName } from '../../../practice-server/flagSets';
import { startPracticeServer } from '../../../practice-server/startPracticeServer';
import { type Person, signInWithPin } from '../practiceUser';
import { type DesktopApp, launchDesktopApp } from './desktopApp';

/** Where the window believes its servers to be. */
export const PUBLIC_PORT = 8443;
const PUBLIC_URL = `https://localhost:${PUBLIC_PORT}`;

export async function startJourney({ flags }: { flags?: FlagSetName } = {}) {
  const server = await startPracticeServer({ port: 0, publicUrl: PUBLIC_URL, flags });
  let app: DesktopApp | undefined;
  afterAll(async () => {
    await app?.close();
    expect(server.control.problems()).toEqual([]);
    await server.stop();
  });

  return {
    server,
    /** On a new device each time; the window of the person before is closed. */
    async openAs(person: Person): Promise<Page> {
      await app?.close();
      app = await launchDesktopApp({ practiceServer: server });
      await signInWithPin(app, person);
      return app.page;
    },
  };
}

/** Each test begins on a new device, on which it may launch the application more than once. */
export async function startJourneyPerTest() {
  const server = await startPracticeServer({ port: 0, publicUrl: PUBLIC_URL });
  let userDataDir = '';
  let app: DesktopApp | undefined;
  beforeEach(() => {
    userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  });
  afterEach(async () => {
    await app?.close();
    rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 });
    // An application that is closed at the wrong moment never learns of a new version that was answered to it.
    expect(server.control.problems().filter(({ kind }) => kind !== 'version')).toEqual([]);
  });
  afterAll(() => server.stop());

  return {
    server,
    userDataDir: () => userDataDir,
    async launch(env?: Record<string, string>): Promise<DesktopApp> {
      app = await launchDesktopApp({ practiceServer: server, userDataDir, env });
      return app;
    },
  };
}
