// What the database needs of services that are built on top of it. Each registers here as its module loads.
import type { OwedRepulls } from './owedRepulls';

export interface DatabaseCollaborators {
  /** Registered by the sync engine: without them no migration that owes a re-pull is recorded. */
  owedRepulls: OwedRepulls;

  /** Keeper of the key that opens the account's encrypted file. */
  databaseKeys: {
    getOpenKeyOrThrow(): Promise<string>;
    /** Forgets the key held in memory. */
    clearMemory(): void;
    /** The key that the account had before its key last changed; null when there is none. */
    recallDisplacedKey(accountKey: string): Promise<string | null>;
    clearDisplacedKey(accountKey?: string): Promise<void>;
  };

  /** Which session runs on this device when no marker says so. */
  inProgressAdoption: {
    /** The practitioner's session of today that is in progress, or an empty text. */
    find(practitionerId: string): Promise<string>;
    markLeft(sessionId: string): Promise<void>;
  };

  /** Why databases were kept in this run; support copies name the reasons. */
  keptCopyReasons: {
    /** For the open account alone when no account is named. */
    recordKeptCopyReason(reason: string, accountKeys?: readonly string[]): void;
    latestKeptCopyReason(accountKey: string): string | null;
  };

  accountMarks: {
    /** A one-way digest: an account is never named in a storage key. */
    hashedIdentity(text: string): string;
  };

  accountLifecycle: {
    /** Runs the action after the sign-ins, switches and wipes that were queued before it. */
    withAccountLifecycle<T>(action: () => Promise<T>): Promise<T>;
  };

  supportCopies: {
    /** True when the copy was uploaded and support was told; never rejects. */
    emailDatabase(
      error: Error,
      exceptions: [],
      keyInfo: { previousKey: string } | undefined,
      options: SupportCopyOptions,
    ): Promise<boolean>;
    canUploadDatabaseBytes(): boolean;
  };
}

export interface SupportCopyOptions {
  reason: string;
  /** Sends every file of the account's database, not only the base. */
  complete?: boolean;
  /** The base is missing: only sidecars are sent. */
  incomplete?: boolean;
  queueSummary?: string;
  /** Sends these bytes instead of files. */
  bytes?: Uint8Array;
}

const registered: Partial<DatabaseCollaborators> = {};

export function registerDatabaseCollaborator<Name extends keyof DatabaseCollaborators>(
  name: Name,
  collaborator: DatabaseCollaborators[Name],
): void {
  registered[name] = collaborator;
}

export function databaseCollaborator<Name extends keyof DatabaseCollaborators>(
  name: Name,
): DatabaseCollaborators[Name] {
  const collaborator = registered[name];
  if (!collaborator) throw new Error(`The database has no "${name}" registered`);
  return collaborator;
}
