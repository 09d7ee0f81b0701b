// A loopback relay that is the only route of a trust check to its origin: it dials the origin directly,
// so the engine judges the chain served there and not a proxy's. It dials only origins that a running
// check asks about, and TLS runs end to end through it.

import * as http from 'node:http';
import * as net from 'node:net';
import type { Duplex } from 'node:stream';

const REQUEST_TIMEOUT_MS = 5000;

/** One entry per running check, so an authority may stand here several times. */
const relayedOrigins: string[] = [];
/** Both ends of every tunnel. */
const relayTunnels = new Map<string, Set<Duplex>>();
let trustCheckRelayPort: Promise<number> | undefined;

/** The relay's port; starts it on first need. A failed start is forgotten. */
export function startTrustCheckRelay(): Promise<number> {
  trustCheckRelayPort ??= listen().catch((error) => {
    trustCheckRelayPort = undefined;
    throw error;
  });
  return trustCheckRelayPort;
}

/** Lets the relay dial this origin until the returned function has been called for every check of it. */
export function admitRelayedOrigin(authority: string): () => void {
  relayedOrigins.push(authority);
  return () => {
    relayedOrigins.splice(relayedOrigins.indexOf(authority), 1);
    if (!relayedOrigins.includes(authority)) closeTunnelsTo(authority);
  };
}

function closeTunnelsTo(authority: string): void {
  for (const socket of relayTunnels.get(authority) ?? []) socket.destroy();
  relayTunnels.delete(authority);
}

function listen(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = http.createServer(
      {
        headersTimeout: REQUEST_TIMEOUT_MS,
        requestTimeout: REQUEST_TIMEOUT_MS,
        connectionsCheckingInterval: 1000,
      },
      (_request, response) => response.writeHead(405, { connection: 'close' }).end(),
    );
    server.on('connect', (request, client, head) => openTunnel(request.url ?? '', client, head));
    server.on('error', reject);
    server.listen(0, '127.0.0.1', () => resolve((server.address() as net.AddressInfo).port));
    server.unref();
  });
}

function openTunnel(target: string, client: Duplex, head: Buffer): void {
  const authority = target.toLowerCase();
  // A close follows every error.
  client.on('error', () => {});
  if (!relayedOrigins.includes(authority)) {
    client.end('HTTP/1.1 403 Forbidden\r\n\r\n', () => client.destroy());
    return;
  }
  const colon = authority.lastIndexOf(':');
  const host = authority.slice(0, colon).replace(/^\[|\]$/g, '');
  const origin = net.connect(Number(authority.slice(colon + 1)), host);
  origin.on('error', () => {});
  register(authority, client);
  register(authority, origin);

  origin.once('connect', () => {
    client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    origin.write(head);
    origin.pipe(client);
    client.pipe(origin);
  });
  origin.once('close', () => client.end(() => client.destroy()));
  // The engine closes a tunnel whole; one left half open would stay for the life of the application.
  client.once('end', () => origin.destroy());
  client.once('close', () => origin.destroy());
}

function register(authority: string, socket: Duplex): void {
  const sockets = relayTunnels.get(authority) ?? new Set();
  relayTunnels.set(authority, sockets.add(socket));
  socket.once('close', () => sockets.delete(socket));
}
