// All that lower parts of the program get from higher ones, on one page. Start-up calls this before anything else runs.
import { connectDatabase } from '../database/base/databaseParts';
import { databaseService } from '../database/databaseService';
import { withAccountLifecycle } from '../services/accounts/accountLifecycle';
import { databaseKeyService } from '../services/auth/keys/databaseKeyService';
import {
  loadOwedRepulls,
  oweFullRepull,
  oweFullRepullIfNotOwed,
} from '../services/sync/pull/owed/owedRepulls';

export function connectParts(): void {
  connectDatabase({
    databaseKeys: databaseKeyService,
    owedRepulls: { oweFullRepull, oweFullRepullIfNotOwed, readOwedFullRepulls: loadOwedRepulls },
    withAccountLifecycle,
    countUnsyncedWorkInFile: (accountKey) => databaseService.countUnsyncedWorkInFile(accountKey),
  });
}
