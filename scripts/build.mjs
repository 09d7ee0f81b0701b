// `npm run build`: bundles the host with esbuild and the interface with Vite into dist/.
// --out DIR      another directory
// --host-only    leaves the interface as it was built last
// VIMA_SETTINGS  file with the settings of a real environment, whose build has no developer tools and lets no test driver in;
//                without it the build uses the practice server

import { spawnSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { build as bundle } from 'esbuild';
import { build as buildInterface } from 'vite';
import { BUILD_RECORD, describeSources } from './buildWhatHasChanged.mjs';
import { readSettings } from './readSettings.mjs';

process.chdir(resolve(import.meta.dirname, '..'));
const { values } = parseArgs({
  options: {
    out: { type: 'string', default: 'dist' },
    'host-only': { type: 'boolean', default: false },
  },
});
const realSettings = process.env.VIMA_SETTINGS;
const settings = readSettings(realSettings || 'practice-server/settings.practice.json');
const outdir = resolve(values.out);
const record = join(outdir, BUILD_RECORD);
const sources = describeSources();
// With developer tools, anybody at the locked window could read the learners of real people.
const isPackaged = Boolean(realSettings);
const buildNumber = isPackaged && countCommits();
const define = {
  __SETTINGS_OVERRIDES__: settings,
  __PACKAGED__: String(isPackaged),
  __BUILD_TIME__: JSON.stringify(new Date().toISOString()),
  ...(buildNumber && { __BUILD_NUMBER__: JSON.stringify(buildNumber) }),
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
if (!values['host-only'] && values.out === 'dist') writeFileSync(record, sources);

/** Null where a part of the history is missing, as in an archive of the sources: the next version might get a lower number. */
function countCommits() {
  const git = (...args) => spawnSync('git', ['--git-dir=.git', ...args], { encoding: 'utf8' }).stdout?.trim();
  if (git('rev-parse', '--is-shallow-repository') === 'false') return git('rev-list', '--count', 'HEAD');
  console.warn("The project's whole history isn't here, so this version has no number of its own.");
  return null;
}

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
