// `npm run build`: bundles the host with esbuild and the interface with Vite into dist/.
// --out DIR      another directory
// --host-only    leaves the interface as it was built last
// --packaged     the build that the installer's package is made from: without developer tools and test drivers
// VIMA_SETTINGS  file with the settings of a real environment, whose build is always a packaged one; without it
//                the build uses the practice server

import { readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { build as bundle } from 'esbuild';
import { build as buildInterface } from 'vite';

process.chdir(resolve(import.meta.dirname, '..'));
const { values } = parseArgs({
  options: {
    out: { type: 'string', default: 'dist' },
    'host-only': { type: 'boolean', default: false },
    packaged: { type: 'boolean', default: false },
  },
});
const outdir = resolve(values.out);
const realSettings = process.env.VIMA_SETTINGS;
// With developer tools, anybody at the locked window could read the learners of real people.
const isPackaged = values.packaged || Boolean(realSettings);
const settingsFile = realSettings || (isPackaged ? null : 'practice-server/settings.practice.json');
const define = {
  __SETTINGS_OVERRIDES__: settingsFile ? readFileSync(settingsFile, 'utf8') : '{}',
  __PACKAGED__: String(isPackaged),
};

const hostDir = join(outdir, 'host');
rmSync(hostDir, { recursive: true, force: true });
rmSync(join(outdir, 'build.json'), { force: true });
const shared = { outdir: hostDir, bundle: true, define, sourcemap: true, logLevel: 'error' };

await Promise.all([
  bundle({
    ...shared,
    entryPoints: ['host/main.ts', 'host/database/dbWorker.ts', 'host/framework/machine/utilityRuntime.ts'],
    entryNames: '[name]',
    platform: 'node',
    format: 'esm',
    packages: 'external',
  }),
  bundle({
    ...shared,
    entryPoints: [
      'host/bridge/bridgeScript.ts',
      'host/framework/page/pageRuntime.ts',
      'host/framework/page/mainWorld.ts',
    ],
    entryNames: '[name]',
    platform: 'browser',
    format: 'iife',
    target: 'chrome120',
    sourcemap: false,
  }),
  values['host-only'] || buildInterface({ define, build: { outDir: join(outdir, 'web') }, logLevel: 'warn' }),
]);
