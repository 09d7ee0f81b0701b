// `npm run practice`: builds the practice server and runs it. Arguments go to it unchanged.

import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

process.chdir(resolve(import.meta.dirname, '..'));
const outfile = join('.cache', 'practice', 'server.mjs');
await build({
  entryPoints: ['practice-server/main.ts'],
  outfile,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'error',
});
await import(pathToFileURL(resolve(outfile)).href);
