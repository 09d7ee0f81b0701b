// Stands in for the machine's login service: for the tool that prints its messages, and for the one that holds a shutdown.
import type { ChildProcess } from 'node:child_process';
import { appendFileSync, existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';

/** Lies in the folder; an application that is launched with `env` hears what it says. */
export function createLoginService(folder: string) {
  const messages = join(folder, 'messages');
  const hold = join(folder, 'shutdown-hold');
  const addTool = (name: string, script: string) =>
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  writeFileSync(messages, '');
  addTool('gdbus', `exec tail -f ${messages}`);
  addTool('systemd-inhibit', `touch ${hold}; cat; rm ${hold}`);
  const say = (message: string) => appendFileSync(messages, `/org/freedesktop/login1: ${message}\n`);
  return {
    env: { PATH: `${folder}:${process.env.PATH}` },
    say,
    /** Ends the application as soon as nobody holds the shutdown. */
    async shutDown(application: ChildProcess): Promise<void> {
      say('Manager.PrepareForShutdown (true,)');
      while (existsSync(hold)) await setTimeout(20);
      application.kill('SIGKILL');
    },
  };
}
