// The practice server on the command line: npm run practice -- --port 8443 --size large --flags all

import { parseArgs } from 'node:util';
import type { FlagSetName } from './flagSets';
import type { SeedName, SeedSize } from './seed/loadSeed';
import { startPracticeServer } from './startPracticeServer';

const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    seed: { type: 'string' },
    size: { type: 'string' },
    flags: { type: 'string' },
    keep: { type: 'boolean' },
  },
});

/** The address in the application's settings, whatever port the server listens on: see VIMA_PRACTICE_PORT. */
const PUBLIC_URL = 'https://localhost:8443';

const KEPT_IN = '.cache/practice/world';

const server = await startPracticeServer({
  publicUrl: PUBLIC_URL,
  port: values.port === undefined ? undefined : Number(values.port),
  seed: values.seed as SeedName | undefined,
  size: values.size as SeedSize | undefined,
  flags: values.flags as FlagSetName | undefined,
  keepIn: values.keep ? KEPT_IN : undefined,
});
console.log(`The practice server is ready at ${server.url}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    void server.stop().then(() => process.exit(0));
  });
}
