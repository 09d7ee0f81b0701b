// Asks the browser engine, which judges chains against the operating system's certificate store, whether
// it accepts an address: true once the origin itself has answered over TLS. The answer concerns the chain
// served now, never a pooled connection, a resumed session, a cache or a proxy's reply.

import type { Net, Session, Sessions } from '../framework/types';
import {
  borrowTrustCheckPartition,
  retireTrustCheckPartition,
  returnTrustCheckPartition,
} from './trustCheckPartitions';
import { admitRelayedOrigin, startTrustCheckRelay } from './trustCheckRelay';

/** A suite that the engine's TLS library does not have, so disabling it disables nothing. */
const UNIMPLEMENTED_CIPHER_SUITE = 0x0005;
/** How the engine reports a 407 from the origin itself, after it has verified the origin's chain. */
const ORIGIN_ANSWERED_407 = /\bERR_UNEXPECTED_PROXY_AUTH\b/;

export interface TrustCheckEngine {
  net: Pick<Net, 'request'>;
  session: Pick<Sessions, 'fromPartition'>;
}

/** Never rejects: whatever proves nothing is a no. */
export async function deviceTrustsUrl(
  engine: TrustCheckEngine,
  url: string,
  timeoutMs: number,
): Promise<boolean> {
  if (!/^https:\/\//i.test(url)) return false;
  const check = new AbortController();
  const timer = setTimeout(() => check.abort(), timeoutMs);
  const timedOut = new Promise<false>((resolve) => {
    check.signal.addEventListener('abort', () => resolve(false));
  });
  try {
    return await Promise.race([askEngine(engine, url, check.signal), timedOut]);
  } catch {
    return false;
  } finally {
    clearTimeout(timer);
    check.abort();
  }
}

async function askEngine(engine: TrustCheckEngine, url: string, signal: AbortSignal): Promise<boolean> {
  const relayPort = await startTrustCheckRelay();
  const name = await borrowTrustCheckPartition();
  if (signal.aborted) {
    returnTrustCheckPartition(name);
    return false;
  }
  let partition: Session;
  try {
    // Awaited even when the check has given up: connections still closing would cut off the next check's.
    partition = await emptiedPartition(engine, name, url, relayPort);
  } catch {
    retireTrustCheckPartition(name);
    return false;
  }
  try {
    return !signal.aborted && (await originAnswers(engine, partition, url, signal));
  } finally {
    returnTrustCheckPartition(name);
  }
}

/** The closing of the connections comes last, between the changes of configuration and the request. */
async function emptiedPartition(
  { session }: TrustCheckEngine,
  name: string,
  url: string,
  relayPort: number,
): Promise<Session> {
  const partition = session.fromPartition(name);
  await routeThroughRelay(partition, url, relayPort);
  forgetTlsSessions(partition);
  await partition.closeAllConnections();
  return partition;
}

/**
 * Only https takes the relay: the verifier fetches missing intermediate certificates over plain http,
 * and those must still arrive.
 */
async function routeThroughRelay(partition: Session, url: string, relayPort: number): Promise<void> {
  const relay = `127.0.0.1:${relayPort}`;
  await partition.setProxy({
    mode: 'fixed_servers',
    proxyRules: `https=${relay}`,
    // Removes the engine's own direct route for loopback hosts.
    proxyBypassRules: '<-loopback>',
  });
  const route = await partition.resolveProxy(url);
  if (route !== `PROXY ${relay}`) throw new Error('the partition would not take the relay');
}

/** Every change of the TLS configuration empties the session cache; these two leave it as it was. */
function forgetTlsSessions(partition: Session): void {
  partition.setSSLConfig({ disabledCipherSuites: [UNIMPLEMENTED_CIPHER_SUITE] });
  partition.setSSLConfig({});
}

async function originAnswers(
  { net }: TrustCheckEngine,
  session: Session,
  url: string,
  signal: AbortSignal,
): Promise<boolean> {
  const { hostname, port } = new URL(url);
  const dismissOrigin = admitRelayedOrigin(`${hostname}:${port || 443}`.toLowerCase());
  try {
    const request = net.request({
      method: 'GET',
      url,
      session,
      credentials: 'omit',
      useSessionCookies: false,
      cache: 'no-store',
      redirect: 'manual',
    });
    try {
      return await new Promise<boolean>((resolve) => {
        signal.addEventListener('abort', () => resolve(false));
        request.on('response', (response) => {
          response.on('error', () => {});
          // A proxy that refuses the tunnel is the only one whose reply comes up as an answer.
          resolve(response.statusCode !== 407);
        });
        request.on('redirect', () => resolve(true));
        request.on('login', ({ isProxy }) => resolve(isProxy === false));
        request.on('error', (error) => resolve(ORIGIN_ANSWERED_407.test(error.message)));
        request.end();
      });
    } finally {
      request.abort();
    }
  } finally {
    dismissOrigin();
  }
}
