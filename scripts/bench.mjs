// Runs the benches of tests/bench one after another and prints what each measured. A bench exports `name`
// and `run`, which gives the rows of its table. `npm run bench -- worker` runs only those of that name, and `--quick`
// each in its smallest form, which shows that it still measures.

import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { buildWhatHasChanged } from './buildWhatHasChanged.mjs';
import { inTurn } from './inTurn.mjs';

process.chdir(resolve(import.meta.dirname, '..'));
const isQuick = process.argv.includes('--quick');
const wanted = process.argv.slice(2).filter((name) => name !== '--quick');
const benches = readdirSync('tests/bench')
  .filter((file) => file.endsWith('.ts') && file !== 'goals.ts')
  .filter((file) => wanted.length === 0 || wanted.includes(basename(file, '.ts')));

// Whoever names a build may want to measure an earlier one.
if (!process.env.VIMA_DIST) await inTurn(buildWhatHasChanged);

// As deep as the sources, which find the project's folder from their own place.
const outdir = resolve('.cache', 'bench', String(process.pid));
mkdirSync(outdir, { recursive: true });
let failures = 0;
try {
  await build({
    entryPoints: benches.map((file) => join('tests/bench', file)),
    outdir,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    alias: { 'react-native': 'react-native-web' },
    logLevel: 'error',
  });
  for (const file of benches) {
    const { name, run } = await import(pathToFileURL(join(outdir, file.replace(/\.ts$/, '.mjs'))).href);
    console.log(`\n${name}`);
    try {
      const rows = await run(isQuick);
      if (Object.keys(rows ?? {}).length === 0) throw new Error(`${name}: nothing was measured`);
      console.table(rows);
    } catch (error) {
      failures += 1;
      console.error(error);
    }
  }
  // In the smallest form the figures say nothing.
  if (globalThis.judgedFigures && !isQuick) {
    console.log('\nGoals');
    console.table(globalThis.judgedFigures);
  }
} finally {
  rmSync(outdir, { recursive: true, force: true });
}
process.exit(failures === 0 ? 0 : 1);
