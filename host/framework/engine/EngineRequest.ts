// One request through the browser engine's own network stack, in a storage context apart from the
// window's: a hidden page is sent to the address, and the engine holds the request and its answer for us.
// No document is ever shown, no other site's rules apply, and nothing is kept.

import { EventEmitter } from 'node:events';
import type { ClientRequest, ClientRequestEvents, ClientRequestOptions, IncomingMessage } from '../types';
import { type BrowserEngine, ignoreGonePage, type PageSession } from './BrowserEngine';
import type { DesktopSession } from './DesktopSession';
import type { ProtocolObject } from './ProtocolConnection';

/**
 * Carries out one request by sending a hidden page to its address and stepping in where the engine
 * pauses. end() starts run(), which makes the page and navigates it; onEvent() then puts method,
 * headers and body into the paused request, and onAnswer() turns the paused answer into events,
 * with the whole body as one chunk. The state goes from open over sent and answered to closed, and
 * decides which failures are still told. close() also ends the hidden page, after an answer as
 * after a failure or an abort.
 */
class EngineResponse
  extends EventEmitter<{ data: [chunk: Buffer]; end: []; error: [error: Error] }>
  implements IncomingMessage
{
  readonly headers: Record<string, string | string[]> = {};

  constructor(
    readonly statusCode: number,
    readonly statusMessage: string,
    headers: { name: string; value: string }[],
  ) {
    super();
    for (const { name, value } of headers) {
      // Lower-cased names let onAnswer() find the location however the server spells it. A
      // repeated name grows into a list in order of arrival: a, then [a, b], then [a, b, c].
      const key = name.toLowerCase();
      const known = this.headers[key];
      this.headers[key] = known === undefined ? value : [known, value].flat();
    }
  }
}

export class EngineRequest extends EventEmitter<ClientRequestEvents> implements ClientRequest {
  private readonly headers: Record<string, string>;
  private readonly body: Buffer[] = [];
  private page: PageSession | null = null;
  private state: 'open' | 'sent' | 'answered' | 'closed' = 'open';

  constructor(
    private readonly engine: BrowserEngine,
    private readonly session: DesktopSession,
    private readonly options: ClientRequestOptions,
  ) {
    super();
    this.headers = { ...options.headers };
  }

  setHeader(name: string, value: string): void {
    this.headers[name] = value;
  }

  write(chunk: string | Uint8Array): void {
    // Text becomes UTF-8 and bytes are copied, so the caller may reuse its array after the call.
    this.body.push(Buffer.from(chunk as Uint8Array));
  }

  end(chunk?: string | Uint8Array): void {
    if (chunk !== undefined) this.write(chunk);
    this.run().catch((error: Error) => this.fail(error));
  }

  abort(): void {
    if (this.state === 'closed') return;
    this.close();
    this.emit('abort');
  }

  /** The engine reports no steps on the way: everything counts as sent once the answer is there. */
  getUploadProgress(): { active: boolean; started: boolean; current: number; total: number } {
    const total = this.body.reduce((sum, chunk) => sum + chunk.length, 0);
    const started = this.state !== 'open';
    return { active: this.state === 'sent', started, current: this.state === 'answered' ? total : 0, total };
  }

  private async run(): Promise<void> {
    const page = await this.engine.createHiddenPage(await this.session.contextId());
    this.page = page;
    // An abort during the wait found no page to close, so that is done here; close() doesn't emit
    // its event a second time.
    if (this.state === 'closed') {
      this.close();
      return;
    }
    // The listener and the interception have to stand before the navigation, or the request would
    // leave without its method, headers and body.
    page.onEvent((method, params) => this.onEvent(page, method, params).catch(ignoreGonePage));
    await Promise.all([
      page.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 }),
      page.send('Network.setCacheDisabled', { cacheDisabled: true }),
      page.send('Fetch.enable', { patterns: [{ urlPattern: '*' }], handleAuthRequests: true }),
    ]);
    page.resume();
    this.state = 'sent';
    const { errorText } = await page.send('Page.navigate', { url: this.options.url });
    // The answer can come before the navigation settles. From then on an error text no longer
    // counts as a failure of the request.
    if (errorText && this.state === 'sent') throw new Error(errorText);
  }

  private async onEvent(page: PageSession, method: string, params: ProtocolObject): Promise<void> {
    if (method === 'Fetch.authRequired') this.onChallenge(page, params);
    if (method !== 'Fetch.requestPaused') return;
    // A status marks a pause at the answer, an error reason one at a failed request, which goes on
    // so that the navigation reports the failure to run(). With neither, the request itself waits
    // to be sent.
    const { requestId, responseStatusCode } = params;
    if (responseStatusCode !== undefined) await this.onAnswer(page, params);
    else if (params.responseErrorReason) await page.send('Fetch.continueRequest', { requestId });
    else {
      const body = Buffer.concat(this.body);
      await page.send('Fetch.continueRequest', {
        requestId,
        interceptResponse: true,
        method: this.options.method ?? 'GET',
        headers: Object.entries(this.headers).map(([name, value]) => ({ name, value })),
        ...(body.length > 0 && { postData: body.toString('base64') }),
      });
    }
  }

  private async onAnswer(page: PageSession, params: ProtocolObject): Promise<void> {
    const { requestId, responseStatusCode, responseStatusText = '', responseHeaders = [] } = params;
    const response = new EngineResponse(responseStatusCode, responseStatusText, responseHeaders);
    const { location } = response.headers;
    const { redirect = 'follow', method = 'GET', url } = this.options;
    // A 304 without a location is a plain response, and so is an answer whose location came twice
    // and is a list.
    if (responseStatusCode >= 300 && responseStatusCode < 400 && typeof location === 'string') {
      if (redirect === 'follow') {
        await page.send('Fetch.continueResponse', { requestId });
        return;
      }
      this.state = 'answered';
      if (redirect === 'error') throw this.fail(new Error('The request was redirected'));
      const headers = Object.fromEntries(
        Object.entries(response.headers).map(([name, value]) => [name, [value].flat()]),
      );
      // No redirect has been followed on this way, so a relative location such as /next belongs to
      // the request's own address.
      this.emit('redirect', responseStatusCode, method, new URL(location, url).href, headers);
      this.close();
      return;
    }
    this.state = 'answered';
    // Listeners for data and end can be added during this event, since the body is fetched only
    // afterwards. The page has to stay open until then, because the engine still holds the body.
    this.emit('response', response);
    const { body, base64Encoded } = await page.send('Fetch.getResponseBody', { requestId });
    response.emit('data', Buffer.from(body, base64Encoded ? 'base64' : 'utf8'));
    response.emit('end');
    this.close();
  }

  private onChallenge(page: PageSession, { requestId, authChallenge }: ProtocolObject): void {
    const answer = (username?: string, password?: string) => {
      const response = username === undefined ? 'CancelAuth' : 'ProvideCredentials';
      const authChallengeResponse = { response, username, password };
      page.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(ignoreGonePage);
    };
    const { hostname, port } = new URL(authChallenge.origin);
    const { scheme, realm, source } = authChallenge;
    const challenge = { isProxy: source === 'Proxy', scheme, realm, host: hostname, port: Number(port) };
    // Without a listener for login, emit() returns false and the challenge is cancelled, so the
    // request doesn't stay paused.
    if (!this.emit('login', challenge, answer)) answer();
  }

  private fail(error: Error): Error {
    // Once the request is closed, later errors stay silent. Otherwise listeners get close before
    // error.
    if (this.state !== 'closed') {
      this.close();
      this.emit('error', error);
    }
    return error;
  }

  private close(): void {
    const wasOpen = this.state !== 'closed';
    this.state = 'closed';
    const targetId = this.page?.targetId;
    if (targetId) this.engine.send('Target.closeTarget', { targetId }).catch(ignoreGonePage);
    if (wasOpen) this.emit('close');
  }
}
