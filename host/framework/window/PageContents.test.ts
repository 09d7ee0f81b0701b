/*
 * Drives a PageContents through a made-up page session, so no engine is needed. `openPage`
 * attaches it and returns the levers of the tests: `showDocument` replaces the document, `post`
 * speaks as the page's script, and `received` lists what was sent to the page. A test can also
 * hold back the replies through `hang.whileIt`. The tests on hidden and hanging pages run on fake
 * time and depend on the delays set in PageContents.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { originServer, session } from '../desktop';
import type { PageSession } from '../engine/BrowserEngine';
import { ipcMain } from '../ipcMain';
import { PageContents } from './PageContents';
import { PAGE_WORLD, type PageMessage } from './pageMessages';

/** A page whose documents come and go as the test says. */
async function openPage(prepare: (contents: PageContents) => void = () => {}) {
  // `preload` has to be set: without it, PageContents drops `invoke` messages and does not watch
  // for a hang.
  const contents = new PageContents(
    session.defaultSession,
    { preload: 'bridge', javascript: false },
    originServer,
  );
  prepare(contents);
  let raise: (method: string, params: object) => void = () => {};
  const received: string[] = [];
  // Wrapped in an object so that a test can put in another promise after `openPage` has returned;
  // `send` reads it anew at each command.
  const hang = { whileIt: Promise.resolve() };
  const page: PageSession = {
    targetId: 'page',
    url: '',
    openerId: undefined,
    async send(method, params) {
      await hang.whileIt;
      const { expression } = (params ?? {}) as { expression?: string };
      received.push(expression ?? method);
      return {};
    },
    onEvent(listener) {
      raise = listener;
    },
    resume() {},
  };
  await contents.attach(page);
  return {
    received,
    hang,
    showDocument(id: number) {
      raise('Runtime.executionContextsCleared', {});
      // PageChannel accepts a context as its own if the name is PAGE_WORLD and the frame is the
      // session's `targetId`, here 'page'.
      const context = { id, uniqueId: `document-${id}`, name: PAGE_WORLD, auxData: { frameId: 'page' } };
      raise('Runtime.executionContextCreated', { context });
    },
    post: (executionContextId: number, message: PageMessage) =>
      raise('Runtime.bindingCalled', { executionContextId, payload: JSON.stringify(message) }),
  };
}

test('what is sent before the page is there reaches its first document', async () => {
  const { received, showDocument } = await openPage((contents) => contents.send('news', 'first'));
  showDocument(1);
  await vi.waitFor(() => expect(received.join()).toContain('first'));
});

test('an answer that comes after its document has gone reaches no later one', async () => {
  const { received, showDocument, post } = await openPage();
  const answers: ((value: string) => void)[] = [];
  ipcMain.handle('slow', () => new Promise((resolve) => answers.push(resolve)));
  // Both documents use id 1 for their call, so the id alone could not tell the two answers apart.
  const call: PageMessage = { type: 'invoke', id: 1, channel: 'slow', value: '=[]', blocks: [] };
  showDocument(1);
  post(1, call);
  showDocument(2);
  post(2, call);
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[0]?.('of the first document');
  answers[1]?.('of the second document');
  await vi.waitFor(() => expect(received.join()).toContain('of the second document'));
  expect(received.join()).not.toContain('of the first document');
});

test('a page that stays hidden hears of it once more after two minutes, and is drawn as it looks then', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { received, showDocument, post } = await openPage();
  showDocument(1);
  const newsAfter = async (milliseconds: number, visible: boolean) => {
    received.length = 0;
    post(1, { type: 'visibility', visible });
    await vi.advanceTimersByTimeAsync(milliseconds);
    return received.flatMap((text) => /wasCovered|captureScreenshot/.exec(text) ?? []);
  };
  expect(await newsAfter(119_000, false)).toEqual([]);
  expect(await newsAfter(60_000, true)).toEqual([]);
  // The notice comes at 121 s and the picture a second later, so 121.5 s shows the first without
  // the second.
  expect(await newsAfter(121_500, false)).toEqual(['wasCovered']);
  // As it hears of it, it says once more that it is hidden.
  expect(await newsAfter(300_000, false)).toEqual(['captureScreenshot']);
});

test('a page that hangs is reported, and so is its recovery', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const reports: string[] = [];
  const { hang } = await openPage((contents) => {
    for (const name of ['unresponsive', 'responsive'] as const) contents.on(name, () => reports.push(name));
  });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(reports).toEqual([]);
  let goOn = () => {};
  hang.whileIt = new Promise((resolve) => (goOn = resolve));
  await vi.advanceTimersByTimeAsync(9000);
  expect(reports).toEqual([]);
  await vi.advanceTimersByTimeAsync(70_000);
  // The question at 62 s stays open. The fifth miss falls at 72 s and the thirty-fifth at 132 s,
  // which makes two reports by 139 s.
  expect(reports).toEqual(['unresponsive', 'unresponsive']);
  goOn();
  await vi.advanceTimersByTimeAsync(0);
  expect(reports).toEqual(['unresponsive', 'unresponsive', 'responsive']);
});
