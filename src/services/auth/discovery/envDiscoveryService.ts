// Asks the platform which server environments the signed-in person may open. A failure reaches the person as one of a
// few sentences; the details go to the log.
import axios, { type AxiosError } from 'axios';
import { Platform } from 'react-native';
import { type DiscoveredEnv, isUsableEnvironment } from '../../../config/environmentKeys';
import { DISCOVER_ENVS_PATH, getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { DEV_STATIC_ENV } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { safeStringify } from '../../../ground/logger/logText';
import { parseJson } from '../../../shared/text/parseJson';
import { getHeaderValue } from '../../http/retryAfter';
import { bearerHeaders } from '../credentials/bearerHeaders';
import { redirectForDevelopment } from '../provider/redirectForDevelopment';
import { streamDiscoverableEnvs } from './streamDiscoverableEnvs';

const REQUEST_TIMEOUT_MS = 90_000;
const MAX_LOGGED_BODY = 400;
/**
 * Ignores case and takes any run of white space between the words, so "No  Email claim" matches
 * too.
 */
const NO_EMAIL_CLAIM = /no\s+email\s+claim/i;

export const NO_VERIFIED_EMAIL_MESSAGE =
  'We could not look up your environments — that sign-in did not include your email address. Please try again with your work email and password instead of the Microsoft work or school button, or contact your administrator.';

/**
 * A class of its own lets callers tell a sign-in without an e-mail address from the other
 * failures, which leave explainFailure as plain errors.
 */
export class NoVerifiedEmailError extends Error {
  override readonly name = 'NoVerifiedEmailError';

  constructor() {
    super(NO_VERIFIED_EMAIL_MESSAGE);
  }
}

export type EnvListener = (env: DiscoveredEnv) => void;

export interface DiscoveryOptions {
  /** Asks for the environments of the support session's customer, not for the signed-in person's own. */
  ofCustomer?: boolean;
}

const log = logger.child('DiscoverEnvs');

export const envDiscoveryService = {
  streamDiscoverableEnvs,

  // Gives the whole list at once; an empty list is a valid result. Failures of the request and an
  // answer of the wrong shape both pass through explainFailure, so the caller gets a sentence for
  // the person and not the axios error.
  async discover(token: string, { ofCustomer = false }: DiscoveryOptions = {}): Promise<DiscoveredEnv[]> {
    if (DEV_STATIC_ENV) {
      log.info('discover-envs bypassed via DEV_STATIC_ENV (dev only)');
      return [DEV_STATIC_ENV];
    }
    // Stays outside the try, so that a missing base address keeps its own message instead of
    // becoming the connection sentence.
    const url = discoveryUrl();
    try {
      const { data } = await axios.get<unknown>(url, {
        headers: bearerHeaders(token, { omitSupportSession: !ofCustomer }),
        timeout: REQUEST_TIMEOUT_MS,
      });
      // Nobody is told that they have no environment because somebody on the way has answered.
      if (!Array.isArray(data)) throw new Error('the answer is no list');
      const rows: Partial<DiscoveredEnv>[] = data;
      // The annotation on the rows checks nothing at run time, so a null in the list has to be
      // caught before isUsableEnvironment sees it.
      const usable = rows.filter((row) => row && isUsableEnvironment(row)) as DiscoveredEnv[];
      const dropped = rows.length - usable.length;
      if (dropped > 0) log.warn(`discover-envs: dropped ${dropped} row(s) missing ostrelUrl/initialSyncUrl`);
      log.info(`discover-envs returned ${usable.length} environment(s)`);
      return usable.map(redirectForDevelopment);
    } catch (error) {
      throw explainFailure(error);
    }
  },

  /** Calls the listener once for each environment, as early as the platform allows. */
  async discoverStreaming(
    token: string,
    onEnv: EnvListener = () => undefined,
    options: DiscoveryOptions = {},
  ): Promise<DiscoveredEnv[]> {
    // The page's requests hand out an answer only when it has ended.
    if (DEV_STATIC_ENV || Platform.OS === 'web') return discoverBuffered(token, onEnv, options);
    // Outside the try here as well: without a base address the buffered request would fail in the
    // same way, so there is no falling back.
    const url = discoveryUrl();
    try {
      return await streamDiscoverableEnvs(url, token, onEnv, options.ofCustomer);
    } catch (error) {
      // The stream's error ends in the log. The caller sees a failure only if the buffered request
      // fails too.
      log.note(`discover-envs stream failed; falling back to buffered fetch: ${errorMessage(error)}`);
      return discoverBuffered(token, onEnv, options);
    }
  },
};

/**
 * Keeps the listener's contract without a stream: it is called in list order, but not before the
 * whole answer has arrived and been filtered by discover.
 */
async function discoverBuffered(
  token: string,
  onEnv: EnvListener,
  options: DiscoveryOptions,
): Promise<DiscoveredEnv[]> {
  const environments = await envDiscoveryService.discover(token, options);
  for (const environment of environments) onEnv(environment);
  return environments;
}

function discoveryUrl(): string {
  const base = getBrevanApiBaseUrl();
  if (!base) {
    throw new Error('Environment discovery is not configured. Set BREVAN_API_BASE_URL in the app config.');
  }
  return base + DISCOVER_ENVS_PATH;
}

// --- Failures -----------------------------------------------------------------------------------

function explainFailure(error: unknown): Error {
  // Errors thrown inside the try, such as the one for an answer that is no list, arrive here and
  // not as axios errors.
  if (!axios.isAxiosError(error)) {
    log.error(`discover-envs failed: ${errorMessage(error)}`);
    return connectionError();
  }
  const status = error.response?.status;
  // The status alone isn't enough: a 400 whose body doesn't speak of the e-mail ends in the
  // connection sentence.
  const hasNoEmail = status === 400 && saysNoVerifiedEmail(error.response?.data);
  const line = describeRequestFailure(error);
  // Logged before the error is replaced, because status, body and correlation id don't travel on
  // with the new one. A request without any response is only a note, as is a sign-in without an
  // address.
  if (!error.response || hasNoEmail) log.note(line);
  else log.error(line);
  if (status === 401) return new Error('Your sign-in could not be verified. Please try again.');
  return hasNoEmail ? new NoVerifiedEmailError() : connectionError();
}

const connectionError = () =>
  new Error('Could not look up your environment. Please check your connection and try again.');

/**
 * Parts that are missing are left out. With no response and the message "Network Error" the line
 * is "discover-envs failed: HTTP n/a Network Error".
 */
function describeRequestFailure({ response, message }: AxiosError): string {
  const body = response?.data ? ` — body: ${safeStringify(response.data, MAX_LOGGED_BODY)}` : '';
  const correlationId = getHeaderValue(response?.headers, 'x-correlation-id');
  const correlation = correlationId ? ` — correlationId: ${correlationId}` : '';
  return `discover-envs failed: HTTP ${response?.status ?? 'n/a'} ${message}${body}${correlation}`;
}

/**
 * Takes a parsed body, JSON text or plain text. What doesn't come out as an object is searched as
 * text in its original form.
 */
function saysNoVerifiedEmail(data: unknown): boolean {
  const body = typeof data === 'string' ? parseJson(data) : data;
  if (typeof body !== 'object' || body === null) return NO_EMAIL_CLAIM.test(String(data));
  const { code, error, message } = body as Record<string, unknown>;
  // The code is enough by itself. Otherwise the wording decides, and message is read only where
  // error is null or undefined.
  return code === 'no_verified_email' || NO_EMAIL_CLAIM.test(String(error ?? message));
}
