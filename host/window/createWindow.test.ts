/*
 * Checks how the start environment turns into a window's settings and its page address. Each case
 * resolves an environment from the packaged flag and a few variables, then compares the result. No
 * window is opened, because windowOptions and resolveHostEnvironment return plain data.
 */
import { expect, test } from 'vitest';
import { resolveHostEnvironment } from '../hostEnvironment';
import { windowOptions } from './createWindow';

test('the window is sandboxed, isolated and reaches the host through the bridge script alone', () => {
  const packaged = windowOptions(resolveHostEnvironment(true, { VIMA_LOG_LEVEL: 'info' }), true);
  // toEqual compares the whole object, so a preference added or loosened in windowOptions fails
  // here until this list is changed too. The log level arrives as the window's single extra
  // argument.
  expect(packaged.webPreferences).toEqual({
    preload: expect.stringMatching(/bridgeScript\.js$/),
    contextIsolation: true,
    nodeIntegration: false,
    sandbox: true,
    webSecurity: true,
    devTools: false,
    additionalArguments: ['--brevan-log-level=info'],
  });
});

test.each([
  [
    'an installed build',
    true,
    { VIMA_DEV_URL: 'http://localhost:9' },
    'app://bundle/index.html',
    'app://bundle',
  ],
  ['a preview', false, { VIMA_PREVIEW: '1' }, 'app://bundle/index.html', 'app://bundle'],
  ['development', false, { WEB_DEV_PORT: '' }, 'http://localhost:8080', 'http://localhost:8080'],
  ['another port', false, { WEB_DEV_PORT: '9000' }, 'http://localhost:9000', 'http://localhost:9000'],
  [
    'another address',
    false,
    { VIMA_DEV_URL: 'https://dev.example/x' },
    'https://dev.example/x',
    'https://dev.example',
  ],
])('%s loads its own page', (_name, isPackaged, env, pageUrl, ownOrigin) => {
  const environment = resolveHostEnvironment(isPackaged, { ...env, VIMA_LOG_LEVEL: '' });
  expect(environment).toMatchObject({ pageUrl, OWN_ORIGIN: ownOrigin, windowArguments: [] });
});
