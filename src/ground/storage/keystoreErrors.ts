// Failures of the operating system's keystore and the tests that tell them apart. An unreachable keystore says
// nothing about the stored value: it must never be taken for a missing secret.
import { errorMessage, errorText } from '../logger/errorMessage';

export class KeystoreUnreachableError extends Error {
  override readonly name = 'KeystoreUnreachableError';

  constructor(readonly key?: string) {
    const reading = key ? ` reading "${key}"` : '';
    super(`OS keystore unreachable${reading} — the stored value is intact and a later read recovers it.`);
  }
}

export class KeychainUnavailableError extends Error {
  override readonly name = 'KeychainUnavailableError';

  constructor(
    readonly key: string,
    override readonly cause: unknown,
  ) {
    super(`Keychain unavailable reading "${key}": ${errorText(cause)}`);
  }
}

export function isKeystoreUnreachableError(error: unknown): boolean {
  return error instanceof Error && error.name === 'KeystoreUnreachableError';
}

/** The keystore answers, but this ciphertext was sealed with another key. */
export function isUndecryptableEntryError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null || !('message' in error)) return false;
  return String(error.message).includes('Authentication tag verification failed');
}

/** The person or the system refused to open the keystore now: expected, and worth no more than a breadcrumb. */
export function isKeychainInteractionError(error: unknown): boolean {
  const text = errorMessage(error, '').toLowerCase();
  return (
    isKeystoreUnreachableError(error) ||
    ['cancel', 'interaction is not allowed', 'passphrase'].some((word) => text.includes(word))
  );
}
