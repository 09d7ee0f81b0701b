// The window itself: the bridge objects are there before the page, a second launch gives way to the
// first, and a closing window waits until the page has saved.

import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import type { HostBridges } from '../../host/contract';
import { launchDesktopApp, type RunningHost, startHost } from '../support/window/desktopApp';
import { evaluateInWindow } from '../support/window/evaluateInWindow';
import type { Place } from '../support/window/hand';

/**
 * Tests a real window, either through a driver's page or, where only the host is started, by
 * evaluating expressions through its debugging port. Results are read where the user or the system
 * would find them: in the page, the exit code, the host's output, the files of the data directory,
 * or a second run on the same directory. A shared variable holds the latest host, which the hook
 * after each test closes; a test that launches twice has to move it on.
 */
const BRIDGES = [
  '__electronSecure',
  '__brevanApiChoice',
  '__electronTouchID',
  '__tlsProbe',
  '__reportPdf',
  '__apiHosts',
  '__screenCapture',
  '__deviceLock',
  '__desktopUpdate',
  '__desktopProcessGone',
  '__desktopDb',
  '__supportDbUpload',
  '__appLifecycle',
];

const POLL = { interval: 100 };

/** From the pointer down to the middle of a menu's item. */
const FIRST_ITEM_PX = 18;
/**
 * Depends on the items above it, so an item added to the menu or taken from it moves this
 * distance.
 */
const PASTE_PX = 126;

let running: RunningHost | undefined;

afterEach(() => running?.close());

test('the page finds the bridge objects before its first script', async () => {
  const app = await launchDesktopApp({ env: { VIMA_LOG_LEVEL: 'info' } });
  running = app;
  const { page } = app;
  // Runs in the place of the page's own first script at the next load.
  await page.addInitScript(() => {
    // Copies the names and the level at this moment. Read later, the global object would also show
    // bridges that came too late.
    Object.assign(globalThis, {
      seenAtStart: Object.keys(globalThis).filter((name) => /^__[a-z]/.test(name)),
      levelAtStart: localStorage.getItem('brevan.logLevel'),
    });
  });
  await page.reload();
  // Further names with two underscores may be there, and the order doesn't matter; a missing one
  // fails the test.
  expect(await page.evaluate('seenAtStart')).toEqual(expect.arrayContaining(BRIDGES));
  expect(await page.evaluate('levelAtStart')).toBe('info');
});

test('a right-click corrects a misspelled word, and takes it back', async () => {
  const { page, ...app } = await launchDesktopApp();
  running = app;
  await page.evaluate(() => {
    const note = document.createElement('textarea');
    // Pinned to the corner and above everything else, so that the fixed points below hit the word
    // at its start and the empty space under it.
    note.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 400px; height: 200px; z-index: 1';
    note.value = 'recieved';
    document.body.append(note);
  });
  const note = page.locator('textarea');
  // This point lies on the word, where the first item is the correction.
  await pickFromMenu(page, { x: 15, y: 10 }, FIRST_ITEM_PX);
  await expect.poll(() => note.inputValue()).toBe('received');
  // Away from the word no correction is offered, and the first item takes back the last change.
  await pickFromMenu(page, { x: 200, y: 150 }, FIRST_ITEM_PX);
  await expect.poll(() => note.inputValue()).toBe('recieved');
});

test('a right-click also pastes into an e-mail field', async () => {
  const { page, ...app } = await launchDesktopApp();
  running = app;
  await page.evaluate(() => {
    const field = document.createElement('input');
    field.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 400px; height: 40px; z-index: 1';
    field.value = 'ada@example.com';
    document.body.append(field);
    field.select();
  });
  // The sign-in form may have inputs too; the one just appended to the body comes after them.
  const field = page.locator('input').last();
  await page.keyboard.press('Control+c');
  // The address is copied while this is still a text field. It is emptied before the paste, so the
  // value expected below can only come from the clipboard. Unlike a text field, an e-mail field
  // tells scripts nothing about its selection.
  await field.evaluate((input) => Object.assign(input, { value: '', type: 'email' }));
  await pickFromMenu(page, { x: 15, y: 10 }, PASTE_PX);
  await expect.poll(() => field.inputValue()).toBe('ada@example.com');
});

test('a second launch brings the first window forward and ends with 0', async () => {
  const host = await startHost();
  running = host;
  const hasFocus = (expected: boolean) =>
    expect.poll(() => evaluateInWindow(host.debugPort, 'document.hasFocus()'), POLL).toBe(expected);
  // Without waiting for the focus first, its loss and return below would prove nothing.
  await hasFocus(true);
  // A window of its own takes the focus.
  await evaluateInWindow(host.debugPort, "void window.open('about:blank', 'other', 'width=400,height=300')");
  await hasFocus(false);

  // The second process has to end by itself, while the first keeps running and gets its focus
  // back.
  expect(await host.launchAgain()).toBe(0);
  await hasFocus(true);
});

test.each([
  ['', '{}'],
  // As on a busy computer.
  [', though its outer size comes late', '{ outerWidth: { value: 0 }, outerHeight: { value: 0 } }'],
])('a popup is as large as its page asked, and lies on the display%s', async (_case, properties) => {
  const host = await startHost();
  running = host;
  const popup = "window.open('about:blank', 'sign-in', 'left=500,top=100,width=400,height=2000')";
  // Changes the popup right after it is opened, in the same script, so that an outer size of 0 is
  // in place from the start. The void keeps the window object from being the result, which
  // couldn't be sent back.
  await evaluateInWindow(host.debugPort, `void Object.defineProperties(${popup}, ${properties})`);
  const read = () =>
    evaluateInWindow(
      host.debugPort,
      '[innerWidth, screenX, screenY, outerHeight <= screen.availHeight]',
      (url) => url === 'about:blank',
    );
  // Left 500 and width 400 are kept, which takes a display at least 900 wide. A height of 2000
  // from top 100 doesn't fit, so the popup moves up to 0 and its outer height is cut to what the
  // display has.
  await expect.poll(read, POLL).toEqual([400, 500, 0, true]);
});

test('the application outlives the terminal that it writes to', async () => {
  const host = await startHost();
  running = host;
  const openPopup = () => evaluateInWindow(host.debugPort, "void window.open('about:blank', 'other')");
  await openPopup();
  await host.waitFor('line of the popup', () => host.output().includes('popup opened'));
  // From here on nobody reads the pipe, and each further line that the host writes to it fails.
  host.process.stdout?.destroy();
  // An empty address with the name of an open window returns that window without loading anything,
  // which gives the script a hold on the popup again. Closing and opening it makes the host write
  // more lines.
  await evaluateInWindow(host.debugPort, "void window.open('', 'other').close()");
  await openPopup();
  await openPopup();
  expect(await evaluateInWindow(host.debugPort, '1 + 1')).toBe(2);
  // The code stays null for as long as the process runs.
  expect(host.process.exitCode).toBeNull();
});

test('one key fills the display with the window and gives it back, another closes the window', async () => {
  const app = await launchDesktopApp();
  running = app;
  const session = await app.page.context().newCDPSession(app.page);
  // A display without a window manager leaves the size as it is.
  const windowState = async () => (await session.send('Browser.getWindowForTarget')).bounds.windowState;
  // The same key goes both ways: the first press fills the display, the second gives back the
  // normal size.
  for (const expected of ['fullscreen', 'normal']) {
    await app.page.keyboard.press('F11');
    await expect.poll(windowState, POLL).toBe(expected);
  }
  const ended = once(app.process, 'exit');
  // The window may be gone before the key is let go.
  app.page.keyboard.press('Control+w').catch(() => {});
  // Code 0 and no signal: the application ended by itself and wasn't killed.
  expect(await ended).toEqual([0, null]);
});

test('a closing window waits for the page to save', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  onTestFinished(() => rmSync(userDataDir, { recursive: true, force: true }));
  const first = await launchDesktopApp({ userDataDir });
  running = first;
  await first.page.evaluate(() => {
    const { __appLifecycle } = globalThis as unknown as HostBridges;
    // The delay makes the difference visible: a window that didn't wait for the promise would be
    // gone before the entry is written.
    __appLifecycle.onFlushBeforeQuit(async () => {
      await new Promise((done) => setTimeout(done, 400));
      localStorage.setItem('savedLast', 'yes');
    });
  });
  // What the window's own close button does.
  const session = await first.page.context().newCDPSession(first.page);
  // The page goes away with the command, so an answer may never come, and a rejection is no
  // failure.
  session.send('Page.close').catch(() => {});
  const [code] = await once(first.process, 'exit');
  expect(code).toBe(0);
  expect(first.output()).toContain('[quit-flush] flushed');

  const second = await launchDesktopApp({ userDataDir });
  running = second;
  // Only a new run proves that the entry reached the disk and not just the memory of the first
  // engine.
  expect(await second.page.evaluate(() => localStorage.getItem('savedLast'))).toBe('yes');
});

test('a window whose page hangs asks whether to close it', async () => {
  const host = await startHost();
  running = host;
  // The timer lets this call return before the endless loop starts; a loop run directly would
  // block the answer too.
  await evaluateInWindow(host.debugPort, 'void setTimeout(() => { for (;;); })');
  const isQuestion = (url: string) => /\/\/question\.[^/]+\/$/.test(url);
  // Waits until the question has loaded, as its link may not exist before. The click is put into a
  // timer so that the answer gets back before the window closes.
  await evaluateInWindow(
    host.debugPort,
    `new Promise((loaded) => (document.readyState === 'complete' ? loaded() : addEventListener('load', loaded)))
       .then(() => void setTimeout(() => document.querySelector('[href=close]').click()))`,
    isQuestion,
  );
  expect(await once(host.process, 'exit')).toEqual([0, null]);
  // The page in its loop can't report that it has saved, so the wait for it has to run out.
  expect(host.output()).toContain('[quit-flush] timeout');
});

test('a window that closes takes its popup along, and nothing typed into it stays on the disk', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  onTestFinished(() => rmSync(userDataDir, { recursive: true, force: true, maxRetries: 5 }));
  // Left by a crash, before the machine got another name.
  symlinkSync('earlier-name-4711', join(userDataDir, 'SingletonLock'));
  // Comes up only if the link left behind isn't taken for an instance that still runs.
  const app = await launchDesktopApp({ userDataDir });
  running = app;
  await app.page.evaluate(() => {
    const note = document.createElement('textarea');
    document.body.prepend(note);
    note.focus();
  });
  await app.page.keyboard.type('Quincy-hit-the-table');
  // The engine passes on what was typed after a second.
  await new Promise((done) => setTimeout(done, 2000));
  await app.page.evaluate(() => void window.open('about:blank', 'sign-in', 'width=400,height=300'));
  // The popup must be open before the window closes, or the test would pass without trying
  // anything.
  await app.waitFor('popup', () => app.output().includes('popup opened'));
  const session = await app.page.context().newCDPSession(app.page);
  session.send('Page.close').catch(() => {});
  // Would wait in vain if the popup kept the application alive.
  await once(app.process, 'exit');

  expect(filesWith('Quincy-hit-the-table', userDataDir)).toEqual([]);
});

test('the engine remembers neither the name of a saved report nor who signed in', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'vima-'));
  const home = mkdtempSync(join(tmpdir(), 'vima-home-'));
  onTestFinished(() => {
    for (const dir of [userDataDir, home]) rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
  });
  const launch = async () => {
    // A home directory of its own keeps the download out of the real one, and both runs share it
    // along with the data directory.
    running = await startHost({ userDataDir, env: { HOME: home } });
    return running;
  };
  const first = await launch();
  const downloads = join(home, 'Downloads');
  const stopSaving = await saveDownloadsIn(downloads, first.debugPort);
  // The max-age makes the cookie one that an engine would normally keep on disk across runs,
  // unlike a session cookie.
  await evaluateInWindow(
    first.debugPort,
    `document.cookie = 'signedIn=Ada; max-age=9999';
     const link = document.createElement('a');
     link.href = URL.createObjectURL(new Blob(['%PDF']));
     link.download = 'Report - Quincy Moss.pdf';
     link.click();`,
  );
  await first.waitFor('report', () => existsSync(join(downloads, 'Report - Quincy Moss.pdf')));
  // Shows that the cookie was really set, so that its absence in the second run means something.
  expect(await evaluateInWindow(first.debugPort, 'document.cookie')).toBe('signedIn=Ada');
  stopSaving();
  await first.close();
  // The report itself lies in the other directory, so any hit here is a trace that the engine has
  // left.
  expect(filesWith('Quincy Moss', userDataDir)).toEqual([]);

  const second = await launch();
  expect(await evaluateInWindow(second.debugPort, 'document.cookie')).toBe('');
});

test('the page hears which document and which address the system refused', async () => {
  const tools = mkdtempSync(join(tmpdir(), 'vima-tools-'));
  onTestFinished(() => rmSync(tools, { recursive: true, force: true }));
  // This program does nothing but fail, and it is found first because its directory leads the
  // PATH. Every address handed to the system is thus refused.
  symlinkSync('/bin/false', join(tools, 'xdg-open'));
  const host = await startHost({ env: { PATH: `${tools}:${process.env.PATH}` } });
  running = host;
  // No file can be made below /dev/null, which is no directory, so the download has to fail.
  await saveDownloadsIn('/dev/null/full', host.debugPort);
  await evaluateInWindow(
    host.debugPort,
    `globalThis.refused = [];
     addEventListener('message', ({ data }) => refused.push(data.url));
     globalThis.report = document.createElement('a');
     report.href = URL.createObjectURL(new Blob(['%PDF']));
     report.download = 'Report.pdf';
     report.click();`,
  );
  // The argument is an expression that the page evaluates: a variable goes in as it is, a literal
  // address needs quotes of its own.
  const hears = (url: string) =>
    expect.poll(() => evaluateInWindow(host.debugPort, `refused.includes(${url})`), POLL).toBe(true);
  await hears('report.href');
  await evaluateInWindow(host.debugPort, "void open('mailto:jo@x.example')");
  await hears("'mailto:jo@x.example'");
});

test('a copy brings the words without their colors, unless a field is among them', async () => {
  const { page, ...app } = await launchDesktopApp();
  running = app;
  await page.getByText('Sign In', { exact: true }).waitFor();
  const copy = async (html: string) => {
    await page.evaluate((content) => {
      const screen = document.body.appendChild(document.createElement('div'));
      screen.innerHTML = content;
      // Selects only the part just added; those of earlier copies stay in the document but outside
      // the selection.
      getSelection()?.selectAllChildren(screen);
      // The engine has its turn after the page.
      const tell = ({ clipboardData }: ClipboardEvent) =>
        Object.assign(globalThis, {
          copied: clipboardData?.types.map((type) => clipboardData.getData(type)),
        });
      // Sits on the window, so handlers further down have already filled the clipboard data. It
      // stays empty when the page leaves the copy to the engine.
      addEventListener('copy', tell, { once: true });
    }, html);
    await page.keyboard.press('Control+c');
    return page.evaluate('copied');
  };
  const item = (marker: string, words: string) =>
    `<div style="display: flex"><div>${marker}</div><div>${words}</div></div>`;
  const note = `<p>Played for 1h&nbsp;30m.</p>${item('•', 'calm')}${item('12.', 'tired')}`;
  // The no-break space becomes a plain one, a blank line follows the paragraph, and each marker
  // shares a line with its words although they are separate blocks.
  const words = 'Played for 1h 30m.\n\n• calm\n12. tired';
  // One entry means one type: plain text, with no HTML beside it.
  expect(await copy(note)).toEqual([words]);
  expect(await copy('<ul><li>calm</li><li>tired</li></ul>')).toEqual(['calm\ntired']);
  // An inert field doesn't count, and its value isn't copied either.
  expect(await copy(`<div inert><input value="Learner"></div>${note}`)).toEqual([words]);
  // An empty list shows that the page stepped back because of the field, so the engine makes the
  // copy.
  expect(await copy(`${note}<input value="happy">`)).toEqual([]);
  expect(await copy(`${note}<select><option>3</option><option selected>4</option></select>`)).toEqual([]);
});

test('the window follows the light and the dark appearance of the system', async () => {
  const app = await launchDesktopApp();
  running = app;
  const signIn = app.page.getByText('Sign In', { exact: true });
  const pictures = [];
  for (const colorScheme of ['light', 'dark'] as const) {
    await app.page.emulateMedia({ colorScheme });
    await signIn.waitFor();
    // The screen fades in; the animation of a part that goes meanwhile never finishes.
    await app.page.evaluate(() =>
      Promise.allSettled(document.getAnimations().map(({ finished }) => finished)),
    );
    pictures.push(readFileSync(await app.screenshot(`window-${colorScheme}`)));
  }
  const [light, dark] = pictures;
  // Compares the bytes of the files, so any difference passes; the test tells only that the
  // appearance has an effect.
  expect(light?.equals(dark ?? Buffer.alloc(0))).toBe(false);
});

/** The menu opens at the pointer; nobody but the user can reach into it. */
async function pickFromMenu(page: Page, { x, y }: Place, itemPx: number): Promise<void> {
  await page.mouse.click(x, y, { button: 'right' });
  // Waits until the point to be clicked is covered by an element directly below the root, beside
  // the body, which is how the open menu shows itself to the page. An earlier click would land on
  // the page.
  await page.waitForFunction(
    ([atX, atY]) => document.elementFromPoint(atX, atY)?.parentElement === document.documentElement,
    [x + 20, y + itemPx] as const,
  );
  // Of fingers that rest on a trackpad.
  await page.mouse.wheel(0, 2);
  // From (15, 10) with 18 pixels down, this clicks at (35, 28). The 20 pixels to the right lead
  // from the menu's edge onto the item.
  await page.mouse.click(x + 20, y + itemPx);
}

/** In the place of the person who would choose where: the system's dialog can't be answered from here. */
async function saveDownloadsIn(downloadPath: string, debugPort: string): Promise<() => void> {
  // The engine publishes the address of its browser-wide connection here; the download setting
  // belongs to the browser and not to a page.
  const version = await fetch(`http://127.0.0.1:${debugPort}/json/version`);
  const { webSocketDebuggerUrl } = (await version.json()) as { webSocketDebuggerUrl: string };
  const socket = new WebSocket(webSocketDebuggerUrl);
  await once(socket, 'open');
  const params = { behavior: 'allow', downloadPath };
  socket.send(JSON.stringify({ id: 1, method: 'Browser.setDownloadBehavior', params }));
  // The first message is taken as the answer to the command. Waiting for it makes sure that the
  // setting holds before the caller starts a download.
  await once(socket, 'message');
  return () => socket.close();
}

function filesWith(text: string, dir: string): string[] {
  // The names come relative to the directory. Files may vanish between listing and asking, and
  // sockets or dangling links aren't files; all of these are passed over.
  const files = readdirSync(dir, { recursive: true, encoding: 'utf8' })
    .map((name) => join(dir, name))
    .filter((file) => statSync(file, { throwIfNoEntry: false })?.isFile());
  const written = ['latin1', 'utf16le'] as const;
  // Chromium stores text with one or with two bytes per character, so the raw bytes are searched
  // for both. Text that a file holds compressed isn't found.
  return files.filter((file) => written.some((encoding) => readFileSync(file).includes(text, 0, encoding)));
}
