// Asks the platform to delete a person's sign-in. One plain request: it is neither repeated nor sent with another token.
import axios from 'axios';
import { DELETE_ACCOUNT_PATH, getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';
import { httpStatusOf } from '../../../services/http/requestErrors';

/**
 * Ninety seconds. When they run out there is no status, so the user is told that the outcome is
 * unknown.
 */
const TIMEOUT_MS = 90_000;

const log = logger.child('DeleteAccount');

/** Rejects with a text for the user. */
export async function deleteAccount(bearer: string): Promise<void> {
  const baseUrl = getBrevanApiBaseUrl();
  // Thrown before the try block, so this text reaches the caller unchanged.
  if (!baseUrl) {
    throw new Error('Account deletion is not configured. Set BREVAN_API_BASE_URL in the app config.');
  }
  try {
    await axios.delete(baseUrl + DELETE_ACCOUNT_PATH, {
      headers: { Authorization: `Bearer ${bearer}` },
      timeout: TIMEOUT_MS,
    });
  } catch (error) {
    // Undefined when the failure came without an HTTP status, for example when the connection
    // dropped. The server may have deleted the account by then.
    const status = httpStatusOf(error);
    const message = `delete-account failed: HTTP ${status ?? 'n/a'}`;
    if (status === undefined) log.note(message);
    else log.error(message);
    // Replaces the request's own error, since the caller shows this message to the user.
    throw new Error(failureText(status));
  }
  log.info('delete-account succeeded');
}

/**
 * No status gives doubt instead of a denial. 401 and 403 ask for a new sign-in, because repeating
 * the request with the same token wouldn't help.
 */
function failureText(status: number | undefined): string {
  if (status === undefined) {
    return "We couldn't confirm whether your account was deleted. Check your connection, then try signing in again.";
  }
  return status === 401 || status === 403
    ? 'Your sign-in could not be verified. Sign in again, then retry.'
    : "Your account wasn't deleted. Try again.";
}
