// Tells the session's observers how the requests of a page ended. Observers change nothing, so the
// engine doesn't hold a request for them.

import { SECRET_PATH } from '../machine/hostPaths';
import type { WebRequestDetails } from '../types';
import { fromEngineAddress } from './addresses';
import type { DesktopSession } from './DesktopSession';
import { toResourceType } from './interceptRequests';
import type { ProtocolObject } from './ProtocolConnection';

export class RequestReporter {
  /**
   * Requests that were sent and have not ended, by the engine's requestId. The status is filled in
   * when the response comes; it stays 0 for a request that fails before.
   */
  private readonly open = new Map<string, WebRequestDetails & { statusCode: number }>();
  private count = 0;

  constructor(
    private readonly session: DesktopSession,
    private readonly contentsId: number,
    private readonly mainFrameId: string,
  ) {}

  onEvent(method: string, params: ProtocolObject): void {
    // Without an observer nothing is recorded, so a request that was sent while there was none is
    // not reported when it ends.
    if (!this.session.webRequest.isObserved()) return;
    if (method === 'Network.requestWillBeSent') this.onSent(params);
    const details = this.open.get(params.requestId);
    // Left out by onSent(), or sent while nobody observed.
    if (!details) return;
    if (method === 'Network.responseReceived') details.statusCode = params.response.status;
    else if (method === 'Network.loadingFinished' || method === 'Network.loadingFailed') {
      this.open.delete(params.requestId);
      const { webRequest } = this.session;
      if (method === 'Network.loadingFinished') webRequest.find('onCompleted', details.url)?.(details);
      else webRequest.find('onErrorOccurred', details.url)?.({ ...details, error: params.errorText });
    }
  }

  private onSent({ requestId, request, type, frameId }: ProtocolObject): void {
    // The host's own requests carry a secret and are nobody's business.
    if (request.url.includes(SECRET_PATH)) return;
    // The engine uses the same requestId again after a redirect. The new entry then replaces the
    // earlier one, so the end is reported once, with the last address.
    this.open.set(requestId, {
      id: ++this.count,
      url: fromEngineAddress(request.url),
      method: request.method,
      resourceType: toResourceType(type ?? 'Other', frameId === this.mainFrameId),
      webContentsId: this.contentsId,
      statusCode: 0,
    });
  }
}
