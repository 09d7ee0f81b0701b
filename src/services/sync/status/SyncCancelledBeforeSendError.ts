// Tells those who wait for a batch of changes that it was given up before its request went out: nothing was sent.

import { SyncCancelledError } from '../../../shared/SyncCancelledError';

export class SyncCancelledBeforeSendError extends SyncCancelledError {}
