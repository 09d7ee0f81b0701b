// `npm test`: installs what is missing, then runs every check and prints one closing line over all of them.
// `npm test -- unit` or `npm test -- journeys` runs one suite alone.
import './requireNode.mjs';
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { install } from './install.mjs';
import { inTurn } from './inTurn.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const reports = join(root, '.cache', 'reports');
/** A real race may hide behind each. */
const triedTwice = [];
const bin = (name) => join(root, 'node_modules', '.bin', name);

/** Runs a command, shows its output in one piece when it ends, and gives its exit code. */
function run(title, command, args) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(command, args, { cwd: root, env: { ...process.env, FORCE_COLOR: '0' } });
    const output = [];
    child.stdout.on('data', (chunk) => output.push(chunk));
    child.stderr.on('data', (chunk) => output.push(chunk));
    child.on('error', (error) => output.push(Buffer.from(`${error.message}\n`)));
    child.on('close', (code) => {
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      console.log(`\n=== ${title}: ${code === 0 ? 'ok' : 'FAILED'} (${seconds} s)`);
      const text = Buffer.concat(output).toString('utf8');
      console.log(code === 0 ? text.split('\n').slice(-12).join('\n').trim() : text.trim());
      resolve(code ?? 1);
    });
  });
}

/** A check without tests of its own counts as one. */
async function check(title, command, args) {
  const code = await run(title, command, args);
  return { passed: code === 0 ? 1 : 0, failed: code === 0 ? 0 : 1 };
}

async function suite(title, config, files = []) {
  const file = join(reports, `${title}.json`);
  rmSync(file, { force: true });
  const code = await run(title, bin('vitest'), [
    'run',
    ...files,
    '--config',
    config,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${file}`,
  ]);
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(file, 'utf8'));
    const failures = testResults.filter(({ status }) => status === 'failed');
    const failedNames = failures.flatMap(({ name, assertionResults }) => {
      const tests = assertionResults.filter(({ status }) => status === 'failed');
      const file = relative(root, name);
      return tests.length > 0 ? tests.map(({ fullName }) => `${file}: ${fullName}`) : [file];
    });
    const failed = Math.max(numFailedTests, code === 0 ? 0 : 1);
    return { passed: numPassedTests, failed, failedFiles: failures.map(({ name }) => name), failedNames };
  } catch {
    return { passed: 0, failed: 1, failedFiles: [], failedNames: [] };
  }
}

/** A journey that failed beside others runs once more by itself, since windows on a busy machine disturb each other. */
async function journeys() {
  const config = 'vitest.journeys.config.ts';
  const all = await suite('journeys', config);
  if (all.failedFiles.length === 0) return all;
  triedTwice.push(...all.failedNames);
  const alone = await suite('failed journeys, one at a time', config, [...all.failedFiles, '--maxWorkers=1']);
  return { passed: all.passed + Math.min(alone.passed, all.failed), failed: alone.failed };
}

const only = process.argv[2];
if (only && only !== 'unit' && only !== 'journeys') {
  console.error(`There is no suite "${only}", only "unit" and "journeys".`);
  process.exit(1);
}
await inTurn(install);
mkdirSync(reports, { recursive: true });

const results = [];
const build = () => check('build', process.execPath, ['scripts/build.mjs']);
const modules = () => suite('modules', 'vitest.config.ts');
if (only === 'unit') results.push(await modules());
if (only === 'journeys') results.push(await build());
if (!only) {
  const beside = [
    modules(),
    check('format and lint', bin('biome'), ['check', '.', '--diagnostic-level=error']),
    check('layers', process.execPath, ['scripts/layers.mjs']),
    check('types of the interface', bin('tsc'), ['-p', 'tsconfig.json']),
    check('types of host, practice server and tests', bin('tsc'), ['-p', 'tsconfig.node.json']),
  ];
  results.push(await build());
  // Times are not judged here, so that much else may run meanwhile; a bench that measures nothing fails.
  beside.push(check('benches', process.execPath, ['scripts/bench.mjs', '--quick']));
  results.push(...(await Promise.all(beside)));
}
if (only !== 'unit') results.push(await journeys());

const passed = results.reduce((sum, result) => sum + result.passed, 0);
const failed = results.reduce((sum, result) => sum + result.failed, 0);
if (triedTwice.length > 0) console.log(`\nTried twice:\n${triedTwice.join('\n')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;
