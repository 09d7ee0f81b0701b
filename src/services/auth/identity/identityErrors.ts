// How token acquisition fails. The class tells the caller what to do: try later and keep the session, send the
// person to sign in with the local data intact, or refuse a token that belongs to somebody else.

/** Nothing is known to be wrong with the stored sign-in: keep it and try again later. */
export class Auth0TransientError extends Error {
  override readonly name = 'Auth0TransientError';

  constructor(
    readonly code: string,
    override readonly cause?: unknown,
  ) {
    super(`Auth0 credentials temporarily unavailable (${code})`);
  }
}

/** The stored sign-in can't produce tokens any more. */
export class Auth0ReauthRequiredError extends Error {
  override readonly name: string = 'Auth0ReauthRequiredError';

  constructor(
    readonly code: string,
    override readonly cause?: unknown,
  ) {
    super(`Auth0 credentials unusable — sign-in required (${code})`);
  }
}

/** The credential slot holds another person than the owner of the open account. */
export class SlotIdentityMismatchError extends Auth0ReauthRequiredError {
  override readonly name = 'SlotIdentityMismatchError';

  constructor(
    readonly accountKey: string,
    /** Normalised e-mail that the slot holds; null when it is not known. */
    readonly slotIdentity: string | null,
    readonly canRepoint: boolean,
    /** Whom to sign in as. */
    readonly targetIdentity: string | null = null,
  ) {
    super('SLOT_IDENTITY_MISMATCH');
  }
}

/** The session that an account was to be opened with was refused. */
export class TargetSessionRejectedError extends Auth0ReauthRequiredError {
  override readonly name = 'TargetSessionRejectedError';

  constructor(
    /** Whether the slot was put back to its previous holder. */
    readonly slotRestored: boolean,
    readonly targetIdentity: string | null = null,
    cause?: unknown,
  ) {
    super('TARGET_SESSION_REJECTED', cause);
  }
}

export class Auth0RefreshRejectedError extends Error {
  override readonly name = 'Auth0RefreshRejectedError';

  constructor() {
    super('No refresh token available');
  }
}

export class AccessTokenUnavailableError extends Error {
  override readonly name = 'AccessTokenUnavailableError';

  /** The context is the operation that needed the token, such as "incremental pull". */
  constructor(readonly context: string) {
    super(`${context}: no access token`);
  }
}
