/*
 * Runs one round of random recording on two devices against a test server and passes when the
 * round returns a number above zero. The device program is built once beforehand and removed at
 * the end.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { serveTests } from '../../../tests/support/serveTests';
import { runRecordingRound } from '../../../tests/syncDevices/runRecordingRound';
import { buildDeviceProgram } from '../../../tests/syncDevices/SyncDevice';

const STEPS = 80;
const LONGEST_ROUND_MS = 120_000;

const server = await serveTests();
let program: Awaited<ReturnType<typeof buildDeviceProgram>>;

beforeAll(async () => {
  program = await buildDeviceProgram();
});
afterAll(() => program.remove());

it(
  'two devices that record on the same targets agree after a sync, and keep all that nobody took back',
  async () => {
    server.control.reset({ flags: 'all' });
    // Printed because each run draws another seed; a failing round can be repeated only with the
    // number from its log.
    const seed = Math.floor(Math.random() * 1_000_000);
    console.log(`seed ${seed}`);
    expect(await runRecordingRound({ seed, steps: STEPS, server, program: program.file })).toBeGreaterThan(0);
  },
  LONGEST_ROUND_MS,
);
