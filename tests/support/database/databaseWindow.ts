// One window of the interface with its own database service, for tests that reload a page or open a second window:
// the modules are loaded afresh, while storage, locks and the host's worker stay.
import { vi } from 'vitest';
import type { DatabaseParts } from '../../../src/database/base/databaseParts';
import { databaseKey as databaseKeyOf, databaseStandIns } from './databaseStandIns';

export const DATABASE_KEY = 'a database key';
export const ACCOUNT = 'production~jane';

export interface WindowOptions {
  accountKey?: string;
  /** Opens the worker's file. */
  databaseKey?: string;
  /** Seals the in-memory database; null leaves it to the stored key. */
  sessionKey?: string | null;
}

export async function openDatabaseWindow(options: WindowOptions = {}) {
  const { accountKey = ACCOUNT, databaseKey = DATABASE_KEY, sessionKey = DATABASE_KEY } = options;
  vi.resetModules();
  const environments = await import('../../../src/ground/environment/environments');
  environments.setActiveAccount(accountKey.split('~')[0] ?? '', accountKey);

  const database = await import('../../../src/database/base/databaseParts');
  const connect = (parts: Partial<DatabaseParts>) =>
    database.connectDatabase({ ...database.databaseParts, ...parts });
  connect(
    databaseStandIns({
      databaseKeys: databaseKeyOf(databaseKey),
      countUnsyncedWorkInFile: (account) => databaseService.countUnsyncedWorkInFile(account),
    }),
  );
  const { databaseService } = await import('../../../src/database/databaseService');
  const { keptCopyReasonsFor } = await import('../../../src/database/base/keptCopyReasons');
  databaseService.setSessionDatabaseKey(sessionKey ?? '');
  return {
    databaseService,
    /** Replaces what the database gets from services. */
    connect,
    owedRepulls: () => database.databaseParts.owedRepulls.readOwedFullRepulls(),
    keptReasons: () => keptCopyReasonsFor(accountKey),
    setActiveAccount: environments.setActiveAccount,
    generations: await import('../../../src/database/base/connectionGeneration'),
    slots: await import('../../../src/database/files/slots'),
    slotKeys: await import('../../../src/database/files/slotKeys'),
    slotStore: (await import('../../../src/database/files/slotStore')).slotStore,
    secureStorage: (await import('../../../src/ground/storage/secureStorage')).secureStorage,
    preferencesStorage: (await import('../../../src/ground/storage/preferencesStorage')).preferencesStorage,
  };
}

export type DatabaseWindow = Awaited<ReturnType<typeof openDatabaseWindow>>;
