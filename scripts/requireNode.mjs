// Ends the process where Node.js is too old, with a word on what to take. It has to be the first import: an old Node.js
// already fails at the modules after it.

import { readFileSync } from 'node:fs';

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
const needed = engines.node.replace('>=', '');
const { node: present } = process.versions;

if (present.localeCompare(needed, undefined, { numeric: true }) < 0) {
  console.error(`Node.js ${present} is too old: take ${needed} or newer from nodejs.org.`);
  process.exit(1);
}
