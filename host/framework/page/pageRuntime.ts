// The host's isolated script in every page of its windows. With a bridge script behind it, it gives that
// script its facilities; without one it only serves the context menu. The page itself can't reach it.

import { ANSWER, HOST_ORIGIN } from '../machine/hostPaths';
import type { ContextBridge, IpcRenderer } from '../types';
import type { HostMessage, PageConfiguration, PageMessage, WindowOpenQuestion } from '../window/pageMessages';
import { ContextMenu } from './ContextMenu';
import { HostConnection } from './HostConnection';
import { offerSharedElement, type PageRoot, TO_ISOLATED, TO_PAGE } from './handOver';
import { WorldPeer } from './WorldPeer';

/** What a bridge script finds in its global scope. */
export interface BridgeScriptFramework {
  contextBridge: ContextBridge;
  ipcRenderer: IpcRenderer;
  process: { argv: string[]; env: Record<string, string | undefined> };
}

declare const hostPage: PageConfiguration;
declare const hostCall: (message: string) => void;

declare global {
  var desktopFramework: BridgeScriptFramework;
  var hostReceive: (message: string) => void;
  var hostPreloadFailed: (error: unknown) => void;
}

const isMac = navigator.platform.startsWith('Mac');
/** With Ctrl or Cmd: windows, tabs, files, printing, downloads, and history, which is a Mac's "hide". */
const ENGINE_LETTERS = isMac ? 'JNOPST' : 'HJNOPST';
/** The user has let go of the window's edge. */
const RESIZE_SETTLES_MS = 200;

const ownOrigin = location.hostname.endsWith('.localhost') ? location.origin : HOST_ORIGIN;
const hostBase = ownOrigin + hostPage.secretPath;
const post = (message: PageMessage) => hostCall(JSON.stringify(message));
const connection = new HostConnection(hostBase, post);
const contextMenu = new ContextMenu(post);

globalThis.hostReceive = (text) => {
  const message: HostMessage = JSON.parse(text);
  if (message.type === 'menu') contextMenu.show(message.items);
  else if (message.type === 'selectWord') contextMenu.selectWord();
  else if (message.type === 'wasCovered') reportAbsence();
  else connection.receive(message).catch(console.error);
};
globalThis.hostPreloadFailed = (error) => {
  const { message, stack } = error instanceof Error ? error : { message: String(error), stack: undefined };
  post({ type: 'preloadError', message, stack });
};

document.addEventListener('visibilitychange', () =>
  post({ type: 'visibility', visible: document.visibilityState === 'visible' }),
);
let resizeTimer = 0;
addEventListener('resize', () => {
  clearTimeout(resizeTimer);
  const report = () => post({ type: 'resized', width: outerWidth, height: outerHeight });
  resizeTimer = setTimeout(report, RESIZE_SETTLES_MS);
});
addEventListener('keydown', refuseEngineWindows, { capture: true });
if (!isMac) addEventListener('keydown', passWindowKeys, { capture: true });
if (!hostPage.devTools) addEventListener('keydown', refuseDeveloperTools, { capture: true });
let reportAbsence = () => {};
if (hostPage.hasPreload) prepareBridge();

function prepareBridge(): void {
  const exposed: Record<string, object> = {};
  const shared = document.createElement('span');
  const peer = new WorldPeer(shared, TO_PAGE, TO_ISOLATED);
  peer.setRoot(() => ({ exposed, guard: { mayOpen } }));
  offerSharedElement(shared);
  postHostPortsThrough(peer);
  reportAbsence = () => (peer.callRoot() as PageRoot).reportAbsence();
  globalThis.desktopFramework = {
    contextBridge: {
      exposeInMainWorld(name, api) {
        exposed[name] = api;
      },
    },
    ipcRenderer: connection,
    process: { argv: hostPage.argv, env: {} },
  };

  // Every close asks the host first; it lets the page go once the page has saved.
  addEventListener('beforeunload', (event) => event.preventDefault());
  addEventListener('click', guardLink);
  addEventListener('auxclick', guardLink);
  window.navigation?.addEventListener('navigate', guardForeignScheme);
}

/** A port to a worker process is made in the page itself: nothing then stands between the two. */
function postHostPortsThrough(peer: WorldPeer): void {
  const postToPage = window.postMessage.bind(window) as (message: unknown, ...rest: unknown[]) => void;
  window.postMessage = (message: unknown, target?: unknown, transfer?: unknown) => {
    const [port] = Array.isArray(transfer) ? transfer : [];
    const socketUrl = connection.socketUrlOf(port);
    if (socketUrl) (peer.callRoot() as PageRoot).deliverPort(message, socketUrl);
    else postToPage(message, target, transfer);
  };
}

/** Waits for the host, because the page waits for its new window. */
function mayOpen(url: string): boolean {
  const question: WindowOpenQuestion = { contentsId: hostPage.contentsId, url };
  const request = new XMLHttpRequest();
  request.open('POST', hostBase + ANSWER, false);
  request.send(JSON.stringify(question));
  return JSON.parse(request.responseText) === true;
}

/** A link that opens a window of its own is asked about like any other window. */
function guardLink(event: MouseEvent): void {
  const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href);
  const isMenuClick = event.button === 2;
  if (event.defaultPrevented || isMenuClick || !(link instanceof HTMLAnchorElement)) return;
  const hasModifier = event.ctrlKey || event.metaKey || event.shiftKey;
  const opensWindow = link.target === '_blank' || hasModifier || event.button === 1;
  if (opensWindow && !link.hasAttribute('download') && !mayOpen(link.href)) event.preventDefault();
}

/** Network addresses are held by the host itself; any other scheme would leave the page unseen. */
function guardForeignScheme(event: NavigateEvent): void {
  const { url } = event.destination;
  if (!event.cancelable || event.downloadRequest !== null || /^https?:/i.test(url)) return;
  event.preventDefault();
  post({ type: 'navigate', url });
}

/** The engine's shortcuts for windows, pages and dialogs of its own, which are no part of the application. */
function refuseEngineWindows(event: KeyboardEvent): void {
  const { key, keyCode, shiftKey } = event;
  const withCommand = (isMac ? event.metaKey : event.ctrlKey) && !event.altKey;
  // By key code, as the engine matches them, whatever alphabet the keyboard has.
  const letter = String.fromCharCode(keyCode);
  const opensWindow =
    key === 'F1' ||
    key === 'F7' ||
    (key === 'Escape' && shiftKey) ||
    (withCommand && (ENGINE_LETTERS.includes(letter) || (key === 'Delete' && shiftKey)));
  if (opensWindow) event.preventDefault();
}

/** The engine leaves these to the host; on a Mac its menu has both. */
function passWindowKeys(event: KeyboardEvent): void {
  const closes = event.ctrlKey && !event.altKey && String.fromCharCode(event.keyCode) === 'W';
  if (event.repeat || (!closes && event.key !== 'F11')) return;
  event.preventDefault();
  post({ type: 'windowKey', command: closes ? 'close' : 'fullScreen' });
}

function refuseDeveloperTools(event: KeyboardEvent): void {
  const withModifiers = (event.ctrlKey && event.shiftKey) || (event.metaKey && event.altKey);
  const opensTools =
    event.key === 'F12' || (withModifiers && ['i', 'j', 'c'].includes(event.key.toLowerCase()));
  const showsSource = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'u';
  if (opensTools || showsSource) event.preventDefault();
}
