// What a network check asks and answers.
import type { TlsProbeResult } from '../../../host/contract';
import type { DiscoveredEnv } from '../../config/environmentKeys';

export type { TlsProbeResult };

/** One server to probe. */
export interface NetworkCheckService {
  /** Unique within a report. */
  readonly key: string;
  readonly label: string;
  readonly url: string;
  /** Without it, sign-in or sync can't work. */
  readonly critical: boolean;
}

export type CertVerdict =
  | 'original'
  /** No public authority stands in the chain: a filter or proxy signed it. */
  | 'resigned'
  | 'not-checked'
  | 'no-tls';

export type CheckStatus = 'ok' | 'warning' | 'error';

export interface NetworkCheckResult
  extends NetworkCheckService,
    Pick<TlsProbeResult, 'httpStatus' | 'latencyMs' | 'trustedBySystem' | 'errorCode'> {
  readonly host: string;
  readonly reachable: boolean;
  readonly certVerdict: CertVerdict;
  /** From the server's certificate up. */
  readonly chain: TlsProbeResult['chain'];
  readonly status: CheckStatus;
}

export interface NetworkCheckReport {
  readonly overall: CheckStatus;
  /** Milliseconds since the epoch. */
  readonly checkedAt: number;
  readonly results: readonly NetworkCheckResult[];
}

export type NetworkCheckEnv = Pick<DiscoveredEnv, 'name' | 'ostrelUrl' | 'initialSyncUrl'>;

export interface NetworkCheckOptions {
  /** Checks the servers of the active environment too. */
  readonly includeEnvHosts?: boolean;
  readonly envs?: readonly NetworkCheckEnv[];
  readonly timeoutMs?: number;
}
