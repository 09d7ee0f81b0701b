// Who may import whom. `npm test` runs this; `node scripts/layers.mjs` alone takes a second.
// A module imports from its own layer and from those named before it. A folder named by itself, such as
// services/auth, is a layer of its own within the folder above. Types count like everything else.

import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const LAYERS = [
  'config',
  'shared',
  'shims',
  'ground',
  'database/base',
  'database/tables',
  'database/files',
  'database/queue',
  'database/custody',
  'database/repairs',
  'database/migrations',
  'database/connection',
  'database',
  'queries',
  'services/http',
  'services/accounts/records',
  'services/auth',
  'services/api',
  'services/sync',
  'services/accounts',
  'services/learners',
  'services/observations',
  'services/behaviors',
  'services/targets',
  'services/notes',
  'services/sessions',
  'services/signing',
  'services/reports',
  'services/networkDiagnostics',
  'services/desktopUpdate',
  'services',
  'stores',
  'components',
  'routes',
  'screens',
  'navigation',
  'e2e',
  'startup',
];

/** What product code outside the layers may take from elsewhere, by the folder it lies in. */
const SHARED_WITH_HOST = ['host/contract.ts', 'src/config/settings.ts'];
const IMPORT = /(?:\bfrom|\bimport)\s*\(?\s*'([^']+)'/g;

const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const files = ['src', 'host', 'practice-server'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true })
    .filter((path) => /\.tsx?$/.test(path) && !/\.(test|d)\.tsx?$/.test(path))
    .map((path) => join(folder, path)),
);
const known = new Set(files);
const problems = [];
const importsOf = new Map(files.map((file) => [file, readImports(file)]));

for (const [file, imports] of importsOf) {
  for (const imported of imports) checkImport(file, imported);
}
for (const circle of findCircles()) problems.push(`These import each other: ${circle.join(', ')}`);

for (const problem of problems) console.error(problem);
console.log(`${files.length} files, ${problems.length} imports against the rules`);
process.exitCode = problems.length > 0 ? 1 : 0;

function readImports(file) {
  const text = readFileSync(join(root, file), 'utf8').replace(/^\s*(\/\/|\*).*$/gm, '');
  return [...text.matchAll(IMPORT)].map(([, name]) => (name.startsWith('.') ? locate(file, name) : name));
}

/** The module's path from the root of the project, without its ending where it isn't one of the files read. */
function locate(file, name) {
  const path = join(dirname(file), name);
  return (
    [`${path}.ts`, `${path}.tsx`, join(path, 'index.ts'), path].find((found) => known.has(found)) ?? path
  );
}

function checkImport(file, imported) {
  const refuse = (reason) => problems.push(`${file} imports ${imported}: ${reason}`);
  const [home] = file.split('/');
  const [target] = imported.split('/');
  if (home === 'src' && imported.startsWith('node:')) refuse('the interface runs in a page without Node.js');
  if (home !== 'practice-server' && /^(tests|practice-server)\//.test(imported)) {
    refuse('product code never uses tests or the practice server');
  }
  const crosses = (home === 'src' && target === 'host') || (home === 'host' && target === 'src');
  if (crosses && !SHARED_WITH_HOST.includes(imported))
    refuse('host and interface share types and settings only');
  if (home === 'src' && target === 'src' && layerOf(imported) > layerOf(file)) {
    refuse(`${LAYERS[layerOf(file)]} stands below ${LAYERS[layerOf(imported)] ?? 'it'}`);
  }
}

/** The entry of the interface stands above all layers. */
function layerOf(file) {
  const path = relative('src', file);
  const layers = LAYERS.filter((layer) => path.startsWith(`${layer}/`));
  if (layers.length === 0) return LAYERS.length;
  return LAYERS.indexOf(layers.reduce((longest, layer) => (layer.length > longest.length ? layer : longest)));
}

/** Groups of files of which each reaches every other (Tarjan's algorithm). */
function findCircles() {
  const order = new Map();
  const lowest = new Map();
  const open = [];
  const circles = [];
  const visit = (file) => {
    order.set(file, order.size);
    lowest.set(file, order.get(file));
    open.push(file);
    for (const imported of importsOf.get(file)) {
      if (!known.has(imported)) continue;
      if (!order.has(imported)) visit(imported);
      if (open.includes(imported)) lowest.set(file, Math.min(lowest.get(file), lowest.get(imported)));
    }
    if (lowest.get(file) !== order.get(file)) return;
    const circle = open.splice(open.indexOf(file));
    if (circle.length > 1) circles.push(circle);
  };
  for (const file of files) if (!order.has(file)) visit(file);
  return circles;
}
