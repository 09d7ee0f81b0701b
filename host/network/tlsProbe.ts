// Tells the network check of the sign-in screen whether a service answers and which certificate chain
// reaches this device. The probe accepts any chain, so that a re-signed one is captured instead of being
// fatal; therefore it never opens a connection outside the known host zones.

import type { X509Certificate } from 'node:crypto';
import * as http from 'node:http';
import * as https from 'node:https';
import type { TLSSocket } from 'node:tls';
import { settings } from '../../src/config/settings';
import { CALLS } from '../channels';
import type { TlsProbeResult } from '../contract';
import type { IpcMain } from '../framework/types';
import { chainFromPeerCert } from './chainFromPeerCert';
import { deviceTrustsUrl, type TrustCheckEngine } from './deviceTrustsUrl';

const DEFAULT_TIMEOUT_MS = 8000;
const MIN_TIMEOUT_MS = 1000;
const MAX_TIMEOUT_MS = 60_000;
const TIMEOUT_MESSAGE = 'tls-probe-timeout';

/** The zones of the services that the diagnostics probe; not the allowlist of the page's API calls. */
export const ALLOWED_HOST_SUFFIXES = [
  settings.platformDomain,
  settings.auth0.domain,
  settings.hostingSuffix,
  settings.errorReporting.ingestDomain,
].map((zone) => (zone.startsWith('.') ? zone : `.${zone}`));

const LOOPBACK_HOSTS = new Set(['localhost', '127.0.0.1', '[::1]']);

/** A server of this machine that the page knows under a public address. */
export interface LocalServer {
  /** With the port that the page's addresses name. */
  host: string;
  /** Where its requests really go. */
  port: number;
  /** Its own, which nobody else has signed. */
  certificate: X509Certificate;
}

export interface TlsProbeOptions extends Partial<TrustCheckEngine> {
  /** Only for a build that runs from the source tree against a local server. */
  allowLoopback: boolean;
  /** In PEM form; those that Node knows unless given. */
  publicRoots?: readonly string[];
  localServer?: LocalServer | null;
}

type Captured = Pick<TlsProbeResult, 'trustedBySystem' | 'certsInspected' | 'chain'>;
type DeviceTrusts = (url: string, timeoutMs: number) => Promise<boolean>;

export function installTlsProbeBridge(options: TlsProbeOptions & { ipcMain: Pick<IpcMain, 'handle'> }): void {
  options.ipcMain.handle(CALLS.tlsProbe, (_event, url: unknown, timeoutMs?: unknown) =>
    probeUrl(String(url), clampTimeout(timeoutMs), options),
  );
}

/** Never rejects: every outcome is a result. */
export async function probeUrl(
  rawUrl: string,
  timeoutMs: number,
  options: TlsProbeOptions,
): Promise<TlsProbeResult> {
  const { net, session, localServer } = options;
  const deviceTrusts: DeviceTrusts | undefined =
    net && session && ((url, limitMs) => deviceTrustsUrl({ net, session }, url, limitMs));
  const url = realAddress(rawUrl, localServer);
  return withDeviceTrust(await probeDirectly(url, timeoutMs, options), url, timeoutMs, deviceTrusts);
}

function realAddress(rawUrl: string, localServer?: LocalServer | null): string {
  const url = URL.parse(rawUrl);
  if (!url || url.host !== localServer?.host) return rawUrl;
  url.port = String(localServer.port);
  return url.href;
}

/**
 * The direct connection knows only the public roots; the device may trust more. Its yes overrules the
 * direct no, and nothing turns a yes into a no.
 */
export async function withDeviceTrust(
  result: TlsProbeResult,
  rawUrl: string,
  timeoutMs: number,
  deviceTrusts?: DeviceTrusts,
): Promise<TlsProbeResult> {
  if (!deviceTrusts || !result.ok || !result.certsInspected || result.trustedBySystem) return result;
  try {
    return (await deviceTrusts(rawUrl, timeoutMs)) === true ? { ...result, trustedBySystem: true } : result;
  } catch {
    return result;
  }
}

export function isProbeHostAllowed(hostname: string, allowLoopback: boolean): boolean {
  const host = hostname.toLowerCase().replace(/\.$/, '');
  if (LOOPBACK_HOSTS.has(host)) return allowLoopback;
  return host !== '' && ALLOWED_HOST_SUFFIXES.some((zone) => host === zone.slice(1) || host.endsWith(zone));
}

export function mapErrorCode(error: unknown): string {
  const { message, code } = (error ?? {}) as { message?: string; code?: string };
  if (message === TIMEOUT_MESSAGE) return 'timeout';
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') return 'dns';
  if (code === 'ETIMEDOUT') return 'timeout';
  return /^ERR_(?:TLS|SSL)/.test(code ?? '') ? 'tls' : 'connect';
}

function clampTimeout(timeoutMs: unknown): number {
  const wanted = (typeof timeoutMs === 'number' && timeoutMs) || DEFAULT_TIMEOUT_MS;
  return Math.min(Math.max(wanted, MIN_TIMEOUT_MS), MAX_TIMEOUT_MS);
}

async function probeDirectly(
  rawUrl: string,
  timeoutMs: number,
  { allowLoopback, publicRoots, localServer }: TlsProbeOptions,
): Promise<TlsProbeResult> {
  const startedAt = performance.now();
  const result = (outcome: Partial<TlsProbeResult>): TlsProbeResult => ({
    ok: false,
    httpStatus: -1,
    latencyMs: Math.round(performance.now() - startedAt),
    trustedBySystem: false,
    certsInspected: false,
    chain: [],
    errorCode: '',
    errorMessage: '',
    ...outcome,
  });

  const url = URL.parse(rawUrl);
  if (!url) return result({ errorCode: 'invalid-url', errorMessage: 'unparseable URL' });
  if (url.protocol !== 'https:' && url.protocol !== 'http:') {
    return result({ errorCode: 'invalid-url', errorMessage: 'not an http(s) URL' });
  }
  const onExpectedPort = url.port === '' || LOOPBACK_HOSTS.has(url.hostname);
  if (!onExpectedPort || !isProbeHostAllowed(url.hostname, allowLoopback)) {
    return result({ errorCode: 'blocked', errorMessage: 'host not in diagnostics allowlist' });
  }

  let captured: Captured = { trustedBySystem: url.protocol === 'http:', certsInspected: false, chain: [] };
  try {
    const httpStatus = await requestHeaders(url, timeoutMs, (socket) => {
      captured = isServerOf(socket, localServer)
        ? { trustedBySystem: true, certsInspected: false, chain: [] }
        : inspect(socket, publicRoots);
    });
    return result({ ok: true, httpStatus, ...captured });
  } catch (error) {
    const errorMessage = (error as Error | null)?.message || String(error);
    return result({ ...captured, errorCode: mapErrorCode(error), errorMessage });
  }
}

/** Gives the status as soon as the headers are there, over a connection made for this request alone. */
function requestHeaders(url: URL, timeoutMs: number, onSecure: (socket: TLSSocket) => void): Promise<number> {
  return new Promise((resolve, reject) => {
    const options = {
      agent: false as const,
      timeout: timeoutMs,
      // Node gives each of several addresses a quarter of a second, in which a slow line may not answer.
      autoSelectFamilyAttemptTimeout: Math.round(timeoutMs / 4),
    };
    // Not verified here, because a chain that fails is what the check is about; nothing is sent but a GET.
    const request =
      url.protocol === 'https:'
        ? https.get(url, { ...options, rejectUnauthorized: false })
        : http.get(url, options);
    request.on('socket', (socket) => socket.once('secureConnect', () => onSecure(socket as TLSSocket)));
    request.on('timeout', () => request.destroy(new Error(TIMEOUT_MESSAGE)));
    request.on('error', reject);
    request.on('response', (response) => {
      response.on('error', () => {});
      resolve(response.statusCode ?? -1);
      request.destroy();
    });
  });
}

function isServerOf(socket: TLSSocket, localServer?: LocalServer | null): boolean {
  return localServer?.certificate.raw.equals(socket.getPeerCertificate().raw) === true;
}

function inspect(socket: TLSSocket, publicRoots?: readonly string[]): Captured {
  const chain = chainFromPeerCert(socket.getPeerCertificate(true), undefined, publicRoots);
  return { trustedBySystem: socket.authorized, certsInspected: chain.length > 0, chain };
}
