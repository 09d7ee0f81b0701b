/*
 * Checks with real processes and a real lock link when a process is ended and when it is spared.
 * hangOn() starts a Node program with an engine's switches, lockFor() links its number into the
 * profile, and endEarlierEngine() then decides by machine name and command line. lockFor() reads
 * the pid of that process, so hangOn() has to come first.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { endEarlierEngine } from './endEarlierEngine';

let dir: string;
let engine: ChildProcess;

/** A program that hangs, on the profile of that name. */
async function hangOn(profileDir: string): Promise<void> {
  const script = 'process.send(0); setInterval(() => {}, 1000)';
  // The double dash keeps Node from reading the switches as its own. The last one puts a space
  // behind the folder, which runsOn() looks for.
  const args = ['-e', script, '--', `--user-data-dir=${profileDir}`, '--test-type'];
  engine = spawn(process.execPath, args, { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] });
  await once(engine, 'message');
}
const lockFor = (machine: string) =>
  fs.symlinkSync(`${machine}-${engine.pid}`, path.join(dir, 'SingletonLock'));

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'profile-'));
});
afterEach(() => {
  engine.kill('SIGKILL');
  fs.rmSync(dir, { recursive: true });
});

test('an engine that a crash has left on the profile is ended when it does not end by itself', async () => {
  await hangOn(dir);
  lockFor(os.hostname());
  await endEarlierEngine(dir);
  expect(engine.signalCode ?? (await once(engine, 'exit'))[1]).toBe('SIGKILL');
});

test.each([
  ['another program, which has the number by now', os.hostname(), true],
  ["the engine's program under the machine's earlier name", 'earlier-name', false],
])('%s is left alone', async (_name, machine, keepsLock) => {
  // This name begins with dir, so a match without the space behind it would take the program for
  // the holder.
  await hangOn(`${dir}-other`);
  lockFor(machine);
  await endEarlierEngine(dir);
  expect(engine.exitCode ?? engine.signalCode).toBeNull();
  expect(fs.readdirSync(dir)).toEqual(keepsLock ? ['SingletonLock'] : []);
});
