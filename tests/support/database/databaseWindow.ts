// One window of the interface with its own database service, for tests that reload a page or open a second window:
// the modules are loaded afresh, while storage, locks and the host's worker stay.
import { vi } from 'vitest';
import type { OwedRepull } from '../../../src/database/base/owedRepulls';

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

  const { registerDatabaseCollaborator } = await import('../../../src/database/base/databaseCollaborators');
  const keptReasons: string[] = [];
  registerDatabaseCollaborator('accountMarks', { hashedIdentity: (text) => `hash of ${text}` });
  registerDatabaseCollaborator('keptCopyReasons', {
    recordKeptCopyReason: (reason) => void keptReasons.push(reason),
    latestKeptCopyReason: () => keptReasons.at(-1) ?? null,
  });
  registerDatabaseCollaborator('databaseKeys', {
    getOpenKeyOrThrow: async () => databaseKey,
    clearMemory: () => undefined,
    recallDisplacedKey: async () => null,
    clearDisplacedKey: async () => undefined,
  });
  registerDatabaseCollaborator('accountLifecycle', { withAccountLifecycle: (action) => action() });
  const owed: OwedRepull[] = [];
  registerDatabaseCollaborator('owedRepulls', {
    oweFullRepull: async (entries) => void owed.push(...entries),
    oweFullRepullIfNotOwed: async (entries) => void owed.push(...entries),
    readOwedFullRepulls: async () => owed,
  });

  const { databaseService } = await import('../../../src/database/databaseService');
  databaseService.setSessionDatabaseKey(sessionKey ?? '');
  return {
    databaseService,
    keptReasons,
    owedRepulls: owed,
    registerDatabaseCollaborator,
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
