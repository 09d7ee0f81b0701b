// The application's windows: those that the host opens, the ones that their pages open, and hidden ones
// that only render. A closing window asks its listeners first; a destroyed one asks nobody.

import { EventEmitter } from 'node:events';
import { CancelableEvent } from '../CancelableEvent';
import type { ProcessEnd } from '../describeEnd';
import { engine, hiddenEngine, originServer, session } from '../desktop';
import { toEngineAddress } from '../engine/addresses';
import {
  type BrowserEngine,
  ignoreGonePage,
  type PageOwner,
  type PageSession,
} from '../engine/BrowserEngine';
import { START_ORIGIN, START_PATH, startingWindowId } from '../machine/hostPaths';
import type {
  BrowserWindowEvents,
  BrowserWindowOptions,
  BrowserWindow as BrowserWindowType,
  WebContents,
} from '../types';
import { PageContents } from './PageContents';
import type { OpenedWindowDecision } from './WindowOpenDecisions';

const DEFAULT_SIZE = { width: 800, height: 600 };
const DEVELOPER_TOOLS = 'devtools://';

/** Notifications about all windows together; the application listens. */
export const windowEvents = new EventEmitter<{
  created: [window: BrowserWindow];
  'all-closed': [];
  crashed: [contents: PageContents, reason: string, exitCode: number | undefined];
  'engine-gone': [fault: ProcessEnd];
}>();

const openWindows = new Set<BrowserWindow>();
const startingWindows = new Map<string, BrowserWindow>();

export class BrowserWindow extends EventEmitter<BrowserWindowEvents> implements BrowserWindowType {
  readonly id: number;
  readonly webContents: PageContents;
  readonly engine: BrowserEngine;
  private destroyed = false;
  private loadedFirst = false;

  constructor(
    private readonly options: BrowserWindowOptions = {},
    openedPage?: PageSession,
  ) {
    super();
    const { webPreferences = {} } = options;
    this.engine = options.show === false ? hiddenEngine : engine;
    if (webPreferences.devTools === false) this.engine.refusesDeveloperTools = true;
    const pageSession = webPreferences.partition
      ? session.fromPartition(webPreferences.partition)
      : session.defaultSession;
    this.webContents = new PageContents(pageSession, webPreferences, originServer);
    this.webContents.window = this;
    this.webContents.onCloseRequest = () => this.mayClose();
    this.webContents.onResized = (width, height) => this.keepMinimumSize(width, height);
    this.webContents.onWindowKey = (command) =>
      command === 'close' ? this.close() : this.switchFullScreen();
    this.webContents.once('destroyed', () => this.forget());
    this.id = this.webContents.id;
    openWindows.add(this);
    if (openedPage) this.adopt(openedPage);
    else if (options.show === false) this.createHidden();
    windowEvents.emit('created', this);
  }

  static getAllWindows(): BrowserWindow[] {
    return [...openWindows];
  }

  static fromWebContents(webContents: WebContents): BrowserWindow | null {
    return (webContents as PageContents).window as BrowserWindow | null;
  }

  async loadURL(url: string): Promise<void> {
    if (this.loadedFirst || this.options.show === false) return this.webContents.loadURL(url);
    this.loadedFirst = true;
    this.open(url);
    await this.webContents.expectFirstLoad(url);
  }

  isDestroyed(): boolean {
    return this.destroyed;
  }

  isVisible(): boolean {
    return !this.destroyed && this.options.show !== false && this.webContents.visible;
  }

  isMinimized(): boolean {
    return !this.destroyed && this.options.show !== false && !this.webContents.visible;
  }

  /** A window that is only covered keeps its size, also when it is maximized. */
  restore(): void {
    this.changeBounds(({ windowState }) => (windowState === 'minimized' ? { windowState: 'normal' } : null));
  }

  minimize(): void {
    this.changeBounds(() => ({ windowState: 'minimized' }));
  }

  show(): void {
    this.focus();
  }

  focus(): void {
    const { targetId } = this.webContents;
    if (targetId) engine.send('Target.activateTarget', { targetId }).catch(ignoreGonePage);
  }

  close(): void {
    if (!this.destroyed && this.mayClose()) this.destroy();
  }

  destroy(): void {
    if (this.destroyed) return;
    const { targetId } = this.webContents;
    if (targetId) this.engine.send('Target.closeTarget', { targetId }).catch(ignoreGonePage);
    this.webContents.markGone();
  }

  private mayClose(): boolean {
    const event = new CancelableEvent();
    this.emit('close', event);
    return !event.defaultPrevented;
  }

  private open(url: string): void {
    const { width = DEFAULT_SIZE.width, height = DEFAULT_SIZE.height } = this.options;
    const id = String(this.id);
    startingWindows.set(id, this);
    const engineUrl = toEngineAddress(url);
    const isPrivate = engineUrl !== url;
    // From another origin the engine would first have to start a second process for the page.
    const startOrigin = isPrivate ? new URL(engineUrl).origin : START_ORIGIN;
    const isSized = engine.openWindow(startOrigin + START_PATH + id, { width, height });
    const attached = this.webContents.whenAttached();
    // The page comes once everything is prepared. Until then a private one can be asked for already: its server waits.
    const admitted = Promise.all([
      engine.admitOrigin(engineUrl),
      this.webContents.session.settlePermissions(this.webContents, url),
      isPrivate || attached,
    ]);
    // An engine that ends meanwhile takes the window with it, and nobody asks any more.
    admitted.catch(ignoreGonePage);
    originServer.leadFromStart(id, engineUrl, admitted, attached);
    // There is time for this while the engine starts, and none once the page is there.
    setImmediate(() => {
      this.webContents.prepareScripts();
      originServer.rehearse(url).catch(ignoreGonePage);
    });
    if (!isSized)
      void this.webContents.whenAttached().then(() => this.changeBounds(() => ({ width, height })));
  }

  /** Takes the page that the engine has made for this window. */
  adopt(page: PageSession): void {
    this.loadedFirst = true;
    this.webContents.attach(page, this.options.backgroundColor).catch(ignoreGonePage);
    // The page obeys in order: it is prepared when it runs. One without an opener has no process to answer
    // from until then.
    page.resume();
  }

  /** The engine opens every window in the size of the first, and doesn't mind when it reaches beyond the display. */
  putInPlace({ left, top, width, height }: OpenedWindowDecision['place']): void {
    if (!width || !height) return;
    const move = async () => {
      const { frame, corner, display } = await this.webContents.measureSurroundings();
      const size = {
        width: Math.min(width + frame.width, display.width),
        height: Math.min(height + frame.height, display.height),
      };
      this.changeBounds(() => ({
        ...size,
        left: Math.max(
          display.left,
          Math.min(left ?? corner.left, display.left + display.width - size.width),
        ),
        top: Math.max(display.top, Math.min(top ?? corner.top, display.top + display.height - size.height)),
      }));
    };
    move().catch(ignoreGonePage);
  }

  private createHidden(): void {
    this.webContents.session
      .contextId(hiddenEngine)
      .then((contextId) => hiddenEngine.createHiddenPage(contextId))
      .then((page) => this.adopt(page))
      .catch(() => this.webContents.markGone());
  }

  private switchFullScreen(): void {
    this.changeBounds(({ windowState }) => ({
      windowState: windowState === 'fullscreen' ? 'normal' : 'fullscreen',
    }));
  }

  /** The engine's windows have no minimum of their own: a smaller one grows back. */
  private keepMinimumSize(width: number, height: number): void {
    const { minWidth = 0, minHeight = 0 } = this.options;
    if (width >= minWidth && height >= minHeight) return;
    this.changeBounds(({ windowState }) =>
      windowState === 'normal'
        ? { width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
        : null,
    );
  }

  private changeBounds(decide: (bounds: { windowState: string }) => object | null): void {
    const { targetId } = this.webContents;
    if (!targetId) return;
    const apply = async () => {
      const { windowId, bounds } = await engine.send('Browser.getWindowForTarget', { targetId });
      const change = decide(bounds);
      if (change) await engine.send('Browser.setWindowBounds', { windowId, bounds: change });
    };
    apply().catch(ignoreGonePage);
  }

  private forget(): void {
    this.destroyed = true;
    openWindows.delete(this);
    this.emit('closed');
    const isLastHidden = ![...openWindows].some((window) => window.engine === hiddenEngine);
    if (this.engine === hiddenEngine && isLastHidden) hiddenEngine.close().catch(ignoreGonePage);
    if (openWindows.size === 0) windowEvents.emit('all-closed');
  }
}

const owner: PageOwner = {
  onPage(page) {
    const startId = startingWindowId(page.url);
    const starting = startId && startingWindows.get(startId);
    if (starting) {
      startingWindows.delete(startId);
      // The question to a page that hung, for one: the page may have answered before the engine had opened the window.
      if (starting.isDestroyed()) closeUnasked(page);
      else starting.adopt(page);
      return;
    }
    const opener = PageContents.fromTarget(page.openerId);
    if (opener) openChildWindow(opener, page);
    else if (page.url.startsWith(DEVELOPER_TOOLS)) page.resume();
    else closeUnasked(page);
  },
  onPageCrashed(targetId, reason, exitCode) {
    const contents = PageContents.fromTarget(targetId);
    if (!contents) return;
    contents.markCrashed(reason, exitCode);
    windowEvents.emit('crashed', contents, reason, exitCode);
  },
  onPageGone(targetId) {
    PageContents.fromTarget(targetId)?.markGone();
  },
  onDownloadRefused(targetId, url) {
    PageContents.fromTarget(targetId)?.emit('did-fail-download', url);
  },
  onEngineGone(goneEngine, fault) {
    if (fault) windowEvents.emit('engine-gone', fault);
    for (const window of BrowserWindow.getAllWindows()) {
      if (window.engine === goneEngine) window.webContents.markGone();
    }
    session.forgetContexts(goneEngine);
  },
};
engine.owner = owner;
hiddenEngine.owner = owner;

function openChildWindow(opener: PageContents, page: PageSession): void {
  const { url, decision, place } = opener.windowOpens.takeOpened();
  if (decision.action === 'deny') {
    closeUnasked(page);
    return;
  }
  const child = new BrowserWindow(decision.overrideBrowserWindowOptions, page);
  child.putInPlace(place);
  // Left open, it would keep the application running without a window to work in.
  const closeWithOpener = () => child.destroy();
  opener.once('destroyed', closeWithOpener);
  child.once('closed', () => opener.off('destroyed', closeWithOpener));
  opener.emit('did-create-window', child, { url });
}

/**
 * The engine's own windows, which its shortcuts open, would show any address and the settings of the
 * profile, with a way to clear the application's data.
 */
function closeUnasked(page: PageSession): void {
  // An opener stands still until the new page runs, so it has to run before it can go.
  page.resume();
  engine.send('Target.closeTarget', { targetId: page.targetId }).catch(ignoreGonePage);
}
