/*
 * Runs shell.openExternal against a small script that is found in place of the system's opener,
 * and checks when the promise resolves or rejects.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { shell } from './shell';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

/** In the place of the system's own. */
function installOpener(script: string): void {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'vima-opener-'));
  onTestFinished(() => fs.rmSync(dir, { recursive: true }));
  for (const name of ['xdg-open', 'open']) {
    fs.writeFileSync(path.join(dir, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
  // Put in front, so the script is found first while sh and sleep stay reachable.
  vi.stubEnv('PATH', `${dir}:${process.env.PATH}`);
}

test('an address counts as opened only when a program was found for it', async () => {
  // The script expects the trailing slash that URL adds to the bare host name.
  installOpener('[ "$1" = https://help.example/ ] || exit 3');
  await shell.openExternal('https://help.example');
  await expect(shell.openExternal('mailto:jo@x.example')).rejects.toThrow();
});

test('an opener that goes on with the program has found one', async () => {
  installOpener('exec sleep 2');
  // Only setTimeout is faked: the ten seconds pass at once while the real process still sleeps.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const opened = shell.openExternal('mailto:jo@x.example');
  await vi.advanceTimersByTimeAsync(10_000);
  await opened;
});
