// Hands an address to the operating system's default program for it.

import { spawn } from 'node:child_process';
import type { Shell } from '../types';

/** The address is always one argument of its own and never passes through a command interpreter. */
const OPENERS: Partial<Record<NodeJS.Platform, [command: string, ...args: string[]]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

/** Some openers end only with the program that they started: whoever still runs then has found one. */
const LONGEST_WAIT_MS = 10_000;

export const shell: Shell = {
  async openExternal(url) {
    const address = new URL(url).href;
    const [command, ...args] = OPENERS[process.platform] ?? ['xdg-open'];
    await new Promise<void>((resolve, reject) => {
      const opener = spawn(command, [...args, address], { stdio: 'ignore', detached: true });
      opener.unref();
      opener.once('error', reject);
      opener.once('exit', (code) => {
        if (code === 0) resolve();
        else reject(new Error(`${command} has opened nothing: ${code}`));
      });
      setTimeout(resolve, LONGEST_WAIT_MS);
    });
  },
};
