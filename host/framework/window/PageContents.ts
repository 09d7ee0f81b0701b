// One page of the browser engine, as the host sees it: its events, the messages to and from its bridge
// script, and the commands of the edit menu. Everything is in place before the page runs a script.

import { EventEmitter } from 'node:events';
import { CancelableEvent } from '../CancelableEvent';
import { toEngineAddress } from '../engine/addresses';
import { ignoreGonePage, type PageSession } from '../engine/BrowserEngine';
import type { DesktopSession } from '../engine/DesktopSession';
import {
  handlePausedRequest,
  type InterceptionOptions,
  startInterception,
} from '../engine/interceptRequests';
import type { OriginServer } from '../engine/OriginServer';
import type { ProtocolObject } from '../engine/ProtocolConnection';
import { RequestReporter } from '../engine/RequestReporter';
import { ipcMain } from '../ipcMain';
import type {
  BrowserWindow,
  MessagePortMain,
  PrintToPDFOptions,
  WebContents,
  WebContentsEvents,
  WebPreferences,
} from '../types';
import { checkSpelling } from './checkSpelling';
import { portIds } from './messagePorts';
import { PageChannel } from './PageChannel';
import { PageLoads } from './PageLoads';
import {
  CALL_BINDING,
  type DrawnMenuItem,
  PAGE_WORLD,
  type PageMessage,
  type WindowKey,
} from './pageMessages';
import { type PageScript, pageScripts } from './pageScripts';
import { type OpenedWindow, WindowOpenDecisions, type WindowOpenHandler } from './WindowOpenDecisions';

/**
 * Width before height, for upright paper. `landscape` goes to the engine separately, so the pairs
 * are not swapped here.
 */
const PAPER_INCHES = { Letter: [8.5, 11], A4: [8.27, 11.69] } as const;

/** No body is kept for later. */
const EVENTS_ONLY = { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 };

const NO_SCRIPTS = 'Emulation.setScriptExecutionDisabled';

/** What shows until the page has drawn itself. */
const BACKGROUND = 'Emulation.setDefaultBackgroundColorOverride';

/** The page locks after two minutes out of sight. */
const LONG_HIDDEN_MS = 121_000;
/**
 * Gives the page time to act on `wasCovered` before it is drawn.
 */
const REDRAW_AFTER_MS = 1000;

const PULSE_MS = 2000;
/**
 * A question left open is counted as missed at each later pulse: the first report comes after 5 ×
 * 2 s = 10 s, the following ones 30 × 2 s = 60 s apart.
 */
const PULSES_TO_REPORT = 5;
const PULSES_TO_NEXT_REPORT = 30;

/** In the display's pixels. */
interface WindowSurroundings {
  /** What the window adds to its page; nothing while its outer size isn't known yet. */
  frame: { width: number; height: number };
  corner: { left: number; top: number };
  display: { left: number; top: number; width: number; height: number };
}

/**
 * The outer parentheses make this an object and not a block of statements. With an outer width of
 * 0 and an inner one of 800, the frame is 0 wide and not -800.
 */
const SURROUNDINGS = `({
  frame: { width: Math.max(0, outerWidth - innerWidth), height: Math.max(0, outerHeight - innerHeight) },
  corner: { left: screenX, top: screenY },
  display: {
    left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight,
  },
})`;

/**
 * Holds contents from their construction until `markGone`, which has to be called for an entry to
 * leave.
 */
const livingContents = new Map<number, PageContents>();
let lastId = 0;

/**
 * What exists once there is a page. The parts are set together, so one check of `page` covers
 * them.
 */
interface AttachedPage {
  session: PageSession;
  channel: PageChannel;
  loads: PageLoads;
  interception: InterceptionOptions;
  reporter: RequestReporter;
}

/**
 * Passes through three states: made but without a page, attached, and gone. A crash is not an end,
 * since the next document of the main frame clears it. Callers that can wait use `attached`, those
 * that need the page at once use `livePage`, which throws, and commands without a result go
 * through `command`, which does nothing while there is no page.
 */
export class PageContents extends EventEmitter<WebContentsEvents> implements WebContents {
  readonly id = ++lastId;
  window: BrowserWindow | null = null;
  /** The user closes the window; the answer tells whether it may close. */
  onCloseRequest: () => boolean = () => true;
  /**
   * `Menu.popup` sets this anew for each menu, so an index from the page is looked up in the menu
   * shown last.
   */
  onMenuItem: (index: number) => void = () => {};
  onResized: (width: number, height: number) => void = () => {};
  onWindowKey: (command: WindowKey) => void = () => {};
  visible = true;
  readonly windowOpens = new WindowOpenDecisions();

  private readonly attached: Promise<AttachedPage>;
  private resolveAttached: (page: AttachedPage) => void = () => {};
  /**
   * Stays set after the page has gone, which is why `gone` is checked beside it.
   */
  private page: AttachedPage | null = null;
  private hiddenTimer: ReturnType<typeof setTimeout> | undefined;
  private scripts: PageScript[] | null = null;
  /**
   * Kept for `attach`, because the PageLoads that has to know it may not exist yet.
   */
  private firstUrl: string | null = null;
  private gone = false;
  private crashed = false;

  constructor(
    readonly session: DesktopSession,
    readonly preferences: WebPreferences,
    private readonly originServer: OriginServer,
  ) {
    super();
    livingContents.set(this.id, this);
    this.attached = new Promise((resolve) => (this.resolveAttached = resolve));
  }

  static fromId(id: number): PageContents | undefined {
    return livingContents.get(id);
  }

  static fromTarget(targetId: string | undefined): PageContents | undefined {
    // Contents without a page have no target id either; without the first check, a search for
    // `undefined` would find one of those.
    return [...livingContents.values()].find((contents) => targetId && contents.targetId === targetId);
  }

  get targetId(): string | undefined {
    return this.page?.session.targetId;
  }

  /** Puts together what the page gets before its own scripts. Done before the page is there, it needn't wait for it. */
  prepareScripts(): PageScript[] {
    this.scripts ??= pageScripts(this.id, this.originServer.secretPath, this.preferences);
    return this.scripts;
  }

  /** Prepares the page; the caller then lets it run. */
  async attach(session: PageSession, backgroundColor?: string): Promise<void> {
    // The target's id serves as the id of the main frame, by which PageLoads tells this page's
    // events from those of inner frames.
    const loads = new PageLoads(session.targetId, (name, ...args) => this.emit(name, ...(args as never)));
    // The engine may ask for it before the page is prepared.
    if (this.firstUrl) loads.expectHostNavigation(this.firstUrl);
    const page: AttachedPage = {
      session,
      loads,
      reporter: new RequestReporter(this.session, this.id, session.targetId),
      channel: new PageChannel(session, this.originServer, (message) => this.onPageMessage(page, message)),
      interception: {
        page: session,
        session: this.session,
        contentsId: this.id,
        allowDocument: (url, isMainFrame) => loads.allowDocument(url, isMainFrame),
        prepareDocument: (url) => this.session.settlePermissions(this, url),
      },
    };
    // Both this and the listener come before the commands, as enabling a domain can bring events
    // at once, such as those for contexts that exist already.
    this.page = page;
    session.onEvent((method, params) => this.onProtocolEvent(page, method, params));
    const stopListening = this.session.webRequest.onChange(() => {
      startInterception(page.interception).catch(ignoreGonePage);
    });
    // The session can outlive this page and would otherwise go on calling for it.
    this.once('destroyed', stopListening);
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      ...(this.reportsRequests() ? [session.send('Network.enable', EVENTS_ONLY)] : []),
      session.send('Runtime.addBinding', { name: CALL_BINDING, executionContextName: PAGE_WORLD }),
      ...(this.preferences.javascript === false ? [session.send(NO_SCRIPTS, { value: true })] : []),
      ...this.prepareScripts().map((script) => session.send('Page.addScriptToEvaluateOnNewDocument', script)),
      ...(backgroundColor ? [session.send(BACKGROUND, { color: toColor(backgroundColor) })] : []),
      startInterception(page.interception),
    ]);
    // Comes after the commands have been answered, so that a waiting `loadURL` cannot navigate a
    // page that lacks its scripts or interception.
    this.resolveAttached(page);
    if (this.preferences.preload) this.watchForHang(session);
  }

  getURL(): string {
    return this.page?.loads.url ?? '';
  }

  async loadURL(url: string): Promise<void> {
    const { session, loads } = await this.attached;
    // Listens before the navigation is sent, so that a load which ends quickly is not missed. The
    // promise rejects if the load fails or the page closes first.
    const loaded = this.nextLoad();
    loads.expectHostNavigation(url);
    await session.send('Page.navigate', { url: toEngineAddress(url) });
    await loaded;
  }

  /** The window's start address leads to this one. */
  async expectFirstLoad(url: string): Promise<void> {
    this.firstUrl = url;
    await this.nextLoad();
  }

  whenAttached(): Promise<unknown> {
    return this.attached;
  }

  reload(): void {
    this.command('Page.reload');
  }

  isDestroyed(): boolean {
    return this.gone;
  }

  isCrashed(): boolean {
    return this.crashed;
  }

  send(channel: string, ...args: unknown[]): void {
    // Messages sent in this state go out in their order once the page is attached. For a page that
    // has gone, `livePage` below throws instead.
    if (!this.page && !this.gone) {
      // The window is there before its page is.
      this.attached.then(() => this.send(channel, ...args)).catch(ignoreGonePage);
      return;
    }
    const page = this.livePage();
    void page.channel.post({ type: 'event', channel, ports: [], ...page.channel.pack(args) });
  }

  postMessage(channel: string, message: unknown, transfer: MessagePortMain[] = []): void {
    // Unlike `send`, this does not wait for the page: before it is attached, the call throws.
    const page = this.livePage();
    void page.channel.post({
      type: 'event',
      channel,
      ports: portIds(transfer),
      ...page.channel.pack([message]),
    });
  }

  showMenu(items: DrawnMenuItem[]): void {
    void this.livePage().channel.post({ type: 'menu', items });
  }

  /** The lock screen of the machine has covered the window, which the engine does not notice; or it is hidden for long. */
  reportCovered(): void {
    // The timer of a hidden page is not stopped when the page goes, so a late call has to end here
    // quietly.
    if (!this.page || this.gone) return;
    void this.page.channel.post({ type: 'wasCovered' });
    // Of a hidden page the engine keeps the last picture, and shows it first to whoever opens the window.
    if (!this.visible) setTimeout(() => this.command('Page.captureScreenshot'), REDRAW_AFTER_MS);
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.windowOpens.handler = handler;
  }

  async printToPDF(options: PrintToPDFOptions): Promise<Uint8Array> {
    const [paperWidth, paperHeight] = PAPER_INCHES[options.pageSize ?? 'Letter'];
    const { data } = await this.livePage().session.send('Page.printToPDF', {
      paperWidth,
      paperHeight,
      printBackground: options.printBackground ?? false,
      landscape: options.landscape ?? false,
      scale: options.scale ?? 1,
    });
    return Buffer.from(data, 'base64');
  }

  async capturePage(): Promise<{ toPNG(): Buffer }> {
    const { data } = await this.livePage().session.send('Page.captureScreenshot');
    // The engine hands over a PNG as base64 text, so `toPNG` has nothing to convert but the text.
    return { toPNG: () => Buffer.from(data, 'base64') };
  }

  async measureSurroundings(): Promise<WindowSurroundings> {
    const { session } = await this.attached;
    const params = { expression: SURROUNDINGS, returnByValue: true };
    const { result } = await session.send('Runtime.evaluate', params);
    return result.value;
  }

  /**
   * Arrow functions keep their `this`, so these commands can be handed on as they are, for
   * instance as the `click` of a menu item.
   */
  undo = () => this.edit('undo');
  redo = () => this.edit('redo');
  cut = () => this.edit('cut');
  copy = () => this.edit('copy');
  paste = () => this.edit('paste');
  selectAll = () => this.edit('selectAll');

  /** Replaces the word that the last context menu was opened on. */
  replaceMisspelling(word: string): void {
    const insert = () => this.command('Input.insertText', { text: word });
    // Text and scripts reach the page on different ways: the selection has to be there first.
    void this.livePage().channel.post({ type: 'selectWord' }).then(insert);
  }

  markCrashed(reason: string, exitCode: number | undefined): void {
    this.crashed = true;
    this.page?.channel.reset();
    // An exit code of 0 is kept, since the test is for `undefined`; without a code the details
    // have no such field.
    const details = { reason, ...(exitCode !== undefined && { exitCode }) };
    this.emit('render-process-gone', new CancelableEvent(), details);
  }

  markGone(): void {
    if (this.gone) return;
    // Set before the event goes out, so listeners already find the page gone. 'destroyed' also
    // stops the pulse, ends the listening for request changes and rejects loads still awaited.
    this.gone = true;
    livingContents.delete(this.id);
    this.emit('destroyed');
  }

  /**
   * The engine's report repeats all that the page exchanges with the database, so the application's own
   * page goes without it unless somebody listens.
   */
  private reportsRequests(): boolean {
    return !this.preferences.preload || this.session.webRequest.isObserved();
  }

  /** The engine leaves it to whoever debugs a page to notice that it hangs. */
  private watchForHang(session: PageSession): void {
    let missed = 0;
    let isAsked = false;
    const ask = async () => {
      // A dead process answers nothing. Counting starts afresh, so the silence after a crash is
      // not reported as a hang.
      if (this.crashed) {
        missed = 0;
        isAsked = false;
        return;
      }
      if (isAsked) {
        missed += 1;
        // True at 5, 35, 65 misses and so on.
        if (missed % PULSES_TO_NEXT_REPORT === PULSES_TO_REPORT) this.emit('unresponsive');
        return;
      }
      // Set before the wait, because the interval calls `ask` again meanwhile; those calls count
      // misses and send no second question.
      isAsked = true;
      await session.send('Runtime.evaluate', { expression: '0' }).catch(ignoreGonePage);
      isAsked = false;
      // The engine keeps every object that the page prints for its debugger, which is this process.
      this.command('Runtime.releaseObjectGroup', { objectGroup: 'console' });
      // From five misses on, 'unresponsive' has been reported. A pause of four misses ends without
      // either event.
      if (missed >= PULSES_TO_REPORT) this.emit('responsive');
      missed = 0;
    };
    const timer = setInterval(ask, PULSE_MS);
    this.once('destroyed', () => clearInterval(timer));
  }

  private nextLoad(): Promise<void> {
    return new Promise<void>((resolve, reject) => {
      const settle = (error?: Error) => {
        // Whichever event comes first takes off the other two listeners as well; `once` alone
        // would leave them for a later load. 'did-finish-load' passes no argument, so `settle`
        // then resolves.
        this.off('did-finish-load', settle).off('did-fail-load', onFail).off('destroyed', onGone);
        if (error) reject(error);
        else resolve();
      };
      const onFail = (...[, , text]: WebContentsEvents['did-fail-load']) =>
        settle(new Error(`The page failed to load: ${text}`));
      const onGone = () => settle(new Error('The page closed before it had loaded'));
      this.once('did-finish-load', settle).once('did-fail-load', onFail).once('destroyed', onGone);
    });
  }

  private edit(command: string): void {
    // The event names no key; the editing is done by the command it carries.
    this.command('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  private command(method: string, params?: object): void {
    this.page?.session.send(method, params).catch(ignoreGonePage);
  }

  private livePage(): AttachedPage {
    // For callers that need an answer or have to learn that nothing was sent.
    if (!this.page || this.gone) throw new Error('The page is not there');
    return this.page;
  }

  /**
   * The order of the branches matters: console calls also begin with 'Runtime.' and have to be
   * picked out before the rest of that domain goes to the channel.
   */
  private onProtocolEvent(page: AttachedPage, method: string, params: ProtocolObject): void {
    if (this.gone) return;
    if (method === 'Fetch.requestPaused') handlePausedRequest(page.interception, params);
    else if (method === 'Page.javascriptDialogOpening') this.answerUnloadQuestion(page, params.type);
    else if (method === 'Page.windowOpen') this.windowOpens.onOpened(params as OpenedWindow);
    else if (method === 'Runtime.consoleAPICalled') this.onConsole(params);
    else if (method.startsWith('Runtime.')) page.channel.onEvent(method, params);
    else {
      page.loads.onEvent(method, params);
      if (method.startsWith('Network.')) page.reporter.onEvent(method, params);
      else if (method === 'Page.frameNavigated' && !params.frame.parentId) this.onDocument();
    }
  }

  private onDocument(): void {
    this.crashed = false;
    // A page that the user has never touched is closed without a question, which the host could then not
    // hold; this counts as a touch.
    if (this.preferences.preload) this.command('Runtime.evaluate', { expression: '0', userGesture: true });
  }

  private answerUnloadQuestion(page: AttachedPage, type: string): void {
    if (type !== 'beforeunload') return;
    // `takeCloseQuestion` uses up the announcement, so it is asked once per dialog. A question 50
    // ms after an announced navigation is accepted unasked; without a recent announcement,
    // `onCloseRequest` decides.
    const accept = page.loads.takeCloseQuestion() ? this.onCloseRequest() : true;
    this.command('Page.handleJavaScriptDialog', { accept });
  }

  private onConsole(params: ProtocolObject): void {
    const [frame] = params.stackTrace?.callFrames ?? [];
    // Plain values come as `value`, NaN as `unserializableValue`, objects with a description, and
    // `undefined` with its type alone: logging 'a', NaN and undefined gives 'a NaN undefined'.
    const message = params.args
      .map((value: ProtocolObject) =>
        String(value.value ?? value.unserializableValue ?? value.description ?? value.type),
      )
      .join(' ');
    this.emit(
      'console-message',
      Object.assign(new CancelableEvent(), {
        level: params.type === 'log' ? 'info' : params.type,
        message,
        lineNumber: frame?.lineNumber ?? 0,
        sourceId: frame?.url ?? '',
      }),
    );
  }

  private onPageMessage(page: AttachedPage, message: PageMessage): void {
    const reachesHandlers = message.type === 'invoke' || message.type === 'send';
    // A page without a preload script cannot reach the handlers of `ipcMain`, while its other
    // messages, such as visibility and menus, are still dealt with.
    if (reachesHandlers && !this.preferences.preload) return;
    switch (message.type) {
      case 'invoke':
        this.answerCall(page, message).catch(ignoreGonePage);
        break;
      case 'send':
        ipcMain.deliver({ sender: this }, message.channel, page.channel.unpack(message) as unknown[]);
        break;
      case 'preloadError':
        this.emit(
          'preload-error',
          new CancelableEvent(),
          this.preferences.preload ?? '',
          Object.assign(new Error(message.message), { stack: message.stack }),
        );
        break;
      case 'navigate':
        // The listeners are asked here. `loadURL` then announces the address as the host's own,
        // which spares them the same question when the document is requested.
        if (page.loads.allowDocument(message.url, true)) this.loadURL(message.url).catch(ignoreGonePage);
        break;
      case 'visibility':
        // A hidden page repeats its state after `wasCovered`; taking that as news would start the
        // two minutes again, round after round.
        if (this.visible === message.visible) break;
        this.visible = message.visible;
        clearTimeout(this.hiddenTimer);
        if (!this.visible) this.hiddenTimer = setTimeout(() => this.reportCovered(), LONG_HIDDEN_MS);
        break;
      case 'resized':
        this.onResized(message.width, message.height);
        break;
      case 'windowKey':
        this.onWindowKey(message.command);
        break;
      case 'contextMenu':
        this.openContextMenu(message.params).catch(console.error);
        break;
      case 'menuItem':
        this.onMenuItem(message.index);
        break;
    }
  }

  private async openContextMenu(
    params: Extract<PageMessage, { type: 'contextMenu' }>['params'],
  ): Promise<void> {
    // The event waits for the spelling, so listeners get the suggestions together with the click's
    // own details.
    const spelling = await checkSpelling(params.misspelledWord);
    this.emit('context-menu', new CancelableEvent(), { ...params, ...spelling });
  }

  private async answerCall(
    { channel: pageChannel }: AttachedPage,
    message: Extract<PageMessage, { type: 'invoke' }>,
  ): Promise<void> {
    // Taken before the handler runs, as it remembers the document that shows now. Taken
    // afterwards, it could send the answer to the next document.
    const answer = pageChannel.answerTo(message.id);
    try {
      // Inside the `try`, so that arguments which cannot be unpacked also come back to the page as
      // a failed call. Of an error, the page gets the message alone.
      const args = pageChannel.unpack(message) as unknown[];
      answer(true, await ipcMain.call({ sender: this }, message.channel, args));
    } catch (error) {
      answer(false, error instanceof Error ? error.message : String(error));
    }
  }
}

/** '#RRGGBB' in the engine's form. */
function toColor(text: string): { r: number; g: number; b: number } {
  // '#1E90FF' is cut at 1, 3 and 5 into '1E', '90' and 'FF', which gives 30, 144 and 255.
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(text.slice(start, start + 2), 16));
  return { r, g, b };
}
