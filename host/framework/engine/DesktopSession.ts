// One browsing session: what the host has set for its requests, private schemes, permissions and proxy.
// The default session is the window's; every other partition lives in memory, in an engine context of
// its own that is made at its first use and again after its connections were closed.

import type {
  PermissionRequestDetails,
  ProxyConfig,
  Session,
  Sessions,
  SslConfig,
  WebContents,
} from '../types';
import { toEngineAddress } from './addresses';
import { type BrowserEngine, ignoreGonePage } from './BrowserEngine';
import { RequestHooks } from './RequestHooks';
import { SchemeHandlers, schemeOf } from './SchemeHandlers';

/** Everything that a page could be granted; what the host's handlers don't grant is refused unasked. */
const PERMISSIONS = [
  'geolocation',
  'notifications',
  'camera',
  'microphone',
  'midi',
  'clipboard-read',
  'clipboard-write',
  'idle-detection',
  'local-fonts',
  'window-management',
  'storage-access',
];

type PermissionRequestHandler = Parameters<Session['setPermissionRequestHandler']>[0];
type PermissionCheckHandler = Parameters<Session['setPermissionCheckHandler']>[0];

export class DesktopSession implements Session {
  readonly protocol = new SchemeHandlers();
  readonly webRequest = new RequestHooks();
  private permissionRequestHandler: PermissionRequestHandler = null;
  private permissionCheckHandler: PermissionCheckHandler = null;
  private proxy: ProxyConfig = {};
  private readonly settledPermissions = new Set<string>();
  private readonly contexts = new Map<BrowserEngine, Promise<string>>();

  constructor(
    private readonly engine: BrowserEngine,
    readonly isDefault: boolean,
  ) {}

  setPermissionRequestHandler(handler: PermissionRequestHandler): void {
    this.permissionRequestHandler = handler;
  }

  setPermissionCheckHandler(handler: PermissionCheckHandler): void {
    this.permissionCheckHandler = handler;
  }

  /**
   * The engine asks nobody when a page wants a permission: it looks up what is set for the page's origin.
   * So the handlers decide on every permission before the page's document is loaded. What they grant stands in the
   * engine's own settings: by a grant from here the page may look for its place, and the engine never starts to.
   */
  async settlePermissions(contents: WebContents, url: string): Promise<void> {
    const engineUrl = toEngineAddress(url);
    if (!this.isDefault || !URL.canParse(engineUrl)) return;
    const { origin } = new URL(engineUrl);
    const settings = PERMISSIONS.filter(
      (name) => !this.grants(contents, name, { requestingUrl: url, isMainFrame: true }),
    ).map((name) => ({ permission: { name }, setting: 'denied', origin }));
    const unsettled = settings.filter((setting) => !this.settledPermissions.has(JSON.stringify(setting)));
    await Promise.all(unsettled.map((setting) => this.engine.send('Browser.setPermission', setting)));
    for (const setting of unsettled) this.settledPermissions.add(JSON.stringify(setting));
  }

  async setProxy(config: ProxyConfig): Promise<void> {
    if (JSON.stringify(config) === JSON.stringify(this.proxy)) return;
    this.proxy = config;
    await this.closeAllConnections();
  }

  async resolveProxy(url: string): Promise<string> {
    if (this.proxy.mode !== 'fixed_servers') throw new Error('Only a fixed proxy can be resolved');
    const scheme = schemeOf(url);
    for (const rule of (this.proxy.proxyRules ?? '').split(';')) {
      const [ruleScheme, server] = rule.includes('=') ? rule.split('=') : [scheme, rule];
      if (ruleScheme === scheme && server) return `PROXY ${server}`;
    }
    return 'DIRECT';
  }

  /** A new engine context knows no TLS session, so any change of the settings is a change to a new one. */
  setSSLConfig(_config: SslConfig): void {
    this.dropContexts().catch(ignoreGonePage);
  }

  async closeAllConnections(): Promise<void> {
    await this.dropContexts();
  }

  /** The engine's name of this session; undefined for the default one. */
  contextId(engine = this.engine): Promise<string | undefined> {
    if (this.isDefault) return Promise.resolve(undefined);
    let context = this.contexts.get(engine);
    if (!context) {
      context = this.createContext(engine);
      this.contexts.set(engine, context);
    }
    return context;
  }

  /** The engine has ended, and its contexts with it. */
  forgetContext(engine: BrowserEngine): void {
    this.contexts.delete(engine);
    this.settledPermissions.clear();
  }

  private async createContext(engine: BrowserEngine): Promise<string> {
    const { mode, proxyRules, proxyBypassRules } = this.proxy;
    const { browserContextId } = await engine.send('Target.createBrowserContext', {
      disposeOnDetach: true,
      ...(mode === 'fixed_servers' && { proxyServer: proxyRules, proxyBypassList: proxyBypassRules }),
    });
    return browserContextId;
  }

  /** Both handlers have to agree; without a handler nothing is granted. */
  private grants(contents: WebContents, permission: string, details: PermissionRequestDetails): boolean {
    let granted = false;
    const answer = (decision: boolean) => {
      granted = decision;
    };
    this.permissionRequestHandler?.(contents, permission, answer, details);
    const origin = details.requestingUrl ?? '';
    return granted && (this.permissionCheckHandler?.(contents, permission, origin, details) ?? true);
  }

  private async dropContexts(): Promise<void> {
    const contexts = [...this.contexts];
    this.contexts.clear();
    await Promise.all(
      contexts.map(async ([engine, context]) =>
        engine.send('Target.disposeBrowserContext', { browserContextId: await context }),
      ),
    );
  }
}

export class DesktopSessions implements Sessions {
  readonly defaultSession: DesktopSession;
  private readonly partitions = new Map<string, DesktopSession>();

  constructor(private readonly engine: BrowserEngine) {
    this.defaultSession = new DesktopSession(engine, true);
  }

  fromPartition(partition: string): DesktopSession {
    let session = this.partitions.get(partition);
    if (!session) {
      session = new DesktopSession(this.engine, false);
      this.partitions.set(partition, session);
    }
    return session;
  }

  forgetContexts(engine: BrowserEngine): void {
    for (const session of [this.defaultSession, ...this.partitions.values()]) session.forgetContext(engine);
  }
}
