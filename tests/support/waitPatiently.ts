// Tests wait for what appears: on a busy machine a second, as the libraries have it, is not enough for a screen on a
// real database or an answer of the practice server.
import { vi } from 'vitest';

const PATIENCE_MS = 30_000;

const patiently = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patiently(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patiently(options));

if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: PATIENCE_MS });
}
