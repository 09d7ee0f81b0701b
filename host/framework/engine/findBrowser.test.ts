/*
 * Checks which program findBrowser() prefers when several lie in one PATH folder.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { findBrowser } from './findBrowser.mjs';

const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'programs-'));
const place = (name: string) => path.join(dir, name);
afterEach(() => fs.rmSync(dir, { recursive: true }));

test('an engine that the system confines to its own folders is taken only when there is no other', () => {
  fs.writeFileSync(place('snap'), 'program');
  // Confined by its real name 'snap'; the script below by its text. While these are all there is,
  // the first in the order of COMMANDS wins.
  fs.symlinkSync(place('snap'), place('chromium'));
  fs.writeFileSync(place('chromium-browser'), '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  expect(findBrowser({ PATH: dir })).toBe(place('chromium'));
  fs.writeFileSync(place('google-chrome'), 'program');
  expect(findBrowser({ PATH: dir })).toBe(place('google-chrome'));
});
