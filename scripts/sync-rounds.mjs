// Runs long random rounds of two devices and a server: `node scripts/sync-rounds.mjs [rounds] [steps] [first seed]`.
// A failed round prints its seed, which brings the same changes back.

import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

process.chdir(resolve(import.meta.dirname, '..'));
const outfile = join('.cache', 'sync-rounds.mjs');
await build({
  entryPoints: ['tests/syncDevices/rounds.ts'],
  outfile,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'error',
});
const { runRounds } = await import(pathToFileURL(resolve(outfile)).href);
process.exit((await runRounds(process.argv.slice(2))) ? 0 : 1);
