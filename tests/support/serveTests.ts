// A practice server that runs for as long as the tests of one file do.
//
//   const server = await serveTests();
import { afterAll } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../practice-server/startPracticeServer';

export async function serveTests(start = () => startPracticeServer({ port: 0 })): Promise<PracticeServer> {
  const server = await start();
  afterAll(() => server.stop());
  return server;
}
