// Tells those who wait for a batch of changes that it was given up before its request went out: nothing was sent.

import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';

export class SyncCancelledBeforeSendError extends SyncCancelledError {}

export const wasNotSent = (outcome: PromiseSettledResult<unknown> | undefined): boolean =>
  outcome?.status === 'rejected' && outcome.reason instanceof SyncCancelledBeforeSendError;
