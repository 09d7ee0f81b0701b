// Finds out whether this device reaches the servers that the app depends on, and whether somebody between them signs the
// traffic anew. It only informs: nothing waits for it or is refused because of it.
import { isE2eSyncDisabled } from '../../config/e2eMode';
import { errorMessage } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { buildNetworkCheckServices, hostNameOf } from './buildNetworkCheckServices';
import { NativeTlsProbe } from './NativeTlsProbe';
import type {
  CertVerdict,
  CheckStatus,
  NetworkCheckEnv,
  NetworkCheckOptions,
  NetworkCheckReport,
  NetworkCheckResult,
  NetworkCheckService,
  TlsProbeResult,
} from './networkCheckTypes';
import { PUBLIC_ROOT_CA_FINGERPRINTS } from './publicRootCertificates';

const DEFAULT_TIMEOUT_MS = 8000;

const log = logger.child('LoginNetworkCheck');

/** Null while the test mode keeps the app off the network. */
export async function runLoginNetworkCheck(
  options: NetworkCheckOptions = {},
): Promise<NetworkCheckReport | null> {
  if (isE2eSyncDisabled()) return null;
  // The default also applies when the caller passes timeoutMs as undefined, as the hook may do.
  const { timeoutMs = DEFAULT_TIMEOUT_MS } = options;
  // The servers are probed at the same time, and the results keep the order of the services. One
  // failing server can't reject the whole, because probe turns every failure into an answer. The
  // limit holds for one attempt: when the host's attempt fails, the page's attempt starts with the
  // full time again.
  const results = await Promise.all(
    buildNetworkCheckServices(options).map(async (service) =>
      judge(service, await probe(service.url, timeoutMs)),
    ),
  );
  const report = { overall: worstStatus(results), checkedAt: Date.now(), results };
  if (report.overall !== 'ok') {
    const troubled = results.filter(({ status }) => status !== 'ok').map(describeTrouble);
    log.info(`login network check: ${report.overall} — ${troubled.join(', ')}`);
  }
  return report;
}

/** What the report says about the environment's own servers. */
export function resultsForEnvironment(
  report: NetworkCheckReport | null | undefined,
  { ostrelUrl, initialSyncUrl }: Pick<NetworkCheckEnv, 'ostrelUrl' | 'initialSyncUrl'>,
): NetworkCheckResult[] {
  // Matches by host rather than by key: a server that the fixed list already holds gets no 'env-'
  // entry, yet its result belongs to the environment too. Empty addresses are dropped first.
  const hosts = [ostrelUrl, initialSyncUrl].filter(Boolean).map(hostNameOf);
  return report?.results.filter(({ host }) => hosts.includes(host)) ?? [];
}

export function worstStatus(results: readonly Pick<NetworkCheckResult, 'status'>[]): CheckStatus {
  const statuses = results.map(({ status }) => status);
  // The order of this list is the ranking: a warning followed by an error gives 'error'. No
  // results at all give 'ok'.
  return (['error', 'warning'] as const).find((status) => statuses.includes(status)) ?? 'ok';
}

async function probe(url: string, timeoutMs: number): Promise<TlsProbeResult> {
  try {
    // The await is needed here: without it a rejection would pass by the catch and fail the whole
    // check.
    return await NativeTlsProbe.probe(url, timeoutMs);
  } catch (error) {
    return {
      ok: false,
      httpStatus: -1,
      latencyMs: timeoutMs,
      trustedBySystem: false,
      certsInspected: false,
      chain: [],
      errorCode: 'connect',
      errorMessage: errorMessage(error),
    };
  }
}

function judge(service: NetworkCheckService, probed: TlsProbeResult): NetworkCheckResult {
  const { httpStatus, latencyMs, trustedBySystem, chain, errorCode } = probed;
  const certVerdict = certVerdictOf(service.url, probed);
  return {
    ...service,
    host: hostNameOf(service.url),
    reachable: probed.ok,
    httpStatus,
    latencyMs,
    certVerdict,
    trustedBySystem,
    chain,
    errorCode,
    status: serviceCheckStatus(service.critical, certVerdict, probed),
  };
}

function certVerdictOf(url: string, { certsInspected, chain }: TlsProbeResult): CertVerdict {
  if (!/^https:/i.test(url)) return 'no-tls';
  // Must come before the search below, where an empty chain would match no authority and pass for
  // 'resigned'.
  if (!certsInspected || chain.length === 0) return 'not-checked';
  // One known certificate anywhere in the chain is enough, whatever its position. The set holds
  // lower-case digits, hence the conversion.
  const isPublic = chain.some(({ sha256 }) => PUBLIC_ROOT_CA_FINGERPRINTS.has(sha256.toLowerCase()));
  return isPublic ? 'original' : 'resigned';
}

function serviceCheckStatus(critical: boolean, verdict: CertVerdict, probed: TlsProbeResult): CheckStatus {
  // Distrust counts only if the host has inspected the certificates; the page's own probe merely
  // repeats there whether it got an answer.
  const isRejected = probed.certsInspected && !probed.trustedBySystem;
  if (!probed.ok || isRejected) return critical ? 'error' : 'warning';
  // Reached only by servers that answered and weren't rejected. A new signature that the device
  // trusts is thus a warning, even for a critical server; one that it rejects has already become
  // an error above.
  return verdict === 'resigned' ? 'warning' : 'ok';
}

/**
 * Gives, for example, 'a.example:resigned' for a server that answered, and
 * 'a.example:resigned+unreachable(timeout)' when a foreign chain was captured but the probe
 * failed.
 */
function describeTrouble({ host, reachable, certVerdict, errorCode }: NetworkCheckResult): string {
  if (reachable) return `${host}:${certVerdict}`;
  return `${host}:${certVerdict === 'resigned' ? 'resigned+' : ''}unreachable(${errorCode})`;
}
