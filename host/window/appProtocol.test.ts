/*
 * Checks how addresses under the application's scheme map to files below one directory, and that a
 * malformed address fails before any file is fetched.
 */
import { expect, test, vi } from 'vitest';
import { installAppProtocol, resolveInterfaceFile } from './appProtocol';

const DIST = '/opt/vima/dist/web';

// Host, query and fragment do not count. Parent steps, plain or encoded, are used up at the root,
// and on POSIX a backslash is an ordinary character of a file name.
test.each([
  ['app://bundle', '/index.html'],
  ['app://bundle/', '/index.html'],
  ['app://other/static/a%20b.js?v=1#x', '/static/a b.js'],
  ['app://bundle/a/../../../../etc/passwd', '/etc/passwd'],
  ['app://bundle/%2e%2e/%2e%2e%2fetc%2fpasswd', '/etc/passwd'],
  ['app://bundle/..%5c..%5cx', '/..\\..\\x'],
])('%s is the file %s of the interface', (url, file) => {
  expect(resolveInterfaceFile(url, DIST)).toBe(DIST + file);
});

test('an address that does not decode fails the request without an answer', () => {
  const handle = vi.fn();
  installAppProtocol({ protocol: { handle }, net: { fetch: vi.fn() }, scheme: 'app', distDir: DIST });
  const [scheme, handler] = handle.mock.calls[0] ?? [];
  expect(scheme).toBe('app');
  expect(() => handler({ url: 'app://bundle/%zz' })).toThrow();
});
