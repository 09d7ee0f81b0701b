// What support gets to know of an initial sync that failed.

import { isStorageFullError } from '../../../database/base/openFailures';
import { warnDatabaseService } from '../../../database/base/storageWarnings';
import { getConfig, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { errorReporter } from '../../../ground/reporting/errorReporter';
import type { InitialSyncFailure } from '../../../services/accounts/signIn/initialSyncFailures';
import {
  InitialSyncAuthError,
  InitialSyncOrchestrationError,
} from '../../../services/sync/initial/initialSyncErrors';

const log = logger.child('AuthStore');

/**
 * A missing key without the defect flag is an ordinary state and stays a log note; only a defect
 * is also captured as an exception.
 */
export function reportMissingKey({ isDatabaseKeyDefect, openKeyCause, raw }: InitialSyncFailure): void {
  if (!isDatabaseKeyDefect) {
    log.note('performInitialSync: account has no database key yet — routing to security setup to mint one');
    return;
  }
  // The fallback keeps the error text and the list passed with it from ending in null or
  // undefined: without a cause the text reads "DATABASE_KEY_UNAVAILABLE_BUG (unnamed)".
  const cause = openKeyCause ?? 'unnamed';
  log.note(`performInitialSync: database key withheld by a defect state — ${raw}`);
  errorReporter.captureException(
    new Error(`DATABASE_KEY_UNAVAILABLE_BUG (${cause})`),
    { environment: getEnvironmentName(), raw },
    ['DATABASE_KEY_UNAVAILABLE_BUG', cause],
  );
}

export function reportInitialSyncFailure(error: unknown, { raw }: InitialSyncFailure): void {
  const environment = getEnvironmentName();
  // Reported under a constant name instead of the caught error, with the hosts of both configured
  // URLs, so that an endpoint pointing at a different server than the API can be seen.
  if (error instanceof InitialSyncAuthError) {
    log.error(`performInitialSync: initial-sync endpoint persistently rejected a fresh token — ${raw}`);
    const { initialSyncEndpoint, apiBaseUrl } = getConfig();
    errorReporter.captureException(
      new Error('INITIAL_SYNC_ENDPOINT_401'),
      { environment, endpointHost: hostOf(initialSyncEndpoint), apiHost: hostOf(apiBaseUrl), raw },
      ['INITIAL_SYNC_ENDPOINT_401'],
    );
  } else if (isStorageFullError(error)) {
    // A full device is a condition of the device, so it goes out as a database warning and this
    // function captures no exception for it.
    warnDatabaseService('performInitialSync stopped: device storage refused the database', { raw });
  } else {
    log.error(`performInitialSync FAILED: ${raw}`);
    errorReporter.captureException(error, { environment, raw, ...orchestrationDetails(error) });
  }
}

function orchestrationDetails(error: unknown) {
  // The empty object lets the caller spread the result without a check: any other error adds no
  // fields.
  if (!(error instanceof InitialSyncOrchestrationError)) return {};
  return {
    runtimeStatus: error.runtimeStatus,
    instanceId: error.instanceId ?? '(absent)',
    pollCount: error.pollCount,
  };
}

/**
 * Keeps the host, with a port that isn't the default, and drops path and query. The URL
 * constructor throws on an empty or relative text, and the catch keeps that from replacing the
 * report being made.
 */
function hostOf(url: string): string {
  try {
    return new URL(url).host;
  } catch {
    return '(unparseable)';
  }
}
