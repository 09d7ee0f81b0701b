// Runs an expression in the application's window without the test driver, which listens to all that a page
// exchanges and pretends to it that it has the focus.

import { WebSocket } from 'ws';

const LOAD_TIMEOUT_MS = 60_000;
const POLL_MS = 25;

interface Target {
  url: string;
  webSocketDebuggerUrl: string;
}

/** Waits for the page, by default the application's, and for a promise that the expression gives. */
export async function evaluateInWindow(
  debugPort: string,
  expression: string,
  isPage = (url: string) => url.endsWith('/index.html'),
): Promise<unknown> {
  const target = await findPage(debugPort, isPage);
  const socket = new WebSocket(target.webSocketDebuggerUrl);
  await new Promise((settle, reject) => socket.once('open', settle).once('error', reject));
  const answer = new Promise<string>((settle) => socket.once('message', (data) => settle(String(data))));
  const params = { expression, userGesture: true, awaitPromise: true, returnByValue: true };
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
  const { result, error } = JSON.parse(await answer);
  socket.close();
  // The page was still on its way to its first document.
  if (error) return evaluateInWindow(debugPort, expression, isPage);
  if (result.exceptionDetails) throw new Error(result.exceptionDetails.exception.description);
  return result.result.value;
}

async function findPage(debugPort: string, isPage: (url: string) => boolean): Promise<Target> {
  for (const start = Date.now(); Date.now() - start < LOAD_TIMEOUT_MS; ) {
    const targets = (await (await fetch(`http://127.0.0.1:${debugPort}/json`)).json()) as Target[];
    const page = targets.find(({ url }) => isPage(url));
    if (page) return page;
    await new Promise((settle) => setTimeout(settle, POLL_MS));
  }
  throw new Error('The window does not show the page');
}
