/** Why a way to unlock was not set up, in words for the person who chose it. The texts of other errors are for the log. */
export class SecuritySetupError extends Error {
  override readonly name = 'SecuritySetupError';
}
