// Reads the file of settings that a build is made with. A misspelled name would change nothing, and the program would ask
// addresses that don't exist.

import { readFileSync } from 'node:fs';

/** An organization has routes of its own. */
const FREE_GROUP = 'apiRoutes';

/** The text of the file. Ends the process, with a word on what is wrong, when nothing can be built with it. */
export function readSettings(file) {
  try {
    const text = readFileSync(file, 'utf8');
    const unknown = unknownNames(JSON.parse(text), JSON.parse(readFileSync('settings.json', 'utf8')));
    if (unknown.length === 0) return text;
    console.error(`${file} sets what settings.json doesn't have: ${unknown.join(', ')}`);
  } catch (error) {
    console.error(`${file} can't be read: ${error.message}`);
  }
  process.exit(1);
}

function unknownNames(settings, known) {
  return Object.entries(settings).flatMap(([name, value]) => {
    if (!Object.hasOwn(known, name)) return [name];
    if (name === FREE_GROUP || typeof known[name] !== 'object') return [];
    return unknownNames(value, known[name]).map((inner) => `${name}.${inner}`);
  });
}
