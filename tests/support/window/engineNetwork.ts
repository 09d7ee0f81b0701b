// The browser engine's network stack as host modules see it, over Node.js: partitions with a proxy of their
// own, a certificate store that the test fills, and every host name leading to one local server.

import { EventEmitter } from 'node:events';
import * as http from 'node:http';
import * as https from 'node:https';
import * as net from 'node:net';
import * as tls from 'node:tls';
import type {
  ClientRequest,
  ClientRequestOptions,
  Net,
  ProxyConfig,
  Session,
  Sessions,
} from '../../../host/framework/types';

/**
 * Carries requests over real sockets and reports their outcome as events. A request does nothing
 * until it is ended; then it connects, directly or through the proxy of its session, puts TLS on
 * that socket and sends HTTPS over it. The proxy is read from the session at that moment, so it
 * has to be set before the request ends. Sessions are kept by partition name and last as long as
 * this network object.
 */
export interface EngineNetwork {
  net: Net;
  session: Sessions;
  /** Names of the partitions asked for, in order. */
  partitions: string[];
}

export function engineNetwork(options: { trusted: string[]; serverPort?: number }): EngineNetwork {
  const { trusted, serverPort } = options;
  const partitions: string[] = [];
  const sessions = new Map<string, Session & { proxy?: string }>();

  function fromPartition(name: string): Session {
    // Noted before the lookup, so a name that is asked for twice is listed twice, though both
    // calls get the same session.
    partitions.push(name);
    const known = sessions.get(name);
    if (known) return known;
    const session = {
      proxy: undefined as string | undefined,
      async setProxy({ proxyRules }: ProxyConfig) {
        // "https=localhost:8080" is kept as "localhost:8080", the form that the tunnel splits into
        // host and port. Without rules the proxy is cleared and requests connect directly again.
        session.proxy = proxyRules?.replace('https=', '');
      },
      resolveProxy: async () => (session.proxy ? `PROXY ${session.proxy}` : 'DIRECT'),
      setSSLConfig() {},
      async closeAllConnections() {},
    };
    sessions.set(name, session as unknown as Session);
    return session as unknown as Session;
  }

  async function connect(
    url: URL,
    session: (Session & { proxy?: string }) | undefined,
  ): Promise<tls.TLSSocket> {
    // URL leaves the port empty when it is the default of its scheme, hence the 443.
    const port = Number(url.port || 443);
    const socket = session?.proxy
      ? await openTunnel(session.proxy, `${url.hostname}:${port}`)
      : net.connect(serverPort ?? port, '127.0.0.1');
    // The certificate is checked against localhost whatever host the URL names, which lets one
    // local certificate serve them all. The given list replaces Node's own authorities, so a
    // certificate from outside it ends in an error event.
    return tls.connect({ socket, ca: trusted, servername: 'localhost' });
  }

  function request(given: ClientRequestOptions | string): ClientRequest {
    const details = typeof given === 'string' ? { url: given } : given;
    const url = new URL(details.url);
    const events = new EventEmitter();
    const headers: Record<string, string> = {};
    let sent: http.ClientRequest | undefined;
    let aborted = false;
    // Destroying a request under way can raise an error of its own; after an abort it is
    // swallowed.
    const fail = (error: Error) => !aborted && events.emit('error', error);

    async function send(body?: string | Uint8Array): Promise<void> {
      const socket = await connect(url, details.session);
      // The handshake is still running when the socket arrives here, so a refused certificate
      // shows up as this event and not as a rejection of connect.
      socket.on('error', fail);
      const { method = 'GET' } = details;
      sent = https.request(url, { method, headers, createConnection: () => socket });
      sent.on('error', fail);
      // Exactly one event comes of an answer. A 401 is looked at first, then a location header,
      // whatever the status; in both cases no response event follows, and the redirect is reported
      // but not followed.
      sent.on('response', (response) => {
        const { statusCode = 0, headers: answered } = response;
        if (statusCode === 401) events.emit('login', { isProxy: false }, () => {});
        else if (answered.location) events.emit('redirect', statusCode, method, answered.location, {});
        else events.emit('response', response);
      });
      sent.end(body);
    }

    return Object.assign(events, {
      setHeader(name: string, value: string) {
        headers[name] = value;
      },
      write() {
        throw new Error('a body is handed over whole');
      },
      // Returns at once; a failed connection or tunnel reaches the caller as an error event.
      end: (body?: string | Uint8Array) => void send(body).catch(fail),
      abort() {
        aborted = true;
        sent?.destroy();
      },
      getUploadProgress: () => ({
        active: true,
        started: true,
        current: sent?.socket?.bytesWritten ?? 0,
        total: 0,
      }),
    }) as unknown as ClientRequest;
  }

  return {
    net: { request } as unknown as Net,
    session: { fromPartition } as unknown as Sessions,
    partitions,
  };
}

/**
 * Gives the raw socket once the proxy answers CONNECT with 200; TLS is laid over it afterwards, so
 * the proxy passes on encrypted bytes. Any other status rejects with the browser engine's own
 * error name.
 */
function openTunnel(proxy: string, authority: string): Promise<net.Socket> {
  const [host, port] = proxy.split(':');
  return new Promise((resolve, reject) => {
    const request = http.request({ host, port, method: 'CONNECT', path: authority });
    request.on('error', reject);
    request.on('connect', (response, socket) =>
      response.statusCode === 200
        ? resolve(socket as net.Socket)
        : reject(new Error('net::ERR_TUNNEL_CONNECTION_FAILED')),
    );
    request.end();
  });
}
