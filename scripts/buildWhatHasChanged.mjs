// Builds dist/ when a source has changed since. Each build leaves a record of what it was made from; the paths begin at the
// project's folder, where every script works.

import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';

export const BUILD_RECORD = 'build.json';
const SOURCES = [
  'src',
  'host',
  'practice-server/settings.practice.json',
  'index.html',
  'settings.json',
  'vite.config.ts',
  'package.json',
  'package-lock.json',
  'scripts/build.mjs',
];

export function buildWhatHasChanged() {
  const record = join('dist', BUILD_RECORD);
  if (existsSync(record) && readFileSync(record, 'utf8') === describeSources()) return;
  console.log('Building …');
  const { status } = spawnSync(process.execPath, ['scripts/build.mjs'], { stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}

export function describeSources() {
  const settings = process.env.VIMA_SETTINGS || null;
  return JSON.stringify({
    settings,
    changedAt: Math.max(...SOURCES.concat(settings ?? []).map(newestChange)),
  });
}

function newestChange(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(stats.mtimeMs, ...readdirSync(path).map((name) => newestChange(join(path, name))));
}
