// Writes the path of every window that the page opens, above all the sign-in popup, whose failures are
// otherwise invisible. The sign-in address carries a one-time code: queries are never written.

import type { BrowserWindow } from '../framework/types';

export function probePopup(
  popup: BrowserWindow,
  openedUrl: string,
  log: (line: string) => void = console.log,
): void {
  const write = (text: string) => log(`[login-probe:main] popup ${text}`);
  const { webContents } = popup;
  write(`opened → ${targetOf(openedUrl)}`);
  webContents.on('did-navigate', (_event, url, status) => write(`navigated ${targetOf(url)} http=${status}`));
  webContents.on('did-fail-load', (_event, code, description, url) =>
    write(`load failed ${targetOf(url)} code=${code} ${description}`),
  );
  popup.on('closed', () => write('closed'));
}

/** Origin and path; scheme and path where the origin is opaque. */
function targetOf(url: string): string {
  if (!URL.canParse(url)) return '<unparsable>';
  const { origin, protocol, pathname } = new URL(url);
  return (origin === 'null' ? protocol : origin) + pathname;
}
