// The engine asks a page before it closes its window, and a page that hangs never answers: the close button does nothing.
// So after a while a small window asks the user in its place.

import type { BrowserWindow, BrowserWindowConstructor, Protocol } from '../framework/types';

const SCHEME = 'hanging';
const QUESTION_URL = `${SCHEME}://question/`;
const QUESTION = `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>Vima ABA 3.0</title>
  <style>
    :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif; }
    body { margin: 1.5em; }
    h1 { font-size: 1.2em; margin: 0; }
    a { display: inline-block; margin-right: 1em; padding: 0.4em 1em; border: 1px solid; border-radius: 0.5em;
      color: inherit; text-decoration: none; }
  </style>
  <h1>Vima isn't answering</h1>
  <p>It may be busy, and go on by itself. If you close it, what you entered in the last moments may be lost.</p>
  <p><a href="wait">Wait</a><a href="close">Close Vima</a></p>
</html>`;

export function installQuestionPage(protocol: Pick<Protocol, 'handle'>): void {
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  protocol.handle(SCHEME, () => new Response(QUESTION, { headers }));
}

/** The question goes away by itself when the page answers again. Who waits is asked again while it goes on hanging. */
export function offerToCloseWhileHanging(
  window: BrowserWindow,
  { BrowserWindow }: { BrowserWindow: BrowserWindowConstructor },
): void {
  let question: BrowserWindow | null = null;
  const withdraw = () => {
    if (question && !question.isDestroyed()) question.destroy();
    question = null;
  };
  window.webContents.on('unresponsive', () => {
    withdraw();
    question = new BrowserWindow({ width: 460, height: 260 });
    question.webContents.on('will-navigate', (event, url) => {
      event.preventDefault();
      withdraw();
      if (url === `${QUESTION_URL}close`) window.close();
    });
    question.loadURL(QUESTION_URL).catch((error) => console.error('[hanging]', error.message));
  });
  window.webContents.on('responsive', withdraw);
  window.on('closed', withdraw);
}
