// The keystores of the three operating systems, each through the system's own command-line tool. They tell a text that
// is not there from a keystore that is locked, and both from a machine without any: what was sealed depends on it.

import { randomUUID } from 'node:crypto';
import { type RunTool, runTool } from './runTool';

export interface Keystore {
  /** Gives the name under which the text is found again. Rejects when nobody can say that it was stored. */
  write(text: string): Promise<string>;
  /** Null when the keystore answers and holds nothing of that name; rejects when it is out of reach. */
  read(entry: string): Promise<string | null>;
}

/** The message tells what to install. */
export class NoKeystoreError extends Error {
  override readonly name = 'NoKeystoreError';
}

const LABEL = 'Vima ABA';
const NOT_FOUND = 44;
const INSTALL: Record<string, string> = {
  'secret-tool': ' (Debian and Ubuntu: "apt-get install libsecret-tools")',
};

export function systemKeystore(platform = process.platform, runAny: RunTool = runTool): Keystore {
  const run: RunTool = (command, ...rest) =>
    runAny(command, ...rest).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
      throw new NoKeystoreError(`${command} is missing${INSTALL[command] ?? ''}`);
    });
  if (platform === 'darwin') return keychain(run);
  return platform === 'win32' ? dataProtection(run) : secretService(run);
}

// --- Linux: the secret service of the desktop ----------------------------------------------------

const NO_SERVICE =
  /dbus-launch|autolaunch|could not connect|address|session bus|not provided|not activatable/i;

function secretService(run: RunTool): Keystore {
  const secretTool: RunTool = async (command, args, input) => {
    const result = await run('secret-tool', [command, ...args], input);
    if (NO_SERVICE.test(result.errors)) throw new NoKeystoreError('no keyring runs for this user');
    return result;
  };
  return {
    async write(text) {
      const entry = newEntry();
      const args = [`--label=${LABEL}`, 'application', entry];
      succeeded(await secretTool('store', args, text));
      return entry;
    },
    async read(entry) {
      const { code, output, errors } = await secretTool('lookup', ['application', entry]);
      if (code === 0 && output !== '') return output;
      if (code !== 1 || errors !== '') throw outOfReach(errors);
      // A user who refuses to unlock the keyring gets the same answer as for an entry that is missing.
      const found = await secretTool('search', ['--all', 'application', entry]);
      if (found.code !== 0 || found.output !== '') throw outOfReach('it is locked');
      return null;
    },
  };
}

// --- macOS: the keychain ---------------------------------------------------------------------------

function keychain(run: RunTool): Keystore {
  return {
    async write(text) {
      const entry = newEntry();
      const command = `add-generic-password -a ${entry} -s "${LABEL}" -w ${text}\n`;
      succeeded(await run('security', ['-i'], command));
      return entry;
    },
    async read(entry) {
      const args = ['find-generic-password', '-a', entry, '-s', LABEL, '-w'];
      const result = await run('security', args);
      return result.code === NOT_FOUND ? null : succeeded(result);
    },
  };
}

// --- Windows: data protection, which keeps nothing itself: the entry is the sealed text -------------

/** The errors of data that another user or another machine has protected, and of data that are damaged. */
const FOREIGN_DATA = '-2146893813, -2147024883';

function dataProtection(run: RunTool): Keystore {
  const convert = (method: 'Protect' | 'Unprotect', base64: string) => {
    const script = [
      'try { Add-Type -AssemblyName System.Security',
      '$data = [Convert]::FromBase64String([Console]::In.ReadToEnd())',
      `$data = [Security.Cryptography.ProtectedData]::${method}($data, $null, 'CurrentUser')`,
      '[Console]::Out.Write([Convert]::ToBase64String($data))',
      `} catch { $code = $_.Exception.GetBaseException().HResult; if ($code -in ${FOREIGN_DATA}) { exit ${NOT_FOUND} }`,
      '[Console]::Error.Write($_); exit 1 }',
    ];
    return run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script.join('; ')], base64);
  };
  return {
    write: async (text) => succeeded(await convert('Protect', Buffer.from(text).toString('base64'))),
    async read(entry) {
      const result = await convert('Unprotect', entry);
      if (result.code === NOT_FOUND) return null;
      return Buffer.from(succeeded(result), 'base64').toString('utf8');
    },
  };
}

function newEntry(): string {
  return `vima-aba-${randomUUID()}`;
}

function succeeded({
  code,
  output,
  errors,
}: {
  code: number | null;
  output: string;
  errors: string;
}): string {
  if (code !== 0) throw outOfReach(errors);
  return output;
}

function outOfReach(reason: string): Error {
  return new Error(`The keystore is out of reach: ${reason || 'it gives no reason'}`);
}
