// Stands in for the tool that prints the messages of the machine's login service.
import { appendFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Lies in the folder; an application that is launched with `env` hears what it says. */
export function createLoginService(folder: string) {
  const messages = join(folder, 'messages');
  writeFileSync(messages, '');
  writeFileSync(join(folder, 'gdbus'), `#!/bin/sh\nexec tail -f ${messages}\n`, { mode: 0o755 });
  return {
    env: { PATH: `${folder}:${process.env.PATH}` },
    say: (message: string) => appendFileSync(messages, `/org/freedesktop/login1: ${message}\n`),
  };
}
