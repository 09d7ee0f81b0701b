// Builds a program of the project that is written in TypeScript, and loads it; gives what it exports.

import { renameSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/** `output` lies in .cache, inside the project, where the program's packages are found. */
export async function importTypeScript(entry, output) {
  process.chdir(resolve(import.meta.dirname, '..'));
  const program = join('.cache', output);
  // Another process may be loading the program, or building it too: it never finds half a file.
  const outfile = `${program}.${process.pid}`;
  await build({
    entryPoints: [entry],
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'error',
  });
  renameSync(outfile, program);
  return import(pathToFileURL(resolve(program)).href);
}
