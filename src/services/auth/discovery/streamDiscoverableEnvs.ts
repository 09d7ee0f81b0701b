// Environment discovery as a stream: each environment is handed out as soon as its line arrives. What arrived before a
// stream broke still counts.
import { type DiscoveredEnv, isUsableEnvironment } from '../../../config/environmentKeys';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { ndjsonStream } from '../../http/ndjsonStream';
import { bearerHeaders } from '../credentials/bearerHeaders';
import { redirectForDevelopment } from '../provider/redirectForDevelopment';

const STREAM_TIMEOUT_MS = 120_000;

const log = logger.child('DiscoverEnvs');

interface DiscoveryLine extends Partial<DiscoveredEnv> {
  type?: unknown;
  detail?: string;
}

/**
 * Resolves with the environments in their order of arrival, each already handed to onEnv.
 * Completion and failure are only noted while lines come in and are judged after the stream has
 * ended.
 */
export async function streamDiscoverableEnvs(
  url: string,
  token: string,
  onEnv: (env: DiscoveredEnv) => void,
  ofCustomer = false,
): Promise<DiscoveredEnv[]> {
  const startMs = Date.now();
  const environments: DiscoveredEnv[] = [];
  let isComplete = false;
  let failure: string | null = null;

  const readLine = (text: string) => {
    const line = parseLine(text);
    if (!line) return;
    const elapsed = `+${Date.now() - startMs}ms`;
    // A type that is a string marks a line about the stream itself. Only a line without one is
    // tried as an environment.
    if (line.type === 'complete') {
      isComplete = true;
    } else if (line.type === 'error') {
      // An empty detail is replaced too: the check after the stream would take an empty string for
      // no failure.
      failure = line.detail || 'stream error';
    } else if (typeof line.type === 'string') {
      log.info(`discover-envs stream: ${line.type} ${elapsed}`);
    } else if (isUsableEnvironment(line)) {
      const environment = redirectForDevelopment(line as DiscoveredEnv);
      environments.push(environment);
      log.info(`discover-envs stream: env "${environment.name}" arrived ${elapsed}`);
      onEnv(environment);
    } else {
      log.warn('discover-envs stream: skipped a row missing ostrelUrl/initialSyncUrl');
    }
  };

  try {
    const headers = {
      ...bearerHeaders(token, { omitSupportSession: !ofCustomer }),
      Accept: 'application/x-ndjson',
    };
    await ndjsonStream({ url, headers, timeoutMs: STREAM_TIMEOUT_MS, onLine: readLine });
  } catch (error) {
    // Thrown on only while nothing has arrived, which lets discoverStreaming turn to the buffered
    // request.
    if (environments.length === 0) throw error;
    log.info(
      `discover-envs streamed ${environments.length} environment(s) before "${errorMessage(error)}" (partial)`,
    );
    return environments;
  }
  if (failure) throw new Error(failure);
  // Silence is no proof that there are no environments: an empty list is returned only after a
  // "complete" line.
  if (!isComplete && environments.length === 0) throw new Error('stream truncated');
  log.info(`discover-envs streamed ${environments.length} environment(s)${isComplete ? '' : ' (truncated)'}`);
  return environments;
}

/**
 * Broken JSON and bare values such as 42 or null give null, which readLine passes over. Otherwise
 * one bad line would throw inside the stream's callback.
 */
function parseLine(text: string): DiscoveryLine | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null ? value : null;
  } catch {
    return null;
  }
}
