import { afterAll, beforeAll, expect, it } from 'vitest';
import { serveTests } from '../../../tests/support/serveTests';
import { runRandomRound } from '../../../tests/syncDevices/runRandomRound';
import { buildDeviceProgram } from '../../../tests/syncDevices/SyncDevice';

// The long rounds run by `node scripts/sync-rounds.mjs`, which also repeats a seed.
const STEPS = 60;
const LONGEST_ROUND_MS = 120_000;

const server = await serveTests();
let program: Awaited<ReturnType<typeof buildDeviceProgram>>;

beforeAll(async () => {
  program = await buildDeviceProgram();
});
afterAll(() => program.remove());

it.each(['all', 'all-record'] as const)(
  'two devices and the server agree after random changes and failures (flags "%s")',
  async (flags) => {
    server.control.reset({ flags });
    const seed = Math.floor(Math.random() * 1_000_000);
    console.log(`seed ${seed}`);
    const report = await runRandomRound({ seed, steps: STEPS, server, program: program.file });
    expect(report.edits).toBeGreaterThan(STEPS / 2);
  },
  LONGEST_ROUND_MS,
);
