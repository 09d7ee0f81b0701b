// The marks that a database leaves when it is moved here from an older layout.

import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';

/** "true": the moved file may hold changes that were never sent. */
export const movedCheckKey = (accountKey: string): string =>
  `legacy_moved_check_${dbFilenameForEnv(accountKey)}`;

/** "true": it does, and they go out before the account's first pull. */
export const owedPushKey = (accountKey: string): string => `legacy_claim_push_owed_${accountKey}`;
