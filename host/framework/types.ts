// The public surface of the desktop framework, as types: what host modules receive as collaborators.
// The names, events and arguments follow the shape that desktop engineers know from such frameworks,
// so that a host module neither sees nor cares which implementation stands behind them.

/** Typed event subscription; every framework object with events offers it. */
export interface Emitter<Events extends { [K in keyof Events]: unknown[] }> {
  on<K extends keyof Events>(event: K, listener: (...args: Events[K]) => void): this;
  once<K extends keyof Events>(event: K, listener: (...args: Events[K]) => void): this;
  off<K extends keyof Events>(event: K, listener: (...args: Events[K]) => void): this;
  removeListener<K extends keyof Events>(event: K, listener: (...args: Events[K]) => void): this;
}

export interface CancelableEvent {
  readonly defaultPrevented: boolean;
  preventDefault(): void;
}

// --- Application ------------------------------------------------------------------------------

export interface RenderProcessGoneDetails {
  /** 'killed', 'crashed', 'oom', 'abnormal-exit', 'launch-failed', … */
  reason: string;
  exitCode?: number;
}

export interface ChildProcessGoneDetails {
  /** 'Utility', 'GPU', … */
  type: string;
  reason: string;
  exitCode?: number;
  serviceName?: string;
  name?: string;
}

export interface AppEvents {
  ready: [];
  'window-all-closed': [];
  'before-quit': [event: CancelableEvent];
  'will-quit': [event: CancelableEvent];
  quit: [event: CancelableEvent, exitCode: number];
  activate: [event: CancelableEvent, hasVisibleWindows: boolean];
  'second-instance': [event: CancelableEvent, argv: string[], workingDirectory: string];
  'browser-window-created': [event: CancelableEvent, window: BrowserWindow];
  'render-process-gone': [
    event: CancelableEvent,
    webContents: WebContents,
    details: RenderProcessGoneDetails,
  ];
  'child-process-gone': [event: CancelableEvent, details: ChildProcessGoneDetails];
}

export interface App extends Emitter<AppEvents> {
  /** True for an installed build, false for a run from the source tree. */
  readonly isPackaged: boolean;
  whenReady(): Promise<void>;
  /** True when this process now holds the lock of the user-data directory. */
  requestSingleInstanceLock(): boolean;
  getPath(name: 'userData'): string;
  /** Raises 'before-quit', closes every window, raises 'will-quit' and ends the process. */
  quit(): void;
  /** Ends the process at once, without asking windows or handlers. */
  exit(exitCode?: number): void;
}

// --- Windows ----------------------------------------------------------------------------------

export interface WebPreferences {
  /** Path of the bridge script; none means that the page has no way to the host. */
  preload?: string;
  contextIsolation?: boolean;
  nodeIntegration?: boolean;
  sandbox?: boolean;
  webSecurity?: boolean;
  /** False switches scripts off in the page. */
  javascript?: boolean;
  /** In-memory partition, or a persistent one when the name begins with 'persist:'. */
  partition?: string;
  /** Handed to the bridge script in its `process.argv`. */
  additionalArguments?: string[];
  devTools?: boolean;
}

export interface BrowserWindowOptions {
  width?: number;
  height?: number;
  minWidth?: number;
  minHeight?: number;
  title?: string;
  backgroundColor?: string;
  show?: boolean;
  webPreferences?: WebPreferences;
}

export interface BrowserWindowEvents {
  /** Raised before the window closes; preventing the default keeps it open. */
  close: [event: CancelableEvent];
  closed: [];
}

export interface BrowserWindow extends Emitter<BrowserWindowEvents> {
  readonly id: number;
  readonly webContents: WebContents;
  loadURL(url: string): Promise<void>;
  isDestroyed(): boolean;
  isMinimized(): boolean;
  isVisible(): boolean;
  restore(): void;
  minimize(): void;
  show(): void;
  focus(): void;
  /** Asks to close: raises 'close', which a listener may prevent. */
  close(): void;
  /** Closes without asking anybody: no 'close' event, only 'closed'. */
  destroy(): void;
}

export interface BrowserWindowConstructor {
  new (options?: BrowserWindowOptions): BrowserWindow;
  /** In the order of their creation. */
  getAllWindows(): BrowserWindow[];
  fromWebContents(webContents: WebContents): BrowserWindow | null;
}

// --- Pages ------------------------------------------------------------------------------------

export interface ContextMenuParams {
  x: number;
  y: number;
  isEditable: boolean;
  misspelledWord: string;
  dictionarySuggestions: string[];
  selectionText: string;
  editFlags: {
    canUndo?: boolean;
    canRedo?: boolean;
    canCut?: boolean;
    canCopy?: boolean;
    canPaste?: boolean;
    canSelectAll?: boolean;
  };
}

export interface ConsoleMessageEvent extends CancelableEvent {
  level: string;
  message: string;
  lineNumber: number;
  sourceId: string;
}

export interface NavigationEvent extends CancelableEvent {
  url: string;
  isMainFrame: boolean;
}

export interface WebContentsEvents {
  'did-finish-load': [];
  'did-fail-load': [
    event: CancelableEvent,
    errorCode: number,
    errorDescription: string,
    validatedURL: string,
    isMainFrame: boolean,
  ];
  /** After the main frame has committed a new document. */
  'did-navigate': [event: CancelableEvent, url: string, httpResponseCode: number, httpStatusText: string];
  /** Before a main-frame navigation that the page itself started. */
  'will-navigate': [event: NavigationEvent, url: string];
  /** The same for every frame, the main one included. */
  'will-frame-navigate': [event: NavigationEvent];
  'did-create-window': [window: BrowserWindow, details: { url: string }];
  /** The system refused to store a document where its person wanted it. */
  'did-fail-download': [url: string];
  'console-message': [event: ConsoleMessageEvent];
  'preload-error': [event: CancelableEvent, preloadPath: string, error: Error];
  'context-menu': [event: CancelableEvent, params: ContextMenuParams];
  'render-process-gone': [event: CancelableEvent, details: RenderProcessGoneDetails];
  /** The page with the bridge script has hung for ten seconds, and then for every further minute. */
  unresponsive: [];
  responsive: [];
  destroyed: [];
}

export interface WindowOpenDetails {
  url: string;
  /** An ordinary window of the engine, from which the user gets anywhere; known once the window is there. */
  hasAddressBar?: boolean;
}

export type WindowOpenHandlerResponse =
  { action: 'deny' } | { action: 'allow'; overrideBrowserWindowOptions?: BrowserWindowOptions };

export interface PrintToPDFOptions {
  pageSize?: 'Letter' | 'A4';
  printBackground?: boolean;
  landscape?: boolean;
  scale?: number;
}

export interface WebContents extends Emitter<WebContentsEvents> {
  readonly id: number;
  readonly session: Session;
  getURL(): string;
  loadURL(url: string): Promise<void>;
  reload(): void;
  isDestroyed(): boolean;
  isCrashed(): boolean;
  /** One event to the page's bridge script. Throws when the page is gone. */
  send(channel: string, ...args: unknown[]): void;
  /** The same with message ports transferred along. */
  postMessage(channel: string, message: unknown, transfer?: MessagePortMain[]): void;
  setWindowOpenHandler(handler: (details: WindowOpenDetails) => WindowOpenHandlerResponse): void;
  printToPDF(options: PrintToPDFOptions): Promise<Uint8Array>;
  capturePage(): Promise<{ toPNG(): Buffer }>;
  undo(): void;
  redo(): void;
  cut(): void;
  copy(): void;
  paste(): void;
  selectAll(): void;
  replaceMisspelling(word: string): void;
}

// --- Calls and events between host and page -----------------------------------------------------

export interface IpcMainEvent {
  /** The page that sent the message. */
  readonly sender: WebContents;
}

export interface IpcMain {
  /** One handler per channel; its result, or its failure, is the page's answer. */
  handle(channel: string, listener: (event: IpcMainEvent, ...args: never[]) => unknown): void;
  on(channel: string, listener: (event: IpcMainEvent, ...args: never[]) => void): this;
  off(channel: string, listener: (event: IpcMainEvent, ...args: never[]) => void): this;
  removeListener(channel: string, listener: (event: IpcMainEvent, ...args: never[]) => void): this;
}

/** The bridge script's side of the same calls. */
export interface IpcRenderer {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (event: { ports: MessagePort[] }, ...args: never[]) => void): this;
}

export interface ContextBridge {
  /** Places a copy of the object in the page's global scope; its functions run in the bridge script. */
  exposeInMainWorld(name: string, api: object): void;
}

// --- Message ports and worker processes --------------------------------------------------------

export interface MessageEventMain {
  // biome-ignore lint/suspicious/noExplicitAny: each receiver knows the shape of its own messages
  data: any;
  ports: MessagePortMain[];
}

export interface MessagePortMain extends Emitter<{ message: [event: MessageEventMain]; close: [] }> {
  /** Messages wait until the port has been started. */
  start(): void;
  postMessage(message: unknown, transfer?: MessagePortMain[]): void;
  close(): void;
}

/** Two entangled ports, each to be transferred to a page or a worker process. */
export interface MessageChannelMainConstructor {
  new (): { readonly port1: MessagePortMain; readonly port2: MessagePortMain };
}

export interface UtilityProcessOptions {
  serviceName?: string;
  env?: Record<string, string | undefined>;
}

export interface UtilityProcessInstance
  extends Emitter<{
    spawn: [];
    exit: [code: number];
    message: [message: unknown];
  }> {
  readonly pid: number | undefined;
  postMessage(message: unknown, transfer?: MessagePortMain[]): void;
}

export interface UtilityProcess {
  fork(modulePath: string, args?: string[], options?: UtilityProcessOptions): UtilityProcessInstance;
}

/** `process.parentPort` inside a worker process. */
export interface ParentPort extends Emitter<{ message: [event: MessageEventMain] }> {
  /** Stands in a message for many records: their names, and a list of each one's values in JSON, which only the page reads. */
  packRows?(names: string[], json: Uint8Array): Record<string, string | number | null>[];
  postMessage(message: unknown): void;
}

declare global {
  namespace NodeJS {
    interface Process {
      /** Only in worker processes started through `utilityProcess.fork`. */
      parentPort: ParentPort;
    }
  }
}

// --- Sessions, schemes and requests --------------------------------------------------------------

export interface PrivilegedScheme {
  scheme: string;
  privileges?: {
    standard?: boolean;
    secure?: boolean;
    supportFetchAPI?: boolean;
    stream?: boolean;
  };
}

export interface Protocol {
  /** Only before the application is ready. */
  registerSchemesAsPrivileged(schemes: PrivilegedScheme[]): void;
  handle(scheme: string, handler: (request: Request) => Response | Promise<Response>): void;
}

/** Names and values as they travel; a response header may occur more than once. */
export type RequestHeaders = Record<string, string>;
export type ResponseHeaders = Record<string, string[]>;

export interface WebRequestDetails {
  /** The same for every event of one request. */
  id: number;
  url: string;
  method: string;
  /** 'mainFrame', 'subFrame', 'stylesheet', 'script', 'image', 'font', 'xhr', 'other', … */
  resourceType: string;
  webContentsId?: number;
}

export interface WebRequestFilter {
  /** Patterns such as 'https://*.example.com/*'; '<all_urls>' stands for every request. */
  urls: string[];
}

/** A later listener replaces the earlier one of the same kind; null removes it. */
export interface WebRequest {
  onBeforeRequest(
    filter: WebRequestFilter,
    listener:
      | ((details: WebRequestDetails, callback: (response: { cancel?: boolean }) => void) => void)
      | null,
  ): void;
  onBeforeSendHeaders(
    filter: WebRequestFilter,
    listener:
      | ((
          details: WebRequestDetails & { requestHeaders: RequestHeaders },
          callback: (response: { cancel?: boolean; requestHeaders?: RequestHeaders }) => void,
        ) => void)
      | null,
  ): void;
  onHeadersReceived(
    filter: WebRequestFilter,
    listener:
      | ((
          details: WebRequestDetails & {
            statusLine: string;
            statusCode: number;
            responseHeaders?: ResponseHeaders;
          },
          callback: (response: {
            cancel?: boolean;
            responseHeaders?: ResponseHeaders;
            statusLine?: string;
          }) => void,
        ) => void)
      | null,
  ): void;
  onCompleted(
    filter: WebRequestFilter,
    listener: ((details: WebRequestDetails & { statusCode: number }) => void) | null,
  ): void;
  onErrorOccurred(
    filter: WebRequestFilter,
    listener: ((details: WebRequestDetails & { error: string }) => void) | null,
  ): void;
}

export interface ProxyConfig {
  mode?: 'direct' | 'system' | 'fixed_servers';
  proxyRules?: string;
  proxyBypassRules?: string;
}

export interface SslConfig {
  disabledCipherSuites?: number[];
}

export interface PermissionRequestDetails {
  requestingUrl?: string;
  isMainFrame?: boolean;
}

export interface Session {
  readonly protocol: Protocol;
  readonly webRequest: WebRequest;
  setPermissionRequestHandler(
    handler:
      | ((
          webContents: WebContents | null,
          permission: string,
          callback: (granted: boolean) => void,
          details: PermissionRequestDetails,
        ) => void)
      | null,
  ): void;
  setPermissionCheckHandler(
    handler:
      | ((
          webContents: WebContents | null,
          permission: string,
          requestingOrigin: string,
          details: PermissionRequestDetails,
        ) => boolean)
      | null,
  ): void;
  setProxy(config: ProxyConfig): Promise<void>;
  /** 'DIRECT', or 'PROXY host:port'. */
  resolveProxy(url: string): Promise<string>;
  setSSLConfig(config: SslConfig): void;
  closeAllConnections(): Promise<void>;
}

export interface Sessions {
  readonly defaultSession: Session;
  /** The same name gives the same session; without 'persist:' it is held in memory only. */
  fromPartition(partition: string): Session;
}

// --- The browser engine's network stack ----------------------------------------------------------

export interface ClientRequestOptions {
  method?: string;
  url: string;
  session?: Session;
  partition?: string;
  credentials?: 'include' | 'omit' | 'same-origin';
  useSessionCookies?: boolean;
  cache?: 'default' | 'no-store' | 'reload' | 'no-cache' | 'force-cache' | 'only-if-cached';
  /** 'manual' raises 'redirect'; a redirect that nobody follows ends the request. */
  redirect?: 'follow' | 'error' | 'manual';
  headers?: Record<string, string>;
}

export interface IncomingMessage extends Emitter<{ data: [chunk: Buffer]; end: []; error: [error: Error] }> {
  statusCode: number;
  statusMessage: string;
  headers: Record<string, string | string[]>;
}

export interface AuthInfo {
  isProxy: boolean;
  scheme: string;
  host: string;
  port: number;
  realm: string;
}

export interface ClientRequestEvents {
  response: [response: IncomingMessage];
  redirect: [
    statusCode: number,
    method: string,
    redirectUrl: string,
    responseHeaders: Record<string, string[]>,
  ];
  login: [authInfo: AuthInfo, callback: (username?: string, password?: string) => void];
  /** The message holds the engine's own name, as in 'net::ERR_CERT_AUTHORITY_INVALID'. */
  error: [error: Error];
  abort: [];
  close: [];
  finish: [];
}

export interface ClientRequest extends Emitter<ClientRequestEvents> {
  setHeader(name: string, value: string): void;
  write(chunk: string | Uint8Array): void;
  end(chunk?: string | Uint8Array): void;
  abort(): void;
  /** How many bytes of the body have been sent so far. */
  getUploadProgress(): {
    active: boolean;
    started: boolean;
    current: number;
    total: number;
  };
}

export interface Net {
  request(options: ClientRequestOptions | string): ClientRequest;
  /** The local file of a 'file:' address; one that does not exist fails the request. */
  fetch(url: string): Promise<Response>;
}

// --- The operating system ----------------------------------------------------------------------

/** The keystore may have to ask its user first, so every answer can take a while. */
export interface SafeStorage {
  isEncryptionAvailable(): Promise<boolean>;
  encryptString(plaintext: string): Promise<Buffer>;
  decryptString(ciphertext: Buffer): Promise<string>;
}

export interface PowerMonitorEvents {
  'lock-screen': [];
  'unlock-screen': [];
  suspend: [];
  resume: [];
  shutdown: [];
}

export type PowerMonitor = Emitter<PowerMonitorEvents>;

export interface SystemPreferences {
  canPromptTouchID(): boolean;
  promptTouchID(reason: string): Promise<void>;
}

export interface Shell {
  /** Opens the address in the operating system's default program for it. Rejects when there is none. */
  openExternal(url: string): Promise<void>;
}

export type MenuRole =
  | 'appMenu'
  | 'fileMenu'
  | 'editMenu'
  | 'windowMenu'
  | 'reload'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll';

export interface MenuItemOptions {
  id?: string;
  type?: 'normal' | 'separator' | 'submenu';
  role?: MenuRole;
  label?: string;
  enabled?: boolean;
  accelerator?: string;
  /** False shows the shortcut without registering it. */
  registerAccelerator?: boolean;
  submenu?: MenuItemOptions[];
  click?: () => void;
}

export interface Menu {
  popup(options?: { window?: BrowserWindow }): void;
}

export interface MenuConstructor {
  buildFromTemplate(template: MenuItemOptions[]): Menu;
  setApplicationMenu(menu: Menu | null): void;
}
