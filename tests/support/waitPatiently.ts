// Tests wait for what appears: on a busy machine a second, as the libraries have it, is not enough for a screen on a
// real database or an answer of the practice server.
import { vi } from 'vitest';

const PATIENCE_MS = 60_000;

const patiently = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === 'number' ? options : { timeout: PATIENCE_MS, ...options };

const { waitFor, waitUntil } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patiently(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patiently(options));

if (typeof document !== 'undefined') {
  const { configure, getConfig } = await import('@testing-library/react');
  const { asyncWrapper } = getConfig();
  const { setImmediate: soon } = globalThis;
  configure({
    asyncUtilTimeout: PATIENCE_MS,
    // A control takes presses only after the effects of the render that showed it, or that enabled it.
    asyncWrapper: (wait) =>
      asyncWrapper(async () => {
        const found = await wait();
        await new Promise((resolve) => soon(resolve));
        return found;
      }),
  });
}
