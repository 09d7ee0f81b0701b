// Ends the process where Node.js is too old, with a word on what to take. It has to be the first import: an old Node.js
// already fails at the modules after it.

import { readFileSync } from 'node:fs';

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
const needed = engines.node.match(/\d+\.\d+/g);
const { node: present } = process.versions;
const isOfPresentMajor = (version) => Number.parseInt(version, 10) === Number.parseInt(present, 10);
const least = needed.find(isOfPresentMajor) || needed[needed.length - 1];

if (present.localeCompare(least, undefined, { numeric: true }) < 0) {
  console.error(`Node.js ${present} is too old: take ${needed.join(', ')} or newer from nodejs.org.`);
  process.exit(1);
}
