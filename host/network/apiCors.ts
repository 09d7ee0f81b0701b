// Lets the page call the maker's servers, which send no cross-origin headers of their own: writes the
// grant into their responses. A server that decides for itself, the identity provider above all, keeps
// its own decision, and nobody else's host under the shared hosting domain is ever granted.

import { settings } from '../../src/config/settings';
import type { RequestHeaders, ResponseHeaders, Session } from '../framework/types';
import { type ApiHostAllowlist, GRANTABLE_SUFFIX, hostOf, isNamespaceGated } from './apiHosts';

const MAX_OPEN_REQUESTS = 1000;
const ALLOWED_METHODS = 'GET, POST, PUT, PATCH, DELETE, OPTIONS';
const DEFAULT_ALLOWED_HEADERS =
  'Authorization, Content-Type, Accept, Accept-Language, Content-Language, X-Requested-With, ' +
  'Sentry-Trace, Baggage, InitialSyncRequestId';

/** Requests that the hooks see; a shipped build grants no local program. */
export function apiUrlFilter({ isPackaged }: { isPackaged: boolean }): string[] {
  return [
    `https://*${GRANTABLE_SUFFIX}/*`,
    `https://${settings.platformDomain}/*`,
    `https://*.${settings.platformDomain}/*`,
    ...(isPackaged ? [] : ['http://localhost:*/*', 'http://127.0.0.1:*/*']),
  ];
}

export function makeIsInjectableApiRequest(
  getAllowlist: () => Pick<ApiHostAllowlist, 'isAllowed'>,
): (url: string) => boolean {
  return (url) => !isNamespaceGated(hostOf(url)) || getAllowlist().isAllowed(url);
}

export interface ApiCorsOptions {
  session: Pick<Session, 'webRequest'>;
  urlFilter: string[];
  /** Origin that is granted to a request which names none. */
  defaultOrigin: string;
  isIdentityProviderRequest(url: string): boolean;
  isInjectableApiRequest(url: string): boolean;
  /** Off unless asked for: it writes server addresses. */
  logRequests: boolean;
}

export function installApiCorsHandler(options: ApiCorsOptions): void {
  const { webRequest } = options.session;
  const filter = { urls: options.urlFilter };
  const origins = new Map<number, string>();
  const preflightHeaders = new Map<number, string>();
  const isGranted = (url: string) =>
    !options.isIdentityProviderRequest(url) && options.isInjectableApiRequest(url);

  webRequest.onBeforeSendHeaders(filter, ({ id, url, requestHeaders }, callback) => {
    if (isGranted(url)) {
      record(preflightHeaders, id, requestHeaders, 'Access-Control-Request-Headers');
      record(origins, id, requestHeaders, 'Origin');
    }
    callback({ requestHeaders });
  });

  webRequest.onHeadersReceived(filter, ({ id, url, method, responseHeaders = {} }, callback) => {
    if (!isGranted(url)) {
      callback({});
      return;
    }
    const headers: ResponseHeaders = Object.fromEntries(
      Object.entries(responseHeaders).filter(([name]) => !name.toLowerCase().startsWith('access-control-')),
    );
    headers['Access-Control-Allow-Origin'] = [origins.get(id) ?? options.defaultOrigin];
    headers['Access-Control-Allow-Methods'] = [ALLOWED_METHODS];
    headers['Access-Control-Allow-Headers'] = [preflightHeaders.get(id) ?? DEFAULT_ALLOWED_HEADERS];
    headers['Access-Control-Expose-Headers'] = ['*'];
    origins.delete(id);
    preflightHeaders.delete(id);
    callback({
      responseHeaders: headers,
      // These servers refuse preflights whatever the origin.
      ...(method === 'OPTIONS' && { statusLine: 'HTTP/1.1 200 OK' }),
    });
  });

  if (options.logRequests) logRequests(webRequest, filter);
}

function logRequests(webRequest: Session['webRequest'], filter: { urls: string[] }): void {
  webRequest.onCompleted(filter, ({ method, statusCode, url }) =>
    console.log(`[api] ${method} ${statusCode} ${withoutQuery(url)}`),
  );
  webRequest.onErrorOccurred({ urls: ['<all_urls>'] }, ({ method, error, url }) => {
    if (!url.startsWith('devtools')) console.log(`[api-err] ${method} ${error} ${withoutQuery(url)}`);
  });
}

/** The sign-in address holds a one-time code in its query. */
function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, '');
}

function record(table: Map<number, string>, id: number, headers: RequestHeaders, name: string): void {
  const value = headers[name] ?? headers[name.toLowerCase()];
  if (value === undefined) return;
  table.set(id, value);
  // A request that fails on the way has no answer to take its entry; the oldest such entry goes.
  const [oldest] = table.keys();
  if (table.size > MAX_OPEN_REQUESTS && oldest !== undefined) table.delete(oldest);
}
