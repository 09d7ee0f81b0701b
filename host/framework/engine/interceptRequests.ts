// Applies a session's request hooks to one page: the engine holds each matching request below its own
// cross-origin check, so what the hooks write into a response is what that check sees.

import type { RequestHeaders, ResponseHeaders, WebRequestDetails } from '../types';
import { fromEngineAddress } from './addresses';
import { ignoreGonePage, type PageSession } from './BrowserEngine';
import type { DesktopSession } from './DesktopSession';
import type { ProtocolObject } from './ProtocolConnection';

export interface InterceptionOptions {
  page: PageSession;
  session: DesktopSession;
  contentsId: number;
  /** Decides on a document request before it leaves; false keeps the frame where it is. */
  allowDocument(url: string, isMainFrame: boolean): boolean;
  /** Settles what the document may do before it is asked for. */
  prepareDocument(url: string): Promise<void>;
}

/** Each page numbers its own requests; this keeps the numbers of two pages apart. */
const REQUESTS_PER_PAGE = 2 ** 32;

export async function startInterception({ page, session }: InterceptionOptions): Promise<void> {
  // Documents are held whatever hooks there are, since allowDocument and prepareDocument depend on
  // it. The other patterns are read now, so a hook for further addresses needs another call.
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: '*', resourceType: 'Document' },
      ...session.webRequest.enginePatterns().map((urlPattern) => ({ urlPattern })),
    ],
  });
}

export function handlePausedRequest(options: InterceptionOptions, paused: ProtocolObject): void {
  // Both stages arrive in the same form; a status or an error reason marks the second.
  const answered = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
  const step = answered ? answerResponse(options, paused) : answerRequest(options, paused);
  // Nobody waits for the step, so its failure has to be dealt with here.
  step.catch(ignoreGonePage);
}

/**
 * The order decides who sees a request: the document checks, onBeforeRequest, a private scheme's
 * handler, then onBeforeSendHeaders. Each regular way out sends one command for requestId, without
 * which the engine would go on holding the request.
 */
async function answerRequest(options: InterceptionOptions, paused: ProtocolObject): Promise<void> {
  const { page, session, allowDocument, prepareDocument } = options;
  const { requestId, request, resourceType } = paused;
  const details = describe(options, paused);
  const fail = (errorReason: string) => page.send('Fetch.failRequest', { requestId, errorReason });
  // The main frame of a page has the id of its target.
  const isMainFrame = paused.frameId === page.targetId;

  if (resourceType === 'Document') {
    if (!allowDocument(details.url, isMainFrame)) return fail('Aborted');
    if (isMainFrame) await prepareDocument(details.url);
  }

  const before = session.webRequest.find('onBeforeRequest', details.url);
  if (before && (await ask(before, details)).cancel) return fail('BlockedByClient');

  // Answered here without the network, so the two header hooks don't see it. The handler gets
  // address and method, not the headers or the body.
  if (session.protocol.handles(details.url) && !session.isDefault) {
    const answer = await session.protocol.serve(new Request(details.url, { method: details.method }));
    return page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: answer.status,
      responseHeaders: [...answer.headers].map(([name, value]) => ({ name, value })),
      body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
    });
  }

  const sending = session.webRequest.find('onBeforeSendHeaders', details.url);
  const requestHeaders: RequestHeaders = request.headers;
  const change = sending ? await ask(sending, { ...details, requestHeaders }) : {};
  if (change.cancel) return fail('BlockedByClient');
  // Compared by identity: a hook has to answer with a new object for its headers to be sent.
  // Otherwise the engine keeps its own.
  const changed = change.requestHeaders && change.requestHeaders !== requestHeaders;
  await page.send('Fetch.continueRequest', {
    requestId,
    ...(changed && { headers: toEntries(change.requestHeaders as RequestHeaders) }),
    interceptResponse: session.webRequest.find('onHeadersReceived', details.url) !== undefined,
  });
}

async function answerResponse(options: InterceptionOptions, paused: ProtocolObject): Promise<void> {
  const { page, session } = options;
  const { requestId, responseStatusCode, responseStatusText } = paused;
  const details = describe(options, paused);
  const received = session.webRequest.find('onHeadersReceived', details.url);
  // The hook may have gone since the request was sent, and a failed request has no response to
  // change.
  if (!received || paused.responseErrorReason) return page.send('Fetch.continueRequest', { requestId });

  const responseHeaders: ResponseHeaders = {};
  // Repeated names gather in one list: two set-cookie entries become one name with two values, and
  // are split into two entries again below.
  for (const { name, value } of paused.responseHeaders ?? []) {
    responseHeaders[name] = [...(responseHeaders[name] ?? []), value];
  }
  // Without a text, 200 gives 'HTTP/1.1 200', with no space at the end.
  const statusLine = `HTTP/1.1 ${responseStatusCode} ${responseStatusText ?? ''}`.trimEnd();
  const change = await ask(received, {
    ...details,
    statusCode: responseStatusCode,
    statusLine,
    responseHeaders,
  });
  if (change.cancel) {
    await page.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    return;
  }
  if (!change.responseHeaders && !change.statusLine) {
    await page.send('Fetch.continueResponse', { requestId });
    return;
  }
  // What the hook left out comes from the response as received. 'HTTP/1.1 404 Not Found' gives 404
  // and 'Not Found'; 'HTTP/1.1 200' gives an empty phrase, which becomes 'OK'.
  const [, code, phrase] = /^\S+ (\d{3}) ?(.*)$/.exec(change.statusLine ?? statusLine) ?? [];
  await page.send('Fetch.continueResponse', {
    requestId,
    responseCode: Number(code),
    responsePhrase: phrase || 'OK',
    responseHeaders: Object.entries(change.responseHeaders ?? responseHeaders).flatMap(([name, values]) =>
      values.map((value) => ({ name, value })),
    ),
  });
}

/** Calls a hook and waits for its callback. */
function ask<Details, Answer>(
  hook: (details: Details, callback: (answer: Answer) => void) => void,
  details: Details,
): Promise<Answer> {
  // A second call of the callback has no effect; a first one that never comes leaves the request
  // held. What the hook throws at once rejects the promise.
  return new Promise((resolve) => hook(details, resolve));
}

function describe(options: InterceptionOptions, paused: ProtocolObject): WebRequestDetails {
  const { request, requestId, resourceType } = paused;
  // 'interception-job-<number>.<redirects>', the same at every stage of one request.
  const number = Number(/(\d+)\.\d+$/.exec(requestId)?.[1]);
  // For contentsId 3 and 'interception-job-12.0' the id is 3 * 2^32 + 12 = 12884901900; after a
  // redirect '12.1' gives the same.
  return {
    id: options.contentsId * REQUESTS_PER_PAGE + number,
    url: fromEngineAddress(request.url),
    method: request.method,
    resourceType: toResourceType(resourceType, paused.frameId === options.page.targetId),
    webContentsId: options.contentsId,
  };
}

export function toResourceType(type: string, isMainFrame: boolean): string {
  // 'XHR' and 'Fetch' both become 'xhr'; 'Stylesheet' becomes 'stylesheet'.
  if (type === 'Document') return isMainFrame ? 'mainFrame' : 'subFrame';
  return type === 'Fetch' ? 'xhr' : type.toLowerCase();
}

function toEntries(headers: RequestHeaders): { name: string; value: string }[] {
  return Object.entries(headers).map(([name, value]) => ({ name, value }));
}
