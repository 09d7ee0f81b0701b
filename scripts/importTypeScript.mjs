// Builds a program of the project that is written in TypeScript, and loads it; gives what it exports.

import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/** `output` lies in .cache, inside the project, where the program's packages are found. */
export async function importTypeScript(entry, output) {
  process.chdir(resolve(import.meta.dirname, '..'));
  const outfile = join('.cache', output);
  await build({
    entryPoints: [entry],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'error',
  });
  return import(pathToFileURL(resolve(outfile)).href);
}
