// The failures of a first sync that the account layer tells apart.

export class InitialSyncAuthError extends Error {
  /**
   * Without this the name would be "Error", inherited from the base class.
   */
  override readonly name = 'InitialSyncAuthError';

  constructor(message = 'Authentication failed during initial sync') {
    super(message);
  }
}

export class InitialSyncOfflineError extends Error {
  override readonly name = 'InitialSyncOfflineError';

  constructor(message = 'No internet connection. Waiting to download your data.') {
    super(message);
  }
}

export class StaleBlobError extends Error {
  override readonly name = 'StaleBlobError';

  constructor(message = 'Downloaded database was built with a superseded key (stale blob).') {
    super(message);
  }
}

/**
 * Keeps the run's details as fields, since the message has only the status: "Failed" gives "Server
 * orchestration Failed.", with a null id and 0 polls unless they are passed.
 */
export class InitialSyncOrchestrationError extends Error {
  override readonly name = 'InitialSyncOrchestrationError';

  constructor(
    readonly runtimeStatus: string,
    readonly instanceId: string | null = null,
    readonly pollCount = 0,
  ) {
    super(`Server orchestration ${runtimeStatus}.`);
  }
}

/** Nobody can tell whose database a shared slot holds, so it stays. */
export function mixedSharedSlotKeptError(): Error {
  // A plain `Error` with a flag, not a class of its own, so it has to be told by the
  // `brevanMixedSharedSlot` property and not by `instanceof`.
  return Object.assign(
    new Error(
      "a shared slot's owners record cannot say whose database it holds; kept, the removed account's may still be on the device",
    ),
    { brevanMixedSharedSlot: true },
  );
}
