// `npm run build`: bundles the host with esbuild and the interface with Vite into dist/.
// --out DIR      another directory
// --host-only    leaves the interface as it was built last
// --packaged     the build that the installer's package is made from: without developer tools and test drivers
// VIMA_SETTINGS  file with the settings of a real environment, whose build is always a packaged one; without it
//                the build uses the practice server

import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { build as bundle } from 'esbuild';
import { build as buildInterface } from 'vite';
import { BUILD_RECORD, describeSources } from './buildWhatHasChanged.mjs';

process.chdir(resolve(import.meta.dirname, '..'));
const { values } = parseArgs({
  options: {
    out: { type: 'string', default: 'dist' },
    'host-only': { type: 'boolean', default: false },
    packaged: { type: 'boolean', default: false },
  },
});
const outdir = resolve(values.out);
const record = join(outdir, BUILD_RECORD);
const sources = describeSources();
const realSettings = process.env.VIMA_SETTINGS;
// With developer tools, anybody at the locked window could read the learners of real people.
const isPackaged = values.packaged || Boolean(realSettings);
const settingsFile = realSettings || (isPackaged ? null : 'practice-server/settings.practice.json');
const define = {
  __SETTINGS_OVERRIDES__: settingsFile ? readFileSync(settingsFile, 'utf8') : '{}',
  __PACKAGED__: String(isPackaged),
  __BUILD_TIME__: JSON.stringify(new Date().toISOString()),
};

/** On the first line of each of the host's scripts. */
const HOST_START = [
  "'use strict';",
  "const hostFile = require('node:url').pathToFileURL(__filename).href;",
  'const builtIn = (module) => Object.create(module, { default: { value: module } });',
].join(' ');

const DRIVER = 'better-sqlite3-multiple-ciphers';

/** Node would read the database driver from a dozen files and search for its program, before the engine may start. */
const driverInside = {
  name: 'driver-inside',
  setup(host) {
    const path = createRequire(import.meta.url).resolve(DRIVER);
    const contents = `module.exports = () => require('${DRIVER}/build/Release/better_sqlite3.node');`;
    host.onResolve({ filter: new RegExp(`^${DRIVER}$`) }, () => ({ path }));
    host.onResolve({ filter: /^bindings$/ }, () => ({ path: 'bindings', namespace: 'driver' }));
    host.onLoad({ filter: /^bindings$/, namespace: 'driver' }, () => ({
      contents,
      resolveDir: import.meta.dirname,
    }));
  },
};

const hostDir = join(outdir, 'host');
rmSync(hostDir, { recursive: true, force: true });
rmSync(record, { force: true });
const shared = { outdir: hostDir, bundle: true, define, sourcemap: true, logLevel: 'error' };

await Promise.all([
  bundleHost(),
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
// `npm start` takes a build that has one.
if (!values['host-only'] && !values.packaged) writeFileSync(record, sources);

/** The window waits until Node has loaded the host, which takes least as one plain script. */
async function bundleHost() {
  const { outputFiles } = await bundle({
    ...shared,
    entryPoints: ['host/main.ts', 'host/database/dbWorker.ts', 'host/framework/machine/utilityRuntime.ts'],
    entryNames: '[name]',
    platform: 'node',
    format: 'cjs',
    banner: { js: HOST_START },
    define: { ...define, 'import.meta.url': 'hostFile' },
    packages: 'external',
    plugins: [driverInside],
    write: false,
  });
  mkdirSync(hostDir, { recursive: true });
  writeFileSync(join(hostDir, 'package.json'), '{ "type": "commonjs" }\n');
  // The bundler copies Node's modules, member by member, for each file that imports one.
  for (const { path, text } of outputFiles) {
    writeFileSync(path, text.replace(/__toESM\((require\("node:[\w/]+"\)), 1\)/g, 'builtIn($1)'));
  }
}
