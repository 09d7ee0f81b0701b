/*
 * Runs two kinds of long randomised rounds against one test server and one built device program,
 * each kind once per flag set. All four tests share that server and program, so each calls `begin`
 * first, which resets the server and hands the round a new seed.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { serveTests } from '../../../tests/support/serveTests';
import { runRandomRound } from '../../../tests/syncDevices/runRandomRound';
import { runWriterRound } from '../../../tests/syncDevices/runWriterRound';
import { buildDeviceProgram } from '../../../tests/syncDevices/SyncDevice';

// The long rounds run by `node scripts/sync-rounds.mjs`, which also repeats a seed.
const STEPS = 60;
const LONGEST_ROUND_MS = 240_000;
/** Writers for which the random choices left no row: mostly two or three, rarely eight. */
const MOST_UNCALLED = 16;

const server = await serveTests();
let program: Awaited<ReturnType<typeof buildDeviceProgram>>;

beforeAll(async () => {
  program = await buildDeviceProgram();
});
afterAll(() => program.remove());

describe.each([
  ['the platform', 'all'],
  ['the record API', 'all-record'],
] as const)('through %s', (_, flags) => {
  function begin() {
    server.control.reset({ flags });
    server.control.clearProblems();
    const seed = Math.floor(Math.random() * 1_000_000);
    // Logged before the round starts, so that the seed is known even when the round fails or times
    // out.
    console.log(`seed ${seed}`);
    return { seed, server, program: program.file, sendsByPlatform: flags === 'all' };
  }

  it(
    'two devices and the server agree after random changes and failures',
    async () => {
      const report = await runRandomRound({ ...begin(), steps: STEPS });
      // With 60 steps more than 30 edits are required: a round that changed little would prove
      // little.
      expect(report.edits).toBeGreaterThan(STEPS / 2);
    },
    LONGEST_ROUND_MS,
  );

  it(
    'whatever the program writes reaches another device as it was written',
    async () => {
      expect((await runWriterRound(begin())).length).toBeLessThan(MOST_UNCALLED);
    },
    LONGEST_ROUND_MS,
  );
});
