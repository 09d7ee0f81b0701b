// Follows one page from document to document: where it is, whether a load finished or failed, and whether
// the engine's question "may this page be left?" comes from a navigation or from the closing window.

import { CancelableEvent } from '../CancelableEvent';
import { fromEngineAddress, toEngineAddress } from '../engine/addresses';
import { networkErrorCode } from '../engine/networkErrors';
import type { ProtocolObject } from '../engine/ProtocolConnection';
import { startingWindowId } from '../machine/hostPaths';
import type { NavigationEvent, WebContentsEvents } from '../types';

/** The question follows the announcement of a navigation at once; later than this, the window closes. */
const NAVIGATION_ASKS_WITHIN_MS = 2000;

type Emit = <Name extends keyof WebContentsEvents>(name: Name, ...args: WebContentsEvents[Name]) => void;

export class PageLoads {
  url = '';
  private announcedAt = 0;
  private hostTarget: string | null = null;
  private request = { id: '', url: '' };
  private document = { status: 0, statusText: '', failed: false };

  constructor(
    private readonly mainFrameId: string,
    private readonly emit: Emit,
  ) {}

  /** The host itself sends the page there: nobody is asked. */
  expectHostNavigation(url: string): void {
    this.hostTarget = url;
  }

  allowDocument(url: string, isMainFrame: boolean): boolean {
    if (isMainFrame && (url === this.hostTarget || this.isStart(url))) return true;
    const event: NavigationEvent = Object.assign(new CancelableEvent(), { url, isMainFrame });
    this.emit('will-frame-navigate', event);
    if (isMainFrame) this.emit('will-navigate', event, url);
    if (event.defaultPrevented) this.announcedAt = 0;
    return !event.defaultPrevented;
  }

  /** The address that the window starts on counts until its first document is there. */
  private isStart(url: string): boolean {
    return this.url === '' && startingWindowId(toEngineAddress(url)) !== undefined;
  }

  /** True when the page is asked to leave because its window closes. Each announcement counts once. */
  takeCloseQuestion(): boolean {
    const navigates = Date.now() - this.announcedAt < NAVIGATION_ASKS_WITHIN_MS;
    this.announcedAt = 0;
    return !navigates;
  }

  onEvent(method: string, params: ProtocolObject): void {
    if ((params.frameId ?? params.frame?.id ?? this.mainFrameId) !== this.mainFrameId) return;
    switch (method) {
      case 'Page.frameStartedNavigating':
      case 'Page.frameRequestedNavigation':
        this.announcedAt = Date.now();
        break;
      case 'Page.frameNavigated':
        this.onNavigated(params.frame);
        break;
      case 'Page.loadEventFired':
        if (!this.document.failed) this.emit('did-finish-load');
        break;
      case 'Network.requestWillBeSent':
        if (params.type === 'Document') {
          this.request = { id: params.requestId, url: fromEngineAddress(params.request.url) };
        }
        break;
      case 'Network.responseReceived':
        if (params.type === 'Document') {
          this.document = {
            status: params.response.status,
            statusText: params.response.statusText,
            failed: false,
          };
        }
        break;
      case 'Network.loadingFailed':
        if (params.requestId === this.request.id) this.onFailed(params.errorText, this.request.url);
        break;
    }
  }

  private onNavigated(frame: ProtocolObject): void {
    this.announcedAt = 0;
    this.hostTarget = null;
    const { unreachableUrl } = frame;
    this.document.failed = unreachableUrl !== undefined;
    if (this.document.failed) {
      // Reported already where requests are.
      if (this.request.id === '') this.onFailed('net::ERR_FAILED', fromEngineAddress(unreachableUrl));
      return;
    }
    this.url = fromEngineAddress(frame.url + (frame.urlFragment ?? ''));
    const { status, statusText } = this.document;
    this.emit('did-navigate', new CancelableEvent(), this.url, status, statusText);
  }

  private onFailed(errorText: string, url: string): void {
    this.announcedAt = 0;
    const event = new CancelableEvent();
    this.emit('did-fail-load', event, networkErrorCode(errorText), errorText, url, true);
  }
}
