// Keeps a network check up to date with what a screen shows. Only the answer of the latest run counts.
import { useCallback, useEffect, useRef, useState } from 'react';
import { runLoginNetworkCheck } from './loginNetworkCheck';
import type { NetworkCheckEnv, NetworkCheckOptions, NetworkCheckReport } from './networkCheckTypes';

/** A list of environments that is still loading starts one run, not one for each change. */
const SETTLE_MS = 300;

/** Undefined while a check runs, null when checks are switched off. */
export type ShownNetworkCheck = NetworkCheckReport | null | undefined;

export interface LoginNetworkCheck {
  readonly report: ShownNetworkCheck;
  readonly refresh: () => void;
}

export function useLoginNetworkCheck(
  enabled = true,
  { includeEnvHosts, envs = [], timeoutMs }: NetworkCheckOptions = {},
): LoginNetworkCheck {
  const [report, setReport] = useState<ShownNetworkCheck>();
  const [run, setRun] = useState(0);
  const environmentKey = envs.map(keyOf).join(',');
  const latestEnvs = useRef(envs);
  latestEnvs.current = envs;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new run, or other environments, start a new check
  useEffect(() => {
    if (!enabled) return undefined;
    let isCurrent = true;
    const start = async () => {
      setReport(undefined);
      const answer = await runLoginNetworkCheck({ includeEnvHosts, envs: latestEnvs.current, timeoutMs });
      if (isCurrent) setReport(answer);
    };
    const timer = environmentKey ? setTimeout(start, SETTLE_MS) : void start();
    return () => {
      isCurrent = false;
      clearTimeout(timer ?? undefined);
    };
  }, [enabled, includeEnvHosts, environmentKey, timeoutMs, run]);

  const refresh = useCallback(() => setRun((count) => count + 1), []);
  return { report, refresh };
}

const keyOf = ({ name, ostrelUrl, initialSyncUrl }: NetworkCheckEnv): string =>
  `${name}|${ostrelUrl}|${initialSyncUrl ?? ''}`;
