// Long random rounds from the command line: `node scripts/sync-rounds.mjs [rounds] [steps] [seed]`.
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { runRandomRound } from './runRandomRound';
import { runWriterRound } from './runWriterRound';
import { buildDeviceProgram } from './SyncDevice';

const ROUNDS = 10;
const STEPS = 1_000;
/** The writers call everything each time. */
const ROUNDS_TO_A_WRITER_ROUND = 5;

export async function runRounds(args: readonly string[]): Promise<boolean> {
  // Only a missing argument takes its default. They go by position, so repeating one seed means
  // giving rounds and steps before it, as in 1 1000 4711.
  const [rounds = ROUNDS, steps = STEPS, firstSeed = Date.now() % 1_000_000] = args.map(Number);
  const server = await startPracticeServer({ port: 0 });
  const program = await buildDeviceProgram();
  let failures = 0;
  for (let seed = firstSeed; seed < firstSeed + rounds; seed++) {
    // Changes take two ways to the server: both are worth the same trouble.
    const flags = seed % 2 === 0 ? 'all' : 'all-record';
    server.control.reset({ flags });
    server.control.clearProblems();
    const startedAt = Date.now();
    try {
      const round = { seed, server, program: program.file, sendsByPlatform: flags === 'all' };
      const report = await runRandomRound({ ...round, steps });
      // Reached only when the random round agreed. Ten rounds from seed 1003 bring writer rounds
      // at 1005 and 1010, one for each way, since consecutive multiples of five are odd and even
      // in turn.
      if (seed % ROUNDS_TO_A_WRITER_ROUND === 0) {
        server.control.reset({ flags });
        await runWriterRound(round);
      }
      const seconds = Math.round((Date.now() - startedAt) / 1000);
      console.log(`seed ${seed} (${flags}): agreed after ${JSON.stringify(report)} in ${seconds} s`);
    } catch (error) {
      // A failed round is counted and printed, and the next seed still gets its turn.
      failures += 1;
      console.error(error instanceof Error ? error.message : error);
    }
  }
  // All rounds share the one built program, so it goes only after the last of them.
  program.remove();
  await server.stop();
  console.log(`${rounds - failures} of ${rounds} rounds agreed`);
  return failures === 0;
}
