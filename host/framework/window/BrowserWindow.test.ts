/*
 * Checks how a window and its page come together when the engine is slow or the window is already
 * gone. No engine runs: spies stand in for its calls, and each test plays the engine by handing a
 * fake page to the owner and raising events on it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { engine, session } from '../desktop';
import type { PageSession } from '../engine/BrowserEngine';
import { BrowserWindow } from './BrowserWindow';

session.defaultSession.protocol.handle('hanging', () => new Response(''));

/** A window that has been asked for, and the page that the engine makes for it, which answers nothing yet. */
function startWindow() {
  const openWindow = vi.spyOn(engine, 'openWindow').mockReturnValue(true);
  const send = vi.spyOn(engine, 'send').mockResolvedValue({});
  onTestFinished(() => void vi.restoreAllMocks());
  const window = new BrowserWindow({ webPreferences: { javascript: false } });
  // Runs synchronously as far as engine.openWindow, so the spy already holds the start address by
  // which onPage matches page to window.
  window.loadURL('hanging://question/').catch(() => {});
  let raise: (method: string, params: object) => void = () => {};
  const page = {
    targetId: 'page',
    url: openWindow.mock.lastCall?.[0] ?? '',
    openerId: undefined,
    send: vi.fn<PageSession['send']>(() => new Promise(() => {})),
    onEvent(listener: typeof raise) {
      raise = listener;
    },
    resume() {},
  };
  // The wrapper looks up the listener at call time, since onEvent replaces it only later.
  return { window, page, send, raise: (method: string, params: object) => raise(method, params) };
}

test("a window's first page is refused by nobody, also when the engine asks for it before the window is prepared", async () => {
  const { window, page, raise } = startWindow();
  window.webContents.on('will-navigate', (event) => event.preventDefault());
  engine.owner?.onPage(page);
  raise('Fetch.requestPaused', {
    requestId: 'interception-job-1.1',
    request: { url: 'http://question.hanging.localhost/', method: 'GET', headers: {} },
    resourceType: 'Document',
    frameId: 'page',
  });
  // The pattern accepts any verdict on the request; the next check tells which one came.
  await vi.waitFor(() =>
    expect(page.send).toHaveBeenCalledWith(expect.stringMatching(/Request$/), expect.anything()),
  );
  expect(page.send).toHaveBeenLastCalledWith('Fetch.continueRequest', expect.anything());
});

test('a window that was closed before the engine had opened it does not stay open', () => {
  const { window, page, send } = startWindow();
  window.destroy();
  // The start id outlives destroy, so onPage finds the destroyed window and closes the page
  // instead of adopting it.
  engine.owner?.onPage(page);
  expect(send).toHaveBeenCalledWith('Target.closeTarget', { targetId: 'page' });
});
