// Where the application keeps its data on this machine: what the switch names, else the usual place of
// the operating system. The browser engine's profile is the same directory.

import os from 'node:os';
import path from 'node:path';

const USER_DATA_SWITCH = '--user-data-dir=';
const APPLICATION_FOLDER = 'Vima ABA';

export function userDataDir(argv: string[] = process.argv, env: NodeJS.ProcessEnv = process.env): string {
  const given = argv.find((argument) => argument.startsWith(USER_DATA_SWITCH));
  if (given && given.length > USER_DATA_SWITCH.length)
    return path.resolve(given.slice(USER_DATA_SWITCH.length));
  return path.join(applicationDataDir(env), APPLICATION_FOLDER);
}

function applicationDataDir(env: NodeJS.ProcessEnv): string {
  const home = os.homedir();
  if (process.platform === 'win32') return env.APPDATA || path.join(home, 'AppData', 'Roaming');
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support');
  return env.XDG_CONFIG_HOME || path.join(home, '.config');
}
