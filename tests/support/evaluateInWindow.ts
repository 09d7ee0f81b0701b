// Runs an expression in the application's window without the test driver, which pretends to every page
// that it has the focus.

import { WebSocket } from 'ws';

export async function evaluateInWindow(debugPort: string, expression: string): Promise<unknown> {
  const targets = (await (await fetch(`http://127.0.0.1:${debugPort}/json`)).json()) as {
    url: string;
    webSocketDebuggerUrl: string;
  }[];
  const target = targets.find(({ url }) => url.endsWith('/index.html'));
  if (!target) throw new Error('The window shows no page of the application');
  const socket = new WebSocket(target.webSocketDebuggerUrl);
  await new Promise((settle, reject) => socket.once('open', settle).once('error', reject));
  const answer = new Promise<string>((settle) => socket.once('message', (data) => settle(String(data))));
  const params = { expression, userGesture: true, returnByValue: true };
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
  const { result } = JSON.parse(await answer);
  socket.close();
  return result.result.value;
}
