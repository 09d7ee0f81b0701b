// What one cycle knows of itself when it ends.

import type { AccountKey } from '../../../config/environmentKeys';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';

export interface SyncCycleContext {
  readonly accountKey: AccountKey;
  readonly signal: AbortSignal;
  /** Of the verified owner; absent when the slot could not be checked. */
  slot?: SessionCredentials;
  /** Whether the last push left changes that got no answer; null while that can't be said. */
  pushLeftOutage: boolean | null;
  /** Only unanswered pushes are left to do. */
  endedTransientOnly: boolean;
}
