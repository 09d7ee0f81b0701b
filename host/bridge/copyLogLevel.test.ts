/*
 * Feeds argument lists and environments to copyLogLevel with a stubbed setItem: an empty argument
 * falls back to the variable, and no level means no write.
 */
import { expect, test, vi } from 'vitest';
import { copyLogLevel } from './copyLogLevel';

test.each([
  [['--other', '--brevan-log-level=info'], {}, 'info'],
  [['--brevan-log-level=info=x'], {}, 'info'],
  [['--brevan-log-level='], { VIMA_LOG_LEVEL: 'debug' }, 'debug'],
  [[], {}, null],
])('%j with %j writes %s', (argv, env, level) => {
  const setItem = vi.fn();
  copyLogLevel({ argv, env }, { setItem });
  expect(setItem.mock.calls).toEqual(level ? [['brevan.logLevel', level]] : []);
});
