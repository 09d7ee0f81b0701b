// What a journey through the application starts from: a practice server, and the window with one person signed in. At the
// end the server must have had nothing to object to.
//
//   const { server, openAs } = await startJourney({ flags: 'all' });
//   beforeAll(async () => {
//     page = await openAs('Ada Moss');
//   });
import type { Page } from 'playwright-core';
import { afterAll, expect } from 'vitest';
import type { FlagSetName } from '../../practice-server/flagSets';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { type DesktopApp, launchDesktopApp } from './desktopApp';
import { type Person, signInWithPin } from './practiceUser';

export async function startJourney({ flags }: { flags?: FlagSetName } = {}) {
  const server = await startPracticeServer({ port: 0, publicUrl: 'https://localhost:8443', flags });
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
