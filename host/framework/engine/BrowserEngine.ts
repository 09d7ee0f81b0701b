// One running browser engine: starts it with its first page, and hands each page that appears to its owner
// before the page has run a script. When the engine ends, so do its pages.

import { setTimeout as sleep } from 'node:timers/promises';
import { describeEnd, type ProcessEnd } from '../describeEnd';
import { endEarlierEngine } from './endEarlierEngine';
import { type LaunchedBrowser, launchBrowser, openInRunningBrowser } from './launchBrowser';
import { type OriginServer, PATIENCE_MS, SECRET_COOKIE } from './OriginServer';
import { ProtocolConnection, type ProtocolObject } from './ProtocolConnection';
import { secureStorageForStart } from './storageRoom';
import { watchDownloads } from './watchDownloads';

export interface PageTarget {
  targetId: string;
  url: string;
  openerId: string | undefined;
}

/** The protocol session of one page. */
export interface PageSession extends PageTarget {
  send(method: string, params?: object): Promise<ProtocolObject>;
  onEvent(listener: (method: string, params: ProtocolObject) => void): void;
  /** Lets the page run; nothing of it has run before. */
  resume(): void;
}

/** Who hears of the pages: set once, before the first window. */
export interface PageOwner {
  /** A window that the host asked for, or that a page opened. */
  onPage(session: PageSession): void;
  onPageCrashed(targetId: string, reason: string, exitCode: number | undefined): void;
  onPageGone(targetId: string): void;
  /** A document of the page could not be stored where its person wanted it. */
  onDownloadRefused(targetId: string, url: string): void;
  /** The engine has ended, and every page with it; with a fault unless it ended in order. */
  onEngineGone(engine: BrowserEngine, fault: ProcessEnd | null): void;
}

const CLOSE_TIMEOUT_MS = 5000;
const SECOND_START_DELAY_MS = 1000;
const DEVELOPER_TOOLS = 'devtools://';

export class BrowserEngine {
  private connecting: Promise<ProtocolConnection> | null = null;
  private browser: LaunchedBrowser | null = null;
  private readonly sessions = new Map<string, (method: string, params: ProtocolObject) => void>();
  private readonly hiddenPages = new Map<string, (session: PageSession) => void>();
  private readonly unclaimedPages = new Map<string, PageSession>();
  private readonly admittedOrigins = new Set<string>();
  owner: PageOwner | null = null;
  /** Why the profile's storage takes no data in this run. */
  obstacle: string | null = null;
  /**
   * Tools opened on any page, a foreign one or a frame too, lead to every other page of the engine. So they are closed
   * themselves, however they came: no refused key keeps them away.
   */
  refusesDeveloperTools = false;

  constructor(
    private readonly profileDir: () => string,
    private readonly originServer: OriginServer,
    /** An engine without any window, for pages that are only rendered. */
    private readonly isHeadless = false,
  ) {}

  /** False when the window has yet to get its size: a running engine opens each in the size of the first. */
  openWindow(startUrl: string, { width, height }: { width: number; height: number }): boolean {
    if (this.connecting) {
      openInRunningBrowser(this.profileDir(), startUrl);
      return false;
    }
    this.connecting = this.launch([`--window-size=${width},${height}`, `--app=${startUrl}`]);
    this.connecting.catch((error: Error) => {
      // Without a window there is nothing to go on with.
      console.error(error.message);
      process.exit(1);
    });
    return true;
  }

  /** Gives the pages of a private origin the cookie that the origin's server asks for. */
  async admitOrigin(engineUrl: string): Promise<void> {
    const { origin, hostname } = new URL(engineUrl);
    if (!hostname.endsWith('.localhost') || this.admittedOrigins.has(origin)) return;
    this.admittedOrigins.add(origin);
    const { secret } = this.originServer;
    const cookie = { name: SECRET_COOKIE, value: secret, url: origin, httpOnly: true, sameSite: 'Strict' };
    await this.send('Storage.setCookies', { cookies: [cookie] });
  }

  /**
   * The system may end the engine's network process, as where memory is short, and the next one has no cookie.
   * False for an origin that was never admitted.
   */
  async readmitOrigin(origin: string): Promise<boolean> {
    if (!this.admittedOrigins.delete(origin)) return false;
    await this.admitOrigin(origin);
    return true;
  }

  /** Rejects while no window has started the engine; one without windows starts when it is needed. */
  async send(method: string, params: object = {}): Promise<ProtocolObject> {
    if (!this.connecting && this.isHeadless)
      this.connecting = this.launch(['--headless', '--no-startup-window']);
    if (!this.connecting) throw new Error('The browser engine is not running');
    return (await this.connecting).send(method, params);
  }

  /** A page without a window, in the given storage context. */
  async createHiddenPage(browserContextId: string | undefined): Promise<PageSession> {
    const { targetId } = await this.send('Target.createTarget', {
      url: 'about:blank',
      browserContextId,
      ...(!this.isHeadless && { hidden: true }),
    });
    const early = this.unclaimedPages.get(targetId);
    this.unclaimedPages.delete(targetId);
    return early ?? new Promise((resolve) => this.hiddenPages.set(targetId, resolve));
  }

  /** Ends the engine in order, so that it writes its storage, and waits for its end. */
  async close(timeoutMs = CLOSE_TIMEOUT_MS): Promise<void> {
    const browser = this.browser;
    if (!browser) return;
    const ended = new Promise<void>((resolve) => browser.process.once('exit', () => resolve()));
    const timer = setTimeout(() => browser.process.kill('SIGKILL'), timeoutMs);
    this.send('Browser.close').catch(() => browser.process.kill());
    // A page asked for from now on starts a new one.
    this.forget();
    await ended;
    clearTimeout(timer);
  }

  private async launch(startArguments: string[]): Promise<ProtocolConnection> {
    const originPort = await this.originServer.listen();
    let profileDir = this.profileDir();
    if (!this.isHeadless) {
      await endEarlierEngine(profileDir);
      ({ profileDir, obstacle: this.obstacle } = secureStorageForStart(profileDir));
    }
    const startedAt = Date.now();
    const first = launchBrowser({ profileDir, originPort, startArguments });
    return this.connect(first).catch(async (error) => {
      // Later on somebody has closed the window, which said that the engine doesn't answer.
      if (this.browser !== first || Date.now() - startedAt > PATIENCE_MS) throw error;
      // It ends at once when it finds another engine on its profile, which is on its way out itself.
      await sleep(SECOND_START_DELAY_MS);
      return this.connect(launchBrowser({ profileDir, originPort, startArguments }));
    });
  }

  private async connect(browser: LaunchedBrowser): Promise<ProtocolConnection> {
    this.browser = browser;
    const connection = new ProtocolConnection(browser.input, browser.output);
    const onDownloadEvent = watchDownloads((...refused) => this.owner?.onDownloadRefused(...refused));
    connection.onEvent((method, params, sessionId) => {
      if (sessionId) this.sessions.get(sessionId)?.(method, params);
      else onDownloadEvent(method, params);
      this.onTargetEvent(connection, method, params);
    });
    await Promise.all([
      connection.send('Target.setDiscoverTargets', { discover: true }),
      connection.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
      connection.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
    ]);
    // An engine that ends before it has answered has shown no page yet.
    const { process: child } = browser;
    const onEnd = () => {
      if (this.browser === browser) this.forget(describeEnd(child.exitCode, child.signalCode));
    };
    if (child.exitCode === null && child.signalCode === null) child.once('exit', onEnd);
    else onEnd();
    return connection;
  }

  private onTargetEvent(connection: ProtocolConnection, method: string, params: ProtocolObject): void {
    if (method === 'Target.attachedToTarget') this.onAttached(connection, params);
    else if (method === 'Target.detachedFromTarget') this.sessions.delete(params.sessionId);
    else if (method === 'Target.targetCreated' || method === 'Target.targetInfoChanged') {
      const { targetId, url } = params.targetInfo;
      if (!this.refusesDeveloperTools || !url.startsWith(DEVELOPER_TOOLS)) return;
      connection.send('Target.closeTarget', { targetId }).catch(ignoreGonePage);
    } else if (method === 'Target.targetDestroyed') this.owner?.onPageGone(params.targetId);
    else if (method === 'Target.targetCrashed') {
      this.owner?.onPageCrashed(params.targetId, params.status, params.errorCode);
    }
  }

  private onAttached(connection: ProtocolConnection, params: ProtocolObject): void {
    const { sessionId, targetInfo } = params;
    const send = (method: string, args?: object) => connection.send(method, args, sessionId);
    const resume = () => void send('Runtime.runIfWaitingForDebugger').catch(ignoreGonePage);
    if (targetInfo.type !== 'page' && targetInfo.type !== 'other') {
      resume();
      connection.send('Target.detachFromTarget', { sessionId }).catch(ignoreGonePage);
      return;
    }
    const session: PageSession = {
      targetId: targetInfo.targetId,
      url: targetInfo.url,
      openerId: targetInfo.openerId,
      send,
      onEvent: (listener) => this.sessions.set(sessionId, listener),
      resume,
    };
    if (targetInfo.type === 'page' && !this.isHeadless) {
      this.owner?.onPage(session);
      return;
    }
    const claim = this.hiddenPages.get(session.targetId);
    this.hiddenPages.delete(session.targetId);
    if (claim) claim(session);
    else this.unclaimedPages.set(session.targetId, session);
  }

  private forget(fault: ProcessEnd | null = null): void {
    this.browser = null;
    this.connecting = null;
    this.sessions.clear();
    this.admittedOrigins.clear();
    this.owner?.onEngineGone(this, fault);
  }
}

/** For commands whose page may have closed meanwhile, which is then no failure. */
export function ignoreGonePage(): void {}
