// Makes the running process accept the practice server's certificate, and nothing more than that,
// in `fetch` and in requests of the https module.

import { globalAgent } from 'node:https';
import { rootCertificates } from 'node:tls';

/** Where `fetch` looks for the agent that opens its connections. */
const FETCH_AGENT = Symbol.for('undici.globalDispatcher.1');

type FetchAgent = new (options: { connect: { ca: string[] } }) => object;

export function trustCertificate(certificate: string): void {
  const ca = [...rootCertificates, certificate];
  globalAgent.options.ca = ca;
  // The agent comes into being with the first use of a class of `fetch`.
  new Request('https://localhost');
  const slots = globalThis as unknown as Record<symbol, object>;
  const Agent = slots[FETCH_AGENT]?.constructor as FetchAgent | undefined;
  if (!Agent) throw new Error('This version of Node.js hides the agent of fetch.');
  slots[FETCH_AGENT] = new Agent({ connect: { ca } });
}
