/*
 * Checks the keystores of three systems on whatever machine runs the tests: `systemKeystore` takes
 * the platform and the tool runner as arguments, so `fakeTools` or a fixed answer can stand in for
 * the real commands. The last two tests go through the real `runTool`.
 */
import { describe, expect, test } from 'vitest';
import { NoKeystoreError, systemKeystore } from './keystores';
import { type RunTool, runTool, type ToolResult } from './runTool';

const KEY = 'c2VhbGluZyBrZXk+Pz8=';
const found = (output: string): ToolResult => ({ code: 0, output, errors: '' });
const failed = (code: number, errors = ''): ToolResult => ({ code, output: '', errors });

/** Answers as the system's tools do; `stored` is what they hold. */
function fakeTools() {
  const stored = new Map<string, string>();
  const calls: string[] = [];
  const run: RunTool = async (command, args, input = '') => {
    calls.push([command, ...args].join(' '));
    // Stays empty when no argument carries the prefix, as when the name comes in the input.
    const entry = args.find((argument) => argument.startsWith('vima-aba-')) ?? '';
    if (command === 'powershell.exe') {
      // The script is the last argument. '::Unprotect(' doesn't contain '::Protect(', so the test
      // tells the two directions apart.
      const isSealing = args.at(-1)?.includes('::Protect(');
      if (isSealing) return found(`sealed${input}`);
      return input.startsWith('sealed') ? found(input.slice('sealed'.length)) : failed(44);
    }
    if (args[0] === 'store') stored.set(entry, input);
    else if (args[0] === '-i') {
      // With '-i' the whole command arrives as input, so name and key are read from there and not
      // from the arguments.
      const [, name = '', text = ''] = /-a (\S+) -s "Vima ABA" -w (\S+)\n$/.exec(input) ?? [];
      stored.set(name, text);
    } else if (args[0] === 'search') return found('');
    else {
      const text = stored.get(entry);
      // A missing entry has its own exit code for each tool: 44 for `security`, otherwise 1.
      return text === undefined ? failed(command === 'security' ? 44 : 1) : found(text);
    }
    return found('');
  };
  return { run, calls };
}

test.each(['linux', 'darwin', 'win32'] as const)(
  'on %s the keystore gives back the key, which never stands in an argument',
  async (platform) => {
    const { run, calls } = fakeTools();
    const keystore = systemKeystore(platform, run);
    const entry = await keystore.write(KEY);
    expect(await keystore.read(entry)).toBe(KEY);
    expect(await keystore.read('vima-aba-of-another-machine')).toBeNull();
    // The key could also reach an argument in encoded form, so its base64 text is searched for as
    // well.
    const encoded = Buffer.from(KEY).toString('base64');
    expect(calls.filter((call) => call.includes(KEY) || call.includes(encoded))).toEqual([]);
  },
);

describe('the secret service', () => {
  // `search` gets an answer of its own, all other actions get `lookup`. That allows a lookup that
  // fails while the search still finds the entry.
  const read = (lookup: ToolResult, search = found('')) =>
    systemKeystore('linux', async (_command, [action]) => (action === 'search' ? search : lookup)).read('x');

  test('holds an entry that its user has refused to unlock, which looks like a missing one', async () => {
    await expect(read(failed(1), found('[/1]\nlabel = Vima ABA'))).rejects.toThrow('locked');
    await expect(read(failed(1, 'Cannot get secret of a locked object'))).rejects.toThrow('out of reach');
    // The same exit code 1, but the search is empty too: only then is the entry really missing,
    // and null is right.
    expect(await read(failed(1))).toBeNull();
  });

  test.each([
    'secret-tool: Failed to execute child process ?dbus-launch? (No such file or directory)',
    'secret-tool: Cannot autolaunch D-Bus without X11 $DISPLAY',
    'secret-tool: Could not connect: No such file or directory',
    'secret-tool: The name org.freedesktop.secrets was not provided by any .service files',
  ])('is missing where its tool says "%s"', async (errors) => {
    // The class matters more than the text: `SealingKey` lets a file hold the key only after a
    // `NoKeystoreError`, and passes on any other failure.
    await expect(read(failed(1, errors))).rejects.toThrow(NoKeystoreError);
  });
});

test('a tool that the machine lacks is named', async () => {
  // Keeps arguments and input but swaps the command for one that doesn't exist, so the failure
  // comes from the system itself.
  const withoutTools: RunTool = (_command, args, input) => runTool('vima-no-such-tool', args, input);
  const reading = systemKeystore('linux', withoutTools).read('x');
  await expect(reading).rejects.toThrow(NoKeystoreError);
  await expect(reading).rejects.toThrow('apt-get install libsecret-tools');
});

test('a tool gets its input and gives its answer', async () => {
  // Needs a `cat` on the machine. It echoes its input, which shows that the input is passed on and
  // closed.
  expect(await runTool('cat', [], KEY)).toEqual(found(KEY));
});
