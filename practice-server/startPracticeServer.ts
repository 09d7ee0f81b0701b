// Starts the practice server inside the running process, for tests, and for the command line.

import { createServer, globalAgent } from 'node:https';
import type { AddressInfo } from 'node:net';
import * as tls from 'node:tls';
import { getRequestListener } from '@hono/node-server';
import settingsFile from '../settings.json';
import { loadCertificate } from './certificate';
import { createPracticeApp } from './createPracticeApp';
import type { FlagSetName } from './flagSets';
import { keepWorld } from './keepWorld';
import { PracticeControl } from './PracticeControl';
import { PracticeWorld, type WorldSettings } from './PracticeWorld';
import type { SeedName, SeedSize } from './seed/loadSeed';
import practiceSettings from './settings.practice.json';

const HOST = '127.0.0.1';
const DEFAULT_PORT = 8443;
const KEEP_ALIVE_MS = 60_000;
/** Where `fetch` looks for the agent that opens its connections. */
const FETCH_AGENT = Symbol.for('undici.globalDispatcher.1');

type FetchAgent = new (options: { connect: { ca: string } }) => object;
type TrustingTls = { setDefaultCACertificates?: (certificates: string[]) => void };

export interface PracticeServerOptions {
  /** 0 takes any free port. */
  port?: number;
  /** The address by which the client reaches the server, when it isn't the server's own. */
  publicUrl?: string;
  seed?: SeedName;
  size?: SeedSize;
  flags?: FlagSetName;
  /** Where the certificate is kept. */
  certificateFolder?: string;
  /** File that the rows come from and go to, so that the practice goes on after the next start; it begins anew without one. */
  keepIn?: string;
  /** Values of the client's settings, when it does not run with those of a practice build. */
  settings?: WorldSettings;
}

export interface PracticeServer {
  url: string;
  /** Ids of the synthetic rows by name, after the latest reset. */
  readonly ids: Record<string, string>;
  control: PracticeControl;
  stop: () => Promise<void>;
}

export async function startPracticeServer(options: PracticeServerOptions = {}): Promise<PracticeServer> {
  const { port = DEFAULT_PORT, seed = 'default', size = 'normal', flags = 'default' } = options;
  const certificate = await loadCertificate(options.certificateFolder ?? '.cache/practice');
  trustCertificate(certificate.cert);
  const settings = options.settings ?? { ...settingsFile, ...practiceSettings };
  const world = new PracticeWorld({ signingKey: certificate.key, settings, seed, size });
  const stopKeeping = options.keepIn ? keepWorld(world, options.keepIn) : null;
  const control = new PracticeControl(world);
  for (const { profile } of world.organisations) control.setFlags(profile.key, flags);

  const app = createPracticeApp(world, control);
  const server = createServer(certificate, getRequestListener(app.fetch, { overrideGlobalObjects: false }));
  // Making a large caseload takes longer than connections are kept otherwise; a client would find its own cut.
  server.keepAliveTimeout = KEEP_ALIVE_MS;
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, HOST, resolve);
  });
  const url = `https://localhost:${(server.address() as AddressInfo).port}`;
  world.url = options.publicUrl ?? url;

  return {
    url,
    get ids() {
      return control.ids;
    },
    control,
    stop: async () => {
      stopKeeping?.();
      world.delayedWork.cancel();
      world.rules.remove();
      server.closeAllConnections();
      await new Promise<void>((resolve) => server.close(() => resolve()));
    },
  };
}

/** Makes `fetch` and the https module of the running process accept this certificate, and no other. */
function trustCertificate(ca: string): void {
  const { setDefaultCACertificates } = tls as TrustingTls;
  if (setDefaultCACertificates) {
    setDefaultCACertificates([ca]);
    return;
  }
  // An older Node.js takes it from its agents alone.
  globalAgent.options.ca = ca;
  // The agent comes into being with the first use of a class of `fetch`.
  new Request('https://localhost');
  const slots = globalThis as unknown as Record<symbol, object>;
  const Agent = slots[FETCH_AGENT]?.constructor as FetchAgent | undefined;
  if (!Agent) throw new Error('This version of Node.js hides the agent of fetch.');
  slots[FETCH_AGENT] = new Agent({ connect: { ca } });
}
