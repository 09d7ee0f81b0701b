import type { LogContext } from '../../../ground/logger/logRecord';
import { errorClassTags } from '../../../ground/reporting/reportRouting';
import { Auth0ReauthRequiredError, Auth0TransientError } from '../identity/identityErrors';

/** Makes error reporting group the warning by the identity error's class and code. */
export function auth0ErrorLogTags(error: unknown): LogContext {
  const isIdentityError = error instanceof Auth0TransientError || error instanceof Auth0ReauthRequiredError;
  return isIdentityError ? errorClassTags(error.name, error.code) : {};
}
