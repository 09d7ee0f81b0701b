/*
 * Checks what launchBrowser() leaves in a profile folder and which switches it passes, without a
 * browser: VIMA_BROWSER names Node's own program, which findBrowser() then takes. The folder is
 * prepared before the program starts, so the tests merely wait for its exit and read the results.
 * They share one folder, which is removed after each test.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { launchBrowser } from './launchBrowser';

const profileDir = mkdtempSync(join(tmpdir(), 'vima-profile-'));
afterEach(() => rmSync(profileDir, { recursive: true, force: true }));

it('asks where a file is saved also in a profile of an earlier version, and keeps what else is set there', async () => {
  vi.stubEnv('VIMA_BROWSER', process.execPath);
  const file = join(profileDir, 'Default', 'Preferences');
  // Not recursive, so it needs the folder made above. This test has to run before the others, as
  // the clean-up removes that folder.
  mkdirSync(join(profileDir, 'Default'));
  // Values at several depths, among them another site under geolocation: merge() has to go into
  // the nested objects and not replace them.
  const stored = {
    download: { directory_upgrade: true },
    browser: { window: 1 },
    profile: { content_settings: { exceptions: { geolocation: { 'https://example.com:443,*': {} } } } },
  };
  writeFileSync(file, JSON.stringify(stored));
  const { process: engine } = launchBrowser({ profileDir, originPort: 1, startArguments: ['--version'] });
  await once(engine, 'exit');
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    download: { directory_upgrade: true, prompt_for_download: true },
    browser: { window: 1 },
    credentials_enable_service: false,
    profile: {
      content_settings: {
        exceptions: {
          ...stored.profile.content_settings.exceptions,
          automatic_downloads: { 'http://bundle.localhost:80,*': { setting: 1 } },
        },
      },
    },
  });
});

it('leaves an engine that is set back to an earlier version no reason to empty the folder', async () => {
  vi.stubEnv('VIMA_BROWSER', process.execPath);
  mkdirSync(join(profileDir, 'Snapshots', '156.0.0.0'), { recursive: true });
  writeFileSync(join(profileDir, 'Last Version'), '157.0.0.0');
  const { process: engine } = launchBrowser({ profileDir, originPort: 1, startArguments: ['--version'] });
  await once(engine, 'exit');
  // 'Last Version' and 'Snapshots' are gone; 'Crash Reports' is there for the file 'new' that
  // stands in a folder's place.
  expect(readdirSync(profileDir)).toEqual(['Crash Reports', 'Default']);
});

it('leaves whoever is at the lock no way of the engine to save or print the covered page', async () => {
  vi.stubEnv('VIMA_BROWSER', process.execPath);
  const { process: engine } = launchBrowser({ profileDir, originPort: 1, startArguments: ['--version'] });
  await once(engine, 'exit');
  // spawnargs holds the arguments as they were given to spawn(), whatever Node made of them.
  expect(engine.spawnargs).toContain('--force-app-mode');
  const preferences = JSON.parse(readFileSync(join(profileDir, 'Default', 'Preferences'), 'utf8'));
  expect(preferences.printing).toEqual({ enabled: false });
});
