// Asks one server for one answer. The desktop host also captures the certificates that arrive; a page by itself learns
// only whether the server can be reached. Never rejects.
import { hostBridge } from '../../ground/platform/hostBridge';
import type { TlsProbeResult } from './networkCheckTypes';

export const NativeTlsProbe = {
  async probe(url: string, timeoutMs: number): Promise<TlsProbeResult> {
    const bridge = hostBridge('__tlsProbe');
    if (!bridge) return browserProbe(url, timeoutMs);
    const found = await bridge.probe(url, timeoutMs).catch(() => null);
    if (found?.ok) return found;
    // The host knows no proxy: where only that leads out, the page still gets through.
    const own = await browserProbe(url, timeoutMs);
    return own.ok ? own : (found ?? own);
  },
};

async function browserProbe(url: string, timeoutMs: number): Promise<TlsProbeResult> {
  const startedAt = Date.now();
  const abort = new AbortController();
  const timer = setTimeout(() => abort.abort(), timeoutMs);
  const outcome = (ok: boolean, errorCode = '', errorMessage = ''): TlsProbeResult => ({
    ok,
    httpStatus: -1,
    latencyMs: Date.now() - startedAt,
    // The page gets an answer only over a connection that the device trusts.
    trustedBySystem: ok,
    certsInspected: false,
    chain: [],
    errorCode,
    errorMessage,
  });
  try {
    await fetch(url, { mode: 'no-cors', cache: 'no-store', signal: abort.signal });
    return outcome(true);
  } catch (error) {
    return abort.signal.aborted ? outcome(false, 'timeout') : outcome(false, 'connect', String(error));
  } finally {
    clearTimeout(timer);
  }
}
