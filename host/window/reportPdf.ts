// Renders a report's HTML to PDF in a hidden window of its own. The document carries learner data and
// untrusted markup: it is handed out once over a private scheme, never reaches the disk, runs no script,
// and every other request of its page is refused.

import { randomUUID } from 'node:crypto';
import { CALLS } from '../channels';
import type { BrowserWindow, BrowserWindowConstructor, IpcMain, Session, Sessions } from '../framework/types';

const SCHEME = 'brevan-report';
const PARTITION = 'report-pdf';
/** The token in the address is looked up in lower case: a change of case still finds the document. */
const TOKEN_URL = new RegExp(`^${SCHEME}://([0-9a-f-]{36})/?$`, 'i');

/** In characters; far above any real report, so that a bad caller cannot pin memory. */
const MAX_HTML_LENGTH = 20 * 1024 * 1024;
/** Longer than the page's own limit for an export, so that the user sees that one. */
const RENDER_TIMEOUT_MS = 90_000;

export interface ReportPdfFramework {
  BrowserWindow: BrowserWindowConstructor;
  session: Pick<Sessions, 'fromPartition'>;
}

const pendingDocuments = new Map<string, string>();
const reportWindows = new WeakSet<BrowserWindow>();
const preparedSessions = new WeakSet<Session>();

export function installReportPdfBridge(
  options: ReportPdfFramework & { ipcMain: Pick<IpcMain, 'handle'> },
): void {
  options.ipcMain.handle(CALLS.reportPdfFromHtml, (_event, html: unknown) =>
    renderPdfFromHtml(html, options),
  );
}

export function isReportWindow(window: BrowserWindow): boolean {
  return reportWindows.has(window);
}

export async function renderPdfFromHtml(
  html: unknown,
  framework: ReportPdfFramework,
  timeoutMs = RENDER_TIMEOUT_MS,
): Promise<Uint8Array> {
  if (typeof html !== 'string' || html === '' || html.length > MAX_HTML_LENGTH) {
    throw new Error('reportPdf: html must be a non-empty string within the size limit');
  }
  reportSession(framework);
  const token = randomUUID();
  let window: BrowserWindow | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  pendingDocuments.set(token, html);
  try {
    const reportWindow = createReportWindow(framework);
    window = reportWindow;
    const render = async () => {
      await reportWindow.loadURL(`${SCHEME}://${token}/`);
      return reportWindow.webContents.printToPDF({ pageSize: 'Letter', printBackground: true });
    };
    const timeout = new Promise<never>((_resolve, reject) => {
      timer = setTimeout(() => reject(new Error('reportPdf: render timed out')), timeoutMs);
    });
    return await Promise.race([render(), timeout]);
  } finally {
    clearTimeout(timer);
    pendingDocuments.delete(token);
    if (window && !window.isDestroyed()) window.destroy();
  }
}

function createReportWindow({ BrowserWindow }: ReportPdfFramework): BrowserWindow {
  const window = new BrowserWindow({
    show: false,
    webPreferences: {
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      javascript: false,
      partition: PARTITION,
    },
  });
  reportWindows.add(window);
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }));
  window.webContents.on('will-frame-navigate', (event) => event.preventDefault());
  return window;
}

/** Installs the partition's two handlers, once. */
function reportSession({ session }: ReportPdfFramework): void {
  const partition = session.fromPartition(PARTITION);
  if (preparedSessions.has(partition)) return;
  preparedSessions.add(partition);
  partition.protocol.handle(SCHEME, (request) => {
    const html = takeDocument(request.url);
    if (html === undefined) return new Response(null, { status: 404 });
    return new Response(html, { status: 200, headers: { 'content-type': 'text/html; charset=utf-8' } });
  });
  partition.webRequest.onBeforeRequest({ urls: ['<all_urls>'] }, (details, callback) => {
    callback({ cancel: details.resourceType !== 'mainFrame' || !TOKEN_URL.test(details.url) });
  });
}

function takeDocument(url: string): string | undefined {
  const token = TOKEN_URL.exec(url)?.[1]?.toLowerCase();
  if (!token) return undefined;
  const html = pendingDocuments.get(token);
  pendingDocuments.delete(token);
  return html;
}
