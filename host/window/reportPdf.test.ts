/*
 * Runs the real renderer against a fake framework that keeps hold of what the renderer installs.
 * The partition captures the scheme handler and the request filter, and the fake window loads its
 * address through that same handler, so a document takes the full path from token to print. The
 * tests then call the captured functions directly to see what a second request or a foreign
 * address would get.
 */
import { EventEmitter } from 'node:events';
import { beforeEach, expect, it } from 'vitest';
import type { BrowserWindow, BrowserWindowOptions, Session, WebRequestDetails } from '../framework/types';
import { isReportWindow, type ReportPdfFramework, renderPdfFromHtml } from './reportPdf';

type Handler = (request: Request) => Response | Promise<Response>;

let windows: (BrowserWindow & { options: BrowserWindowOptions; url: string })[];
let answer: Handler;
let isCancelled: (details: Partial<WebRequestDetails>) => boolean;
let print: (html: string) => Promise<Uint8Array>;

/** One partition for the whole run, as the framework gives it. */
const partition = {
  protocol: {
    // Called on the first render only, since the renderer prepares a partition once. The captured
    // handler therefore has to outlive a single test, and beforeEach leaves it alone.
    handle(_scheme: string, handler: Handler) {
      answer = handler;
    },
  },
  webRequest: {
    onBeforeRequest(
      _filter: unknown,
      listener: (details: unknown, callback: (r: { cancel: boolean }) => void) => void,
    ) {
      // Turns the listener's callback into a return value. This works because the listener answers
      // before it returns; a later answer would be read as "not cancelled".
      isCancelled = (details) => {
        let cancelled = false;
        listener(details, ({ cancel }) => {
          cancelled = cancel;
        });
        return cancelled;
      };
    },
  },
} as unknown as Session;

class FakeBrowserWindow extends EventEmitter {
  url = '';
  #destroyed = false;
  #html = '';
  readonly webContents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler() {},
    printToPDF: () => print(this.#html),
  });
  constructor(readonly options: BrowserWindowOptions) {
    super();
    // Recorded on construction, so windows of failed renders can be examined too.
    windows.push(this as never);
  }
  async loadURL(url: string) {
    this.url = url;
    // Reading the document here uses up its token, as a real load would.
    this.#html = await (await answer(new Request(url))).text();
  }
  isDestroyed = () => this.#destroyed;
  destroy() {
    this.#destroyed = true;
  }
}
const framework = {
  BrowserWindow: FakeBrowserWindow,
  session: { fromPartition: () => partition },
} as unknown as ReportPdfFramework;

beforeEach(() => {
  windows = [];
  // The output repeats the loaded HTML, which shows whether two renders at once got each other's
  // document.
  print = async (html) => new TextEncoder().encode(`%PDF ${html}`);
});

it('prints each document once, from a window that can do nothing else', async () => {
  const pdfs = await Promise.all(
    ['<p>one</p>', '<p>two</p>'].map((html) => renderPdfFromHtml(html, framework)),
  );
  expect(pdfs.map((pdf) => new TextDecoder().decode(pdf))).toEqual(['%PDF <p>one</p>', '%PDF <p>two</p>']);
  for (const window of windows) {
    expect(isReportWindow(window)).toBe(true);
    expect(window.isDestroyed()).toBe(true);
    expect(window.options).toEqual({
      show: false,
      webPreferences: {
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        javascript: false,
        partition: 'report-pdf',
      },
    });
    // The load has already taken the document, so the same address now finds nothing.
    expect((await answer(new Request(window.url))).status).toBe(404);
  }
});

it('lets the one load of the page through and nothing else', async () => {
  let seen = '';
  print = async () => {
    // The address holds a random token and is known only once the window has loaded it.
    seen = windows[0]?.url ?? '';
    return new Uint8Array();
  };
  await renderPdfFromHtml('<p></p>', framework);
  expect(isCancelled({ resourceType: 'mainFrame', url: seen })).toBe(false);
  // Capitals and a missing final slash still match the address pattern, while one extra character,
  // as in the last address below, does not.
  expect(isCancelled({ resourceType: 'mainFrame', url: seen.toUpperCase().replace(/\/$/, '') })).toBe(false);
  expect(isCancelled({ resourceType: 'subFrame', url: seen })).toBe(true);
  for (const url of ['https://tracker.example/a.png', 'file:///etc/passwd', `${seen}x`]) {
    expect(isCancelled({ resourceType: 'mainFrame', url })).toBe(true);
  }
});

it('refuses what is no document', async () => {
  // The limit is 20,971,520 characters; the last value is one longer.
  for (const html of ['', 5, 'x'.repeat(20 * 1024 * 1024 + 1)]) {
    await expect(renderPdfFromHtml(html, framework)).rejects.toThrow(
      'reportPdf: html must be a non-empty string within the size limit',
    );
  }
  // The refusal comes before any window is created.
  expect(windows).toEqual([]);
});

it('closes its window when the print fails or takes too long', async () => {
  print = () => Promise.reject(new Error('printer on fire'));
  await expect(renderPdfFromHtml('<p></p>', framework)).rejects.toThrow('printer on fire');
  // This print never settles, so only the 5 ms limit can end the render.
  print = () => new Promise(() => {});
  await expect(renderPdfFromHtml('<p></p>', framework, 5)).rejects.toThrow('reportPdf: render timed out');
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, true]);
});
